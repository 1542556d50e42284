#pragma once

#include <string>

std::string belongings();  // all that the client holds of the user, as text
