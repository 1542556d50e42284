#pragma once

#include "engine/Node.h"

class Scale9Sprite;
class ScaleButton;

// The shared helpers that build on widgets, for the main thread. A piece whose picture is missing is left out.
namespace GameUtils {

// Any other value is a Row.
enum class SplitType : int { Row = 0, Transparent = 1 };
// A horizontal divider with an ornament in its middle. Its pieces stand out of a width that is too small for them.
engine::Node* createSplitLine(float width, SplitType type);

void makeSwitchButtonSprite(ScaleButton* button, bool on, bool locked);  // a locked switch has no knob

// For the sprite and its direct children, which the nine pieces are.
void scale9SpriteSetGLProgram(Scale9Sprite* sprite, engine::GLProgram* program);
void scale9SpriteSetGLProgramState(Scale9Sprite* sprite, engine::GLProgramState* state);

}  // namespace GameUtils
