#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "GameLogic/Battle/BattleCoopState.h"
#include "GameLogic/Battle/BattleData.h"
#include "GameLogic/Battle/BattlesProtocol.h"
#include "GameLogic/Battle/CoopProtocol.h"
#include "GameLogic/Battle/NetworkRequestManager.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/Observer/AppStateProtocol.h"
#include "QK/QKCallManager/QKFunctor.h"

class ClientBattleBase;

// All about battles between the screens and the game server: starts and finishes them, keeps a record of each, and
// follows the user's co-op match and invitation. UserController owns it; main thread only.
//
// A request that the user can't make is reported as an assertion and changes nothing. What becomes of the others, the
// screens hear through BattlesProtocol and CoopProtocol. What has been paid is not given back when the server refuses.
class BattlesController : public QKCallableProtocol, public ServerProtocol, public AppStateProtocol {
public:
    BattlesController();

    void serverAnswer(const std::string& sq, const Amf& answer) override;
    void serverEvent(const std::string& code, const Amf& event) override;
    void hookError(const std::string& sq, const std::string& err, bool* hooked) override;
    void requestsDropped() override;
    void applicationWillEnterForeground() override;

    // --- alone, on the map's next point. Both pay and begin at once, without waiting for the server

    void requestSoloCampaignStart(std::vector<int> boosters);
    void requestTutorCoopStart(std::vector<int> boosters);  // with a partner whom this device plays

    // --- the way into a co-op battle

    void requestCoopStart(std::vector<int> boosters);  // the owner queues; he pays when the match starts
    void requestCoopCancel();                          // either of the two, before the fight
    void requestCoopAnswerInvite(bool accept);
    void requestCoopFight(std::vector<int> boosters);  // the helper is ready, and pays: once for a match
    void launchCoopBattle();  // once the match is being fought; the caller sees to it that no battle is in progress

    // From the user data; they tell nobody.
    void updateCoopState(const Amf& record);
    void updateCoopInvite(const Amf& record);

    const BattleCoopState& getCoopState() const { return coopState; }
    BattleCoopState::Status getActualCoopStatus() const;  // by now, in the user's role; none when he has no role
    const BattleCoopInvite& getActiveInvite() const;      // nullBattleCoopInvite once it has expired
    bool isWaitingForCoopAnswer() const { return coopRequests.isWaiting(); }

    // --- what the running battle reports

    void requestResurrect();  // pays for the next one
    bool isWaitingForResurrection() const { return battleRequests.isWaitingFor("resurrectFight"); }
    void requestLeaveFight(const BattleResult& result);
    void battleFinished(const BattleResult& result);  // map progress and award come with the server's answer
    void battleClosed(const BattleResult& result);    // counts only when nothing was reported; the server isn't told

    // --- records; good as long as this controller

    const BattleData& getBattleData(int battleId) const;  // nullBattleData when there is none
    BattleData* getBattleData(int battleId);              // null then
    const BattleData& getBattleInProgress() const;        // nullBattleData when there is none
    int getResurrectionsNum() const;                      // bought in the battle in progress

    // --- what lies above us. The application sets them; unset: nobody is there

    static void (*createBattle)(BattleInitParams);
    static ClientBattleBase* (*activeBattle)();  // null when none is running
    static void (*addPopupMessage)(const std::string& text);

private:
    using Request = NetworkRequestManager::Request;

    void applyAnswer(const Request& request, const Amf& data);
    void applyFinishAnswer(const Request& request, const Amf& data);
    void applyResurrectAnswer(const Request& request);

    const MapPointArticle* payForLocalBattle(const std::vector<int>& boosters, const char* operation);
    const BattleData& beginBattle(const char* type, BattleInitParams params, int resurrections);
    BattleData* findReportedBattle(int battleId, const char* operation);
    void requestSoloCampaignFinished(const BattleData& data);
    void requestCoopFinished(const BattleData& data);

    bool isOwner() const;
    bool isHelper() const;
    void payAsOwner();
    void loseCoopPoint(int nextRotationPoint);
    void endCoopFight();
    void storeCoopState(BattleCoopState state);
    void changeCoopState(BattleCoopState state);
    void changeCoopInvite(BattleCoopInvite invite);
    void coopStateUpdated();
    void coopInviteUpdated();
    void coopWaitingChanged(bool waiting);
    void check();
    void performCheck();
    void raiseFullReset();

    static int battleCounter;  // the last id given out, by this controller or by one before it

    NetworkRequestManager battleRequests;
    NetworkRequestManager coopRequests;               // the screens wait for these
    std::unordered_map<int, BattleData> battles{10};  // by id; none is ever removed
    BattleCoopState coopState;
    BattleCoopInvite coopInvite;    // kept when it expires
    bool helperHasPaid = false;     // for the match that is being prepared
    QKFunctorT<void> checkFunctor;  // always this one, so that only one check is waiting
};
