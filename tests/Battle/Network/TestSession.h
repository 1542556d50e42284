#pragma once

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "Battle/ClientBattleBase.h"
#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Players/BattlePlayersManager.h"
#include "Battle/Network/BattleNetwork.h"
#include "Battle/TestGame.h"

// One device's battle without a screen. The battle deletes itself; this stays, and knows how it ended.
class TestSession {
public:
    class Battle final : public ClientBattleBase {
    public:
        explicit Battle(TestSession& owner) : owner(owner) {}
        ~Battle() override {
            if (owner.isClosing) return;
            owner.result = getLooseResult();
            owner.battle = nullptr;
        }

        using ClientBattleBase::setStopReason;
        BattleNetwork& getNetwork() const { return *network; }

    private:
        void modelCreated() override {
            model->context.callManager.scheduleEveryFrame(QKFuncCreate(this, &Battle::onStep));
        }
        void onStep(float) {
            if (model->time % HASH_PERIOD == 0) owner.hashes[model->time] = model->stateHash();
        }
        void recreateModel() override {
            ++owner.models;
            ClientBattleBase::recreateModel();
            EXPECT_NE(model->state, BattleModelState::CORRUPTED) << "a rebuild leads to the next one";
        }
        void makeAutoAttack(int playerId) override { ++owner.autoAttacks[playerId]; }
        void finish() override { end(BattleStopReason::Finished); }
        void leaveBattle() override { end(BattleStopReason::Left); }
        void end(BattleStopReason reason) {
            if (owner.isEndless) return;
            setStopReason(reason);
            owner.fullResult = getResult();
            destroy(this);
        }

        TestSession& owner;
    };

    explicit TestSession(const BattleInitParams& params) { battle->init(params); }
    ~TestSession() {
        isClosing = true;
        ClientBattleBase::destroy(battle);
    }
    TestSession(const TestSession&) = delete;

    BattleModel& model() const { return battle->getModel(); }
    BattleNetwork& network() const { return battle->getNetwork(); }
    BattlePlayer& player(int id) const { return *model().playersManager->getPlayer(id); }

    static constexpr int HASH_PERIOD = 160;  // ms of model time

    Battle* battle = new Battle(*this);  // null once it is over
    bool isEndless = false;              // it goes on when it is decided
    BattleResult result{};               // as its end leaves it
    BattleResult fullResult{};           // as it is reported when it is decided or left
    int models = 0;                      // built so far
    std::map<int, int> autoAttacks;      // by player
    std::map<int, uint64_t> hashes;      // of the state, by model time; a rebuild writes them anew

private:
    bool isClosing = false;
};

// Players 7 and 9 in a room; without a room, 9 is played by the device of 7.
inline BattleInitParams coopParams(int selfPlayerId, const std::string& room = "match", int coopStartTime = 0,
                                   const List& waves = {}, int seed = 1) {
    BattleInitParams params = BattleInitParams::createForCoop(1, TestGame::player(7), TestGame::player(9), 5,
                                                              Encounter(waves), room, coopStartTime, seed);
    params.selfPlayerId = selfPlayerId;
    return params;
}
