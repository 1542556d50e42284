#pragma once

#include <map>
#include <vector>

#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

// The boosters that the user has; UserController owns it.
class BusterController : public QKCallableProtocol, public ServerProtocol {
public:
    BusterController();
    void update(const Amf& boosters);  // from the user data; tells nobody

    int getBusterCount(int busterId) const;
    bool isEnough(const std::vector<int>& busterIds) const;  // he has one of each, however often it is named

    // These tell BusterProtocol. A count stops at 0.
    void addBuster(int busterId, int amount);
    void spendBusters(const std::vector<int>& busterIds);
    void requestBuy(int busterId);  // pays and adds one at once, without waiting for the server

private:
    std::map<int, int> counts;  // by id
};
