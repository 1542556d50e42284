/*
 * Builds, once and in the constructor, the tables that the rules look things up in: articles by
 * id, bonuses reduced to what they give, and the map points in order of play. An index in `points`
 * is therefore a place in the campaign; placeOf() finds it from an id, and point() relies on that.
 */
#include "server/rules/Catalogue.h"

#include <algorithm>
#include <stdexcept>

#include "GameLogic/Bonus/Bonus.h"

namespace demo {
namespace {

BonusResult awardOf(const Bonus& bonus) {
    if (bonus.behaviour != Bonus::BEHAVIOUR_EACH) {
        throw std::runtime_error("bonus " + std::to_string(bonus.id) + ": the server draws no random rewards");
    }
    BonusResult award;
    for (const BonusElement& element : bonus.elements) {
        // Restrictions are judged here, while the catalogue is built, and not again when a user
        // gets the award.
        if (element.restrictions.isSatisfied()) award += element.data;
    }
    return award;
}

}  // namespace

Catalogue::Catalogue(const Amf& sections)
    : currencies(readArticles(sections.at("moneyTypes"), &MoneyArticle::code)),
      heroes(readArticles<HeroArticle>(sections.at("heroes"))),
      abilities(readArticles<AbilArticle>(sections.at("abilities"))),
      perks(readArticles<PerkArticle>(sections.at("perks"))),
      boosters(readArticles<BusterArticle>(sections.at("boosters"))),
      resurrections(readArticles(sections.at("battleSettings").at("resurrection"), &ResurrectionArticle::number)),
      defaultSkills(readSkillValues(sections.at("userSettings").at("skills"))),
      exchangeFrom(sections.at("gameSettings").at("exchangeMoneyFrom")),
      exchangeTo(sections.at("gameSettings").at("exchangeMoneyTo")),
      setback(sections.at("mapSettings").getInt("loosePointCnt", 0)),
      heroId(sections.at("battleSettings").getInt("hero", 0)),
      preparingSeconds(sections.at("battleSettings").getInt("coopPreparingTime", 0)),
      coopFightSeconds(sections.at("battleSettings").getInt("coopFightMaxDiration", 0)) {
    // Of two bonuses with the same id the first stays, since emplace() doesn't overwrite. A bonus
    // that awardOf() refuses makes the whole constructor throw.
    forEachNumbered(sections.at("bonuses"),
                    [&](int id, const Amf& record) { awards.emplace(id, awardOf(Bonus(record, nullptr))); });

    forEachInAdminList(sections.at("mapPoints"), [&](const Amf& record) { points.emplace_back(record); });
    if (points.empty()) throw std::runtime_error("the admin data has no map points");
    // Points numbered 10, 30 and 20 get the places 0, 2 and 1. Equal numbers keep the order of the
    // admin data.
    std::stable_sort(points.begin(), points.end(), [](const auto& a, const auto& b) { return a.num < b.num; });
}

int Catalogue::placeOf(int pointId) const {
    const auto found = std::find_if(points.begin(), points.end(), [&](const auto& one) { return one.id == pointId; });
    return found == points.end() ? -1 : static_cast<int>(found - points.begin());
}

const MapPointArticle& Catalogue::point(int pointId) const {
    const int place = placeOf(pointId);
    // An unknown id gives the shared null article instead of an error, so callers have to check
    // the id themselves.
    return place < 0 ? nullMapPointArticle : points[place];
}

}  // namespace demo
