/*
 * Leads the user's battles from the request to the award, between the screens, the server and the
 * running battle. A solo battle is checked, paid for and launched here at once. A co-op battle
 * follows coopState, which answers, events and user data replace, and launchCoopBattle builds it
 * once the status is fighting. Each battle has a record in battles, which a result closes and the
 * finish answer rewards. Answers reach applyAnswer through the tracker that sent the request, and
 * a new match or invitation ends in performCheck, which books the next look at the deadlines.
 */
#include "GameLogic/Battle/BattlesController.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "Battle/ClientBattleBase.h"
#include "GameLogic/AdminData.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Bonus/BonusController.h"
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Skill/SkillsController.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/ServerConnection/ServerConnection.h"
#include "QK/Observer/Observer.h"

namespace {

using Status = BattleCoopState::Status;

constexpr const char* kHelpNotRequired = "Your help is no longer required.";

UserController& user() { return *UserController::instance(); }

void showPopup(const std::string& text) {
    if (BattlesController::addPopupMessage) BattlesController::addPopupMessage(text);
}

// --- checks; each reports a failure in the name of the operation that asked

bool require(bool holds, const std::string& message, const char* operation) {
    // Hands the condition back, so that the caller decides: requestCoopStart leaves on false
    // before anything is sent, while payAsOwner goes on regardless.
    if (!holds) qkAssertFailed(__FILE__, operation, __LINE__, message);
    return holds;
}

bool requirePoint(const MapPointArticle& point, const char* operation) {
    return require(point.id != 0, "no point to fight", operation);
}

bool requireMoney(const Money& price, const char* operation) {
    return require(user().moneyController->isEnough(MoneySet(price, true)), "not enough money", operation);
}

bool requireBoosters(const std::vector<int>& boosters, const char* operation) {
    return require(user().busterController->isEnough(boosters), "not enough boosters", operation);
}

bool requireStatus(Status status, Status expected, const char* operation) {
    const std::string message = "wrong owner state: " + std::to_string(status) + " expect: " + std::to_string(expected);
    return require(status == expected, message, operation);
}

bool requireStatus(Status status, Status one, Status other, const char* operation) {
    const std::string message = "wrong owner state: " + std::to_string(status) + " expect: (" + std::to_string(one) +
                                ", " + std::to_string(other) + ")";
    return require(status == one || status == other, message, operation);
}

bool requireInProgress(const BattleData& battle, const char* operation) {
    // getBattleInProgress gives the null battle when none is running, and its id is 0.
    return require(battle.id != 0, "no battle in proress", operation);
}

// --- the user

void pay(const Money& price) { user().moneyController->removeMoney(MoneySet(price, true)); }

// Serves the battles that this device builds alone. launchCoopBattle takes its players from
// coopState instead, since the partner's device must have equal ones.
BattlePlayerInfo describeUser(std::vector<int> boosters) {
    BattlePlayerInfo player;
    player.id = user().uid;
    player.gender = static_cast<int>(user().gender);
    player.name = user().name;
    player.hero = user().heroController->getHero(BattleSettings::instance()->getHero());
    player.stats = user().skillsController->getBattleSkills();
    player.busters = std::move(boosters);
    return player;
}

// The tutorial's partner: the user's twin of the other gender.
BattlePlayerInfo twinOf(BattlePlayerInfo player) {
    // The partner needs an id of its own, because results keep their players by id: user 41 gets
    // the partner 42, named "player 42".
    player.id = wrappingSum(player.id, 1);
    player.name = "player " + std::to_string(player.id);
    // A gender that is neither of the two stays as it is.
    if (Gender{player.gender} == Gender::Boy) {
        player.gender = static_cast<int>(Gender::Girl);
    } else if (Gender{player.gender} == Gender::Girl) {
        player.gender = static_cast<int>(Gender::Boy);
    }
    return player;
}

// lrand48 gives 0 to 2^31 - 1, so the cast keeps the value and the seed isn't negative. Co-op
// battles take the server's seed instead.
int drawSeed() { return static_cast<int>(lrand48()); }

}  // namespace

// These hooks are null until they are set from outside, and each is tested before it is called.
// Without them a battle is recorded but not shown, and a popup's text is dropped.
void (*BattlesController::createBattle)(BattleInitParams) = nullptr;
ClientBattleBase* (*BattlesController::activeBattle)() = nullptr;
void (*BattlesController::addPopupMessage)(const std::string&) = nullptr;
// It is raised before use, so the first battle is 1. That leaves 0 free to mean "no battle" in a
// record and "not over" in a result. Being static, it goes on counting when a new controller is
// made.
int BattlesController::battleCounter = 0;

BattlesController::BattlesController() {
    Observer<ServerProtocol>::add(this);
    Observer<AppStateProtocol>::add(this);
    checkFunctor = QKFuncCreate(this, &BattlesController::check);
    // Only the co-op tracker reports that it is waiting: a local battle starts without an answer,
    // while a co-op step needs the state that the server sends back.
    coopRequests.waitingCallback = [this](bool waiting) { coopWaitingChanged(waiting); };
}

// --- records

const BattleData& BattlesController::getBattleData(int battleId) const {
    return findArticle(battles, battleId, nullBattleData);
}

// The pointer stays good while other battles are added, since a std::map doesn't move its entries.
BattleData* BattlesController::getBattleData(int battleId) {
    const auto found = battles.find(battleId);
    return found == battles.end() ? nullptr : &found->second;
}

// An id without a record is reported and gives null, so callers must test the pointer and leave.
BattleData* BattlesController::findReportedBattle(int battleId, const char* operation) {
    BattleData* battle = getBattleData(battleId);
    require(battle != nullptr, "battle data not found for id " + std::to_string(battleId), operation);
    return battle;
}

// A battle runs until battleFinished or battleClosed stores its result, whose battleId is then no
// longer 0. If several are open, the one with the lowest id is given.
const BattleData& BattlesController::getBattleInProgress() const {
    for (const auto& [id, battle] : battles) {
        if (battle.isInProgress()) return battle;
    }
    return nullBattleData;
}

// The record comes first: the battle's screen asks for it.
const BattleData& BattlesController::beginBattle(const char* type, BattleInitParams params, int resurrections) {
    BattleData& battle = battles[params.battleId];
    battle.id = params.battleId;
    battle.type = type;
    // From here on params is moved from, so the id is read above, and createBattle gets a copy of
    // what the record holds.
    battle.initParams = std::move(params);
    battle.resurrections = resurrections;
    if (createBattle) createBattle(battle.initParams);
    return battle;
}

// --- alone

void BattlesController::requestSoloCampaignStart(std::vector<int> boosters) {
    // Once this gives a point, the server has been told and the price is gone, so no later step
    // may turn the start down. The boosters are moved only afterwards, because the call still
    // reads them.
    const MapPointArticle* point = payForLocalBattle(boosters, __func__);
    if (!point) return;
    const BattlePlayerInfo player = describeUser(std::move(boosters));
    const int id = ++battleCounter;
    beginBattle(BattleData::kSolo,
                BattleInitParams::createForCampaign(id, player, point->id, point->encounter, drawSeed()), 0);
}

void BattlesController::requestTutorCoopStart(std::vector<int> boosters) {
    const MapPointArticle* point = payForLocalBattle(boosters, __func__);
    if (!point) return;
    const BattlePlayerInfo player = describeUser(std::move(boosters));
    const int id = ++battleCounter;
    // As kSolo, this battle is finished and rewarded by the solo requests, and coopState isn't
    // touched although two players fight.
    beginBattle(
        BattleData::kSolo,
        BattleInitParams::createForTutorCoop(id, player, twinOf(player), point->id, point->encounter, drawSeed()), 0);
}

// Tells the server, too. Gives the point to fight; null when the user can't.
const MapPointArticle* BattlesController::payForLocalBattle(const std::vector<int>& boosters, const char* operation) {
    const MapPointArticle& point = user().mapController->getPointToFight();
    if (!requirePoint(point, operation)) return nullptr;
    // All checks come before the request, so a refusal leaves nothing sent and nothing paid.
    if (!requireMoney(point.energy, operation) || !requireBoosters(boosters, operation)) return nullptr;

    Amf fightData(Amf::Array);
    fightData["pointId"] = point.id;
    battleRequests.sendRequest("rc", "startFightCampaignSingle", "fightData", fightData, "boosters", boosters);
    // The price is taken without waiting for the answer, because the battle begins at once. If the
    // request is lost while it is waited for, requestsDropped starts everything anew.
    pay(point.energy);
    user().busterController->spendBusters(boosters);
    return &point;
}

// --- the way into a co-op battle

void BattlesController::requestCoopStart(std::vector<int> boosters) {
    const MapPointArticle& point = user().mapController->getPointToFight();
    if (!requirePoint(point, __func__)) return;
    // A fight that is over doesn't stand in the way of a new search, but a running search,
    // preparation or fight does.
    if (!requireStatus(getActualCoopStatus(), Status::STATUS_NONE, Status::STATUS_FIGHT_OVER, __func__)) return;
    if (!requireMoney(point.energy, __func__) || !requireBoosters(boosters, __func__)) return;
    // Nothing is paid yet, as the search may find nobody. payAsOwner takes the price and the
    // boosters when the match starts.
    coopRequests.sendRequest("rc", "coopQueueIn", "pointId", point.id, "boosters", boosters);
}

void BattlesController::requestCoopCancel() {
    const Status status = getActualCoopStatus();
    // The owner may withdraw from the search as well as from the preparation, the helper only from
    // the preparation.
    if (isOwner()) {
        if (!requireStatus(status, Status::STATUS_SEARCHING, Status::STATUS_PREPARING, __func__)) return;
    } else if (isHelper()) {
        if (!requireStatus(status, Status::STATUS_PREPARING, __func__)) return;
    }
    // The match may start while this request is on its way. The server then answers with this
    // error, for which hookError has a message.
    coopRequests.sendRequest("rc", "coopQueueOut").handledErrors = {"FIGHT_ALREADY_STARTED"};
}

void BattlesController::requestCoopAnswerInvite(bool accept) {
    // An invitation that has expired counts as none here and gives 0, even while it is still
    // stored.
    const int inviteId = getActiveInvite().inviteId;
    if (!require(inviteId != 0, "no invite", __func__)) return;
    const char* command = accept ? "coopAcceptInvite" : "coopRejectInvite";
    coopRequests.sendRequest("rc", command, "inviteId", inviteId).handledErrors = {"ERROR_NO_INVITE"};
    // The invitation goes without waiting for the answer, so a second press finds none and sends
    // nothing.
    changeCoopInvite({});
}

void BattlesController::requestCoopFight(std::vector<int> boosters) {
    // The owner doesn't come this way: he gave his boosters to requestCoopStart, and his price
    // falls due with the event "coopMatchStarted".
    if (!require(isHelper(), "wrong state, not helper", __func__)) return;
    if (!requireStatus(getActualCoopStatus(), Status::STATUS_PREPARING, __func__)) return;
    if (helperHasPaid) return;  // his button stays live until the match starts, which may be after the answer
    const Money price = MapHolder::instance()->getPoint(coopState.pointId).energyHelper;
    if (!requireMoney(price, __func__) || !requireBoosters(boosters, __func__)) return;

    // The flag is raised before anything is paid or sent, so another press in the same preparation
    // returns above and costs nothing.
    helperHasPaid = true;
    pay(price);
    user().busterController->spendBusters(boosters);
    coopRequests.sendRequest("rc", "coopStartFight", "boosters", boosters).handledErrors = {"ERROR_BAD_FIGHTID"};
}

// The server has charged him, so he pays even what he seems to lack.
void BattlesController::payAsOwner() {
    // The point comes from the state before the event, so this must run before that state is
    // replaced. The owner pays energy, the helper energyHelper.
    const Money price = MapHolder::instance()->getPoint(coopState.pointId).energy;
    requireMoney(price, "serverEvent");
    pay(price);
    requireBoosters((isHelper() ? coopState.helper : coopState.owner).busters, "serverEvent");
    user().busterController->spendBusters(coopState.owner.busters);
}

// Both devices must build the same battle, so everything in it is the server's, even stats that we doubt.
void BattlesController::launchCoopBattle() {
    if (!require(coopState.status == Status::STATUS_FIGHTING, "wrong state", __func__)) return;
    const MapPointArticle& point = MapHolder::instance()->getPoint(coopState.pointId);
    if (!requirePoint(point, __func__)) return;
    if (isOwner() || isHelper()) {
        const BattlePlayerStats& server = (isOwner() ? coopState.owner : coopState.helper).stats;
        const BattlePlayerStats client = user().skillsController->getBattleSkills();
        QK_ASSERT(server == client,
                  "server battle stats not client battle stats:\nserver:" << server << "\nclient:" << client);
    }
    // Results keep their players by id, so two players with one id would share a single entry.
    if (!require(coopState.owner.id != coopState.helper.id, "matching with self", __func__)) return;

    // A battle that is launched again gets a new number and a new record here, but the same
    // fightId, start time and seed. The resurrections bought so far come over from coopState.
    BattleInitParams params =
        BattleInitParams::createForCoop(++battleCounter, coopState.owner, coopState.helper, point.id, point.encounter,
                                        coopState.fightId, coopState.startTime, coopState.randseed);
    const BattleData& battle = beginBattle(BattleData::kCoop, std::move(params), coopState.resurrections);
    // Only co-op battles are announced this way, and only when the record stands and createBattle
    // has had its turn.
    Observer<BattlesProtocol>::notify(this, &BattlesProtocol::battleStarted, battle);
}

// --- what the running battle reports

int BattlesController::getResurrectionsNum() const {
    const BattleData& battle = getBattleInProgress();
    return requireInProgress(battle, __func__) ? battle.resurrections : 0;
}

void BattlesController::requestResurrect() {
    const BattleData& battle = getBattleInProgress();
    if (!requireInProgress(battle, __func__)) return;
    // After two purchases this is 3, and article 3 has the price. The first resurrection is number
    // 1.
    const int number = wrappingSum(battle.resurrections, 1);
    const ResurrectionArticle& resurrection = BattleSettings::instance()->getResurrection(number);
    if (!require(resurrection.number != 0, "no more resurrections", __func__)) return;
    if (!requireMoney(resurrection.price, __func__)) return;

    pay(resurrection.price);
    battleRequests.sendRequest("rc", "resurrectFight", "resurrectNumber", number, "isCoopFight", battle.isCoop());
    // The battle above is const, so its record is looked up again to be changed. It can't be null:
    // an id other than 0 came from the map.
    getBattleData(battle.id)->resurrections = number;
    if (battle.isCoop()) coopState.resurrections = number;  // the battle may be launched again
}

void BattlesController::requestLeaveFight(const BattleResult& result) {
    const BattleData* battle = findReportedBattle(result.battleId, __func__);
    if (!battle) return;
    if (battle->type == BattleData::kSolo) {
        battleFinished(result);
    } else if (battle->isCoop()) {
        // The partner fights on, and reports the end. Until the answer he who has left counts as fighting, so the
        // screens must wait for it, or they would launch his battle again.
        coopRequests.sendRequest("rc", "cancelResurrectFight");
        // This closes the record without a finish request or an award. The lost point is settled
        // when the answer to cancelResurrectFight arrives.
        battleClosed(result);
    }
}

void BattlesController::battleFinished(const BattleResult& result) {
    BattleData* battle = findReportedBattle(result.battleId, __func__);
    if (!battle) return;
    // The result must be stored before the request is built, because toAmf reads from it who is
    // alive.
    battle->result = result;
    if (battle->type == BattleData::kSolo) {
        requestSoloCampaignFinished(*battle);
    } else if (battle->isCoop()) {
        requestCoopFinished(*battle);
    }
    Observer<BattlesProtocol>::notify(this, &BattlesProtocol::battleFinished, *battle);
}

void BattlesController::battleClosed(const BattleResult& result) {
    BattleData* battle = findReportedBattle(result.battleId, __func__);
    // A battle may be closed after it has finished. The first result then stays, and observers
    // don't hear of the end twice.
    if (!battle || !battle->isInProgress()) return;
    battle->result = result;
    Observer<BattlesProtocol>::notify(this, &BattlesProtocol::battleFinished, *battle);
}

void BattlesController::requestSoloCampaignFinished(const BattleData& data) {
    // The battle's number isn't part of the fightData, so it is noted on the request.
    // applyFinishAnswer finds the record by it, even if another battle has begun by then.
    battleRequests.sendRequest("rc", "finishFightCampaignSingle", "fightData", data.toAmf()).battleId = data.id;
}

void BattlesController::requestCoopFinished(const BattleData& data) {
    coopRequests.sendRequest("rc", "coopFinishFight", "fightData", data.toAmf()).battleId = data.id;
}

// --- answers and errors

void BattlesController::serverAnswer(const std::string& sq, const Amf& answer) {
    const auto apply = [&](const Request& request) { applyAnswer(request, answer.at("data")); };
    battleRequests.processAnswer(sq, answer, apply);
    coopRequests.processAnswer(sq, answer, apply);
}

void BattlesController::hookError(const std::string& sq, const std::string& err, bool* hooked) {
    const auto explain = [&](const Request&) {
        // These errors tell that the match or the invitation moved on before the request arrived.
        // The user gets a message, and the stored state is left alone.
        if (err == "FIGHT_ALREADY_STARTED") showPopup("The battle is already beginning.");
        if (err == "ERROR_NO_INVITE" || err == "ERROR_BAD_FIGHTID") showPopup(kHelpNotRequired);
    };
    battleRequests.processError(sq, err, hooked, explain);
    coopRequests.processError(sq, err, hooked, explain);
}

// The screens would wait for ever, and a tutorial would go on from choices that the server has never heard of: only a
// new start puts that right. A purchase, or the end of a tutorial, is undone by the user data that come next.
void BattlesController::requestsDropped() {
    TutorialController& tutorial = *user().tutorialController;
    if (!battleRequests.isWaiting() && !coopRequests.isWaiting() && !tutorial.isAnyActive()) {
        return tutorial.forgetReached();
    }
    // Not now: the session is still taking up its new connection.
    QKSingleton<QKCallManager>::instance()->performInNextFrame(QKFuncCreate(this, &BattlesController::raiseFullReset));
}

void BattlesController::raiseFullReset() {
    Observer<ServerProtocol>::notify(this, &ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::SessionGaveUp,
                                     "error_requests_expired", ServerErrorDesc{});  // last: it deletes this object
}

void BattlesController::applyAnswer(const Request& request, const Amf& data) {
    // A command without a branch needs nothing more: "startFightCampaignSingle" was paid for and
    // its battle begun when it was sent.
    const std::string& command = request.rc;
    if (command == "finishFightCampaignSingle" || command == "coopFinishFight") {
        applyFinishAnswer(request, data);
    } else if (command == "coopQueueIn" || command == "coopQueueOut" || command == "coopStartFight") {
        // The answer holds the whole match, not a change to it, so it replaces the stored one.
        changeCoopState(BattleCoopState(data.at("fightData")));
    } else if (command == "coopAcceptInvite") {
        helperHasPaid = false;  // it may be the same fight again, whose last preparation ran out without a word
        changeCoopInvite({});
        changeCoopState(BattleCoopState(data.at("fightData")));
    } else if (command == "coopRejectInvite") {
        changeCoopInvite({});
    } else if (command == "resurrectFight") {
        applyResurrectAnswer(request);
    } else if (command == "cancelResurrectFight") {
        // The order matters: loseCoopPoint acts only while the stored status is fighting, and
        // endCoopFight sets it to over.
        loseCoopPoint(data.at("nextRotationPoint").intValue());
        endCoopFight();
    }
}

void BattlesController::applyFinishAnswer(const Request& request, const Amf& data) {
    BattleData* battle = findReportedBattle(request.battleId, __func__);
    if (!battle) return;
    const BattleInitParams& params = battle->initParams;
    if (!require(params.pointId > 0, "is not campaign battle", __func__)) return;

    // A helper fights on another user's map.
    const int uid = user().uid;
    if (battle->type == BattleData::kSolo || (battle->isCoop() && params.firstPlayerUid == uid)) {
        user().mapController->pointFightFinished(params.pointId, battle->hasSurvived(uid),
                                                 data.at("nextRotationPoint").intValue());
    }
    // The rewards are added up in the record whatever their names, so that observers of
    // battleAwarded find the sum there.
    forEachKeyed(data.at("award"),
                 [&](const std::string&, const Amf& reward) { battle->award += BonusResult(reward); });
    user().bonusController->applyBonusResult(battle->award, 1);

    // No state of the match is taken from this answer, so its end is set here. The solo command
    // leaves coopState as it is.
    if (request.rc == "coopFinishFight") endCoopFight();
    Observer<BattlesProtocol>::notify(this, &BattlesProtocol::battleAwarded, *battle);
}

void BattlesController::applyResurrectAnswer(const Request& request) {
    ClientBattleBase* battle = activeBattle ? activeBattle() : nullptr;
    if (!require(battle != nullptr, "no active ClientBattle", __func__)) return;
    // The number is taken from the request, not from the answer, so the battle hears which
    // purchase went through.
    battle->resurrectAccepted(request.data.at("resurrectNumber").intValue());
}

// --- the co-op match and the invitation

// What an event costs or tells the user is judged by the state that it replaces.
void BattlesController::serverEvent(const std::string& code, const Amf& event) {
    const auto takeFightData = [&] { changeCoopState(BattleCoopState(event.at("data").at("fightData"))); };
    if (code == "coopMatchStarted") {
        // Only the step into the fight costs something. If the event comes again, STATUS_FIGHTING
        // is already stored and nothing more is taken.
        if (coopState.status != Status::STATUS_FIGHTING && isOwner()) payAsOwner();
        takeFightData();
    } else if (code == "coopMatchPreparing") {
        takeFightData();
    } else if (code == "coopMatchCanceled") {
        if (isHelper()) showPopup(kHelpNotRequired);
        takeFightData();
    } else if (code == "inviteCoop") {
        changeCoopInvite(BattleCoopInvite(event.at("data").at("inviteData")));
    } else if (code == "coopInviteCanceled") {
        // The invitation is emptied before anyone is told, and changeCoopInvite isn't used because
        // the cancellation must be heard before the change.
        coopInvite = {};
        Observer<CoopProtocol>::notify(this, &CoopProtocol::coopInviteCanceled);
        coopInviteUpdated();
    } else if (code == "coopSearchEnded") {
        // An empty state reads as STATUS_NONE, from which requestCoopStart may search again.
        changeCoopState({});
    } else if (code == "coopFightCanceled") {
        loseCoopPoint(event.at("nextRotationPoint").intValue());  // beside "data" here, unlike in answers
        takeFightData();
    }
}

void BattlesController::updateCoopState(const Amf& record) {
    // User data replace the match without a word to the observers, and only the next check is
    // booked. What the screens must hear at once goes through changeCoopState.
    storeCoopState(BattleCoopState(record));
    performCheck();
}

void BattlesController::updateCoopInvite(const Amf& record) {
    coopInvite = BattleCoopInvite(record);
    performCheck();
}

bool BattlesController::isOwner() const { return coopState.owner.id == user().uid; }

bool BattlesController::isHelper() const { return coopState.helper.id == user().uid; }

Status BattlesController::getActualCoopStatus() const { return coopState.getActualStatus(user().uid); }

const BattleCoopInvite& BattlesController::getActiveInvite() const {
    // An expired invitation stays stored but counts as none, so callers need to test only for the
    // id 0.
    return coopInvite.isExpired() ? nullBattleCoopInvite : coopInvite;
}

// A fight that ends without a finish request is lost for its owner.
void BattlesController::loseCoopPoint(int nextRotationPoint) {
    // The sent status counts here, so a fight whose time has run out can still be settled as lost.
    // A helper has no point at stake.
    if (coopState.status != Status::STATUS_FIGHTING || !isOwner()) return;
    user().mapController->pointFightFinished(coopState.pointId, false, nextRotationPoint);
}

void BattlesController::endCoopFight() {
    // Only the status changes. The players stay, so isOwner and isHelper still answer for the
    // match that has just ended.
    coopState.status = Status::STATUS_FIGHT_OVER;
    coopStateUpdated();
}

void BattlesController::storeCoopState(BattleCoopState state) {
    // The comparison must come before the old state is replaced. With 2 resurrections bought here
    // and 1 in the new record, the same fight keeps 2, while another fight takes 1.
    const bool isSameFight = state.fightId == coopState.fightId;
    // If the same preparation is sent again the flag stays up, and the helper can't be charged
    // twice. A new fight or status clears it.
    if (!isSameFight || state.status != coopState.status) helperHasPaid = false;
    // After a reconnect, the server may not have heard of the last one yet.
    if (isSameFight) state.resurrections = std::max(state.resurrections, coopState.resurrections);
    coopState = std::move(state);
}

void BattlesController::changeCoopState(BattleCoopState state) {
    storeCoopState(std::move(state));
    coopStateUpdated();
}

void BattlesController::changeCoopInvite(BattleCoopInvite invite) {
    coopInvite = std::move(invite);
    coopInviteUpdated();
}

void BattlesController::coopStateUpdated() {
    if (isOwner() || isHelper()) {
        QK_LOG("COOP", (isOwner() ? "owner state: " : "helper state: ") << getActualCoopStatus());
    } else {
        QK_LOG("COOP", "state: " << coopState.status);
    }
    // Observers get the match with its status as sent. What that has become by now they learn from
    // its getActual methods.
    Observer<CoopProtocol>::notify(this, &CoopProtocol::coopStateChanged, coopState);
    performCheck();
}

void BattlesController::coopInviteUpdated() {
    Observer<CoopProtocol>::notify(this, &CoopProtocol::coopInviteChanged, coopInvite);
    performCheck();
}

void BattlesController::coopWaitingChanged(bool waiting) {
    Observer<CoopProtocol>::notify(this, &CoopProtocol::coopWaitingChanged, waiting);
}

// --- deadlines: a status changes with the time alone, and the screens must hear of it

// While we were away, the relay may have let us go. The next frame would run a co-op battle up to the present without
// what the partner has done since. So it ends here, and the screens launch it again from all that the room knows.
void BattlesController::applicationWillEnterForeground() {
    ClientBattleBase* battle = activeBattle ? activeBattle() : nullptr;
    if (battle && getBattleInProgress().isCoop()) battle->breakBattle();
    // Deadlines may have gone by while the app was away, so the screens are told now rather than
    // at the next booked check.
    check();
}

void BattlesController::check() {
    QK_LOG("COOP", "check");
    // The stored state hasn't changed, but the status worked out from it may have, so it is sent
    // round again.
    Observer<CoopProtocol>::notify(this, &CoopProtocol::coopStateChanged, coopState);
    // This ends in performCheck, which books the deadline after the present one. Without it the
    // screens would hear of the first deadline only.
    coopInviteUpdated();
}

// A check that has lost its reason isn't taken back: it only says the same again.
void BattlesController::performCheck() {
    constexpr int kNone = INT_MAX;
    const double now = ServerConnection::instance()->getServerTime();
    int next = kNone;
    // With the time at 100 and deadlines of 90, 130, 0 and 160, the check is booked for 130: 90
    // has passed and 0 is not set. The nearest is enough, since check books the one after it. When
    // none lies ahead, nothing is booked.
    for (int deadline : {coopState.fightStartCooldown, coopState.maxSearchCooldown, coopState.getFightCooldown(),
                         getActiveInvite().cooldown}) {
        if (now < deadline) next = std::min(next, deadline);
    }
    if (next != kNone) GameLogicPerformer::instance()->perform(next, checkFunctor);
}
