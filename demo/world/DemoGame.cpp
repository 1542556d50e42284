#include "world/DemoGame.h"

#include <rapidjson/document.h>
#include <rapidjson/error/en.h>

#include <fstream>
#include <iostream>
#include <sstream>

#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "QK/Observer/Observer.h"

namespace DemoGame {
namespace {

Amf game;  // all sections

Amf amfOf(const rapidjson::Value& json) {
    if (json.IsBool()) return json.GetBool();
    if (json.IsInt()) return json.GetInt();
    if (json.IsNumber()) return json.GetDouble();
    if (json.IsString()) return json.GetString();
    Amf value(json.IsNull() ? Amf::Null : Amf::Array);
    if (json.IsArray()) {
        for (const rapidjson::Value& element : json.GetArray()) value.add(amfOf(element));
    } else if (json.IsObject()) {
        for (const auto& member : json.GetObject()) value[member.name.GetString()] = amfOf(member.value);
    }
    return value;
}

}  // namespace

bool load(const std::string& path) {
    std::ifstream file(path);
    std::stringstream text;
    text << file.rdbuf();
    rapidjson::Document document;
    document.Parse<rapidjson::kParseCommentsFlag>(text.str().c_str());
    if (document.HasParseError() || !document.IsObject()) {
        std::cerr << path << ": " << rapidjson::GetParseError_En(document.GetParseError()) << " at byte "
                  << document.GetErrorOffset() << "\n";
        return false;
    }
    game = amfOf(document);

    BattleSettings::instance();
    MobsDataHolder::instance();
    ActivatorDataHolder::instance();
    HeroDataHolder::instance();
    BusterHolder::instance();
    for (const auto& section : game) {
        Observer<UpdateStaticAmfProtocol>::notify(nullptr, &UpdateStaticAmfProtocol::updateAdminAmf, section.first,
                                                  std::make_shared<const Amf>(section.second));
    }
    return true;
}

BattlePlayerInfo player(int number) {
    const Amf& record = game.at("players")[number];
    const Amf& stats = record.at("stats");
    BattlePlayerInfo info;
    info.id = record.at("id").intValue();
    info.name = record.at("name").stringValue();
    info.hero = Hero(record.at("hero").intValue(), record);
    info.stats.hp = stats.at("hp").intValue();
    info.stats.bulletsNum = stats.at("bulletsNum").intValue();
    info.stats.bulletPower = stats.at("bulletPower").intValue();
    info.stats.aimDist = stats.at("aimDist").intValue();
    for (const Amf& buster : record.at("busters").vecValue()) info.busters.push_back(buster.intValue());
    return info;
}

Encounter encounter() { return Encounter(game.at("mapPoints")[0].at("encounter")); }

}  // namespace DemoGame
