/*
 * Sorts files into load queues by the group results that the login delivers. The results and the
 * two test group ids may come in either order, because both setters and loginRestrictionReceived
 * work out the role again; resolveCurrentFileQueue then reads the role and the results. The groups
 * from the admin data are kept beside this and take no part in the decision.
 */
#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"

ContentRestrictionsHolder::ContentRestrictionsHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void ContentRestrictionsHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section != "restrictionGroups") return;
    restrictionGroups.clear();
    forEachNumbered(*data, [&](int groupId, const Amf& record) { restrictionGroups.try_emplace(groupId, record); });
}

void ContentRestrictionsHolder::clearResolvedAtStartRestrictions() {
    resolvedAtStartRestrictions.clear();
    abTestUserRole = ROLE_NONE;
}

void ContentRestrictionsHolder::setABTestIsARestrictionId(int groupId) {
    abTestIsARestrictionId = groupId;
    updateABTestUserRole();
}

void ContentRestrictionsHolder::setABTestIsBRestrictionId(int groupId) {
    abTestIsBRestrictionId = groupId;
    updateABTestUserRole();
}

void ContentRestrictionsHolder::loginRestrictionReceived(const Amf& results) {
    forEachNumbered(results, [&](int groupId, const Amf& result) {
        addResolvedAtStartRestrictions(groupId, result.intValue() != 0);
    });
    // Once, after the last result, as the role depends on two of them. Earlier results stay unless
    // they are named again.
    updateABTestUserRole();
}

// Leaves the role alone: whoever adds results singly has to call updateABTestUserRole afterwards.
void ContentRestrictionsHolder::addResolvedAtStartRestrictions(int groupId, bool granted) {
    resolvedAtStartRestrictions[groupId] = granted;
    QK_LOG("CONTENT", "Server solved content restriction id = " << groupId << " \"" << granted << "\"");
}

void ContentRestrictionsHolder::updateABTestUserRole() {
    abTestUserRole = ROLE_NONE;
    if (abTestIsARestrictionId == kNotSet || abTestIsBRestrictionId == kNotSet) return;
    // Without an answer from the server the user counts as outside the group. Being in both groups
    // or in neither gives no role.
    const bool inA = isGranted(abTestIsARestrictionId, false);
    const bool inB = isGranted(abTestIsBRestrictionId, false);
    if (inA != inB) abTestUserRole = inA ? ROLE_A : ROLE_B;
}

ContentRestrictionsHolder::FileQueue ContentRestrictionsHolder::resolveCurrentFileQueue(int redGroupId,
                                                                                        int yellowGroupId) const {
    if (abTestUserRole == ROLE_NONE || (redGroupId < 0 && yellowGroupId < 0)) return QUEUE_UNRESTRICTED;
    // Only the server's "no" holds a file back.
    if (redGroupId >= 0 && isGranted(redGroupId, true)) return QUEUE_RED;
    // Red denied and yellow unanswered gives yellow; red denied and no yellow group (-1) gives
    // gray. When both are open, red has already won.
    if (yellowGroupId >= 0 && isGranted(yellowGroupId, true)) return QUEUE_YELLOW;
    return QUEUE_GRAY;
}

void ContentRestrictionsHolder::updateContentRestrictionsWithForegroundQueueFinishedCallback(
    std::function<void()> callback) {
    foregroundQueueFinishedCallback = std::move(callback);
}

bool ContentRestrictionsHolder::isGranted(int groupId, bool ifUnresolved) const {
    const auto found = resolvedAtStartRestrictions.find(groupId);
    return found == resolvedAtStartRestrictions.end() ? ifUnresolved : found->second;
}
