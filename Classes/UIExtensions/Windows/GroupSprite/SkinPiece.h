#pragma once

#include <string>

#include "engine/Sprite.h"

// What the three skins do with their pieces. A piece whose picture is missing is a sprite without a texture.
namespace SkinPiece {

// The picture, or the placeholder for a missing one. Without even that, `failure` is reported unless it is empty.
engine::Sprite* create(const std::string& name, const std::string& folder, const std::string& failure);
std::string fileName(const std::string& group, int number);

void setTiled(engine::Sprite* piece, bool repeatX, bool repeatY);  // for all who share its texture
engine::Size textureSize(const engine::Sprite* piece);
void stretch(engine::Sprite* piece, float width, float height);  // tiles this area; a negative side counts as 0

}  // namespace SkinPiece
