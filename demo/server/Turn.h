#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "QK/AMF/Amf.h"

namespace demo {

class Store;

// The world as the game's rules see it, for one request or one tick. What they change and push takes effect together
// when they return, and not at all when they throw. One turn runs at a time.
class Turn {
public:
    Turn(Store& store, double now, std::vector<int> onlineUsers);

    const double now;                    // the server's time, in seconds since 1970
    const std::vector<int> onlineUsers;  // by rising id

    // Records to read and to change in place; they stay where they are for the whole turn.
    Amf& user(int id);  // of a registered user
    Amf& world();       // what belongs to no single user

    // Sends an event, {ec: code, ...}, after the answer. A user who is not online misses it: he gets his whole
    // record when he comes back.
    void push(int userId, const Amf& event);
    void resendUserInfo(int userId) { outdated.insert(userId); }  // the last event that he gets from this turn

    // For whoever runs the turn.
    void save();
    const std::map<int, Amf>& pushed() const { return events; }
    const std::set<int>& outdatedUsers() const { return outdated; }

private:
    struct Record {
        Amf value;
        std::string stored;  // its bytes when the turn began
    };

    Store& store;
    std::map<int, Record> records;  // those asked for, by id
    std::map<int, Amf> events;      // a list for each user
    std::set<int> outdated;
};

}  // namespace demo
