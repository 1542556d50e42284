#pragma once

#include <cstdint>

#include "QK/QKSingleton.h"
#include "engine/Event.h"

// Counts the touches that begin within one frame, so that a second finger which lands with the first presses nothing.
// It must exist before the touch that it is asked about; the first buttons controller makes it. Main thread only.
class TouchCountManager : public QKSingleton<TouchCountManager> {
public:
    TouchCountManager();

    void registerInDispatcher();  // for good; a second call adds nothing

    bool isNotFirstTouch() const { return touchCount > 1; }  // the touch that is beginning has been counted already
    void newTouch() { ++touchCount; }
    void resetTouch() { touchCount = 0; }

private:
    uint32_t touchCount = 0;                             // since the last drawn frame
    engine::TouchListener* touchListener = nullptr;      // the dispatcher's
    engine::EventListener* afterDrawListener = nullptr;  // the dispatcher's
};
