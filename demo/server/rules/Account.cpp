/*
 * Applies the game's rules for money, boosters, upgrades, fights and the map to one user's record,
 * which it changes in place inside the Turn. Purchases go through pay() and addMoney(), and a
 * refused one returns false without taking anything. For a currency that comes back with time, the
 * record holds a balance and the moment it was counted; balanceOf() works out the present value,
 * and regenerate() writes it down before a change. A fight lives under "fight" from startFight(),
 * through any resurrect(), to finishFight().
 */
#include "server/rules/Account.h"

#include <algorithm>
#include <limits>

namespace demo {
namespace {

using std::to_string;

constexpr int tutorialGroup = 1;
// The last step of the group; hasFinishedTutorial() compares for equality with it, so
// setTutorialStep() refuses anything higher.
constexpr int tutorialFinished = 199;

// Adds in 64 bits, so that the sum cannot overflow before it is clamped: INT_MAX + 1 stays
// INT_MAX, and 3 + -5 gives 0.
int clampedSum(int a, int b, int limit = INT_MAX) {
    return static_cast<int>(std::clamp<int64_t>(int64_t{a} + b, 0, limit));
}

}  // namespace

Account::Account(const Catalogue& catalogue, Turn& turn, int userId, double now)
    : catalogue(catalogue), userId(userId), record(turn.user(userId)), now(toInt(now)) {}

// Balances are judged as they stood at paidAt. If the stake was out of reach then, the account
// comes back without that time; both work on the same record.
Account Account::ofPayer(const Catalogue& catalogue, Turn& turn, int userId, double paidAt, const Stake& stake) {
    const Account then(catalogue, turn, userId, paidAt);
    return then.canAfford(stake) ? then : Account(catalogue, turn, userId);
}

void Account::open(const std::string& name, int caps) {
    record["name"] = name;
    record["gender"] = 0;
    for (const char* key : {"skills", "perks", "boosters", "map", "tutorialGroupSteps"}) record[key].array1();
    record["heroes"][to_string(catalogue.heroId)]["abilities"].array1();
    record["money"][to_string(Money::kCaps)] = caps;
    regenerate();  // since 1970: all that comes back by itself is full
}

// Works on a copy, so the balances brought up to date here are not stored. The client gets the
// moment at which each currency is full in place of the moment it was last counted.
Amf Account::userData() const {
    Amf data = record;
    data.unset("regeneratedAt");
    data.unset("fight");
    data["regeneration"]["money"].array1();
    for (const auto& [type, currency] : catalogue.currencies) {
        if (!currency.isRegenerating()) continue;
        const Regeneration rule = regenerationOf(currency);
        // With a cap of 10, a balance of 7 counted at 1000 and a period of 60 seconds, 3 are
        // missing and the full time is 1000 + 3 * 60 = 1180.
        const Regeneration::State balance = balanceOf(type);
        const double missing = static_cast<double>(rule.cap) - balance.count;
        data["money"][to_string(type)] = balance.count;
        // A full one: well in the past, by any client's clock.
        data["regeneration"]["money"][to_string(type)] = missing > 0 ? toInt(balance.last + missing * rule.period) : 1;
    }
    return data;
}

// Otherwise nothing would come back by itself until the clock is there again.
void Account::forgetFuture() {
    for (auto& [type, last] : record["regeneratedAt"]) last = std::min<double>(last.doubleValue(), now);
}

Amf Account::looksAndSkills() const {
    Amf params;
    params["name"] = record.at("name");
    params["gender"] = record.at("gender");
    for (const auto& [skill, value] : skills()) params["skills"][skill] = value;
    return params;
}

const Amf& Account::hero() const { return record.at("heroes").at(to_string(catalogue.heroId)); }

// --- first steps

bool Account::setGender(int gender) {
    // 0 means not chosen yet, so the choice can be made once.
    if (record.getInt("gender", 0) != 0 || (gender != 1 && gender != 2)) return false;
    record["gender"] = gender;
    return true;
}

bool Account::setTutorialStep(int group, int step) {
    const int reached = record.at("tutorialGroupSteps").getInt(to_string(group), 0);
    // Steps never go back, but reporting the same step again succeeds.
    if (group != tutorialGroup || step < reached || step > tutorialFinished) return false;
    record["tutorialGroupSteps"][to_string(group)] = step;
    return true;
}

void Account::finishTutorial() { setTutorialStep(tutorialGroup, tutorialFinished); }

bool Account::hasFinishedTutorial() const {
    return record.at("tutorialGroupSteps").getInt(to_string(tutorialGroup), 0) == tutorialFinished;
}

// --- purchases

bool Account::buyEnergy() {
    if (!pay(catalogue.exchangeFrom)) return false;
    addMoney(catalogue.exchangeTo);
    return true;
}

bool Account::buyBoosters(int boosterId, int count) {
    const BusterArticle& booster = findArticle(catalogue.boosters, boosterId, nullBusterArticle);
    // The total is checked in 64 bits before the price is multiplied: 50000 pieces at 50000 each
    // would be 2500000000, above INT_MAX, and are refused.
    const bool isSane = count > 0 && int64_t{booster.price.getCount()} * count <= INT_MAX;
    if (booster.id == 0 || !isSane || !pay(booster.price * count)) return false;
    addBoosters(boosterId, count);
    return true;
}

bool Account::upgradeAbility(int heroId, int abilityId) {
    const auto& slots = findArticle(catalogue.heroes, heroId, nullHeroArticle).abils;
    // The hero must be in the user's record, and the ability in one of that hero's slots.
    const bool isHis = record.at("heroes").isSet(to_string(heroId)) &&
                       std::any_of(slots.begin(), slots.end(), [&](const auto& s) { return s.second == abilityId; });
    if (!isHis) return false;

    // An ability without an entry counts as level 1, so its first upgrade buys level 2; a perk
    // starts at 0 and its first upgrade buys level 1.
    const int level = record.at("heroes").at(to_string(heroId)).at("abilities").getInt(to_string(abilityId), 1);
    const AbilLevel& next = findArticle(catalogue.abilities, abilityId, nullAbilArticle).getLevel(level + 1);
    // Level 0 marks a level that the catalogue does not have, such as the one after the highest.
    // Paying comes last, so a refusal costs nothing.
    if (next.level == 0 || !pay(next.price)) return false;
    record["heroes"][to_string(heroId)]["abilities"][to_string(abilityId)] = next.level;
    return true;
}

bool Account::upgradePerk(int perkId) {
    const int level = record.at("perks").getInt(to_string(perkId), 0);
    const PerkLevel& next = findArticle(catalogue.perks, perkId, nullPerkArticle).getLevel(level + 1);
    if (next.level == 0 || !pay(next.price)) return false;
    record["perks"][to_string(perkId)] = next.level;
    return true;
}

// --- fights

// Not only the point that is next: a client may start again before it has heard how far a loss has set it back.
bool Account::hasReached(int pointId) const {
    const int place = catalogue.placeOf(pointId);
    // A user without wins has furthestPlace() -1 and reaches place 0 only; one whose furthest win
    // is at place 3 reaches 0 to 4. An unknown point has a negative place.
    return place >= 0 && place <= furthestPlace() + 1;
}

bool Account::canAfford(const Stake& stake) const {
    const auto hasEnoughOf = [&](int id) {
        // The stake may list one booster several times: with id 5 in it twice, the user must hold
        // two of them.
        return record.at("boosters").getInt(to_string(id), 0) >=
               std::count(stake.boosters.begin(), stake.boosters.end(), id);
    };
    return canPay(stake.energy) && std::all_of(stake.boosters.begin(), stake.boosters.end(), hasEnoughOf);
}

// The caller has to ask canAfford() first. The result of pay() is not looked at here, and boosters
// would just stop at 0.
void Account::startFight(int pointId, const Stake& stake, const Amf& coopFight) {
    pay(stake.energy);
    for (const int id : stake.boosters) addBoosters(id, -1);
    forgetFight();
    record["fight"]["pointId"] = pointId;
    if (!coopFight.isUndef()) record["fight"]["coop"] = coopFight;
}

bool Account::resurrect(int number) {
    // Only the next number is accepted: after one resurrection that is 2, so a repeated request
    // for 1 is not charged again.
    if (!isFighting() || number != fight().getInt("resurrections", 0) + 1) return false;
    const ResurrectionArticle& article = findArticle(catalogue.resurrections, number, nullResurrectionArticle);
    if (article.number == 0 || !pay(article.price)) return false;
    record["fight"]["resurrections"] = number;
    return true;
}

Amf Account::finishFight(bool won) {
    // The point, the helper's role and the bonus are all read before moveOnMap() and
    // forgetFight(). Once the win is counted winsAt() is no longer 0, and bonusFirstWin could not
    // be chosen.
    const MapPointArticle& point = catalogue.point(fightPoint());
    // User ids begin at 1, so the default of 0 matches nobody. A helper's own map stays as it is.
    const bool isHelping = fight().at("coop").getInt("helperId", 0) == userId;
    const int bonusId = isHelping ? point.bonusHelp : winsAt(point.id) == 0 ? point.bonusFirstWin : point.bonusWin;
    if (!isHelping) moveOnMap(point.id, won);
    forgetFight();

    Amf award(Amf::Array);
    const auto bonus = catalogue.awards.find(bonusId);
    if (!won || bonus == catalogue.awards.end()) return award;
    for (const BonusResult& part : bonus->second.getSubBonusResults()) {
        give(part);
        // The parts are keyed from "1" upwards in the order they are given.
        award[to_string(award.assocSize() + 1)] = part.getRawAmf();
    }
    return award;
}

Amf Account::coopFight() const {
    Amf fightData = fight().at("coop");
    fightData["resurrections"] = fight().getInt("resurrections", 0);
    return fightData;
}

// --- the wallet

SkillValues Account::skills() const {
    // The sum of the default skills, the user's own and those of each perk at its bought level.
    // Caps and speeds of regeneration depend on it.
    SkillValues values = catalogue.defaultSkills;
    const auto add = [&](const SkillValues& more) {
        for (const auto& [skill, amount] : more) addTo(values, skill, amount);
    };
    add(readSkillValues(record.at("skills")));
    forEachNumbered(record.at("perks"), [&](int perkId, const Amf& level) {
        add(findArticle(catalogue.perks, perkId, nullPerkArticle).getLevel(level.intValue()).skills);
    });
    return values;
}

Regeneration Account::regenerationOf(const MoneyArticle& currency) const {
    const SkillValues values = skills();
    const int cap = currency.capSkill.empty() ? INT_MAX : valueOrZero(values, currency.capSkill);
    const int speed = valueOrZero(values, currency.regenSkill);
    if (currency.regenIsSeconds) return {cap, static_cast<float>(speed)};
    // The skill is a number of units per hour: 120 gives a period of 30 seconds. At 0 the period
    // is infinite, and nothing comes back.
    return {cap, speed == 0 ? std::numeric_limits<float>::infinity() : static_cast<float>(3600.0 / speed)};
}

Regeneration::State Account::balanceOf(int type) const {
    const Regeneration::State stored{record.at("money").getInt(to_string(type), 0),
                                     record.at("regeneratedAt").getDouble(to_string(type), 0)};
    const MoneyArticle& currency = findArticle(catalogue.currencies, type, nullMoneyArticle);
    if (!currency.isRegenerating()) return stored;
    // The client names the time. If it could go back, it would have the same seconds count twice.
    return regenerationOf(currency).catchUp(stored, std::max(now, toInt(stored.last)));
}

bool Account::canPay(const Money& price) const { return balanceOf(price.getType()).count >= price.getCount(); }

bool Account::pay(const Money& price) {
    if (!canPay(price)) return false;
    // addMoney() first stores what has come back by now, so the price is taken from the same
    // balance that canPay() looked at.
    addMoney(price * -1);
    return true;
}

void Account::addMoney(const Money& amount) {
    regenerate();
    const MoneyArticle& currency = findArticle(catalogue.currencies, amount.getType(), nullMoneyArticle);
    // With onlyRegenIsCapped a payment may lift the balance above the regeneration's cap, up to
    // hardCap. A limit of 0 counts as none: 8 + 5 becomes 10 under a cap of 10, but 13 without a
    // limit.
    const int hardCap = currency.onlyRegenIsCapped ? currency.hardCap : regenerationOf(currency).cap;
    Amf& balance = record["money"][to_string(amount.getType())];
    balance = clampedSum(balance.intValue(), amount.getCount(), hardCap > 0 ? hardCap : INT_MAX);
}

void Account::addBoosters(int boosterId, int count) {
    Amf& held = record["boosters"][to_string(boosterId)];
    held = clampedSum(held.intValue(), count);
}

void Account::give(const BonusResult& award) {
    // Skills set speeds and caps, so the time already passed must be counted before they change.
    // Money follows the skills, and so meets the new caps; setSkills comes after addSkills and
    // wins where both name a skill.
    regenerate();
    for (const auto& [skill, amount] : award.addSkills) {
        record["skills"][skill] = wrappingSum(record.at("skills").getInt(skill, 0), amount);
    }
    for (const auto& [skill, value] : award.setSkills) record["skills"][skill] = value;
    for (const Money& amount : award.moneySet.getSortedMoney()) addMoney(amount);
    for (const auto& [boosterId, count] : award.boosters) addBoosters(boosterId, count);
}

// Before any change of a balance or a skill: the time that has passed counts by the old ones.
void Account::regenerate() {
    for (const auto& [type, currency] : catalogue.currencies) {
        if (!currency.isRegenerating()) continue;
        // balanceOf() reads the stored time as well, so the balance and its time are written back
        // together; one without the other would count seconds twice or lose them.
        const Regeneration::State balance = balanceOf(type);
        record["money"][to_string(type)] = balance.count;
        record["regeneratedAt"][to_string(type)] = balance.last;
    }
}

// --- the map

int Account::winsAt(int pointId) const {
    return record.at("map").at("points").at(to_string(pointId)).getInt("count", 0);
}

int Account::furthestPlace() const {
    // Searches from the end, so gaps before the furthest win do not matter; -1 means that no point
    // has been won.
    int place = static_cast<int>(catalogue.points.size()) - 1;
    while (place >= 0 && winsAt(catalogue.points[place].id) == 0) --place;
    return place;
}

void Account::moveOnMap(int pointId, bool won) {
    const auto& points = catalogue.points;
    // Looks at the last point alone. It is a function because the win counted below can change the
    // answer, and the check at the end must see that.
    const auto hasWonAll = [&] { return winsAt(points.back().id) > 0; };
    Amf& map = record["map"];
    if (won) {
        map["points"][to_string(pointId)]["count"] += 1;
        map["lastPoint"] = pointId;
    } else if (furthestPlace() >= 0 && !hasWonAll()) {
        // A loss moves him back from his furthest win, not from the point he lost at. With a
        // setback of 2, place 7 leads to 5, and place 1 is clamped to 0.
        map["lastPoint"] = points[std::clamp(furthestPlace() - catalogue.setback, 0, furthestPlace())].id;
    }
    // From then on he goes round the map, whether he wins or not.
    if (hasWonAll()) map["nextRotationPoint"] = points[(catalogue.placeOf(pointId) + 1) % points.size()].id;
}

}  // namespace demo
