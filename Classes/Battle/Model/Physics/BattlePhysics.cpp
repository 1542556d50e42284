#include "Battle/Model/Physics/BattlePhysics.h"
