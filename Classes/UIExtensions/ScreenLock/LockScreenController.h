#pragma once

#include <unordered_map>
#include <unordered_set>

#include "QK/QKCallManager/QKFunctor.h"
#include "QK/QKSingleton.h"
#include "UIExtensions/ScreenLock/ScreenLocker.h"
#include "engine/Node.h"

// Switches all touches and keys off while anybody waits, and shows the loading circle above all windows when a wait
// lasts. Requests do not add up: one call withdraws all that an owner has made of that kind. Main thread only.
class LockScreenController : public QKSingleton<LockScreenController>, public QKCallableProtocol {
public:
    ~LockScreenController() override;  // leaves the input as it is

    // The input goes off at once, and the circle comes after the delay, in seconds. Asking again moves that moment.
    void showLoadingCircle(ScreenLocker* owner, float delay);
    void hideLoadingCircle(ScreenLocker* owner);
    bool hasCircleRequest(ScreenLocker* owner) const { return circleRequests.count(owner) > 0; }
    bool isCircleShown() const { return loadingCircle; }

    void lockScreen(ScreenLocker* owner);  // without a circle
    void unlockScreen(ScreenLocker* owner);

    void reset();  // forgets all owners

    void checkLoadingCircle();
    void checkLockScreen();

private:
    static void logLock(const char* sign, const ScreenLocker* owner);
    void addCircle();
    void removeCircle();
    void checkAgainWithin(double seconds);

    engine::RefPtr<engine::Node> loadingCircle;                // while it is shown
    std::unordered_map<ScreenLocker*, double> circleRequests;  // when each is due, by the wall clock
    std::unordered_set<ScreenLocker*> lockOwners;
    QKFunctorT<void> checkFunctor;  // the call of checkLoadingCircle that was queued last
};
