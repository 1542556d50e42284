/*
 * Turns what clients send into turns of the rules, and sends out what comes of them. A login
 * stores a session and closes the user's old link; a new link then has to authorise with that
 * session's key before its other requests are taken. Each change goes through runTurn(), which
 * stores it before anything is sent. The public calls take the mutex and the private ones count on
 * it being held, so a private method must not call a public one.
 */
#include "server/Sessions.h"

#include <algorithm>
#include <cstdio>
#include <random>

namespace demo {
namespace {

using Lock = std::lock_guard<std::mutex>;

constexpr size_t maxTagLength = 256;  // of "sq" and "uniqid", which are stored and sent back

// 32 hex digits of 4 bits each. 16 divides the range of random_device, so each digit is equally
// likely.
std::string randomToken() {
    std::random_device random;
    std::string token(32, '0');
    for (char& digit : token) digit = "0123456789abcdef"[random() % 16];
    return token;
}

Amf errorAnswer(const std::string& code) {
    Amf answer;
    answer["err"] = code;
    return answer;
}

}  // namespace

Sessions::Sessions(const ServerOptions& options, Rules rules)
    : options(options), rules(std::move(rules)), store(options.database) {}

std::optional<Sessions::Login> Sessions::logIn(const std::string& identity) {
    const Lock lock(mutex);
    const std::optional<int> userId = store.userOfIdentity(identity);
    if (!userId) return std::nullopt;
    return startSession(*userId);
}

// The lookup and the insertion happen under one lock, so two registrations of one identity can't
// both pass. The user is added inside the turn, in one transaction with what newUser fills in; his
// session follows in a turn of its own.
std::optional<Sessions::Login> Sessions::registerUser(const std::string& identity) {
    const Lock lock(mutex);
    if (store.userOfIdentity(identity)) return std::nullopt;
    int userId = 0;
    runTurn([&](Turn& turn) {
        userId = store.addUser(identity);
        if (rules.newUser) rules.newUser(turn, userId);
    });
    return startSession(userId);
}

std::optional<int> Sessions::userOfChannel(const std::string& channel) {
    const Lock lock(mutex);
    return store.userOfChannel(channel);
}

bool Sessions::receive(const std::shared_ptr<Link>& link, const Amf& message) {
    const Lock lock(mutex);
    try {
        if (message.getString("rc", "") != "bulkRequest") return receiveRequest(link, message);
        const Amf& requests = message.at("requests");
        // Of a longer bundle, the first answers would be forgotten before the client could have them.
        if (!requests.isArray() || requests.indexedSize() > Store::answersKept) return false;
        // Stops at the first request that breaks the protocol; those before it stay applied and
        // answered, as each has had its own turn.
        return std::all_of(requests.vecValue().begin(), requests.vecValue().end(),
                           [&](const Amf& request) { return receiveRequest(link, request); });
    } catch (const std::exception& error) {
        std::fprintf(stderr, "server: a request failed: %s\n", error.what());
        return false;
    }
}

// Finds the user by the link itself, not by his id: a link that drop() has already replaced is no
// longer in the map, so its late end doesn't put the new one offline.
void Sessions::linkClosed(const Link& link) {
    const Lock lock(mutex);
    if (const std::optional<int> userId = userOfLink(link)) links.erase(*userId);
}

void Sessions::play(const std::function<void(Turn&)>& action) {
    const Lock lock(mutex);
    // Runs with the mutex held, which is not recursive: an action that called play() or tick()
    // would lock it a second time on the same thread.
    runTurn(action);
}

void Sessions::tick() {
    if (rules.tick) play(rules.tick);
}

Sessions::Login Sessions::startSession(int userId) {
    const Login login{userId, {randomToken(), randomToken()}};
    runTurn([&](Turn& turn) {
        store.startSession(userId, login.session);
        if (rules.newSession) rules.newSession(turn, userId);
    });
    // Only after the new session is stored: if that throws, the old client keeps its link.
    drop(userId);
    return login;
}

bool Sessions::receiveRequest(const std::shared_ptr<Link>& link, const Amf& request) {
    if (request.isUndef()) return true;  // a sign of life
    if (!request.isArray() || request.getString("sq", "").size() > maxTagLength ||
        request.getString("uniqid", "").size() > maxTagLength) {
        return false;
    }

    // The authorisation comes first on a link, and only first.
    const std::optional<int> userId = userOfLink(*link);
    const bool isAuthorisation = request.getString("rc", "") == "auth";
    // Equal means wrong: true and true is a second authorisation, false and false a request from a
    // link that has none.
    if (isAuthorisation == userId.has_value()) return false;
    if (isAuthorisation) {
        authorise(link, request);
    } else {
        answer(*userId, request);
    }
    return true;
}

void Sessions::authorise(const std::shared_ptr<Link>& link, const Amf& request) {
    const std::optional<int> userId = store.userOfKey(request.getString("key", ""));
    // The key alone finds the user, but the client must also name the same id. After a refusal the
    // link stays out of the map, so its next request must again be an authorisation.
    if (!userId || std::to_string(*userId) != request.getString("cid", "")) {
        reply(*link, request, errorAnswer("ERROR_BAD_AUTH"));
        return;
    }
    drop(*userId);
    // Entered before the turn, so that the turn counts him as online and its events reach the new
    // link.
    links[*userId] = link;
    Amf answer;
    runTurn([&](Turn& turn) { answer = userInfo(turn, *userId); }, [&] { reply(*link, request, answer); });
}

// Each path ends in send(), at most once, which reads the answer as it stands at that moment. The
// link is certain to be in the map, since receiveRequest() has just found the user by it under the
// same lock.
void Sessions::answer(int userId, const Amf& request) {
    const std::string command = request.getString("rc", "");
    const std::string uniqid = request.getString("uniqid", "");
    Amf answer(Amf::Array);
    const auto send = [&] { reply(*links.at(userId), request, answer); };

    // Never from the store: an old answer would take back what has happened since.
    if (command == "getFullUserInfo") return runTurn([&](Turn& turn) { answer = userInfo(turn, userId); }, send);

    const auto rule = rules.commands.find(command);
    if (rule == rules.commands.end()) return send();
    // A repeat is known by its uniqid and gets the stored answer without the command running. If
    // it comes with another "sq", reply() puts that one on, so the client can match it.
    if (const std::optional<Amf> given = store.answer(userId, uniqid)) {
        answer = *given;
        return send();
    }

    // Until it knows the server's time, a client has no uniqid to give.
    const auto keep = [&] {
        if (!uniqid.empty()) store.keepAnswer(userId, uniqid, answer);
    };
    const auto apply = [&](Turn& turn) {
        Call call{turn, userId, turn.user(userId), request, answer};
        rule->second(call);
        // Kept in the same transaction as the change: were it stored later, a stop in between
        // would let a repeat apply the command twice.
        keep();
    };
    try {
        runTurn(apply, send);
    } catch (const Refusal& refusal) {
        // The exception has left the first turn before save() and commit(). A second turn stores
        // just the error, so a repeat is refused alike even if the command would succeed by then.
        // Other exceptions go on to receive(), which returns false.
        answer = errorAnswer(refusal.what());
        runTurn([&](Turn&) { keep(); }, send);
    }
}

Amf Sessions::userInfo(Turn& turn, int userId) const {
    // The event is wrapped in a list of one, ready as an answer to a request; runTurn() takes it
    // out again with [0] to push it.
    Amf event = rules.userData ? rules.userData(turn, userId) : turn.user(userId);
    event["ec"] = "userInfo";
    event["uid"] = userId;
    if (options.admins) event["isAdmin"] = 1;
    if (options.enableAsserts) event["enableAsserts"] = 1;
    if (options.enableLog) event["logEnabled"] = 1;
    Amf answer;
    answer["ev"].add(event);
    return answer;
}

// Nobody hears of a change before it is stored.
void Sessions::runTurn(const std::function<void(Turn&)>& action, const std::function<void()>& sendAnswer) {
    std::vector<int> onlineUsers;
    for (const auto& [userId, link] : links) onlineUsers.push_back(userId);

    Store::Transaction transaction(store);
    Turn turn(store, now(), std::move(onlineUsers));
    action(turn);
    // Must come after the action and before save(): the events show the records as the action left
    // them, and are sent with the other pushes.
    for (const int userId : turn.outdatedUsers()) turn.push(userId, userInfo(turn, userId).at("ev")[0]);
    turn.save();
    transaction.commit();

    // The answer goes out ahead of the events of the same turn. Events for users without a link
    // are passed over.
    if (sendAnswer) sendAnswer();
    for (const auto& [userId, events] : turn.pushed()) {
        const auto link = links.find(userId);
        if (link == links.end()) continue;
        Amf message;
        message["ev"] = events;
        message["tms"] = now();
        link->second->send(message);
    }
}

// Takes the answer by value, so the envelope goes on a copy: a stored answer holds neither "sq"
// nor "tms", and each repeat gets its own.
void Sessions::reply(Link& link, const Amf& request, Amf answer) {
    answer["sq"] = request.getString("sq", "");
    if (request.isSet("uniqid")) answer["uniqid"] = request.getString("uniqid", "");
    answer["rs"] = answer.isSet("err") ? 0 : 1;
    answer["tms"] = now();
    link.send(answer);
}

void Sessions::drop(int userId) {
    if (const auto link = links.extract(userId)) link.mapped()->close();
}

std::optional<int> Sessions::userOfLink(const Link& link) const {
    for (const auto& [userId, own] : links) {
        if (own.get() == &link) return userId;
    }
    return std::nullopt;
}

// Clients count on a time that never goes back.
double Sessions::now() {
    const std::chrono::duration<double> system = std::chrono::system_clock::now().time_since_epoch();
    // If the clock gives 100.5 and then 98, both calls return 100.5, until the clock has passed
    // it.
    lastTime = std::max(lastTime, options.clock ? options.clock() : system.count());
    return lastTime;
}

}  // namespace demo
