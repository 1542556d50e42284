#pragma once

#include <map>

#include "GameLogic/Tutorial/TutorialProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

class Amf;

// How far the user has come in each tutorial; UserController owns it. A group is active between its start and its
// finish, and only one at a time.
class TutorialController : public QKCallableProtocol {
public:
    // From the user data; tells nobody. Each reconnect brings them, and they may lack what this device has reached.
    void update(const Amf& steps);
    void forgetReached() { reached.clear(); }  // what the server lacks by now, it never hears of: its word counts

    TutorialStep getStep(TutorialGroup group) const;
    bool isGroupActive(TutorialGroup group) const;
    bool isGroupFinished(TutorialGroup group) const { return getStep(group) == kTutorialFinished; }
    bool isAnyActive() const;
    TutorialGroup getActiveGroup() const;  // or kNoTutorialGroup

    // A local step isn't saved on the server: the next start goes on from the last one that was.
    void switchStep(TutorialGroup group, TutorialStep step, bool onlyLocal);

private:
    using Steps = std::map<TutorialGroup, TutorialStep>;

    Steps progress;
    Steps reached;  // by switchStep: local steps, and those that the server may not have heard of
};
