#pragma once

#include <string>

#include "UI/Screens/Screens.h"

// What a row of the house and its popup both begin with. Their layouts have an "iconAnchor" and a "title" for it.
namespace HouseItemHeading {

void setIcon(const Screens::Layout& layout, const std::string& image);  // in place of an earlier one
void setTitle(const Screens::Layout& layout, const std::string& name, int level);

}  // namespace HouseItemHeading
