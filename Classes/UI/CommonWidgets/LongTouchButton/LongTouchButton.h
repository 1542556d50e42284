#pragma once

#include "QK/QKCallManager/QKFunctor.h"
#include "UIExtensions/GameButtons/ScaleButton.h"

// A button that calls its target's selector again and again while it is held: after half a second, then ten times a
// second, until the finger lifts or slides off. The click at the end of the touch comes besides, as with any button.
class LongTouchButton : public ScaleButton, public QKCallableProtocol {
public:
    static LongTouchButton* create(engine::Node* sprite, engine::RefCounted* target, engine::Selector selector);
    using ScaleButton::init;
    virtual bool init(engine::Node* sprite);

    void pushButton() override;
    void releaseButton() override;
    void setVisible(bool value) override;  // hiding releases it
    void processLongTouch();               // one repeat

private:
    void listenToMoves();
    bool releaseIfDeaf();  // whether it was held, and is no longer
    void repeatAfter(float seconds);
    void stopRepeating();

    QKFunctorT<void> repeatFunctor;  // empty while it is not held
    int lastFinger = 0;              // that came down, anywhere
    int holdingFinger = 0;           // the one that holds it
};
