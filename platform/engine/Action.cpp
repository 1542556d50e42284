#include "engine/Action.h"

namespace engine {

bool IntervalAction::initWithDuration(float seconds) {
    duration = seconds;
    return true;
}
void IntervalAction::startWithTarget(Node* node) { Action::startWithTarget(node); }
void IntervalAction::step(float) {}
float IntervalAction::unusedTime(float dt) const { return dt; }

void ActionManager::addAction(Action*, Node*) {}
void ActionManager::removeAction(Action*) {}
void ActionManager::removeAllActionsFromTarget(Node*) {}
Action* ActionManager::getActionByTag(int, const Node*) const { return nullptr; }
void ActionManager::update(float) {}

}  // namespace engine
