#pragma once

#include <cstdint>

// Where a text stands in its widget.
enum class Alignment : int32_t { Right = 1, Left = 2, Center = 3 };
