/*
 * Keeps the campaign's points by id and, beside them, an index from num to id that gives the order
 * of play. The index is rebuilt together with the points, and a shift walks along it, so gaps
 * between the nums don't matter.
 */
#include "GameLogic/Map/MapHolder.h"

#include <algorithm>

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

MapHolder::MapHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void MapHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section == "mapPoints") {
        points = readArticles<MapPointArticle>(*data);
        passOrder.clear();
        // The ids come in ascending order and emplace ignores a num that is already there, so the
        // lowest id represents a shared num.
        for (const auto& [pointId, point] : points) passOrder.emplace(point.num, pointId);
    } else if (section == "mapSettings") {
        loosePointCnt = data->at("loosePointCnt").intValue();
    }
}

const MapPointArticle& MapHolder::getPoint(int id) const { return findArticle(points, id, nullMapPointArticle); }

const MapPointArticle& MapHolder::getPointWithOrderShift(int id, int shift) const {
    if (passOrder.empty()) return nullMapPointArticle;
    const int num = getPoint(id).num;
    if (num == 0) return getPoint(passOrder.begin()->second);

    auto place = passOrder.find(num);  // every point's num is there
    // At most one of the two loops runs. With nums 10, 20 and 30, a shift of 5 from 10 stops at
    // 30, and a shift of -1 stays at 10.
    for (; shift > 0 && std::next(place) != passOrder.end(); --shift) ++place;
    for (; shift < 0 && place != passOrder.begin(); ++shift) --place;
    return getPoint(place->second);
}

int MapHolder::getLastPoint() const { return passOrder.empty() ? 0 : passOrder.rbegin()->second; }

int MapHolder::getPointPassOrder(int id) const {
    const int num = getPoint(id).num;
    // Counts the points and not the index, so points that share a num are each counted.
    const auto comesBefore = [num](const auto& point) { return point.second.num < num; };
    return static_cast<int>(std::count_if(points.begin(), points.end(), comesBefore));
}
