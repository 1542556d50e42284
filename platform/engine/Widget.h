#pragma once

#include <functional>

#include "engine/Event.h"
#include "engine/Node.h"

namespace engine {

// A node that can be touched, and the base of all windows. It listens only once touches are enabled, and hears them
// only while it and all its ancestors are visible and all widgets above it are enabled.
class Widget : public Node {
public:
    static Widget* create();
    Widget();
    ~Widget() override;

    virtual void setEnabled(bool value) { enabled = value; }
    virtual bool isEnabled() const { return enabled; }
    virtual void setTouchEnabled(bool value);
    virtual bool isTouchEnabled() const { return listener; }
    void setSwallowTouches(bool value);  // on at first
    // Called with this widget when a touch that it claimed ends on it.
    void setClickListener(std::function<void(RefCounted*)> function) { clickListener = std::move(function); }

    virtual bool hitTest(const Vec2& world);
    // Only the defaults ask hitTest: a window without a size takes every touch.
    virtual bool onTouchBegan(Touch* touch, Event* event);
    virtual void onTouchMoved(Touch* touch, Event* event);
    virtual void onTouchEnded(Touch* touch, Event* event);
    virtual void onTouchCancelled(Touch* touch, Event* event);

private:
    bool canReact() const;

    bool enabled = true;
    bool swallowTouches = true;
    RefPtr<TouchListener> listener;  // registered while touches are enabled
    std::function<void(RefCounted*)> clickListener;
};

}  // namespace engine
