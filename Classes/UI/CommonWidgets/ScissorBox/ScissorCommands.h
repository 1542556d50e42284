#pragma once

#include "engine/Render.h"

// The two render commands between which a node visits what it clips. They cut only what is drawn with the same global
// z. A member of that node.
class ScissorCommands {
public:
    ScissorCommands();

    void beforeDraw(engine::Renderer* renderer, float globalZ, const engine::Rect& worldRect);
    void afterDraw(engine::Renderer* renderer);

private:
    // The renderer calls these when it reaches the commands.
    void onBeforeDraw() const;
    static void onAfterDraw();

    engine::Rect rect;  // of this frame
    engine::CallbackCommand beforeDrawCommand, afterDrawCommand;
};
