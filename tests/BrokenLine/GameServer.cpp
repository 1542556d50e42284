/*
 * Runs the demo's sessions with the game's rules and answers HTTP requests beside them. Some rules
 * are wrapped: the wrapper calls the original handler and afterwards notes by user what was
 * charged or how a co-op battle was reported. A command that throws is therefore not noted.
 */
#include "BrokenLine/GameServer.h"

GameServer::GameServer(const World& world, demo::NewUsers newUsers, double (*clock)())
    : sessions(options, observedRules(world, newUsers)) {
    options.www = world.www;
    options.clock = clock;
    // The listener is a member and so already built here, which is why its port can be read. From
    // "name:8080" this takes 8080.
    options.publicHttpPort = std::stoi(host().substr(host().find(':') + 1));
}

demo::Rules GameServer::observedRules(const World& world, demo::NewUsers newUsers) {
    demo::Rules rules = demo::gameRules(world.sections, newUsers);
    for (const char* name : {"startFightCampaignSingle", "coopStartFight", "resurrectFight", "buyEnergy",
                             "purchaseBooster", "upgradeAbility", "upgradePerk"}) {
        auto& command = rules.commands.at(name);
        // carryOut keeps a copy of the handler that this assignment replaces.
        command = [this, name, carryOut = command](demo::Call& call) {
            carryOut(call);  // throws when it refuses, or tells
            // The set keeps duplicates, so a request carried out twice counts twice.
            if (!call.answer.isSet("err")) charges[call.userId].insert(name);
        };
    }
    auto& finish = rules.commands.at("coopFinishFight");
    finish = [this, carryOut = finish](demo::Call& call) {
        carryOut(call);
        coopReports[call.userId] = call.request.at("fightData").dump();
    };
    return rules;
}

HttpListener::Answer GameServer::answer(const HttpListener::Request& request) {
    const std::string path = request.target.substr(0, request.target.find('?'));
    const demo::Site::Page page = request.method == "GET" ? site.get(path) : site.post(path, "", request.body);
    return {page.status, page.body};
}

int GameServer::tutorialStepOf(int userId) {
    int step = 0;
    sessions.play([&](demo::Turn& turn) { step = turn.user(userId).at("tutorialGroupSteps").getInt("1", 0); });
    return step;
}

void GameServer::resendUserInfo(int userId) {
    sessions.play([&](demo::Turn& turn) { turn.resendUserInfo(userId); });
}
