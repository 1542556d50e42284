/*
 * Wraps whatever is queued between its two calls in a push and a pull of a scissor rectangle,
 * which is kept here until the renderer runs the callback.
 */
#include "UI/CommonWidgets/ScissorBox/ScissorCommands.h"

#include "Utils/Screen/ScissorStack.h"

ScissorCommands::ScissorCommands() {
    beforeDrawCommand.func = [this] { onBeforeDraw(); };
    afterDrawCommand.func = onAfterDraw;
}

void ScissorCommands::beforeDraw(engine::Renderer* renderer, float globalZ, const engine::Rect& worldRect) {
    rect = worldRect;
    beforeDrawCommand.init(globalZ);
    renderer->addCommand(&beforeDrawCommand);
}

void ScissorCommands::afterDraw(engine::Renderer* renderer) {
    // Takes the opening command's z, since commands sorted apart would leave the push without its
    // pull.
    afterDrawCommand.init(beforeDrawCommand.globalZ);
    renderer->addCommand(&afterDrawCommand);
}

void ScissorCommands::onBeforeDraw() const { GameUtils::pushScissor(rect); }

void ScissorCommands::onAfterDraw() { GameUtils::pullScissor(); }
