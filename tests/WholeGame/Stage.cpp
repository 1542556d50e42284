/*
 * Keeps actors, servers and lines in step. A frame moves the shared clock, ticks the game server
 * when its turn has come, collects a report from each actor while bytes go on passing, and only
 * then hands out the next cue. Actors are processes at the other end of a socket pair, and a
 * closed socket is how their end is noticed. Addresses reach them through the environment, so the
 * constructor sets it before any actor can be added.
 */
#include "WholeGame/Stage.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <system_error>
#include <thread>

#include "GameLogic/Money/Money.h"
#include "server/Turn.h"
#include "sources/Sources.h"

using namespace std::chrono_literals;

namespace {

constexpr int framesPerTick = 5;  // of the game server's rules
// Two sends a second are 10 frames apart at 20 frames a second; one more makes sure that a send
// fell into the silence.
constexpr int framesToSend = 11;  // the game sends twice a second

void announce(const char* variable, const FaultyLink& line) {
    setenv(variable, ("127.0.0.1:" + std::to_string(line.port())).c_str(), 1);
}

demo::Rules rulesFor(demo::NewUsers newUsers, const Stage::Skills& skills) {
    demo::Rules rules = demo::gameRules(demo::readJsonFolder("demo/data/sections"), newUsers);
    // The capture copies the old handler before the new one takes its place; the new user must
    // exist before his skills are set.
    rules.newUser = [skills, open = rules.newUser](demo::Turn& turn, int userId) {
        open(turn, userId);
        for (const auto& [skill, amount] : skills) turn.user(userId)["skills"][skill] = amount;
    };
    return rules;
}

}  // namespace

// --- an actor

Stage::Actor::Actor(std::vector<std::string> command) : command(std::move(command)) { enter(); }

// The socket is open exactly as long as there is a program; takeReport() has closed it for those
// who left.
Stage::Actor::~Actor() {
    if (program) close(socket);
}

void Stage::Actor::enter() {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) throw std::system_error(errno, std::generic_category());
    socket = ends[0];
    // Programs started later must not inherit this end.
    fcntl(socket, F_SETFD, FD_CLOEXEC);
    std::vector<std::string> words = command;
    words.insert(words.end(), {"--stage", std::to_string(ends[1])});
    program.emplace(words);
    // With a copy still open here, recv() would never see that the program has gone.
    close(ends[1]);
}

// A closed socket counts as ready too, so nobody waits for an actor who has left.
bool Stage::Actor::isBusy(int waitMs) const {
    pollfd ready{socket, POLLIN, 0};
    return program && poll(&ready, 1, waitMs) <= 0;
}

void Stage::Actor::give(Cue cue) const {
    if (program) send(socket, &cue, 1, MSG_NOSIGNAL);  // if he has gone, his report will tell
}

void Stage::Actor::takeReport() {
    if (!program || recv(socket, &report, 1, 0) == 1) return;
    // Reading to the end comes before wait(): a program stuck on a full pipe would never exit.
    for (std::vector<std::string> lines; !(lines = program->read()).empty();) {
        said.insert(said.end(), lines.begin(), lines.end());
    }
    exitCode = program->wait();
    // A last report of Waiting would otherwise go on slowing the frames.
    report = Report::Playing;
    program.reset();
    close(socket);
}

// --- the stage

Stage::Stage(demo::NewUsers newUsers, unsigned seed, const Skills& skills)
    : httpLine(seed), gameLine(seed + 1), roomLine(seed + 2), rules(rulesFor(newUsers, skills)) {
    setenv("no_proxy", "127.0.0.1", 1);
    announce("GRAVETIDE_AUTH_HOST", httpLine);
    announce("GRAVETIDE_RELAY", roomLine);
    roomLine.forwardTo(roomServer.port());
    startGameServer();
}

void Stage::startGameServer() {
    if (gameServer) return;
    demo::ServerOptions options;
    options.database = folder.path + "server.sqlite";
    options.www = DEMO_FILES "/www";
    // The public ports belong to the lines, so they stay the same over a restart, while the
    // server's own ports may change behind them.
    options.publicHttpPort = httpLine.port();
    options.publicGamePort = gameLine.port();
    options.tickTime = {};
    options.clock = [] { return now.load(); };
    gameServer.emplace(options, rules);
    httpLine.forwardTo(gameServer->httpPort());
    gameLine.forwardTo(gameServer->gamePort());
}

void Stage::stopGameServer() {
    for (FaultyLink* line : {&httpLine, &gameLine}) {
        line->cut();
        line->forwardTo(0);  // another test may get its ports
    }
    gameServer.reset();
}

void Stage::giveEnergy() {
    // The server must be running; there is no check.
    gameServer->play([](demo::Turn& turn) {
        for (const int userId : turn.onlineUsers) {
            turn.user(userId)["money"][std::to_string(Money::kEnergy)] = 10;
            turn.resendUserInfo(userId);
        }
    });
}

void Stage::dismissActors() {
    while (!std::all_of(actors.begin(), actors.end(), std::mem_fn(&Actor::hasLeft))) frame(Cue::Leave);
}

Stage::Actor& Stage::add(const std::vector<std::string>& options) {
    const std::string home = folder.path + "device" + std::to_string(actors.size());
    std::vector<std::string> command{ACTOR, "--data", DEMO_FILES, "--home", home};
    command.insert(command.end(), options.begin(), options.end());
    // A list never moves its elements, so the returned reference holds while more actors are
    // added.
    return actors.emplace_back(std::move(command));
}

void Stage::frame(Cue cue) {
    now = now + stageFrameSeconds;
    if (++frames % framesPerTick == 0 && gameServer) gameServer->tick();
    for (Actor& actor : actors) {
        while (actor.isBusy(10)) passBytes();  // however long a start takes, the other's transfers don't time out
        actor.takeReport();
    }
    passBytes();
    waitForAnswers();
    for (const Actor& actor : actors) actor.give(cue);
}

void Stage::passBytes() {
    httpLine.step(now);
    gameLine.step(now);
    roomLine.step(now);
    roomServer.serve(0);
    // The first step brings requests to the room server, this one takes its answers back in the
    // same call.
    roomLine.step(now);
}

// The game server and the games' own threads work in real time. The longer they are silent, the slower the frames come.
void Stage::waitForAnswers() {
    const auto heard = [this] { return httpLine.bytesPassed + gameLine.bytesPassed; };
    const auto waits = [](const Actor& actor) { return actor.report == Report::Waiting; };
    if (heard() != bytesHeard || std::none_of(actors.begin(), actors.end(), waits)) {
        bytesHeard = heard();
        silentFrames = 0;
        heldUp = {};
    }
    if (++silentFrames <= framesToSend) return;

    // The limit is for the whole silence, not for one frame: it grows over 1, 2, 4, 7 and 11 ms up
    // to patience, and each frame sleeps only the difference.
    const std::chrono::milliseconds until = std::min(patience, heldUp + heldUp / 2 + 1ms);
    for (; heldUp < until && heard() == bytesHeard; heldUp += 1ms) {
        std::this_thread::sleep_for(1ms);
        passBytes();
    }
}
