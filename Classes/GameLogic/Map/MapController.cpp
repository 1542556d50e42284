/*
 * Tracks how often the user has won each campaign point and where he stands, and works out from
 * that which point he fights next. MapHolder supplies the order of the points. The user data sets
 * the counts, the standing and the rotation point, and pointFightFinished moves them on after each
 * fight.
 */
#include "GameLogic/Map/MapController.h"

#include <algorithm>

#include "GameLogic/AdminData.h"
#include "GameLogic/Map/MapHolder.h"
#include "QK/Debug/QKLog.h"

void MapController::updateMap(const Amf& map) {
    // The server's count replaces ours instead of being added to it.
    forEachNumbered(map.at("points"),
                    [&](int pointId, const Amf& point) { captureCounts[pointId] = point.at("count").intValue(); });
    nextRotationPoint = map.at("nextRotationPoint").intValue();
    lastPoint = map.at("lastPoint").intValue();
}

void MapController::pointFightFinished(int pointId, bool win, int rotationPoint) {
    if (win) {
        addTo(captureCounts, pointId, 1);
        lastPoint = pointId;
    } else if (const int furthest = getMaxCapturedPoint(); furthest > 0 && !inRotationMode()) {
        // From the furthest point, not from the one fought: losing again and again sets him back only once.
        const MapHolder& campaign = *MapHolder::instance();
        // The difference is the setback with its sign turned. If the furthest point is the 7th and
        // the setback is 2, he then stands at the 5th and fights the 6th next.
        lastPoint = campaign.getPointWithOrderShift(furthest, wrappingDifference(0, campaign.getLoosePointCnt())).id;
    }

    if (!inRotationMode()) return;  // this very win may have begun it
    QK_ASSERT(rotationPoint > 0, "next rotation point is not set!");
    nextRotationPoint = rotationPoint;
}

const MapPointArticle& MapController::getPointToFight() const {
    const MapHolder& campaign = *MapHolder::instance();
    if (!inRotationMode()) return campaign.getPointWithOrderShift(lastPoint, 1);
    QK_ASSERT(nextRotationPoint > 0, "next rotation point is not set");
    return campaign.getPoint(nextRotationPoint);
}

bool MapController::isPointCaptured(int pointId) const { return valueOrZero(captureCounts, pointId) != 0; }

int MapController::getNumCapturedPoints() const {
    int wins = 0;
    for (const auto& [pointId, count] : captureCounts) wins = wrappingSum(wins, count);
    return wins;
}

int MapController::getMaxCapturedPoint() const {
    const MapHolder& campaign = *MapHolder::instance();
    const auto comesBefore = [&](const auto& a, const auto& b) {
        return campaign.getPoint(a.first).num < campaign.getPoint(b.first).num;
    };
    // A point that the catalogue lacks has num 0 and so ranks below those numbered from 1. Of
    // points with equal num, max_element keeps the first, which is the one with the lowest id.
    const auto furthest = std::max_element(captureCounts.begin(), captureCounts.end(), comesBefore);
    return furthest == captureCounts.end() ? 0 : furthest->first;
}

// Worked out at each call and not stored: if the catalogue comes again with a new last point, the
// mode ends until that one is won too.
bool MapController::inRotationMode() const { return isPointCaptured(MapHolder::instance()->getLastPoint()); }
