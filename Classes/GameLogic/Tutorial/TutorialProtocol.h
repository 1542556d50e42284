#pragma once

#include <cstdint>

#include "QK/Observer/BaseObserverProtocol.h"

// Numbers that the screens and the server agree on. The one tutorial is group 1, with the steps 101 to 112.
enum class TutorialGroup : int32_t {};
enum class TutorialStep : int32_t {};

constexpr TutorialGroup kNoTutorialGroup{0};
constexpr TutorialStep kTutorialNotStarted{0};
constexpr TutorialStep kTutorialFinished{199};

// Hears each step that a tutorial takes on this device, but not what the user data brings.
class TutorialProtocol : public BaseObserverProtocol {
public:
    virtual void updateTutorialStep(TutorialGroup group, TutorialStep step) = 0;
};
