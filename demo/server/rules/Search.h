#pragma once

#include <map>
#include <set>
#include <vector>

#include "QK/AMF/Amf.h"

namespace demo {

// A user's search for a helper, from the queue to the start of their fight. Times are the server's.
struct Search {
    Search() = default;
    explicit Search(const Amf& record);
    Amf toAmf() const;

    int id = 0;  // names its invitations, too
    int ownerId = 0;
    int pointId = 0;
    std::vector<int> boosters;       // the owner's
    int end = 0;                     // when it is given up, unless a helper is preparing
    int helperId = 0;                // who has accepted, and is preparing; 0: nobody
    int preparingEnd = 0;            // when he has taken too long
    std::map<int, int> invitations;  // when each open one runs out, by user
    std::set<int> unwilling;         // users who have had their chance, and aren't asked again
};

// Lists of ids, as requests and records hold them.
std::vector<int> readIds(const Amf& list);
template <class Ids>
Amf listOfIds(const Ids& ids) {
    return std::vector<Amf>(ids.begin(), ids.end());
}

}  // namespace demo
