/*
 * Runs the client against a server process through two links that can fail, and books what becomes
 * of numbered notes. open() publishes the sections, then starts the links, the server and the
 * client, because each needs what came before it. After that frame() moves the shared clock, ticks
 * the client and calls step(), which works the links and the client's main thread without moving
 * time. The observer callbacks settle the fates of the notes. Counts of cuts and kills tell
 * isUnderWay() whether real waiting can still bring anything.
 */
#include "Network/BadLine/BadLine.h"

#include <algorithm>
#include <csignal>
#include <set>
#include <sstream>

#include "Common/Numbers.h"
#include "Network/BadLine/SharedClock.h"
#include "Network/EservAsynkConnection/EservTransport.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"
#include "make/sections/Publisher.h"
#include "server/Store.h"
#include "sources/Sources.h"

namespace {

using Clock = std::chrono::steady_clock;
using Stage = HeadlessLauncher::Stage;
using State = ConnectionState;

constexpr float frameSeconds = 0.5f;
constexpr double httpFallbackSeconds = 5;

ServerConnection& session() { return *ServerConnection::instance(); }

bool isConnecting(State state) { return state == State::CONNECTING || state == State::LOOP_CONNECTING; }
bool isConnected(State state) { return state == State::CONNECTED || state == State::AUTORISED; }

bool beginsWithAny(const std::string& text, std::initializer_list<const char*> beginnings) {
    return std::any_of(beginnings.begin(), beginnings.end(), [&](const char* one) { return text.rfind(one, 0) == 0; });
}

void letOthersRun() { std::this_thread::sleep_for(std::chrono::microseconds(100)); }

}  // namespace

std::atomic<double>* BadLine::now = nullptr;
std::atomic<long> BadLine::steps{0};

void BadLine::open(const Setup& given) {
    setup = given;
    // The server maps the same file, so the clock must hold its start time before startServer().
    // Otherwise the two sides would begin at different times.
    now = &sharedClock(folder.path + "clock");
    *now = 1'700'000'000;
    ServerTimeController::wallClock = [] { return now->load(); };
    // A reader's pause lasts until two more steps are counted, not for a real time. If steps turns
    // negative, the loop ends at once.
    EservTransport::pauseReading = [] {
        for (const long from = steps; steps >= 0 && steps < from + 2;) letOthersRun();
    };

    Amf sections = demo::readJsonFolder("demo/data/sections");
    Amf& settings = sections["settings"];
    // Way::Http has no setting of its own here: startServer() sends its socket link nowhere
    // instead, so the client has to fall back.
    settings["disableHTTP"] = setup.way == Way::Socket ? 1 : 0;
    if (setup.trustTime > 0) settings["serverMaxRequestTrustTime"] = setup.trustTime;
    demo::Publisher www(folder.path + "www");
    for (const auto& [name, section] : sections) www.addSection(name, section);
    www.publish();

    // Twice the seed, and one more, gives the two links different seeds that no other test seed
    // shares: 3 gives 6 and 7, 4 gives 8 and 9.
    socketLink.emplace(2 * setup.seed);
    httpLink.emplace(2 * setup.seed + 1);
    startServer();
    setenv("no_proxy", "127.0.0.1", 1);
    // The client is sent to the link's port, not the server's, so the address holds when a new
    // server comes up on other ports.
    setenv("GRAVETIDE_AUTH_HOST", ("127.0.0.1:" + std::to_string(httpLink->port())).c_str(), 1);
    launcher.emplace(folder.path + "game/", "tested");
    threadsEnd.emplace();
    Observer<ServerProtocol>::add(this);
    while (!launcher->isStarted()) {
        frame();
        if (launcher->getStage() == Stage::LoggingIn) runClient(1);  // a new user registers a second later
    }
    resets.clear();  // on a machine that is too busy
}

void BadLine::TearDown() {
    launcher.reset();
    // No step follows, so a reader in its pause would wait forever for two more. The negative
    // count releases it, and the first step() of a later test brings it back to 0.
    steps = -1;
    server.reset();
    socketLink.reset();
    httpLink.reset();
    threadsEnd.reset();
    // An attempt to connect may end after a reset, or after a late error of the last connection has called it off.
    for (const std::string& message : asserts.take()) {
        EXPECT_TRUE(beginsWithAny(
            message, {"Nothing is readed!", "Too much read iterations", "Socket reading broken",
                      "wrong connection state 0(awaiting 3 or 2)", "wrong connection state 4(awaiting 3 or 2)"}))
            << message;
    }
}

// --- the server

void BadLine::startServer() {
    // The server is told the links' ports as its public ones, so that clients it directs come
    // through the links. Its real ports come back in the first line it prints, HTTP first.
    server.emplace(std::vector<std::string>{DOOMED_SERVER, folder.path, std::to_string(httpLink->port()),
                                            std::to_string(socketLink->port()), setup.compressed ? "1" : "0"});
    int httpPort = 0, gamePort = 0;
    std::istringstream(server->read().at(0)) >> httpPort >> gamePort;
    httpLink->forwardTo(httpPort);
    socketLink->forwardTo(setup.way == Way::Http ? FaultyLink::nowhere : gamePort);
}

void BadLine::killServer() {
    // SIGKILL leaves the server no chance to finish or save anything. The expected status is 128 +
    // 9 = 137; another one means that it ended before the signal.
    server->kill(SIGKILL);
    EXPECT_EQ(server->wait(), 128 + SIGKILL) << "the server had ended by itself";
    // An empty server is how runClient(), isUnderWay() and the tests know that none is running.
    server.reset();
    ++kills;
    socketLink->forwardTo(FaultyLink::nowhere);
    httpLink->forwardTo(FaultyLink::nowhere);
}

// --- time

void BadLine::frame() {
    // After a reset the launcher is stopped, and this is where the game comes back.
    if (launcher->getStage() == Stage::Stopped) launcher->launch();
    *now = *now + frameSeconds;
    runClient(frameSeconds);

    const auto end = Clock::now() + std::chrono::duration<float>(frameSeconds);
    // At least two steps run in a frame, even when nothing is under way. More follow only while
    // isUnderWay() holds, for up to half a real second, so the clock then does not outrun the real
    // one.
    step();
    do step();
    while (isUnderWay() && Clock::now() < end);
}

void BadLine::step() {
    // The order lets one step carry a request onwards: the client hands it over, the links move
    // it, other threads get a moment, and the client's main thread deals with what has arrived.
    session().sendUnsendeed();
    socketLink->step(*now);
    httpLink->step(*now);
    ++steps;
    letOthersRun();
    runClient(0);
}

void BadLine::runClient(float seconds) {
    const State before = session().getState();
    const bool wasStarted = launcher->isStarted();
    // Taken before the client runs, because what it reads now may correct its server time.
    // authorisationSuccess() needs the time from before that.
    clientTime = toInt(session().getServerTime());

    const auto begin = Clock::now();
    if (seconds > 0) {
        QKSingleton<QKCallManager>::instance()->tick(seconds);  // which begins with the other case
    } else {
        ThreadManager::instance()->mainThreadRunloop(0);
    }
    // Only a game that had already started is measured, so the work of loading does not count as a
    // long frame.
    if (wasStarted) longestFrame = std::max<decltype(longestFrame)>(longestFrame, Clock::now() - begin);

    const State state = session().getState();
    // This is true once for an attempt, when it begins. If the socket cannot succeed, nothing
    // happens until HTTP has its turn: with 5 seconds and frames of 0.5, the clock may run fast
    // for ten frames. Breaks up to now cannot hurt the new attempt.
    if (isConnecting(state) && !isConnecting(before)) {
        const bool fallsBack = setup.way == Way::Http || (setup.way == Way::Either && !server);
        attemptEnd = *now + (fallsBack ? httpFallbackSeconds : 0);
        harmlessBreaks = breaks();
    }
    if (isConnected(state)) return;
    // Without a connection, open notes have to wait for the next authorisation, which clears this
    // mark again.
    for (Note& note : notes) note.suspended = true;
}

// Tells frame() whether an answer may still come by itself. A stalled link, a dead server or a
// break that the connection has not survived leaves only a time-out to help, so the answer is
// false and time may run fast.
bool BadLine::isUnderWay() const {
    if (socketLink->isStalling() || httpLink->isStalling()) return false;
    const State state = session().getState();
    if (isConnecting(state)) return *now >= attemptEnd;
    if (!isConnected(state)) return launcher->getStage() == Stage::LoggingIn || launcher->getStage() == Stage::Loading;
    const bool expectsAnswer = state == State::CONNECTED || session().isInSilentReconnect() || count(Fate::Open) > 0;
    return expectsAnswer && server && breaks() == harmlessBreaks;
}

bool BadLine::recoversWithin(int seconds) {
    // The seconds are those of the shared clock: 60 means at most 120 frames. The state is looked
    // at before each frame, so a session that is already sound costs none.
    for (const double end = *now + seconds; *now < end; frame()) {
        const bool isSound = session().getState() == State::AUTORISED && !session().isInSilentReconnect();
        if (!launcher->isStarted() || !isSound || count(Fate::Open) > 0) continue;
        // An answer that came after a break proves that the connection outlived it. Without this,
        // isUnderWay() would go on taking that break for a deadly one.
        harmlessBreaks = std::max(harmlessBreaks, breaksAtLastAnswer);
        return true;
    }
    return false;
}

// --- the books

void BadLine::note() {
    if (!launcher->isStarted()) return;
    // The number sent is the index that the note is about to get in notes, so serverAnswer() can
    // find it directly. Notes must never be removed or reordered.
    session().requestTemplate("rc", "note", "number", static_cast<int>(notes.size()));
    // Behind others that wait for the authorisation, it waits as well.
    const bool suspended = !isConnected(session().getState()) ||
                           std::any_of(notes.begin(), notes.end(), [&](const Note& note) { return isWaiting(note); });
    notes.push_back({toInt(session().getServerTime()), suspended});
}

void BadLine::serverAnswer(const std::string& sq, const Amf& answer) {
    if (sq != "note") return;
    // An answer without a number gives -1, for which at() throws. A second answer to the same note
    // is accepted, but one for an expired or lost note is an error.
    const int number = answer.getInt("data", -1);
    Fate& fate = notes.at(number).fate;
    EXPECT_TRUE(fate == Fate::Open || fate == Fate::Answered) << "note " << number << " was given up, and sent again";
    fate = Fate::Answered;
    breaksAtLastAnswer = breaks();
}

// One note that is too old, or from the future, takes all with it that have waited.
void BadLine::authorisationSuccess() {
    // Ages are in whole seconds of the client's server time. With a trust time of 4, a waiting
    // note of age 2 is kept and one of age 3 expires. A trust time of 0 turns the check off.
    const bool expired = setup.trustTime > 0 && std::any_of(notes.begin(), notes.end(), [&](const Note& note) {
                             const int age = clientTime - note.madeAt;
                             return isWaiting(note) && (age < 0 || age > setup.trustTime - 2);
                         });
    for (Note& note : notes) {
        if (expired && isWaiting(note)) note.fate = Fate::Expired;
        note.suspended = false;
    }
}

void BadLine::fullDisconnectWithFullReset(ReconnectReason reason, const std::string& text, const ServerErrorDesc&) {
    ++resets[text];
    // A session that gave up may take open notes with it. For any other reason none may be open,
    // which has to be checked before the loop below changes their fates.
    if (reason == ReconnectReason::SessionGaveUp) {
        EXPECT_TRUE(text == "too_much_reconnect_tries" || text == "error_authorisation_timeout_failed") << text;
    } else {
        EXPECT_EQ(count(Fate::Open), 0) << "a running game was reset: " << text;
        EXPECT_TRUE(beginsWithAny(text, {"authPhpFail: 0", "error_bad_connection_eserv", "the client ends"})) << text;
    }
    for (Note& note : notes) {
        if (note.fate == Fate::Open) note.fate = Fate::LostInReset;
    }
}

int BadLine::count(Fate fate) const {
    return static_cast<int>(
        std::count_if(notes.begin(), notes.end(), [&](const Note& one) { return one.fate == fate; }));
}

std::vector<int> BadLine::appliedNotes() const {
    // Reads the database file itself, so it works with no server running, too.
    const Amf world = demo::Store(folder.path + "server.sqlite").record(demo::Store::world);
    std::vector<int> numbers;
    for (const Amf& number : world.at("notes").vecValue()) numbers.push_back(number.intValue());
    return numbers;
}

void BadLine::expectBooksToBalance() const {
    std::set<int> applied;
    int last = -1;
    for (const int number : appliedNotes()) {
        EXPECT_TRUE(applied.insert(number).second) << "note " << number << " was applied twice";
        // Over HTTP a post may get through after the one before it was lost.
        if (setup.way != Way::Socket) continue;
        EXPECT_GT(number, last) << "out of order";
        last = number;
    }
    for (size_t number = 0; number < notes.size(); ++number) {
        const Fate fate = notes[number].fate;
        EXPECT_NE(fate, Fate::Open) << "note " << number << " is lost, and nobody was told";
        // Only an answer promises that the note was applied. An expired or lost note may have been
        // applied as well, if just its answer went missing, so that is no error.
        EXPECT_TRUE(fate != Fate::Answered || applied.count(number)) << "note " << number << " was only answered";
    }
}
