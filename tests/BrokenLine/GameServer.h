#pragma once

#include <map>
#include <set>
#include <string>

#include "BrokenLine/World.h"
#include "server/Sessions.h"
#include "server/Site.h"
#include "server/rules/GameRules.h"
#include "support/HttpListener.h"

// The demo's game server in this process: login and downloads over HTTP, and sessions for those who bring a link.
class GameServer {
public:
    GameServer(const World& world, demo::NewUsers newUsers, double (*clock)());

    std::string host() const { return http.host(); }
    demo::Sessions& getSessions() { return sessions; }

    int tutorialStepOf(int userId);
    const std::multiset<std::string>& chargesOf(int userId) { return charges[userId]; }
    const std::map<int, std::string>& getCoopReports() const { return coopReports; }
    void resendUserInfo(int userId);

private:
    demo::Rules observedRules(const World& world, demo::NewUsers newUsers);
    HttpListener::Answer answer(const HttpListener::Request& request);

    // By user
    std::map<int, std::multiset<std::string>> charges;  // the requests that he has paid for, by name
    std::map<int, std::string> coopReports;             // how his last battle for two has ended

    demo::ServerOptions options;
    demo::Sessions sessions;
    demo::Site site{options, sessions};
    HttpListener http{[this](const HttpListener::Request& request) { return answer(request); }};
};
