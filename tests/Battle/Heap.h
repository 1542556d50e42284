#pragma once

#include <cstddef>

bool isSanitized();       // everything takes its time then
size_t allocatedBytes();  // that the program holds right now
