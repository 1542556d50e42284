/*
 * Takes over the section "battleSettings" whenever it arrives and finds the price of a
 * resurrection by its number. The constructor registers the object as an observer, and from then
 * on each arrival overwrites all the fields in place.
 */
#include "GameLogic/Battle/BattleSettings.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const ResurrectionArticle nullResurrectionArticle;

ResurrectionArticle::ResurrectionArticle(const Amf& record)
    : number(record.at("number").intValue()), price(record.at("price")) {
    const Amf& list = record.at("adds");
    // Each element wraps its values in "type", and only that part is kept, in the order of the
    // list.
    for (int i = 0; i < list.size(); ++i) adds.push_back(list[i].at("type"));
}

BattleSettings::BattleSettings() { Observer<UpdateStaticAmfProtocol>::add(this); }

void BattleSettings::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section != "battleSettings") return;

    rageCap = data->at("rageCap").intValue();
    arenaWidth = data->at("arenaWidth").intValue();
    arenaHeight = data->at("arenaHeight").intValue();
    turnDuration = data->at("turnDuration").intValue();
    autoShootTime = data->at("autoShootTime").intValue();
    opponentAwaitCooldown = data->at("opponentAwaitCooldown").intValue();
    hero = data->at("hero").intValue();
    roomClosedCooldown = data->at("roomClosedCooldown").intValue();
    resurrectionCooldown = data->at("resurrectionCooldown").intValue();
    bulletTTL = data->at("bulletTTL").intValue();
    reloadDuration = data->at("reloadDuration").intValue();
    bulletOverPowerX = data->at("bulletOverPowerX").intValue();
    bulletOverPowerY = data->at("bulletOverPowerY").intValue();
    bulletOverPowerZ = data->at("bulletOverPowerZ").intValue();
    dashPerSec = data->at("dashPerSec").intValue();
    dashAnimScale = static_cast<float>(data->at("dashAnimScale").doubleValue());
    coopPreparingTime = data->at("coopPreparingTime").intValue();
    coopFightMaxDiration = data->at("coopFightMaxDiration").intValue();
    photonAppid = data->at("photonAppid").stringValue();

    // emplace keeps what is already there, so without this the old prices would outlive a new
    // section.
    resurrection.clear();
    forEachInAdminList(data->at("resurrection"), [&](const Amf& record) {
        ResurrectionArticle row(record);
        // Of two rows with the same number the first stays.
        resurrection.emplace(row.number, row);
    });
}

const ResurrectionArticle& BattleSettings::getResurrection(int number) const {
    const auto found = resurrection.find(number);
    // With rows 1 to 3, asking for 4 gives the null article, and its number 0 tells
    // requestResurrect that there are no more to buy.
    return found == resurrection.end() ? nullResurrectionArticle : found->second;
}
