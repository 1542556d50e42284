/*
 * Decides for one button whether a point of the world touches it, and moves its pressed state
 * accordingly. A move first asks the regions that clip the button, those of the controller's owner
 * and of the owner's ancestors, then the regions of the managing controllers, and last the
 * button's own rectangle. The pressed state guards the feedback, so a point that repeats the same
 * answer calls neither pushButton nor releaseButton again.
 */
#include "UIExtensions/GameButtons/AButton.h"

#include <cmath>

#include "UIExtensions/GameButtons/ButtonsController.h"
#include "UIExtensions/TableView/TableViewDataSource.h"

using namespace engine;

namespace {

bool isInRegionsOfManagers(const ButtonsController& controller, const Vec2& point) {
    constexpr int maxManagers = 11;  // controllers may manage each other in a ring
    const ButtonsController* manager = controller.getManagingController();
    for (int asked = 0; manager && asked < maxManagers; ++asked) {
        if (manager->getTarget() && !manager->getTarget()->isTouchAtRegion(point)) return false;
        // A controller may be its own manager; there is nothing further up to ask.
        if (manager->getManagingController() == manager) break;
        manager = manager->getManagingController();
    }
    return true;
}

}  // namespace

AButton::AButton() {
    Node::setCascadeColorEnabled(true);
    Node::setCascadeOpacityEnabled(true);
    Node::setAnchorPoint({0.5f, 0.5f});
}

// The cast is undefined outside the range of int, and NaN fails the comparison, so both give 0;
// -3.7 gives -3.
int AButton::wholePoints(float length) { return std::fabs(length) < 2147483648.f ? static_cast<int>(length) : 0; }

const Size& AButton::getContentSize() {
    wholeSize = Size(static_cast<float>(getWidth()), static_cast<float>(getHeight()));
    return wholeSize;
}

void AButton::playClickSound() {
    if (clickSound) clickSound(this);
}

void AButton::playDefaultClickSound() {
    if (defaultClickSound) defaultClickSound(this);
}

bool AButton::isTouchAtButton(const Vec2& point) const {
    if (!getParent()) return false;
    const Size size(static_cast<float>(getWidth()), static_cast<float>(getHeight()));
    const Vec2& anchor = getAnchorPoint();
    // From the position to the rectangle's origin: a 40 by 20 button at (100, 50) with its anchor
    // in the middle starts at (80, 40).
    Rect rect(getPosition() - Vec2(anchor.x * size.width, anchor.y * size.height), size);
    rule(rect);
    return rect.containsPoint(getParent()->convertToNodeSpaceAR(point));
}

bool AButton::isTouchAtParentVisiblePart(const Vec2& point) const {
    const auto* controller = dynamic_cast<const ButtonsController*>(getParent());
    // The buttons of a table's cell belong to its data source, but it is the table that clips them.
    if (controller && dynamic_cast<TableViewDataSource*>(controller->getTarget())) {
        controller = controller->getManagingController();
    }
    ButtonsProtocol* owner = controller ? controller->getTarget() : nullptr;
    if (!owner || !owner->isTouchAtRegion(point)) return false;

    const auto* ownerNode = dynamic_cast<Node*>(owner);
    // The owner itself was asked above, so the walk starts at its parent.
    for (Node* node = ownerNode ? ownerNode->getParent() : nullptr; node; node = node->getParent()) {
        auto* region = dynamic_cast<ButtonsProtocol*>(node);
        if (region && !region->isTouchAtRegion(point)) return false;
    }
    return true;
}

AButton::StateChange AButton::processTouchMove(const Vec2& point) {
    const auto* controller = dynamic_cast<const ButtonsController*>(getParent());
    // Where the button is clipped away, nothing changes: a pushed button stays pushed for now.
    if (!controller || !isTouchAtParentVisiblePart(point)) return Unchanged;
    if (!isInRegionsOfManagers(*controller, point) || !isTouchAtButton(point)) return processRelease(point);
    if (isPushed) return Unchanged;
    isPushed = true;
    pushButton();
    return Pushed;
}

AButton::StateChange AButton::processRelease(const Vec2&) {
    if (!isPushed) return Unchanged;
    // Cleared before the feedback, so a call that comes back from it finds nothing to release.
    isPushed = false;
    releaseButton();
    return Released;
}
