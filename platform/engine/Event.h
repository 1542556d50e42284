#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/Base.h"
#include "engine/Geometry.h"

namespace engine {

class Event;

// One finger. Places are points of the world, y up, unless told otherwise.
class Touch : public RefCounted {
public:
    static Touch* create();
    // In points of the view, y down. The first call sets the start and the previous place too.
    void setTouchInfo(int id, float x, float y);

    int getID() const { return id; }
    Vec2 getLocation() const;
    Vec2 getPreviousLocation() const;
    Vec2 getStartLocation() const;
    Vec2 getDelta() const { return getLocation() - getPreviousLocation(); }
    Vec2 getLocationInView() const { return place; }  // y down

private:
    int id = 0;
    bool placed = false;
    Vec2 place, previous, start;  // in the view, y down
};

class Event : public RefCounted {
public:
    void stopPropagation() { stopped = true; }
    bool isStopped() const { return stopped; }
    Node* getCurrentTarget() const { return currentTarget; }  // the node of the listener being called, or null

protected:
    friend class EventDispatcher;

    bool stopped = false;
    Node* currentTarget = nullptr;
};

class EventTouch : public Event {
public:
    enum Code { began, moved, ended, cancelled };

    void setEventCode(Code value) { code = value; }
    Code getEventCode() const { return code; }
    void setTouches(const std::vector<Touch*>& value);
    std::vector<Touch*> getTouches() const;

private:
    Code code = began;
    RefVector<Touch> touches;
};

class EventKey : public Event {
public:
    EventKey(int key, bool pressed) : key(key), pressed(pressed) {}

    const int key;  // 6 is Back, and Escape on a desktop
    const bool pressed;
};

class EventCustom : public Event {
public:
    explicit EventCustom(std::string name) : name(std::move(name)) {}

    const std::string name;
};

class EventListener : public RefCounted {
public:
    void setEnabled(bool value) { enabled = value; }
    bool isEnabled() const { return enabled; }

private:
    bool enabled = true;
};

class TouchListener : public EventListener {
public:
    static TouchListener* create();

    void setSwallowTouches(bool value) { swallowTouches = value; }  // claimed touches reach no later listener
    bool isSwallowTouches() const { return swallowTouches; }

    // Any of them may be empty. True from onTouchBegan claims the touch: only claimers hear what becomes of it.
    std::function<bool(Touch*, Event*)> onTouchBegan;
    std::function<void(Touch*, Event*)> onTouchMoved, onTouchEnded, onTouchCancelled;

private:
    friend class EventDispatcher;

    bool claims(int id) const;
    void drop(int id);

    bool swallowTouches = false;
    std::vector<int> claimed;  // touch ids
};

class KeyListener : public EventListener {
public:
    static KeyListener* create();

    std::function<void(int key, Event*)> onKeyPressed, onKeyReleased;
};

class CustomListener : public EventListener {
public:
    CustomListener(std::string name, std::function<void(Event*)> function)
        : name(std::move(name)), onEvent(std::move(function)) {}

    const std::string name;  // of the events it hears
    const std::function<void(Event*)> onEvent;
};

// Hands events to listeners: fixed priorities below 0 ascending, then the listeners of the running scene from the
// front-most node backwards, then fixed priorities from 0 up. Equal ones hear in order of registration. It holds a
// reference to each listener, none to nodes. Everything may change while an event is under way: removing and disabling
// act at once, adding and new priorities from the next event.
class EventDispatcher {
public:
    static constexpr int keyBack = 6;

    // Off: touches and keys are dropped, custom events still go out. Whoever misses the end of a touch that way hears
    // that it was cancelled, far off the screen, before the next touch or key.
    void setEnabled(bool value) { enabled = value; }
    bool isEnabled() const { return enabled; }

    void addFixedListener(EventListener* listener, int priority, Node* owner = nullptr);  // goes with its owner
    void addSceneListener(EventListener* listener, Node* node);                           // hears while node runs
    EventListener* addCustomListener(const std::string& name, std::function<void(Event*)> function);
    void removeListener(EventListener* listener);
    void removeListenersOf(Node* node);
    void setPriority(EventListener* listener, int priority);  // of a fixed one

    // Touches go out one at a time, each to all listeners.
    void dispatchEvent(Event* event);
    void dispatchCustomEvent(const std::string& name);

private:
    struct Entry {
        RefPtr<EventListener> listener;
        Node* node = nullptr;  // not retained: its destructor removes the entry
        bool fixed = true;
        int priority = 0;
        bool registered = true;  // an event under way may still hold the entry
    };
    using Entries = std::vector<std::shared_ptr<Entry>>;

    void add(EventListener* listener, Node* node, bool fixed, int priority);
    template <class Chosen>
    void remove(Chosen chosen);
    template <class Listener, class Chosen>
    Entries hearers(Chosen chosen) const;
    template <class Listener, class Call>
    void tell(const Entries& heard, Event* event, Call call);

    void dispatchTouches(EventTouch* event);
    void dispatchTouch(EventTouch* event, Touch* touch, const Entries& heard);
    void cancelLostTouches();

    bool enabled = true;
    Entries entries;            // in order of registration
    std::vector<int> lostEnds;  // ids of claimed touches that ended while the dispatcher was off
};

}  // namespace engine
