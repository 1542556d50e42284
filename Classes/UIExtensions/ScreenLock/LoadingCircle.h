#pragma once

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "UIExtensions/ScreenLock/ScreenLocker.h"
#include "engine/Node.h"

class LoadingCircleWidget;

// A grey shade over the whole screen with a spinner on it. Its origin belongs in the centre of the screen.
class LoadingCircle : public engine::Node, public ScreenLocker, public QKCallableProtocol {
public:
    static LoadingCircle* create();
    LoadingCircle() { lockerType = &typeid(LoadingCircle); }
    bool init() override;

private:
    LoadingCircleWidget* spinner = nullptr;  // a child
};
