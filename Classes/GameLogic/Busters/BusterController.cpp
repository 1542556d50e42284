/*
 * Keeps the user's booster counts and tells listeners when one changes. Spending and buying both
 * go through addBuster, so the limits and the notice to BusterProtocol are in one place; update
 * replaces the counts from the user data without that notice.
 */
#include "GameLogic/Busters/BusterController.h"

#include <algorithm>

#include "GameLogic/AdminData.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Busters/BusterProtocol.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"

BusterController::BusterController() { Observer<ServerProtocol>::add(this); }

void BusterController::update(const Amf& boosters) {
    counts.clear();
    forEachKeyed(boosters,
                 [&](const std::string& name, const Amf& count) { counts.emplace(idOrZero(name), count.intValue()); });
}

int BusterController::getBusterCount(int busterId) const { return valueOrZero(counts, busterId); }

bool BusterController::isEnough(const std::vector<int>& busterIds) const {
    return std::all_of(busterIds.begin(), busterIds.end(), [&](int busterId) { return getBusterCount(busterId) > 0; });
}

void BusterController::addBuster(int busterId, int amount) {
    // Summed in 64 bits, so that a count near INT_MAX can't overflow before the clamp: INT_MAX
    // plus 1 stays INT_MAX, and 2 minus 3 becomes 0.
    const int64_t sum = int64_t{getBusterCount(busterId)} + amount;
    QK_ASSERT(sum >= 0, "not enough boosters");
    const int count = static_cast<int>(std::clamp<int64_t>(sum, 0, INT_MAX));
    counts[busterId] = count;
    // Told after the count is stored, so a listener that asks getBusterCount gets the same number.
    Observer<BusterProtocol>::notify(this, &BusterProtocol::updateBuster, busterId, count);
}

void BusterController::spendBusters(const std::vector<int>& busterIds) {
    for (const int busterId : busterIds) addBuster(busterId, -1);
}

void BusterController::requestBuy(int busterId) {
    const BusterArticle& buster = BusterHolder::instance()->getBuster(busterId);
    QK_ASSERT(buster.id != 0, "no buster");
    // The article for an unknown id has id 0. This check and the one on money come before the
    // first change, so a refused purchase leaves wallet and count as they were and sends nothing.
    if (buster.id == 0) return;
    MoneyController& wallet = *UserController::instance()->moneyController;
    const MoneySet price(buster.price, true);
    QK_ASSERT(wallet.isEnough(price), "not enough money");
    if (!wallet.isEnough(price)) return;

    wallet.removeMoney(price);
    addBuster(busterId, 1);
    ServerConnection::instance()->requestTemplate("rc", "purchaseBooster", "count", 1, "boosterId", busterId);
}
