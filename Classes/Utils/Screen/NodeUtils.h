#pragma once

#include <string>

#include "engine/Sprite.h"

class QKCallableProtocol;

// The shared helpers for nodes, for the main thread. Those that need the game's atlases are in
// UIExtensions/WidgetUtils.
namespace GameUtils {

// --- render settings by the names that data gives them, to the letter

engine::BlendFunc getBlendFuncByString(const std::string& name);  // unknown: no blending
int getShaderFromString(const std::string& name);                 // unknown: 2
int getRenderGroupFromString(const std::string& name);            // unknown: 99

// For every node of the tree that has the tag; with tag 0 for the root alone, whatever its own.
void setGLProgramRecursive(engine::Node* node, engine::GLProgram* program, int tag);
void setGLProgramStateRecursive(engine::Node* node, engine::GLProgramState* state, int tag);

// The node's actions and schedules, and the object's queued calls. Either may be null.
void stopAllForTraget(engine::Node* node, const QKCallableProtocol* object);

void shrinkToWidth(engine::Node* node, float width);  // by its scale; one that fits gets the scale 1

// --- lines: a picture one point high that is stretched and turned. Null without the picture.

engine::Sprite* lineFromTo(const engine::Vec2& from, const engine::Vec2& to);  // at least a point long
engine::SpriteBatchNode* getBatchOfLine();                                     // a new one, for many lines
void batchedLineFromTo(engine::Sprite* sprite, const engine::Vec2& from, const engine::Vec2& to);

}  // namespace GameUtils
