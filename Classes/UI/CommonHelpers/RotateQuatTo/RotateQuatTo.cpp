/*
 * Turns a node by slerp from the rotation it had at the start to a goal. The goal is either stored
 * once, or fetched from the provider before each step.
 */
#include "UI/CommonHelpers/RotateQuatTo/RotateQuatTo.h"

#include "engine/Node.h"

using namespace engine;

RotateQuatTo* RotateQuatTo::create(double seconds, const Quaternion& rotation) {
    return createAutoreleased<RotateQuatTo>(
        [&](RotateQuatTo* action) { return action->initWithDuration(seconds, rotation); });
}

RotateQuatTo* RotateQuatTo::create(double seconds, const Provider& provider) {
    return createAutoreleased<RotateQuatTo>(
        [&](RotateQuatTo* action) { return action->initWithDuration(seconds, provider); });
}

bool RotateQuatTo::initWithDuration(double seconds, const Quaternion& rotation) {
    toQuat = rotation;
    return IntervalAction::initWithDuration(static_cast<float>(seconds));
}

bool RotateQuatTo::initWithDuration(double seconds, const Provider& provider) {
    quatProvider = provider;
    return IntervalAction::initWithDuration(static_cast<float>(seconds));
}

void RotateQuatTo::startWithTarget(Node* node) {
    IntervalAction::startWithTarget(node);
    // Read at the start, not at creation, so turns made in between are taken into account.
    fromQuat = node->getRotationQuat();
}

void RotateQuatTo::update(float t) {
    // The start stays fixed while the goal may move; the steps bend towards it, and at t = 1 the
    // node has the provider's newest answer.
    if (quatProvider) toQuat = quatProvider();
    if (target) target->setRotationQuat(Quaternion::slerp(fromQuat, toQuat, t));
}
