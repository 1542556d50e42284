#pragma once

#include "UIExtensions/RenderGrouppable/RenderGrouppableController.h"
#include "engine/Node.h"

// Owns a controller, and is the place in the tree where its groups are drawn.
class RenderGrouppableControllerNode : public engine::Node {
public:
    static RenderGrouppableControllerNode* create() {
        return engine::createAutoreleased<RenderGrouppableControllerNode>([](Node* node) { return node->init(); });
    }

    RenderGrouppableController* getController() { return &controller; }

    void draw(engine::Renderer* renderer, const engine::Mat4&, uint32_t) override { controller.visit(renderer); }

private:
    RenderGrouppableController controller;
};
