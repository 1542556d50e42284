#pragma once

#include <functional>

#include "Battle/ClientBattle.h"
#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleWindow.h"
#include "GameLogic/Battle/BattlesController.h"
#include "UI/CommonWidgets/TexturedCurve/TexturedCurve.h"
#include "relay/Hub.h"
#include "support/ScreenTest.h"

// The user in a battle on its screen, started and ended through his BattlesController. Places are cells of the arena.
//
//     start({wave({{SEXTON, 3}})});
//     shootAt({3.5f, 11});
//     ASSERT_TRUE(playUntil([&] { return self().canAttack(); }));
class BattleScreenTest : public ScreenTest {
protected:
    // Of the demo's catalogue.
    enum Mob { BONELET = 1, GRAVEDIGGER, SPITTER, NUN, DRUMMER, GOLEM, TIDE_MOTHER, RATTLER, SEXTON };
    static constexpr int partnerId = 9;
    static constexpr float CELL = 76.7f;

    explicit BattleScreenTest(engine::Size screen = {702, 1248});
    ~BattleScreenTest() override;

    // Counts by mob, and one of each of the pick-up cells.
    static Amf wave(const std::vector<std::pair<int, int>>& mobs, const std::vector<int>& cells = {});
    using Change = std::function<void(BattleInitParams&)>;
    void start(const std::vector<Amf>& waves, const Change& change = {});  // the first frame is still to come
    static void addPartner(BattleInitParams& params);

    static ClientBattle* battle() { return static_cast<ClientBattle*>(ClientBattle::activeBattle); }
    static BattleWindow& window() { return *battle()->getWindow(); }
    static BattleModel& model() { return battle()->getModel(); }
    static BattlePlayer& self() { return *battle()->getSelfPlayer(); }
    static BattleDirectorCampaign& rules() { return static_cast<BattleDirectorCampaign&>(*model().director); }
    const BattleData& record() const { return *user.battlesController->getBattleData(params.battleId); }

    template <class T>
    static std::vector<T*> childrenOf(const engine::Node* parent) {
        std::vector<T*> found;
        for (engine::Node* child : parent->getChildren()) {
            if (T* typed = dynamic_cast<T*>(child)) found.push_back(typed);
        }
        return found;
    }
    static std::vector<engine::Sprite*> visibleSpritesOf(const engine::Node* parent);
    static TexturedCurve& aimLine() { return *childrenOf<TexturedCurve>(window().getArena()).at(0); }

    static engine::Vec2 onScreen(engine::Vec2 cell) { return window().getArena()->convertToWorldSpace(cell * CELL); }
    void shootAt(engine::Vec2 cell);                                      // without a frame
    bool playUntil(const std::function<bool()>& done, float dt = 0.05f);  // false after a minute
    void playOnline(int frames = 1);                                      // of 50 ms, on the hub's clock too

    // Every player, living mob, waiting cell and bullet is shown once, where the model has it, and nothing else is.
    static testing::AssertionResult showsTheModel();

    inline static BattleInitParams params;  // of the last battle
    relay::Hub hub;                         // where battles with a room meet
};
