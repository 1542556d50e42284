/*
 * Counts touches as they begin and sets the count back to zero after each drawn frame, using two
 * listeners on the engine's dispatcher.
 */
#include "UIExtensions/GameButtons/TouchCountManager.h"

#include "engine/Director.h"

using namespace engine;

namespace {

constexpr int beforeAllListeners = -100500;

}  // namespace

TouchCountManager::TouchCountManager() { registerInDispatcher(); }

void TouchCountManager::registerInDispatcher() {
    EventDispatcher* dispatcher = Director::getInstance()->getEventDispatcher();
    if (!touchListener) {
        touchListener = TouchListener::create();
        touchListener->onTouchBegan = [this](Touch*, Event*) {
            newTouch();
            // Refusing the touch leaves it free for the buttons.
            return false;
        };
        // Lower fixed priorities are called sooner, so the count is up to date before later
        // listeners ask for it.
        dispatcher->addFixedListener(touchListener, beforeAllListeners);
    }
    if (!afterDrawListener) {
        afterDrawListener = dispatcher->addCustomListener(Director::EVENT_AFTER_DRAW, [this](Event*) { resetTouch(); });
    }
}
