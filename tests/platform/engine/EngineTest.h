#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/Director.h"
#include "support/Scene.h"

// The assertions and log lines of the engine since the last call, oldest first. Assertions that no test takes fail it.
std::vector<std::string> takeAsserts();
std::vector<std::string> takeLog();
