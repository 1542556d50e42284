#pragma once

#include <algorithm>

#include "Common/Numbers.h"
#include "Utils/TimeUtils.h"

// Whole seconds until a server time; 0 from then on. The server may name any time at all.
inline int secondsUntil(int deadline) { return std::max(toInt(double(deadline) - TimeUtils::serverTime()), 0); }
