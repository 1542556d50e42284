// How a battle and its screen go, and that nothing stays behind.

#include <atomic>
#include <cstdlib>
#include <new>

#include "Battle/Screen/BattleScreenTest.h"
#include "UI/OverBattle/CoopUIController.h"

using namespace engine;

// Nodes are over-aligned, so these see every one of them, in the scene or not.
static_assert(alignof(Node) > __STDCPP_DEFAULT_NEW_ALIGNMENT__);
// Counts live over-aligned blocks of whatever type, not nodes alone. It is atomic because operator
// new can be called on any thread.
static std::atomic<int> liveNodes = 0;

// The other aligned forms end up here and in the matching delete, so one pair of functions keeps
// the count. Running out of memory aborts, so the throwing form, which must not return null, needs
// no check of its own. The block comes from posix_memalign and therefore has to go back through
// std::free.
void* operator new(size_t size, std::align_val_t alignment, const std::nothrow_t&) noexcept {
    void* memory = nullptr;
    if (posix_memalign(&memory, static_cast<size_t>(alignment), size) != 0) std::abort();
    ++liveNodes;
    return memory;
}
void* operator new(size_t size, std::align_val_t alignment) { return operator new(size, alignment, std::nothrow); }
void operator delete(void* memory, std::align_val_t) noexcept {
    // Deleting null is legal and was never counted, so it must not lower the count.
    if (memory) --liveNodes;
    std::free(memory);
}
void operator delete(void* memory, size_t, std::align_val_t alignment) noexcept { operator delete(memory, alignment); }

namespace {

class BattleEnd : public BattleScreenTest {
protected:
    void begin(const Change& change = {}) { start({wave({{RATTLER, 2}, {SPITTER, 1}}, {1, 5, 6, 7})}, change); }
    void beginOnline() {
        begin([](BattleInitParams& params) {
            addPartner(params);
            params.roomName = "match " + std::to_string(params.battleId);
            params.coopStartTime = 1;  // long ago: the partner isn't waited for
        });
        // The window has to be open before a test touches it. A failed ASSERT leaves only this
        // helper, and the calling test runs on.
        ASSERT_TRUE(playOnlineUntil([] { return window().isOpen(); }));
        CoopUIController::destroy();  // it would show the results
    }
    // Asks before each frame, so a condition that already holds costs no frame, and gives up after
    // 400. The condition is asked once more for the result, so it should have no side effects.
    bool playOnlineUntil(const std::function<bool()>& done) {
        for (int frame = 0; frame < 400 && !done(); ++frame) playOnline();
        return done();
    }
    void killAll() {
        // The copy keeps the loop valid should death() change the manager's own collection.
        const auto mobs = model().mobsManager->getMobs();
        for (const auto& [id, mob] : mobs) mob->death();
    }
    // Waits for the battle to go, then plays ten more frames so that anything still pending can
    // run. Only then does it compare the recorded reason and require an empty stack.
    void expectEnded(BattleStopReason reason) {
        ASSERT_TRUE(playOnlineUntil([] { return !battle(); }));
        playOnline(10);
        EXPECT_EQ(record().result.stopReason, reason);
        EXPECT_EQ(manager->stack.count(), 0);
    }
};

// In mid-aim, in the burst, among the wounds and explosions, and in the dash.
class BattleEndAtFrame : public BattleEnd, public testing::WithParamInterface<int> {
protected:
    void fight() {
        press(onScreen({2, 10}));
        // The finger goes down before the first frame and up at frame 2, so with 0 or 1 frames the
        // fight stops in mid-aim, and with 3 just after the shot. The loop also stops if the
        // battle is over sooner.
        for (int frame = 0; frame < GetParam() && battle(); ++frame) {
            if (frame == 2) lift(onScreen({2, 10}));
            playOnline();
        }
    }
};
INSTANTIATE_TEST_SUITE_P(, BattleEndAtFrame, testing::Values(0, 1, 3, 5, 9, 14, 18, 23, 30, 41));

// Plays the same fight to four ends in a row: leaving, killing all mobs, dying without rising, and
// losing the line. Each battle starts on what the one before left behind.
TEST_P(BattleEndAtFrame, EveryEndIsCleanAndReported) {
    begin();
    fight();
    battle()->leaveBattle();
    // After 0 or 1 frames the finger is still down, so this touch ends only when the battle has
    // already been left.
    lift(centre);
    expectEnded(BattleStopReason::Left);

    begin();
    fight();
    rules().start();
    killAll();
    expectEnded(BattleStopReason::Finished);
    EXPECT_TRUE(record().hasSurvived(userId));

    begin();
    fight();
    playOnline();
    self().damage(1000);
    playOnline();
    EXPECT_TRUE(find("declineBtn"));
    step(7, 1);  // the offer runs out
    ASSERT_FALSE(battle());
    settle();
    EXPECT_FALSE(record().hasSurvived(userId));
    EXPECT_EQ(manager->stack.count(), 0);

    beginOnline();
    fight();
    hub.cut(std::to_string(userId));
    expectEnded(BattleStopReason::Broken);
}

TEST_F(BattleEnd, ACoopScreenWaitsForTheStartAndGoesWithALineLostBeforeIt) {
    begin([](BattleInitParams& params) {
        addPartner(params);
        params.roomName = "match";
    });
    // No start time is set here, so forty frames pass with the window closed and the model at 0.
    // The cut therefore hits a battle that has not begun.
    playOnline(40);
    EXPECT_FALSE(window().isOpen());
    EXPECT_EQ(model().time, 0);
    hub.cut(std::to_string(userId));
    expectEnded(BattleStopReason::Broken);
}

// The close button needs both enableUserAsserts and a battle without a partner: the first battle
// lacks the flag, the second is online, and only the third shows the button. The back key must not
// end the first one either.
TEST_F(BattleEnd, OnlyDevelopersCanCloseAndOnlyOffline) {
    begin();
    EXPECT_FALSE(isShown("close"));
    pressBack();
    step();
    ASSERT_TRUE(battle());
    battle()->leaveBattle();

    QKLog::enableUserAsserts = true;
    beginOnline();
    EXPECT_FALSE(isShown("close"));
    battle()->leaveBattle();

    begin();
    step();
    savePicture("developer");
    tap("close");
    expectEnded(BattleStopReason::Left);
}

TEST_F(BattleEnd, DecliningToRiseLeavesTheBattle) {
    begin();
    step(2);
    self().damage(1000);
    settle();
    savePicture("offer");
    tap("declineBtn");
    expectEnded(BattleStopReason::Left);
}

TEST_F(BattleEnd, AWindowThatSomebodyHoldsOutlivesItsBattleHarmlessly) {
    QKLog::enableUserAsserts = true;
    begin();
    step(2);
    shootAt({2, 10});
    playOnline(18);
    // This reference keeps the window alive after its battle is gone. Put back into the scene, it
    // gets frames and direct calls with no battle behind it, and has to report no player of its
    // own.
    const RefPtr<BattleWindow> held(&window());
    battle()->leaveBattle();
    scene->addChild(held);
    playOnline(40);
    held->removeFromParent();
    held->makeRandomShoot(userId);
    held->recreateMobs();
    held->clcClose(nullptr);
    EXPECT_FALSE(held->getSelfPlayer());
}

TEST_F(BattleEnd, TheTwentiethBattleLeavesNoMoreBehindThanTheSecond) {
    const auto fight = [&] {
        begin(addPartner);
        step(2);
        shootAt({2, 10});
        step(8, 0.15f);
        battle()->recreateModel_DEBUG();
        step(2, 0.15f);
        killAll();
        expectEnded(BattleStopReason::Finished);
        return std::make_pair(liveNodes.load(), director->getTextureCache()->getTextureCount());
    };
    // The first battle may fill caches that stay for good, so its numbers are dropped and the
    // second gives the baseline.
    fight();
    const auto second = fight();
    // A count of zero would mean that the operators above are not in use, and the comparison below
    // would then prove nothing.
    EXPECT_GT(second.first, 0);
    // Numbers 3 to 19 are played here, and the comparison plays the twentieth.
    for (int number = 3; number < 20; ++number) fight();
    EXPECT_EQ(fight(), second);
}

}  // namespace
