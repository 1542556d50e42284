/*
 * Turns a reward with a single component into an icon: it picks background, picture and amount by
 * the kind of reward and leaves the drawing to AwardBaseNode.
 */
#include "UI/OverBattle/AwardNode.h"

#include "GameLogic/Bonus/BonusResult.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "QK/Debug/QKLog.h"

AwardNode* AwardNode::create(const BonusResult& reward) {
    return engine::createAutoreleased<AwardNode>([&](AwardNode* node) { return node->init(reward); });
}

bool AwardNode::init(const BonusResult& reward) {
    // Each assertion is paired with a return, so that init gives false even where the program runs
    // on after a failed one.
    QK_ASSERT(reward.isOne(), "too many bonuses");
    if (!reward.isOne()) return false;
    QK_ASSERT(!reward.isEmpty(), "bonus is empty");
    if (reward.isEmpty()) return false;

    if (!reward.moneySet.isEmpty()) {
        const Money& money = reward.moneySet.getMoney(reward.moneySet.getCurrencyList().front());
        return build("icon-bg.png", money.getArticle().bigImage, money.getCount());
    }
    QK_ASSERT(!reward.boosters.empty(), "unsupport bonus type");
    if (reward.boosters.empty()) return false;

    // The check above guarantees a first entry; without it, begin() of an empty container must not
    // be dereferenced.
    const auto [boosterId, count] = *reward.boosters.begin();
    return build("icon-bg-purple.png", BusterHolder::instance()->getBuster(boosterId).image, count);
}

bool AwardNode::build(const std::string& backgroundFrame, const std::string& iconFrame, int count) {
    if (!AwardBaseNode::init("layout/battleAward.amf")) return false;
    setBackgound(backgroundFrame);
    setIcon(iconFrame);
    setCount(count);
    return true;
}
