/*
 * Passes each scroll step on to the axes along which the view moves, so that callers need not tell
 * the directions apart. The bounds come first; then a drag runs as start, moves and end, and the
 * update per frame carries the values on. The state lives in the two axes that are passed in.
 */
#include "UIExtensions/UiScrollView2/SoftBoundedXY.h"

#include <algorithm>

using Axis = InertialSoftBoundedValue;

void initializeSoftBoundedXY(Axis& x, Axis& y, const engine::Size& viewSize, const engine::Size& contentSize,
                             ScrollingDirection direction, double marginFactor, double velocityWindow,
                             double friction) {
    if (scrollsX(direction)) {
        x.init(viewSize.width - contentSize.width, 0, viewSize.width * marginFactor, velocityWindow, friction);
    }
    if (scrollsY(direction)) {
        // Content shorter than the view narrows the range to one point: 300 in a view of 400 gives
        // -300 to -300, while 1000 gives -1000 to -400.
        const float shown = contentSize.height > 0 ? std::min(viewSize.height, contentSize.height) : viewSize.height;
        y.init(-contentSize.height, -shown, viewSize.height * marginFactor, velocityWindow, friction);
    }
}

void setContentOffsetSoftBondedXY(Axis& x, Axis& y, ScrollingDirection direction, const engine::Vec2& offset) {
    if (scrollsX(direction)) x.setValue(offset.x);
    if (scrollsY(direction)) y.setValue(offset.y);
}

void moveStartSoftBondedXY(Axis& x, Axis& y, ScrollingDirection direction) {
    if (scrollsX(direction)) x.moveStart();
    if (scrollsY(direction)) y.moveStart();
}

void moveSoftBondedXY(Axis& x, Axis& y, ScrollingDirection direction, const engine::Vec2& delta) {
    if (scrollsX(direction)) x.move(delta.x);
    if (scrollsY(direction)) y.move(delta.y);
}

void moveEndSoftBondedXY(Axis& x, Axis& y, ScrollingDirection direction) {
    if (scrollsX(direction)) x.moveEnd();
    if (scrollsY(direction)) y.moveEnd();
}

double getCurrentMoveDistanceSquaredSoftBondedXY(const Axis& x, const Axis& y, ScrollingDirection direction) {
    // An axis that does not scroll counts as 0, so a purely sideways finger never starts to drag a
    // vertical view.
    const double dx = scrollsX(direction) ? x.getMoveDistance() : 0;
    const double dy = scrollsY(direction) ? y.getMoveDistance() : 0;
    return dx * dx + dy * dy;
}

void updateSoftBondedXY(Axis& x, Axis& y, ScrollingDirection direction, double dt) {
    if (scrollsX(direction)) x.updateValue(dt);
    if (scrollsY(direction)) y.updateValue(dt);
}
