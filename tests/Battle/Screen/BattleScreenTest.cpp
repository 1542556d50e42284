/*
 * Carries the shared tools of the battle screen tests. The constructor hooks into
 * BattlesController so that a requested battle only leaves its parameters, which start then
 * adjusts before it creates the battle. Helpers turn cells into touches and drive frames, with or
 * without the hub's clock. The comparison of screen and model goes through players, bullets, mobs
 * and cells, and stops at the first difference with a message that says what is wrong.
 */
#include "Battle/Screen/BattleScreenTest.h"

#include <set>

#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/View/BattleActivatorView.h"
#include "Battle/View/BattleMobView.h"
#include "Battle/View/BattlePlayerView.h"
#include "UI/OverBattle/CoopUIController.h"

using namespace engine;
using testing::AssertionFailure;
using testing::AssertionResult;
using testing::AssertionSuccess;

namespace {

bool isAt(const Node* node, QKVec2<Fix16> cell) {
    // A cell is 76.7 units wide, so cell (2, 0) belongs at (153.4, 0). The tolerance only absorbs
    // rounding.
    return node->getPosition().distance(Vec2(cell.x.toFloat(), cell.y.toFloat()) * 76.7f) < 0.01f;
}

// A living mob counts even while hidden and then needs an invisible view, whereas a hidden cell
// needs none.
bool isPresent(const BattleMob* mob) { return mob->alive; }
bool isPresent(const BattleActivator* cell) { return !cell->hidden; }

// The others keep their view, if they have one, while they vanish.
template <class View, class Object>
AssertionResult showsAll(const std::vector<View*>& views, int (View::*getId)() const,
                         const EntityTable<Object>& objects) {
    // Views are checked against objects first, which finds leftovers, doubles and wrong places.
    // Only the second loop, from objects to views, can find an object without a view.
    std::set<int> shown;
    for (const View* view : views) {
        const int id = (view->*getId)();
        const Object* object = objects.find(id);
        if (!object) return AssertionFailure() << "the view of " << id << " has outlived it";
        if (!shown.insert(id).second) return AssertionFailure() << id << " has two views";
        // Comes after the check for doubles, so even something that is vanishing may have only one
        // view, though its place no longer matters.
        if (!isPresent(object)) continue;
        if (view->isVisible() == object->hidden) return AssertionFailure() << id << " is wrongly shown or hidden";
        if (!object->hidden && !isAt(view, object->body->getCenter())) return AssertionFailure() << id << " is astray";
    }
    for (const auto& [id, object] : objects) {
        if (isPresent(object) && !shown.count(id)) return AssertionFailure() << id << " has no view";
    }
    return AssertionSuccess();
}

}  // namespace

BattleScreenTest::BattleScreenTest(Size screen) : ScreenTest(screen) {
    // The hook stores the parameters instead of starting a battle. They are static, so a lambda
    // without captures can reach them.
    BattlesController::createBattle = [](BattleInitParams made) { params = std::move(made); };
    BattlesController::activeBattle = []() -> ClientBattleBase* { return ClientBattle::activeBattle; };
    givenMoney(100, 50);
    srand48(1);
}

BattleScreenTest::~BattleScreenTest() {
    CoopUIController::destroy();  // the start of a co-op battle makes it
    if (battle()) battle()->leaveBattle();
}

Amf BattleScreenTest::wave(const std::vector<std::pair<int, int>>& mobs, const std::vector<int>& cells) {
    std::vector<Amf> packs;
    const auto add = [&](const Members& what, int count) {
        packs.push_back(Members{{"choice", "standart"}, {"enemyChoice", what}, {"cnt", count}});
    };
    // Every entry becomes a pack of its own, mobs before cells: three of mob 1 and cell 4 give two
    // packs, with counts 3 and 1.
    for (const auto& [mob, count] : mobs) add({{"choice", "mob"}, {"mobItem", mob}}, count);
    for (int cell : cells) add({{"choice", "activator"}, {"activatorItem", cell}}, 1);
    return Members{{"mobs", packs}};
}

void BattleScreenTest::start(const std::vector<Amf>& waves, const Change& change) {
    // The request fills params through the hook set in the constructor, so it has to come before
    // the changes below. Emptying the server's list leaves a test with only the requests that
    // follow. The caller's change runs last and can override even the seed and the waves.
    user.battlesController->requestSoloCampaignStart({});
    server.takeRequests();
    params.seed = 1;
    params.encounter = Encounter(waves);
    if (change) change(params);
    ClientBattle::create(params);
}

void BattleScreenTest::addPartner(BattleInitParams& params) {
    params.kind = BattleKind::COOP_CAMPAIGN;
    // Copies the first player as he is now, so stats changed before this call hold for both and
    // later changes for one.
    params.player2 = params.player1;
    params.player2.id = partnerId;
}

std::vector<Sprite*> BattleScreenTest::visibleSpritesOf(const Node* parent) {
    std::vector<Sprite*> sprites;
    for (Sprite* sprite : childrenOf<Sprite>(parent)) {
        if (sprite->isVisible()) sprites.push_back(sprite);
    }
    return sprites;
}

void BattleScreenTest::shootAt(Vec2 cell) {
    press(onScreen(cell));
    lift(onScreen(cell));
}

bool BattleScreenTest::playUntil(const std::function<bool()>& done, float dt) {
    // The limit counts the time of the frames, not of the model, so a paused battle ends the wait
    // too. The condition is asked once more on return, so it must bear being called twice without
    // a frame between.
    for (float time = 0; time < 60 && !done(); time += dt) step(1, dt);
    return done();
}

void BattleScreenTest::playOnline(int frames) {
    while (frames-- > 0) {
        // The hub's clock goes first, so that what falls due in these 50 ms can reach the frame
        // that follows.
        hub.advance(50);
        step(1, 0.05f);
    }
}

AssertionResult BattleScreenTest::showsTheModel() {
    const Node* arena = window().getArena();
    if (childrenOf<BattlePlayerView>(arena).size() != model().getPlayers().size()) {
        return AssertionFailure() << "not one view for each player";
    }
    for (const auto& [id, player] : model().getPlayers()) {
        const BattlePlayerView* view = window().getPlayerView(id);
        if (!view || !isAt(view, {player->position, 0})) return AssertionFailure() << "player " << id << " is astray";
    }

    const auto sprites = visibleSpritesOf(arena);
    const auto& bullets = model().bulletsManager->getBullets();
    // Equal counts are required before the loop, which would otherwise run past the end of the
    // sprites.
    if (sprites.size() != bullets.size()) return AssertionFailure() << "not one sprite for each bullet";
    size_t next = 0;
    for (const auto& [id, bullet] : bullets) {
        // Sprites and bullets are paired by their order, not by id, so the arena has to keep its
        // bullet sprites in the order of the model's table.
        if (!isAt(sprites[next++], bullet->getPosition())) return AssertionFailure() << "bullet " << id << " is astray";
    }

    const AssertionResult mobs =
        showsAll(childrenOf<BattleMobView>(arena), &BattleMobView::getMobId, model().mobsManager->getMobs());
    if (!mobs) return mobs;
    return showsAll(childrenOf<BattleActivatorView>(arena), &BattleActivatorView::getActivatorId,
                    model().activatorsManager->getActivators());
}
