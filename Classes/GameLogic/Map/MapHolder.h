#pragma once

#include <map>

#include "GameLogic/Map/MapPointArticle.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// The campaign, from the sections "mapPoints" and "mapSettings". It is played in pass order, by ascending num. A
// reference that it gives is good until the points come again.
class MapHolder : public QKSingleton<MapHolder>, public UpdateStaticAmfProtocol {
public:
    MapHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const MapPointArticle& getPoint(int id) const;
    // So many places further on, or back, stopping at both ends. From an unknown point, or one whose num is 0: the
    // first point, whatever the shift.
    const MapPointArticle& getPointWithOrderShift(int id, int shift) const;
    int getLastPoint() const;             // its id; 0 without points
    int getPointPassOrder(int id) const;  // how many points come before it
    int getLoosePointCnt() const { return loosePointCnt; }

private:
    std::map<int, MapPointArticle> points;
    std::map<int, int> passOrder;  // ids by num; of points with one num, the lowest id
    int loosePointCnt = 0;         // places by which a lost fight sets the user back
};
