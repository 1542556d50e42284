#pragma once

#include <string>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Event.h"
#include "engine/Node.h"

// The hint of one tutorial step: a layout above all windows, whose node "tapZone" lies over what the player is to tap.
// The window manager's overlay layer owns it, and there is at most one. It removes itself and tells nobody.
class TutorialOverlay : public engine::Node, public QKCallableProtocol {
public:
    enum class PassTouchMode : int {
        Swallow = 0,        // only a whole tap on the zone counts: it is played again for what lies below its centre
        PassInTapZone = 1,  // a touch that begins in the zone goes through, so that it can become a drag
        PassAll = 2,        // any touch goes through; only in this mode do keys, too
    };

    // Null, and reported, while another one is shown or when the layout can't be loaded.
    static TutorialOverlay* show(const std::string& layout, PassTouchMode mode);
    static bool anyExist();

    static TutorialOverlay* create(const std::string& layout, PassTouchMode mode);
    ~TutorialOverlay() override;
    using Node::init;
    bool init(const std::string& layoutFile, PassTouchMode mode);

    void onClick();  // goes, and relays the tap

private:
    void listenToTouches();
    void stopKeys();
    void stopListening(engine::RefPtr<engine::EventListener>& listener);
    bool onTouchBegan(const engine::Touch* touch);
    void onTouchEnded(const engine::Touch* touch);
    bool isInTapZone(const engine::Touch* touch) const;

    engine::Node* tapZone = nullptr;                      // in our tree; null only in the mode PassAll
    engine::RefPtr<engine::EventListener> touchListener;  // null once a tap is accepted
    engine::RefPtr<engine::EventListener> keyboardListener;
    PassTouchMode passMode = PassTouchMode::Swallow;
    bool touchBeganInTapZone = false;  // the latest one
};
