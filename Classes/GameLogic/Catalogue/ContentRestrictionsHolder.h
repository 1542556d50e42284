#pragma once

#include <functional>
#include <map>

#include "GameLogic/Catalogue/ContentRestriction.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// Which content this user gets, and when. At login the server says in which restriction groups he is; two of the groups
// mark the sides of an A/B test. Only a user on one side of it has files held back or loaded in the background.
class ContentRestrictionsHolder : public QKSingleton<ContentRestrictionsHolder>, public UpdateStaticAmfProtocol {
public:
    enum TestRole : int {
        ROLE_NONE = 0,
        ROLE_A = 1,
        ROLE_B = 2,
    };
    enum FileQueue : int {
        QUEUE_UNRESTRICTED = 0,  // no test role, or the file is in no group: in the foreground
        QUEUE_RED = 1,           // in the foreground
        QUEUE_YELLOW = 2,        // in the background
        QUEUE_GRAY = 3,          // held back
    };

    ContentRestrictionsHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    // The login's side
    void clearResolvedAtStartRestrictions();  // forgets the role, too, but not the two ids
    void setABTestIsARestrictionId(int groupId);
    void setABTestIsBRestrictionId(int groupId);
    void loginRestrictionReceived(const Amf& results);  // {"group id": 0 or 1}
    void addResolvedAtStartRestrictions(int groupId, bool granted);
    void updateABTestUserRole();

    // The loader's side. A negative id: the file has no such group.
    FileQueue resolveCurrentFileQueue(int redGroupId, int yellowGroupId) const;
    bool yellowQueueLoadWithRedQueue() const { return abTestUserRole == ROLE_B; }

    // The server's results stand for the whole session: nothing is judged again, and the callback is only kept.
    void updateContentRestrictions() {}
    void updateContentRestrictionsWithForegroundQueueFinishedCallback(std::function<void()> callback);

    TestRole getABTestUserRole() const { return abTestUserRole; }
    const std::map<int, ContentRestriction>& getRestrictionGroups() const { return restrictionGroups; }

private:
    static constexpr int kNotSet = -1;

    bool isGranted(int groupId, bool ifUnresolved) const;

    TestRole abTestUserRole = ROLE_NONE;
    std::map<int, bool> resolvedAtStartRestrictions;  // by group id: whether the server puts the user into it
    std::map<int, ContentRestriction> restrictionGroups;
    std::function<void()> foregroundQueueFinishedCallback;
    int abTestIsARestrictionId = kNotSet;
    int abTestIsBRestrictionId = kNotSet;
};
