/*
 * Feeds the game's data holders from JSON files and builds battle parameters out of them. Control
 * starts with load, which keeps the players' records here and hands the sections to the holders
 * through the observer; player and encounter only read what it has left behind, so it has to
 * succeed before they are called.
 */
#include "world/DemoGame.h"

#include <iostream>

#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Map/MapHolder.h"
#include "QK/Observer/Observer.h"
#include "sources/Sources.h"

namespace DemoGame {
namespace {

// Filled by load, read by player.
Amf players;

}  // namespace

bool load(const std::string& path) {
    Amf sections;
    try {
        // Both reads come before any section is handed out, so a bad file leaves the holders as
        // they were.
        sections = demo::readJsonFolder(path + "/sections");
        players = demo::readJson(path + "/players.json");
    } catch (const std::runtime_error& error) {
        // A missing folder lands here, too: std::filesystem::filesystem_error is a
        // std::runtime_error.
        std::cerr << error.what() << "\n";
        return false;
    }

    // Called for their effect, with the results dropped: the holders have to exist before the
    // notifications below go out.
    BattleSettings::instance();
    MobsDataHolder::instance();
    ActivatorDataHolder::instance();
    HeroDataHolder::instance();
    BusterHolder::instance();
    MapHolder::instance();
    for (const auto& section : sections) {
        // The key is the file's name without ".json", and so decides which section the data counts
        // as.
        Observer<UpdateStaticAmfProtocol>::notify(nullptr, &UpdateStaticAmfProtocol::updateAdminAmf, section.first,
                                                  std::make_shared<const Amf>(section.second));
    }
    return true;
}

BattlePlayerInfo player(int number) {
    const Amf& record = players[number];
    const Amf& stats = record.at("stats");
    BattlePlayerInfo info;
    info.id = record.at("id").intValue();
    info.name = record.at("name").stringValue();
    // The hero is built from the whole record, not from a part of its own as the stats are.
    info.hero = Hero(record.at("hero").intValue(), record);
    info.stats.hp = stats.at("hp").intValue();
    info.stats.bulletsNum = stats.at("bulletsNum").intValue();
    info.stats.bulletPower = stats.at("bulletPower").intValue();
    info.stats.aimDist = stats.at("aimDist").intValue();
    for (const Amf& buster : record.at("busters").vecValue()) info.busters.push_back(buster.intValue());
    return info;
}

Encounter encounter() {
    const MapHolder& map = *MapHolder::instance();
    return map.getPoint(map.getLastPoint()).encounter;
}

}  // namespace DemoGame
