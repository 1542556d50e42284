/*
 * Brings two users together for a co-op fight. The constructor loads the searches from the world's
 * record and ends what is overdue, the operations work on that list in memory, and close() sends
 * invitations and writes the list back; without it, changes to the searches are lost. A search
 * collects invitations, then has one helper who prepares, and finally gives way to a fight in both
 * accounts. Events describe the state at the moment of sending, so a change has to be made before
 * anyone is told of it.
 */
#include "server/rules/Lobby.h"

#include <algorithm>
#include <random>

namespace demo {

Lobby::Lobby(const Catalogue& catalogue, Turn& turn) : catalogue(catalogue), turn(turn), now(toInt(turn.now)) {
    forEachByIndex(turn.world().at("searches"), [&](const Amf& record) { searches.emplace_back(record); });
    // The iterator moves on before the call, because removing a search invalidates the iterator to
    // it; those to other elements of a std::list stay good.
    for (auto next = searches.begin(); next != searches.end();) checkDeadlines(*next++);  // which may remove it
    for (const int userId : turn.onlineUsers) cancelOverdueFight(userId);  // the others', when they are back
}

void Lobby::close() {
    Amf records(Amf::Array);
    for (Search& search : searches) {
        const bool needsHelper = search.helperId == 0 && isOnline(search.ownerId);
        for (const int userId : turn.onlineUsers) {
            // isFree() sees the invitations handed out so far, so a user gets one at a time, and
            // the oldest search has the first pick.
            if (!needsHelper || search.unwilling.count(userId) || !isFree(userId)) continue;
            // An invitation can't outlast its search: at 100, with 10 seconds to prepare and a
            // search that ends at 104, it runs out at 104.
            search.invitations[userId] = std::min(now + catalogue.preparingSeconds, search.end);
            tellInvited(userId, "inviteCoop");
        }
        records.add(search.toAmf());
    }
    turn.world()["searches"] = records;
}

Amf Lobby::fightData(int userId) {
    if (const Search* search = searchOf(userId)) return describe(*search);
    if (account(userId).isFightingCoop()) return account(userId).coopFight();
    return std::map<std::string, Amf>{{"status", int{None}}};
}

Amf Lobby::inviteData(int userId) {
    Amf invitation(Amf::Array);
    const Search* search = searchInviting(userId);
    if (!search) return invitation;
    const Amf owner = account(search->ownerId).looksAndSkills();
    invitation["inviteId"] = search->id;
    invitation["pointId"] = search->pointId;
    // A moment on the server's clock, not the seconds that are left.
    invitation["cooldown"] = search->invitations.at(userId);
    invitation["ownerId"] = search->ownerId;
    invitation["ownerName"] = owner.at("name");
    invitation["ownerGender"] = owner.at("gender");
    return invitation;
}

// --- what users ask for

bool Lobby::queueIn(int userId, int pointId, const std::vector<int>& boosters) {
    const Account owner = account(userId);
    // This only checks that the owner can pay. He is charged in startFight(), which checks him
    // again.
    if (searchOf(userId) || owner.isFightingCoop() || !owner.hasReached(pointId) ||
        !owner.canAfford({catalogue.point(pointId).energy, boosters})) {
        return false;
    }
    withdrawInvitation(userId);
    Search& search = searches.emplace_back();
    // The counter is kept in the world's record, so a later search doesn't take the id of one that
    // has gone, and a late answer to an old invitation fails the comparison of ids.
    search.id = (turn.world()["lastSearchId"] += 1).intValue();
    search.ownerId = userId;
    search.pointId = pointId;
    search.boosters = boosters;
    search.end = now + searchSeconds;
    return true;
}

bool Lobby::accept(int userId, int inviteId) {
    Search* search = searchInviting(userId);
    if (!search || search->id != inviteId) return false;
    // His own invitation goes first, or withdrawInvitations() would tell him that it was
    // cancelled.
    search->invitations.erase(userId);
    withdrawInvitations(*search);
    search->helperId = userId;
    search->preparingEnd = now + catalogue.preparingSeconds;
    tell(search->ownerId, "coopMatchPreparing");
    return true;
}

bool Lobby::reject(int userId, int inviteId) {
    Search* search = searchInviting(userId);
    if (!search || search->id != inviteId) return false;
    search->invitations.erase(userId);
    // Without this, close() would invite him to the same search again at the end of the turn.
    search->unwilling.insert(userId);
    return true;
}

bool Lobby::startFight(int helperId, const std::vector<int>& boosters, double paidAt) {
    Search* search = searchOf(helperId);
    if (!search || search->helperId != helperId) return false;
    const int ownerId = search->ownerId;
    const MapPointArticle& point = catalogue.point(search->pointId);
    const Stake ownersStake{point.energy, search->boosters};
    const Stake helpersStake{point.energyHelper, boosters};
    // The helper is judged by the moment at which he paid, the owner as of this turn.
    Account helper = Account::ofPayer(catalogue, turn, helperId, paidAt, helpersStake);
    // An owner who has gone is not charged for a fight that he would never see.
    if (!isOnline(ownerId) || !account(ownerId).canAfford(ownersStake) || !helper.canAfford(helpersStake)) return false;

    Amf fight = describe(*search);
    fight["status"] = int{Fighting};
    // Names the relay's room, and the relay may outlive our database.
    fight["fightId"] = "fight-" + std::to_string(search->id) + "-" + std::to_string(now);
    // The generator yields 32 bits, and dropping one keeps the seed within a non-negative int:
    // 4294967295 becomes 2147483647. Both accounts get the same seed.
    fight["randseed"] = static_cast<int>(std::mt19937(wrappingSum(now, search->id))() >> 1);
    fight["startTime"] = now;
    // Added here because the search knows the owner's boosters only.
    fight["helperBoosters"] = listOfIds(boosters);
    account(ownerId).startFight(point.id, ownersStake, fight);
    helper.startFight(point.id, helpersStake, fight);
    // Must come before the owner is told: fightData() prefers a search to a fight, and would still
    // describe the preparation.
    remove(*search);
    tell(ownerId, "coopMatchStarted");
    return true;
}

bool Lobby::leave(int userId) {
    Search* search = searchOf(userId);
    if (!search) return false;
    // When the helper leaves, the owner may search on; when the owner leaves, the search is over
    // for both.
    if (userId == search->helperId) {
        dismissHelper(*search);
        return true;
    }
    const int helperId = search->helperId;
    remove(*search);
    if (helperId != 0) tell(helperId, "coopMatchCanceled");
    return true;
}

void Lobby::withdrawInvitation(int userId) {
    Search* search = searchInviting(userId);
    if (!search) return;
    search->invitations.erase(userId);
    tellInvited(userId, "coopInviteCanceled");
}

// --- endings

// An end that is too far off was set while the clock was ahead, and would not come before the clock is there again.
bool Lobby::isOver(int end, int duration) const { return now >= end || end - now > duration; }

void Lobby::checkDeadlines(Search& search) {
    if (const int helperId = search.helperId; helperId != 0) {
        // While a helper prepares, only his deadline counts. Whether the search itself has run out
        // is looked at in dismissHelper(), which may remove it; hence the copy of helperId.
        if (!isOver(search.preparingEnd, catalogue.preparingSeconds)) return;
        dismissHelper(search);
        tell(helperId, "coopMatchCanceled");
    } else if (isOver(search.end, searchSeconds)) {
        const int ownerId = search.ownerId;
        remove(search);
        tell(ownerId, "coopSearchEnded");
    } else {
        // A client sees for itself that its invitation has run out.
        for (const auto& [userId, end] : std::map(search.invitations)) {
            // The loop runs over a copy, since reject() erases from the map itself. Letting an
            // invitation lapse counts as a refusal.
            if (now >= end) reject(userId, search.id);
        }
    }
}

void Lobby::cancelOverdueFight(int userId) {
    Account user = account(userId);
    // A start at 1000 and a limit of 300 give 1300. The fight is over from then on, but also if
    // the clock reads 990, as 310 is more than the limit. Without a fight the sum means nothing,
    // and the next line returns.
    const int end = user.coopFight().getInt("startTime", 0) + catalogue.coopFightSeconds;
    if (!user.isFightingCoop() || !isOver(end, catalogue.coopFightSeconds)) return;
    user.finishFight(false);
    Amf event;
    // Not sent through tell(), because this event carries nextRotationPoint as well.
    event["ec"] = "coopFightCanceled";
    event["data"]["fightData"] = fightData(userId);
    event["nextRotationPoint"] = user.nextRotationPoint();
    turn.push(userId, event);
}

// The owner searches on while his time lasts.
void Lobby::dismissHelper(Search& search) {
    const int ownerId = search.ownerId;
    search.unwilling.insert(search.helperId);
    search.helperId = 0;
    search.preparingEnd = 0;
    // The search's time went on during the preparation. With an end of 1045, a helper dismissed at
    // 1040 leaves it open for new invitations, while at 1050 it is removed. `search` may be gone
    // after this, so the owner's id was copied.
    if (isOver(search.end, searchSeconds)) remove(search);
    tell(ownerId, "coopMatchCanceled");
}

// Takes the first entry until none is left, since each call erases the one it is given.
void Lobby::withdrawInvitations(Search& search) {
    while (!search.invitations.empty()) withdrawInvitation(search.invitations.begin()->first);
}

void Lobby::remove(Search& search) {
    withdrawInvitations(search);
    // The id is captured by value because `search` is destroyed during this call. Callers mustn't
    // use their reference afterwards either.
    searches.remove_if([id = search.id](const Search& one) { return one.id == id; });
}

// --- who is where

Search* Lobby::searchOf(int userId) {
    for (Search& search : searches) {
        if (search.ownerId == userId || search.helperId == userId) return &search;
    }
    return nullptr;
}

Search* Lobby::searchInviting(int userId) {
    for (Search& search : searches) {
        if (search.invitations.count(userId)) return &search;
    }
    return nullptr;
}

bool Lobby::isFree(int userId) {
    const Account user = account(userId);
    return user.hasFinishedTutorial() && !user.isFighting() && !searchOf(userId) && !searchInviting(userId);
}

bool Lobby::isOnline(int userId) const {
    // The binary search needs onlineUsers in ascending order.
    return std::binary_search(turn.onlineUsers.begin(), turn.onlineUsers.end(), userId);
}

// --- what clients are told

Amf Lobby::describe(const Search& search) {
    Amf fight;
    const auto seat = [&](const std::string& role, int userId) {
        fight[role + "Id"] = userId;
        fight[role + "Params"] = account(userId).looksAndSkills();
        fight[role]["hero"] = account(userId).hero();
    };
    // Never says Fighting; startFight() overwrites the status in the record that it hands to the
    // accounts.
    fight["status"] = int{search.helperId == 0 ? Searching : Preparing};
    fight["pointId"] = search.pointId;
    fight["maxSearchCooldown"] = search.end;
    fight["fightStartCooldown"] = search.preparingEnd;
    fight["ownerBoosters"] = listOfIds(search.boosters);
    seat("owner", search.ownerId);
    if (search.helperId != 0) seat("helper", search.helperId);
    return fight;
}

void Lobby::tell(int userId, const char* code) {
    Amf event;
    event["ec"] = code;
    event["data"]["fightData"] = fightData(userId);
    turn.push(userId, event);
}

void Lobby::tellInvited(int userId, const char* code) {
    Amf event;
    event["ec"] = code;
    event["data"]["inviteData"] = inviteData(userId);
    turn.push(userId, event);
}

}  // namespace demo
