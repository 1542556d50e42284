#pragma once

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Node.h"

// The incoming call of an invitation: a tab at the left edge of the screen that opens the invitation's window. Its
// origin belongs in the centre of the screen. CoopUIController decides when there is one.
class CoopInviteOverlay : public engine::Node, public QKCallableProtocol {
public:
    static CoopInviteOverlay* create();
    bool init() override;

    void onClick();  // may destroy us
};
