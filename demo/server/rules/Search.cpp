/*
 * Reads a search from its stored record and writes it back under the same keys, so the constructor
 * and toAmf() have to change together. A number that is missing from the record is read as 0,
 * which for helperId means that there is no helper yet.
 */
#include "server/rules/Search.h"

#include "GameLogic/AdminData.h"

namespace demo {

Search::Search(const Amf& record)
    : id(record.getInt("id", 0)),
      ownerId(record.getInt("ownerId", 0)),
      pointId(record.getInt("pointId", 0)),
      boosters(readIds(record.at("boosters"))),
      end(record.getInt("end", 0)),
      helperId(record.getInt("helperId", 0)),
      preparingEnd(record.getInt("preparingEnd", 0)) {
    forEachNumbered(record.at("invitations"),
                    [&](int userId, const Amf& time) { invitations[userId] = time.intValue(); });
    for (const int userId : readIds(record.at("unwilling"))) unwilling.insert(userId);
}

Amf Search::toAmf() const {
    Amf record;
    record["id"] = id;
    record["ownerId"] = ownerId;
    record["pointId"] = pointId;
    record["boosters"] = listOfIds(boosters);
    record["end"] = end;
    record["helperId"] = helperId;
    record["preparingEnd"] = preparingEnd;
    // User ids become text keys, 7 being stored as "7", and the constructor reads them back as
    // numbers.
    for (const auto& [userId, time] : invitations) record["invitations"][std::to_string(userId)] = time;
    record["unwilling"] = listOfIds(unwilling);
    return record;
}

std::vector<int> readIds(const Amf& list) {
    std::vector<int> ids;
    forEachInAdminList(list, [&](const Amf& id) { ids.push_back(id.intValue()); });
    return ids;
}

}  // namespace demo
