/*
 * Runs the user's wallet: purchases and rewards change balances through addMoney, and regenerating
 * currencies grow with server time. Before a change is applied, such a currency first catches up
 * on what has grown; a timer started in the constructor runs the same catch-up every half second.
 * The wallet and the last regeneration times belong together, since a catch-up starts from both.
 * After user data, updateMoney has to come first and recalcMoneyRegeneration second, because the
 * latter derives those times from the new balances and full times.
 */
#include "GameLogic/Money/MoneyController.h"

#include <algorithm>
#include <limits>

#include "GameLogic/AdminData.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Money/MoneyProtocol.h"
#include "GameLogic/Skill/SkillsController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "Utils/TimeUtils.h"

namespace {

constexpr float kRegenerationIntervalSeconds = 0.5f;

const MoneyArticle& articleOf(int type) { return MoneyHolder::instance()->getArticle(type); }

int skillValue(const std::string& skill) { return UserController::instance()->skillsController->getSkillValue(skill); }

}  // namespace

MoneyController::MoneyController() {
    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &MoneyController::regenerateMoney),
                                                     kRegenerationIntervalSeconds, 0);
}

// Leaves lastRegenTimes as it was, and tells no observer.
void MoneyController::updateMoney(const Amf& money, const Amf& fullTimes) {
    wallet = MoneySet(money, true);
    fullRegenTimes.clear();
    forEachKeyed(fullTimes, [&](const std::string& type, const Amf& time) {
        fullRegenTimes.emplace(idOrZero(type), time.doubleValue());
    });
    QK_LOG("MONEY", "set " << wallet);
}

// Needs the articles and the user's skills as well, since cap and period come from them.
void MoneyController::recalcMoneyRegeneration() {
    for (const auto& [type, article] : MoneyHolder::instance()->getArticles()) {
        if (article.isRegenerating()) updateRegenerationTime(type);
    }
}

void MoneyController::updateRegenerationTime(int type) {
    const MoneyArticle& article = articleOf(type);
    QK_ASSERT(article.code != 0, "no type");
    if (article.code == 0) return;
    QK_ASSERT(article.isRegenerating(), "Money type " << type << " is not regenerable!");
    if (!article.isRegenerating()) return;
    // A currency for which the user data gave no full time keeps its balance and its last time.
    const int fullTime = toInt(valueOrZero(fullRegenTimes, type));
    QK_ASSERT(fullTime > 0, "full regenn for money " << type << " is notn set");
    if (fullTime <= 0) return;

    // The user data says when the balance will be full, but a catch-up counts from the time of the
    // last unit. reconstruct gets that time from count, cap and period, and store then overwrites
    // count and time together.
    const Regeneration regeneration{getRegenCap(type), getSecondsToRegenerate(type)};
    store(type, regeneration.reconstruct(getMoney(type).getCount(), fullTime, TimeUtils::serverTime()));
}

void MoneyController::addMoney(const MoneySet& change, bool ignoreHardCap) {
    QK_LOG("MONEY", "add " << change);
    QK_ASSERT(wallet.isEnough(change.getNegativeComponents() * -1.0), "Not enough money and this not captured!");
    // Each currency is announced before the next one is changed, so during a mixed change an
    // observer can meet a wallet that is only partly updated.
    for (const Money& amount : change.getSortedMoney()) {
        // First, so that the next unit's period starts when a full balance is spent from.
        const MoneyArticle& article = amount.getArticle();
        if (article.isRegenerating()) regenerateMoneyRow(article.code, true);
        changeBalance(amount, ignoreHardCap);
        announceBalance(amount.getType());
    }
}

void MoneyController::removeMoney(const MoneySet& price) { addMoney(price * -1.0, false); }

void MoneyController::requestExchange() {
    const DataHolder::Section settings = DataHolder::instance()->getGameSettings();
    const MoneySet paid(Money(settings->at("exchangeMoneyFrom")), true);
    const MoneySet received(Money(settings->at("exchangeMoneyTo")), true);
    QK_ASSERT(isEnough(paid), "not enough money");
    // The refusal has to happen here, because removeMoney has no way to tell its caller that the
    // money was short.
    if (!isEnough(paid)) return;

    // Both sides are booked at once; the server's answer isn't awaited.
    removeMoney(paid);
    addMoney(received, false);
    ServerConnection::instance()->requestTemplate("rc", "buyEnergy");
}

void MoneyController::requestCheckMoney(float) {
    ServerConnection::instance()->requestTemplate("rc", "getMoneyWithRegen");
}

// The argument isn't used: growth is worked out from server time, not from the number of ticks.
void MoneyController::regenerateMoney(float) {
    for (const auto& [type, article] : MoneyHolder::instance()->getArticles()) {
        if (article.isRegenerating()) regenerateMoneyRow(type, true);
    }
}

void MoneyController::regenerateMoneyRow(int type, bool notify) {
    const int now = TimeUtils::serverTime();
    const int count = getMoney(type).getCount();
    const int cap = getRegenCap(type);
    // At the cap or above it nothing grows, and the last time follows the clock. With a cap of 10
    // and a period of 60 s, a unit spent from a full balance at 1000 is due back at 1060, not at
    // once.
    if (count >= cap) {
        lastRegenTimes[type] = now;
        return;
    }
    if (getNextTimeRegenerate(type) > now) return;

    const Regeneration regeneration{cap, getSecondsToRegenerate(type)};
    // A currency without a last time counts from 0, which is why recalcMoneyRegeneration has to
    // set the times after new user data.
    const Regeneration::State state = regeneration.catchUp({count, valueOrZero(lastRegenTimes, type)}, now);
    store(type, state);
    if (notify && state.count != count) announceBalance(type);
}

int MoneyController::getRegenCap(int type) const {
    const MoneyArticle& article = articleOf(type);
    QK_ASSERT(article.code != 0, "no type");
    if (article.code == 0) return 0;
    // Without a cap skill growth has no limit but that of int.
    return article.capSkill.empty() ? INT_MAX : skillValue(article.capSkill);
}

int MoneyController::getHardCap(int type) const {
    const MoneyArticle& article = articleOf(type);
    QK_ASSERT(article.code != 0, "no type");
    if (article.code == 0) return 0;
    // With the flag, regeneration stops at the skill's cap while rewards may go on to the
    // article's own. For a skill cap of 10 and a hardCap of 100, a reward of 30 on a balance of 10
    // gives 40; without the flag it stays at 10.
    return article.onlyRegenIsCapped ? article.hardCap : getRegenCap(type);
}

bool MoneyController::isHardCapReached(int type) const {
    const int hardCap = getHardCap(type);
    // 0 stands for no cap, as it does in changeBalance, so such a currency never counts as full.
    return hardCap != 0 && getMoney(type).getCount() >= hardCap;
}

float MoneyController::getSecondsToRegenerate(int type) const {
    const MoneyArticle& article = articleOf(type);
    QK_ASSERT(article.code != 0, "no type");
    if (article.code == 0) return 0;
    QK_ASSERT(article.isRegenerating(), "not regeneratable");
    if (!article.isRegenerating()) return 0;

    const int speed = skillValue(article.regenSkill);
    // The skill's value is either seconds for one unit or units in an hour: 30 means 30 s in the
    // first case and 3600 / 30 = 120 s in the second. At 0 units an hour the period is endless,
    // which also avoids the division by zero.
    if (article.regenIsSeconds) return static_cast<float>(speed);
    return speed == 0 ? std::numeric_limits<float>::infinity() : static_cast<float>(3600.0 / speed);
}

int MoneyController::getNextTimeRegenerate(int type) const {
    const MoneyArticle& article = articleOf(type);
    QK_ASSERT(article.code != 0, "not found " << type);
    if (article.code == 0) return 0;
    QK_ASSERT(article.isRegenerating(), "not regeneratable ");
    if (!article.isRegenerating()) return 0;

    const float period = getSecondsToRegenerate(type);
    QK_ASSERT(period > 0, "wrong seconds to regenerate" << type);
    return period > 0 ? toInt(valueOrZero(lastRegenTimes, type) + period) : 0;
}

void MoneyController::changeBalance(const Money& change, bool ignoreHardCap) {
    const int type = change.getType();
    const int hardCap = ignoreHardCap ? 0 : getHardCap(type);
    const int balance = getMoney(type).getCount();
    // Added in 64 bits, so a large reward can't overflow before it is clamped: INT_MAX plus 1 ends
    // as INT_MAX when no cap applies.
    const int64_t sum = int64_t{balance} + change.getCount();
    // From -50 a change of 30 would give -20 and is dropped, while 60 gives 10 and is booked. From
    // 20 a change of -30 does go on, and the clamp below ends it at 0.
    if (sum < 0 && balance <= 0) return;  // a debt stays as it is until one change pays all of it

    const int64_t limit = hardCap > 0 ? hardCap : INT_MAX;
    wallet.setMoney(Money(static_cast<int>(std::clamp<int64_t>(sum, 0, limit)), type));
}

void MoneyController::announceBalance(int type) {
    // A copy, so the announced amount stays the same if an observer changes the wallet meanwhile.
    const Money balance = getMoney(type);
    QK_LOG("MONEY", "changed [" << type << ": " << balance.getCount() << "]");
    Observer<MoneyProtocol>::notify(this, &MoneyProtocol::updateMoney, balance);
}

// Writes the count as given, without the limits of changeBalance, and announces nothing; that is
// left to the caller.
void MoneyController::store(int type, const Regeneration::State& state) {
    wallet.setMoney(Money(state.count, type));
    lastRegenTimes[type] = state.last;
}
