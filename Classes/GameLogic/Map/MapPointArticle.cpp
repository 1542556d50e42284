/*
 * Reads one campaign point and all that may meet the player there. Each constructor takes its own
 * layer of the admin record and builds the layer below: an encounter its waves, a wave its packs,
 * a pack its fillers. Weights are only stored here; no filler is chosen yet.
 */
#include "GameLogic/Map/MapPointArticle.h"

#include "GameLogic/AdminData.h"
#include "QK/Debug/QKLog.h"

Encounter::Encounter(const Amf& list) {
    forEachInAdminList(list, [&](const Amf& wave) { waves.emplace_back(wave); });
}

Encounter::Wave::Wave(const Amf& record) {
    forEachInAdminList(record.at("mobs"), [&](const Amf& pack) { packs.emplace_back(pack); });
}

Encounter::Pack::Pack(const Amf& record) {
    const std::string choice = record.at("choice").stringValue();
    // Both kinds end up as a list of fillers, so a reader needn't tell them apart: a "standart"
    // pack is itself the record of its one filler, a "weightPack" lists them under "mobPack". With
    // another choice the pack stays empty.
    if (choice == "standart") {
        fillers.emplace_back(record);
    } else if (choice == "weightPack") {
        forEachInAdminList(record.at("mobPack"), [&](const Amf& filler) { fillers.emplace_back(filler); });
    }
}

Encounter::Filler::Filler(const Amf& record) {
    // The choice decides which key holds the id; cnt and weight lie one layer up, in the filler's
    // own record.
    const Amf& enemy = record.at("enemyChoice");
    const std::string choice = enemy.at("choice").stringValue();
    if (choice == "mob") {
        kind = FillerKind::MOB;
        itemId = enemy.at("mobItem").intValue();
    } else if (choice == "activator") {
        kind = FillerKind::ACTIVATOR;
        itemId = enemy.at("activatorItem").intValue();
    } else {
        QK_ASSERT(false, "wrong filler kind");
    }
    cnt = record.at("cnt").intValue();
    weight = record.at("weight").intValue();
}

const MapPointArticle nullMapPointArticle;

MapPointArticle::MapPointArticle(const Amf& record)
    : id(record.at("id").intValue()),
      name(record.at("name").stringValue()),
      techName(record.at("techName").stringValue()),
      num(record.at("num").intValue()),
      energy(record.at("energy").intValue(), Money::kEnergy),
      energyHelper(record.at("energyHelper").intValue(), Money::kEnergy),
      bonusFirstWin(record.at("bonusFirstWin").intValue()),
      bonusWin(record.at("bonusWin").intValue()),
      bonusHelp(record.at("bonusHelp").intValue()),
      encounter(record.at("encounter")) {}
