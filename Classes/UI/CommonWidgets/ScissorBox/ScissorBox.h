#pragma once

#include "UI/CommonWidgets/ScissorBox/ScissorCommands.h"
#include "engine/Node.h"

// Shows of its subtree only what lies in a rectangle of its content size. Mind that the rectangle is centred on the
// box's origin, not on its content. Boxes may lie inside each other; none of them may be rotated.
class ScissorBox : public engine::Node {
public:
    static ScissorBox* create();

    engine::Rect getViewRect() const;                             // in the world
    static engine::Vec2 getWorldCoord(const engine::Node* node);  // of its origin; (-1, -1) without a parent

    void visit(engine::Renderer* renderer, const engine::Mat4& parentTransform, uint32_t parentFlags) override;

    bool clippingEnabled = true;

private:
    ScissorCommands scissor;
};
