#pragma once

#include <map>

#include "GameLogic/Map/MapPointArticle.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

// The user's way through the campaign; UserController owns it. He fights the point after the one at which he stands: a
// win moves him there, a loss sets him back. Once he has won the map's last point he is in rotation mode, and the
// server names each next point.
class MapController : public QKCallableProtocol, public ServerProtocol {
public:
    void updateMap(const Amf& map);  // from the user data; points that it doesn't name keep their counts
    void pointFightFinished(int pointId, bool win, int rotationPoint);

    const MapPointArticle& getPointToFight() const;  // of id 0 when there is none
    bool isPointCaptured(int pointId) const;
    int getNumCapturedPoints() const;  // wins: a point won three times counts three
    int getMaxCapturedPoint() const;   // id of the furthest point with a count, even of 0; 0 when there is none
    bool inRotationMode() const;

private:
    std::map<int, int> captureCounts;  // wins by point id
    int nextRotationPoint = 0;         // id; 0: not set
    int lastPoint = 0;                 // id of the point at which he stands; 0: before the first
};
