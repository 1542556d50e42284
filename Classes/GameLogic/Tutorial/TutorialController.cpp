/*
 * Keeps the steps in two maps: the getters answer from progress, while reached remembers what
 * switchStep has set. Server data rebuilds progress and lays reached over it, so data that lags
 * behind can't throw the user back. switchStep writes both before it tells the observers, who can
 * therefore already read the new step.
 */
#include "GameLogic/Tutorial/TutorialController.h"

#include <algorithm>

#include "GameLogic/AdminData.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"

void TutorialController::update(const Amf& steps) {
    progress.clear();
    forEachKeyed(steps, [&](const std::string& group, const Amf& step) {
        progress[TutorialGroup{readInt(group)}] = TutorialStep{step.intValue()};
    });
    // The higher number wins: 105 from the server and 107 reached here give 107. A finished group
    // stays finished, since 199 is above the steps, and a group the server lacks starts from 0.
    for (const auto& [group, step] : reached) progress[group] = std::max(progress[group], step);
}

TutorialStep TutorialController::getStep(TutorialGroup group) const {
    const auto found = progress.find(group);
    return found == progress.end() ? kTutorialNotStarted : found->second;
}

bool TutorialController::isGroupActive(TutorialGroup group) const {
    const TutorialStep step = getStep(group);
    return step != kTutorialNotStarted && step != kTutorialFinished;
}

bool TutorialController::isAnyActive() const { return isGroupActive(getActiveGroup()); }

TutorialGroup TutorialController::getActiveGroup() const {
    // The map is sorted, so the lowest active group is found first.
    for (const auto& [group, step] : progress) {
        if (isGroupActive(group)) return group;
    }
    return kNoTutorialGroup;
}

void TutorialController::switchStep(TutorialGroup group, TutorialStep step, bool onlyLocal) {
    const TutorialGroup active = getActiveGroup();
    if (active != kNoTutorialGroup && active != group) {
        qkAssertFailed(__FILE__, __func__, 57, "switch step to inactive group");
        return;
    }
    // Repeating the current step neither sends a request nor tells the observers again.
    if (getStep(group) == step) return;
    progress[group] = reached[group] = step;

    const int groupNumber = static_cast<int>(group);
    const int stepNumber = static_cast<int>(step);
    if (step == kTutorialFinished) {
        QK_LOG("TUTOR", "finish group: " << groupNumber);
    } else {
        QK_LOG("TUTOR", "switch group: " << groupNumber << " to step: " << stepNumber);
    }
    if (!onlyLocal) {
        ServerConnection::instance()->requestTemplate("rc", "setTutorialGroupStep", "group", groupNumber, "step",
                                                      stepNumber);
    }
    Observer<TutorialProtocol>::notify(this, &TutorialProtocol::updateTutorialStep, group, step);
}
