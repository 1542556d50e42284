#pragma once

#include <string>

// Something is not as an honest player may expect. It fails the test, but for the few things that stay as they are.
void complain(const std::string& what);
