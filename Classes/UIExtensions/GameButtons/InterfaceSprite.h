#pragma once

#include <string>

#include "engine/Sprite.h"

// A picture of the main interface's atlas; an empty sprite when not even the placeholder can be had. Autoreleased.
engine::Sprite* interfaceSprite(const std::string& frame);
