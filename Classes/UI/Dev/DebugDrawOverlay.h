#pragma once

#include <memory>
#include <string>
#include <vector>

#include "QK/QKCallManager/QKFunctor.h"
#include "QK/QKSingleton.h"
#include "UI/Dev/DebugShapes.h"
#include "engine/Camera.h"
#include "engine/Label.h"
#include "engine/Shapes.h"

// Draws shapes and labels above all windows, anew in every frame, for as long as their owners keep them. The game
// itself never asks for it: a developer does, where he wants to see something. Main thread only.
//
//     line = std::make_shared<DebugNodePos>();
//     DebugDrawOverlay::instance()->add(line);
class DebugDrawOverlay : public QKSingleton<DebugDrawOverlay>, public QKCallableProtocol {
public:
    DebugDrawOverlay();

    // In a frame without a camera, nothing of the 3D world is drawn.
    void setCameraGetter(QKFunctorT<const engine::Camera*> getter) { cameraGetter = std::move(getter); }
    void setAutoDebugCamera(bool enabled);  // shows a frame meanwhile

    void add(std::weak_ptr<DebugShape3d> shape) { shapes3d.push_back(std::move(shape)); }
    void add(std::weak_ptr<DebugShape2d> shape) { shapes2d.push_back(std::move(shape)); }
    void add(std::weak_ptr<DebugLabel3D> label) { labels3d.push_back(std::move(label)); }
    void add(std::weak_ptr<DebugLabel2d> label) { labels2d.push_back(std::move(label)); }

    // Its box is drawn, and it is kept alive, until it has been removed as often as it was added.
    void addSpriteForDebugging(engine::Sprite3D* sprite) { debugSprites.emplace_back(sprite); }
    void removeSpriteForDebugging(engine::Sprite3D* sprite);

    void update(float dt);

private:
    void drawWorld(const engine::Camera& camera);
    void drawScreen();
    void drawLine(const engine::Vec2& from, const engine::Vec2& to, const engine::Color4F& color);
    engine::Label* addLabel(const engine::Vec2& from, const engine::Vec2& to, const std::string& text, float scale);

    QKFunctorT<const engine::Camera*> cameraGetter;
    bool autoDebugCamera = false;
    std::vector<std::weak_ptr<DebugShape3d>> shapes3d;
    std::vector<std::weak_ptr<DebugShape2d>> shapes2d;
    std::vector<std::weak_ptr<DebugLabel3D>> labels3d;
    std::vector<std::weak_ptr<DebugLabel2d>> labels2d;
    std::vector<engine::RefPtr<engine::Sprite3D>> debugSprites;

    // In the window manager's overlay layer from the first frame on. The others are its children, from the bottom up.
    const engine::RefPtr<engine::Node> rootNode{engine::Node::create()};
    engine::Node* const labelsLayer = engine::Node::create();
    engine::DrawNode* const drawNode = engine::DrawNode::create();
    engine::Node* debugFrame = nullptr;  // from the first setAutoDebugCamera on
};
