#include "engine/Event.h"

namespace engine {

Touch* Touch::create() {
    return createAutoreleased<Touch>([](Touch*) { return true; });
}
void Touch::setTouchInfo(int, float, float) {}
Vec2 Touch::getLocation() const { return place; }
Vec2 Touch::getPreviousLocation() const { return previous; }
Vec2 Touch::getStartLocation() const { return start; }

void EventTouch::setTouches(const std::vector<Touch*>&) {}
std::vector<Touch*> EventTouch::getTouches() const { return {touches.begin(), touches.end()}; }

TouchListener* TouchListener::create() {
    return createAutoreleased<TouchListener>([](TouchListener*) { return true; });
}
KeyListener* KeyListener::create() {
    return createAutoreleased<KeyListener>([](KeyListener*) { return true; });
}

void EventDispatcher::addFixedListener(EventListener*, int, Node*) {}
void EventDispatcher::addSceneListener(EventListener*, Node*) {}
EventListener* EventDispatcher::addCustomListener(const std::string&, std::function<void(Event*)>) { return nullptr; }
void EventDispatcher::removeListener(EventListener*) {}
void EventDispatcher::removeListenersOf(Node*) {}
void EventDispatcher::setPriority(EventListener*, int) {}
void EventDispatcher::dispatchEvent(Event*) {}
void EventDispatcher::dispatchCustomEvent(const std::string&) {}

}  // namespace engine
