/*
 * Rebuilds its lines and labels in each frame from lists of weakly held objects, so an owner ends
 * a drawing by letting go of it. update clears the last frame, then draws the things of the 3D
 * world if a camera is there, and then those of the screen. The objects know nothing of the
 * screen: their draw gets a callback, which projects or converts the points and adds a line or a
 * label.
 */
#include "UI/Dev/DebugDrawOverlay.h"

#include <algorithm>
#include <cmath>

#include "Common/Numbers.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "Utils/Screen/ScreenUtils.h"

using namespace engine;

namespace {

// A point in the plane of the camera's eye has no place on the screen.
bool isFinite(const Vec2& point) { return std::isfinite(point.x) && std::isfinite(point.y); }

// Clamped before the cast, which would wrap: 1.2 gives 306 and then 255, where the bare cast would
// give 50.
uint8_t toByte(float channel) { return static_cast<uint8_t>(std::clamp(toInt(channel * 255), 0, 255)); }

// By index: a draw may add to the list, and what it adds waits for the next frame.
template <class Drawable, class Func>
void drawLiving(const std::vector<std::weak_ptr<Drawable>>& list, const Func& func) {
    for (size_t i = 0, count = list.size(); i < count; ++i) {
        // The lock keeps the object alive through its own draw, even if its owner lets go of it
        // meanwhile.
        if (const std::shared_ptr<Drawable> drawable = list[i].lock()) drawable->draw(func);
    }
}

}  // namespace

DebugDrawOverlay::DebugDrawOverlay() {
    // The root takes ownership here; the class itself holds these two by plain pointers.
    rootNode->addChild(labelsLayer);
    rootNode->addChild(drawNode);
    QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, &DebugDrawOverlay::update));
}

void DebugDrawOverlay::setAutoDebugCamera(bool enabled) {
    autoDebugCamera = enabled;
    // Made at the first call, even one that disables. If the image can't be made, the pointer
    // stays null and the next call tries again.
    if (!debugFrame) {
        debugFrame = Scale9Sprite::create(Screens::atlas, "debug_frame.png", 0.f);
        if (!debugFrame) return;
        debugFrame->setAnchorPoint({0, 0});
        rootNode->addChild(debugFrame);
    }
    debugFrame->setVisible(autoDebugCamera);
}

void DebugDrawOverlay::removeSpriteForDebugging(Sprite3D* sprite) {
    const auto found = std::find(debugSprites.begin(), debugSprites.end(), sprite);
    // One entry goes for each call, and a sprite that isn't listed is ignored.
    if (found != debugSprites.end()) debugSprites.erase(found);
}

void DebugDrawOverlay::update(float) {
    // Checked in each frame, so the root is also put back after something has taken it off.
    if (!rootNode->getParent()) WindowManager::instance()->addOverlay(rootNode, 0);
    labelsLayer->removeAllChildren();
    drawNode->clear();
    // The getter may be unset or may return null; either way the screen's own shapes are still
    // drawn.
    if (const Camera* camera = cameraGetter.isValid() ? cameraGetter.call() : nullptr) drawWorld(*camera);
    drawScreen();
}

void DebugDrawOverlay::drawWorld(const Camera& camera) {
    const auto project = [&](const Vec3& point) { return GameUtils::getWorldToScreenCenter(point, camera); };
    const auto segment = [&](Vec3 from, Vec3 to, Color4F color) { drawLine(project(from), project(to), color); };

    for (const Sprite3D* sprite : debugSprites) {
        DebugAABB box;
        // Asked anew in each frame, so the box follows a sprite that moves.
        box.aabb = sprite->getAABB();
        box.draw(segment);
    }

    const auto isGone = [](const std::weak_ptr<DebugShape3d>& shape) { return shape.expired(); };
    // Done before the drawing, as drawLiving goes by index and the list must not shrink under it.
    shapes3d.erase(std::remove_if(shapes3d.begin(), shapes3d.end(), isGone), shapes3d.end());
    drawLiving(shapes3d, segment);

    drawLiving(labels3d, [&](Vec3 from, Vec3 to, Color4F color, std::string text, float scale) {
        Vec2 left = project(from);
        Vec2 right = project(to);
        if (left.x > right.x) std::swap(left, right);  // never upside down
        Label* label = addLabel(left, right, text, scale);
        if (label) label->setColor({toByte(color.r), toByte(color.g), toByte(color.b)});
    });
}

void DebugDrawOverlay::drawScreen() {
    drawLiving(labels2d, [&](Vec2 from, Vec2 to, Color4F color, std::string text, float scale) {
        Label* label = addLabel(from, to, text, scale);
        if (label) label->setTextColor({toByte(color.r), toByte(color.g), toByte(color.b), toByte(color.a)});
    });
    drawLiving(shapes2d, [&](Vec2 from, Vec2 to, Color4F color) {
        // The points come in world coordinates. The labels' layer serves for the conversion
        // because it and the line node are both untransformed children of the root.
        drawLine(labelsLayer->convertToNodeSpace(from), labelsLayer->convertToNodeSpace(to), color);
    });
}

void DebugDrawOverlay::drawLine(const Vec2& from, const Vec2& to, const Color4F& color) {
    // One end without a place drops the whole line; it isn't cut short.
    if (isFinite(from) && isFinite(to)) drawNode->drawLine(from, to, color);
}

// Standing on the middle of the segment. Null without a place or a font.
Label* DebugDrawOverlay::addLabel(const Vec2& from, const Vec2& to, const std::string& text, float scale) {
    Label* label = isFinite(from) && isFinite(to) ? Label::create(FONT_RUBCB_58, text) : nullptr;
    if (!label) return nullptr;
    label->setAnchorPoint({0.5f, 0});
    label->setPosition((from + to) * 0.5f);
    label->setScale(scale);
    // atan2 counts radians anticlockwise, while the node turns clockwise in degrees, hence the
    // minus: from (0, 0) to (10, 10) gives -45, a text that climbs to the right. Two equal points
    // give 0.
    label->setRotation(static_cast<float>(-180.0 * std::atan2(to.y - from.y, to.x - from.x) / M_PI));
    labelsLayer->addChild(label);
    return label;
}
