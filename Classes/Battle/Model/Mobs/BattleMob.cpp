/*
 * Runs the life of one mob, from its body and abilities to its removal. Blows, healing, bonuses
 * and poison change the numbers in stats, and observers hear of it by the mob's id. Dying takes
 * two steps: the mob is hidden and no longer alive at once, and becomes useless later, when its
 * manager may delete it. init has to follow the constructor, because the body that most of the
 * methods use is null until then.
 */
#include "Battle/Model/Mobs/BattleMob.h"

#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Mobs/BattleMobAbil.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattlePhysics.h"
#include "Battle/Model/Utils/BattleStateHash.h"

BattleMob::BattleMob(BattleContext& context, const MobArticle& article)
    : BattleEntity(context), id(context.nextEntityId()), article(article), stats(article) {
    context.notifier.addObserver<BattleModelProtocol>(this);
}

BattleMob::~BattleMob() {
    // Observers are told first, while the body still exists.
    context.notifier.notify(&BattleMobProtocol::mobDestroy, id);
    context.model.physics->destroyBody(body);
}

void BattleMob::init() {
    body = context.model.physics->createMobBody(id, {article.width, article.height}, BattleBody::Kind::MOB);
    stats.initHp();
    const Amf& records = article.abilData.at("abils");
    // An article without a list of abilities is valid and gives a mob that has none.
    if (!records.isArray()) return;
    for (const Amf& record : records.vecValue()) createAbil(record);
}

// A code that matches none of these adds no ability and raises no error.
void BattleMob::createAbil(const Amf& record) {
    const std::string code = record.at("code").stringValue();
    if (code == "heal") addAbil<BattleMobAbilHeal>(record);
    if (code == "shoot") addAbil<BattleMobAbilDamage>(record);
    if (code == "inspire") addAbil<BattleMobAbilInspire>(record);
}

template <class Abil>
void BattleMob::addAbil(const Amf& record) {
    auto abil = std::make_unique<Abil>(*this, record);
    context.notifier.addObserver<BattleModelProtocol>(abil.get());
    abils.push_back(std::move(abil));
}

void BattleMob::setAnchorCell(QKVec2<int> cell) {
    context.logs.event(" \\/ mob {} to {}", id, cell);
    body->setAnchorCell(cell);
    context.notifier.notify(&BattleMobProtocol::mobMoved, id);
}

void BattleMob::setHidden(bool nowHidden) {
    hidden = nowHidden;
    body->setMaterial(!hidden);
    context.notifier.notify(&BattleMobProtocol::mobHided, id, hidden);
}

void BattleMob::damage(Fix16 amount, Side side) {
    if (!alive) return;
    const int before = stats.hp;
    // The side's defence is taken off inside stats, so the logged sum may not add up: with 100 hp,
    // a blow of 40 and a defence of 250 per mille it reads 100 - 40 = 70.
    stats.damage(amount.toInt(), side);
    context.logs.event(" x mob {} side {} hp {} - {} = {} ", id, side, before, amount, stats.hp);
    BattleLogNest nest(context.logs);
    context.notifier.notify(&BattleMobProtocol::mobHpChanged, id);
    // A deadly blow reports the new hit points and then the death; only a survivor reports a
    // wound.
    if (stats.hp <= 0) {
        death();
    } else {
        context.notifier.notify(&BattleMobProtocol::mobWound, id);
    }
}

void BattleMob::heal(Fix16 amount) {
    if (!alive) return;
    const int before = stats.hp;
    stats.heal(amount.toInt());
    context.logs.event(" x mob {} hp {} + {} = {} ", id, before, amount, stats.hp);
    BattleLogNest nest(context.logs);
    context.notifier.notify(&BattleMobProtocol::mobHpChanged, id);
    context.notifier.notify(&BattleMobProtocol::mobAffected, id, "heal");
}

// Raises the values but not the current hit points: a higher maxHp only leaves more room for
// healing.
void BattleMob::inspire(const MobStats& bonus) {
    const MobStats before = stats.getStats();
    stats.inspire(bonus);
    context.notifier.notify(&BattleMobProtocol::mobAffected, id, "inspire");

    const MobStats after = stats.getStats();
    context.logs.event(" x mob {} inspire ", id);
    BattleLogNest nest(context.logs);
    const auto logChange = [&](const char* format, int MobStats::*value) {
        // The middle number is in per mille, the outer ones are plain values: a shoot of 20 with a
        // bonus of 500 is logged as 20 + 500 = 30.
        if (before.*value != after.*value) context.logs.event(format, before.*value, bonus.*value, after.*value);
    };
    logChange(" maxHp: {} + {} = {}", &MobStats::maxHp);
    logChange(" shoot: {} + {} = {}", &MobStats::shoot);
    logChange(" heal: {} + {} = {}", &MobStats::heal);
    logChange(" attack: {} + {} = {}", &MobStats::damage);
}

void BattleMob::turnFinished(int) { stats.resetInspires(); }

void BattleMob::addPoision(PoisonArticle newPoison) {
    // Power doubles as the sign that a poison is waiting, so a second one neither adds to the
    // first nor restarts its delay. The new poison needs a power other than 0, which applyPoision
    // takes for none.
    if (poison.power != 0) return;
    poison = newPoison;
    context.logs.event(" p mob {} delay: {} power: {} ", id, poison.delay, poison.power);
    context.callManager.perform(QKFuncCreate(this, &BattleMob::applyPoision), static_cast<float>(poison.delay));
}

void BattleMob::applyPoision() {
    if (poison.power == 0) {
        qkAssertFailed(__FILE__, __func__, 162, "poison is empty");
        return;
    }
    context.logs.event(" @ poison ");
    BattleLogNest nest(context.logs);
    damage(poison.power, Side::NONE);
    context.notifier.notify(&BattleMobProtocol::mobAffected, id, "poison");
    // Cleared only after the strike, so a poison added by an observer during it is still ignored;
    // from here on a new one is accepted.
    poison = {0, 0};
}

void BattleMob::death() {
    if (!alive) return;
    context.logs.event(" - mob {}", id);
    BattleLogNest nest(context.logs);
    setHidden(true);
    // Cleared before mobDead is sent, so an observer that damages or heals the mob again has no
    // effect, and death can't run twice. Observers of mobHided, sent just before, still see it
    // alive.
    alive = false;
    context.notifier.notify(&BattleMobProtocol::mobDead, id);
    context.callManager.perform(QKFuncCreate(this, &BattleMob::makeUseless), 1000);
}

// Leaves alive set and sends no mobDead, since nobody killed the mob. Whoever counts living mobs
// must therefore look at useless as well.
void BattleMob::remove() {
    context.logs.event(" - mob {}", id);
    BattleLogNest nest(context.logs);
    setHidden(true);
    makeUseless();
}

// Only raises flags. The deletion waits for the manager's update, so the mob isn't destroyed
// inside one of its own methods.
void BattleMob::makeUseless() {
    useless = true;
    context.model.mobsManager->hasUseless = true;
}

void BattleMob::addTo(BattleStateHash& hash) const {
    hash.add(id, article.id, alive, hidden, useless, body->getAnchorCell(), poison.delay, poison.power);
    stats.addTo(hash);
    for (const auto& abil : abils) abil->addTo(hash);
}
