/*
 * Turns the section "boosters" into articles and finds them by id. A delivery replaces the whole
 * map, and an unknown id gets nullBusterArticle, whose id of 0 callers can test.
 */
#include "GameLogic/Busters/BusterHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const BusterArticle nullBusterArticle;

BusterArticle::BusterArticle(const Amf& record)
    : id(record.at("id").intValue()),
      title(record.at("title").stringValue()),
      image(record.at("image").stringValue()),
      awardImage(image),
      price(record.at("price")),
      pveLevelOpen(record.at("pveLevelOpen").intValue()),
      maxNum(record.at("maxNum").intValue()),
      descr(record.at("descr").stringValue()) {
    forEachInAdminList(record.at("craftPrice"), [&](const Amf& money) { craftPrice.emplace_back(money); });

    const std::string choice = record.at("type").at("choice").stringValue();
    // Any other word leaves the type at NONE.
    if (choice == "bullet") type = BusterType::BULLET;
    if (choice == "power") type = BusterType::POWER;
    if (choice == "bomb") type = BusterType::BOMB;

    const Amf& steps = record.at("type").at("a");
    // Without steps paramsByMight stays empty, and getParamsForMight gives the undefined value for
    // every might.
    if (!steps.isArray()) return;
    for (const Amf& step : steps.vecValue()) paramsByMight[step.at("might").intValue()] = step;
}

const Amf& BusterArticle::getParamsForMight(int might) const {
    // Never deleted, so the reference holds until the process ends.
    static const Amf& nullAmf = *new Amf();
    // With steps at 10, 20 and 50, might 25 finds 50 above it and goes back to 20. Might 20 gives
    // 20 as well, and 5 lies below the first step.
    const auto above = paramsByMight.upper_bound(might);
    return above == paramsByMight.begin() ? nullAmf : std::prev(above)->second;
}

BusterHolder::BusterHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void BusterHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section == "boosters") busters = readArticles<BusterArticle>(*data);
}

const BusterArticle& BusterHolder::getBuster(int id) const { return findArticle(busters, id, nullBusterArticle); }
