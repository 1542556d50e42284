#pragma once

#include "UIExtensions/UiScrollView2/InertialSoftBoundedValue.h"
#include "engine/Geometry.h"

enum class ScrollingDirection { HORIZONTAL, VERTICAL, BOTH };

inline bool scrollsX(ScrollingDirection direction) { return direction != ScrollingDirection::VERTICAL; }
inline bool scrollsY(ScrollingDirection direction) { return direction != ScrollingDirection::HORIZONTAL; }

// The two axes of a scroll view together. Each function leaves an axis alone along which the view does not scroll.

// X is free from view width - content width to 0. Y is free from -content height (the start) to -view height. The
// rubber bands are that part of the view wide which the margin factor says.
void initializeSoftBoundedXY(InertialSoftBoundedValue& x, InertialSoftBoundedValue& y, const engine::Size& viewSize,
                             const engine::Size& contentSize, ScrollingDirection direction, double marginFactor,
                             double velocityWindow, double friction);
void setContentOffsetSoftBondedXY(InertialSoftBoundedValue& x, InertialSoftBoundedValue& y,
                                  ScrollingDirection direction, const engine::Vec2& offset);
void moveStartSoftBondedXY(InertialSoftBoundedValue& x, InertialSoftBoundedValue& y, ScrollingDirection direction);
void moveSoftBondedXY(InertialSoftBoundedValue& x, InertialSoftBoundedValue& y, ScrollingDirection direction,
                      const engine::Vec2& delta);
void moveEndSoftBondedXY(InertialSoftBoundedValue& x, InertialSoftBoundedValue& y, ScrollingDirection direction);
double getCurrentMoveDistanceSquaredSoftBondedXY(const InertialSoftBoundedValue& x, const InertialSoftBoundedValue& y,
                                                 ScrollingDirection direction);
void updateSoftBondedXY(InertialSoftBoundedValue& x, InertialSoftBoundedValue& y, ScrollingDirection direction,
                        double dt);
