#include "engine/Geometry.h"

namespace engine {}
