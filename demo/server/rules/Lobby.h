#pragma once

#include <list>

#include "server/rules/Account.h"
#include "server/rules/Search.h"

namespace demo {

// The co-op queue, as a view of the world's record for the length of a turn. It invites everybody who is free; the
// first to accept prepares, and when he confirms, the search becomes a fight in the accounts of both. Every wait has a
// deadline, so nobody depends on a partner who has gone.
//
// It tells all whom a change concerns, but for the user who asked for it: he has his answer. An operation that answers
// false has changed nothing.
class Lobby {
public:
    static constexpr int searchSeconds = 45;

    Lobby(const Catalogue& catalogue, Turn& turn);  // what has run out by now is over
    void close();                                   // sends the invitations that are due, and stores the searches

    Amf fightData(int userId);   // his search, preparation or co-op fight; of status 0 when he has none
    Amf inviteData(int userId);  // empty when he has no invitation

    bool queueIn(int userId, int pointId, const std::vector<int>& boosters);
    bool accept(int userId, int inviteId);
    bool reject(int userId, int inviteId);
    bool startFight(int helperId, const std::vector<int>& boosters, double paidAt);  // by his own clock
    bool leave(int userId);  // his search or preparation; false: he is in none
    void withdrawInvitation(int userId);

private:
    enum Status { None = 0, Searching = 1, Preparing = 2, Fighting = 3 };

    bool isOver(int end, int duration) const;
    void checkDeadlines(Search& search);
    void cancelOverdueFight(int userId);
    void dismissHelper(Search& search);
    void withdrawInvitations(Search& search);
    void remove(Search& search);

    Search* searchOf(int userId);  // as its owner or helper; null: none
    Search* searchInviting(int userId);
    bool isFree(int userId);
    bool isOnline(int userId) const;
    Account account(int userId) { return {catalogue, turn, userId}; }

    Amf describe(const Search& search);
    void tell(int userId, const char* code);         // with his fightData
    void tellInvited(int userId, const char* code);  // with his inviteData

    const Catalogue& catalogue;
    Turn& turn;
    const int now;
    std::list<Search> searches;  // the oldest first
};

}  // namespace demo
