/*
 * Checks the director, which runs the turns, moves the field and decides when a battle is over,
 * and the wave factories, which fill the lines it places. The director tests set up a field by
 * hand, move it with stepFront_DEBUG or stepBack and look at cells, events and state. The wave
 * tests call a factory directly and compare its lines as short drawings. Several of them count
 * random draws as well, because one draw more or less would change everything drawn after it.
 */
#include <gtest/gtest.h>

#include "Battle/Model/Directors/BattleEncounterWaveFactory.h"
#include "Battle/Model/Directors/BattleRandomWaveFactory.h"
#include "Battle/TestGame.h"
#include "support/Asserts.h"

namespace {

constexpr int TOP = 11;  // the highest row of the test arena

// "1..55....." for a line: the mobs' article ids by column, activators as letters
std::string drawing(const BattleLine& line) {
    std::string text;
    for (const BattleCellArticleFiller& cell : line) {
        text += cell.mobArticleId         ? char('0' + cell.mobArticleId)
                : cell.activatorArticleId ? char('a' + cell.activatorArticleId)
                                          : '.';
    }
    return text;
}

// Columns are drawn at random, so the tests compare contents only. Dots sort before digits and
// digits before letters: "1..b" becomes "..1b".
std::string sorted(std::string text) {
    std::sort(text.begin(), text.end());
    return text;
}

const List threeEmptyWaves(3, TestGame::wave({}));

}  // namespace

TEST(Director, RunsTurnsByTheirTime) {
    TestGame game;
    // 10001 / 16 is a little over 625, so the turn ends on step 626. After 625 steps exactly 1 ms
    // is left.
    game.set({{"turnDuration", 10001}});  // 626 steps
    Fight fight(threeEmptyWaves);
    fight.ear->listenFor("turn");
    fight.step(700);
    EXPECT_EQ(fight.ear->take(), Texts{}) << "nobody has shot yet";
    // The 700 steps before this don't count; the turn clock begins to run here.
    fight.director().start();
    fight.step(625);
    EXPECT_EQ(fight.ear->take(), Texts{});
    EXPECT_EQ(fight.director().getTimeToTurn(), 1);
    fight.step();
    EXPECT_EQ(fight.ear->take(), (Texts{"turnFinishing 0", "turnFinished 0", "turnStarted 1"}));
    // The 15 ms by which the last step overshot are not taken from the new turn, which starts
    // full.
    EXPECT_EQ(fight.director().getTimeToTurnNormalized(), Fix16(1));
}

TEST(Director, AFreezeStopsTheTurn) {
    TestGame game;
    Fight fight(threeEmptyWaves);
    fight.director().start();
    // Counts the steps during which the turn clock stands still. The loop ends after the step that
    // moved it, hence the one taken off.
    const auto standsFor = [&] {
        const int before = fight.director().getTimeToTurn();
        int steps = 0;
        for (; fight.director().getTimeToTurn() == before; ++steps) fight.step();
        return steps - 1;
    };
    fight.director().freezeWaveTimer(3000);  // 2999 at first
    fight.step(62);
    fight.director().freezeWaveTimer(3000);  // 992 and 3000 more
    // The run so far is added to the new freeze, and counting starts again: 249 steps are 3984 ms,
    // within 3992, while the 250th reaches 4000.
    EXPECT_EQ(standsFor(), 249);
    fight.director().freezeWaveTimer(16);  // after a run of 3992
    // 3992 + 16 = 4008, so the step to 4000 still stands and the one to 4016 doesn't.
    EXPECT_EQ(standsFor(), 250);
}

TEST(Director, WhoGetsThroughStrikesThePlayers) {
    TestGame game;
    Fight fight({TestGame::wave({}), TestGame::wave({})}, 2);
    BattleMob& low = fight.addMob(1, {0, 1});
    // Its anchor is in row 2 but it gets through together with the mob in row 1, whereas the small
    // one anchored in row 2 just moves down.
    BattleMob& tall = fight.addMob(5, {2, 2});
    BattleMob& next = fight.addMob(1, {5, 2});
    BattleMob& hidden = fight.addMob(1, {6, 1});
    BattleActivator& activator = fight.addActivator(1, {7, 1});
    hidden.setHidden(true);
    activator.setHidden(true);
    fight.ear->listenFor("mobDead");
    fight.director().stepFront_DEBUG();
    // Both players are struck by both mobs.
    EXPECT_EQ(fight.player(1).hp, 110);
    EXPECT_EQ(fight.player(2).hp, 110);
    EXPECT_TRUE(low.useless && tall.useless);
    // Getting through is no death: the mob is only marked useless, the next step takes it away,
    // and no mobDead is heard.
    EXPECT_TRUE(low.alive);
    EXPECT_FALSE(activator.hidden);
    EXPECT_EQ(next.body->getAnchorCell(), (QKVec2<int>{5, 1}));
    // A hidden mob isn't moved and doesn't strike, unlike the hidden activator, which appears and
    // then leaves the field.
    EXPECT_EQ(hidden.body->getAnchorCell(), (QKVec2<int>{6, 1}));
    fight.step();
    // What remains is the small mob now in row 1 and the hidden one.
    EXPECT_EQ(fight.model->mobsManager->getMobs().size(), 2u);
    EXPECT_TRUE(fight.model->activatorsManager->getActivators().empty());
    EXPECT_EQ(fight.ear->take(), Texts{});
}

TEST(Director, BulletsMoveDownOrEnd) {
    TestGame game;
    Fight fight(threeEmptyWaves);
    const auto shoot = [&](Fix16 y) {
        BattleBullet* bullet = fight.model->bulletsManager->addBullet(1, 1, {0, 0}, false);
        bullet->launch({5, y}, {0, 1}, 15);
        return bullet->id;
    };
    const Fix16 ground = fight.model->physics->getWallsRect().y;
    // The field moves down by one cell. A bullet that would land exactly on the ground ends, while
    // one raw unit higher, 1 / 65536 of a cell, is enough to survive.
    shoot(ground + Fix16(1));
    const int above = shoot(ground + Fix16(1) + Fix16::fromRaw(1));
    fight.director().stepFront_DEBUG();
    EXPECT_EQ(fight.model->bulletsManager->getBulletIds(), std::set<int>{above});
    EXPECT_EQ(fight.model->getBullet(above)->getPosition().y, ground + Fix16::fromRaw(1));
}

TEST(Director, IsOverWhenNobodyIsLeft) {
    TestGame game;
    struct {
        const char* what;
        List waves;
        void (*end)(Fight&);
        bool isOver;
    } const cases[] = {
        {"the last mob dies", {TestGame::wave({{1, 1}})}, [](Fight& f) { f.model->getMob(3)->death(); }, true},
        {"a wave is left", {TestGame::wave({{1, 1}}), {}}, [](Fight& f) { f.model->getMob(3)->death(); }, false},
        {"the last mob gets through",
         {TestGame::wave({{1, 1}})},
         [](Fight& f) {
             f.model->getMob(3)->setAnchorCell({0, 1});
             f.director().stepFront_DEBUG();
         },
         true},
        {"all players are dead for good", threeEmptyWaves,
         [](Fight& f) {
             f.director().start();
             // Far more than the players have, and it hits both, so nobody is left though waves
             // are still to come.
             f.director().damage(1000);
             f.step();
         },
         true},
    };
    for (const auto& test : cases) {
        Fight fight(test.waves, 2);
        test.end(fight);
        EXPECT_EQ(fight.director().state == BattleState::FINISHED, test.isOver) << test.what;
    }

    // A bullet that is still to come starts it again.
    Fight fight({TestGame::wave({{1, 1}})});
    fight.model->getMob(3)->death();
    fight.ear->listenFor("turn");
    fight.director().stepFront_DEBUG();
    // No turnStarted follows, since the battle ended with that turn.
    EXPECT_EQ(fight.ear->take(), (Texts{"turnFinishing 0", "turnFinished 0"}));
    fight.attack(16);
    fight.step(2);
    EXPECT_EQ(fight.director().state, BattleState::FIGHT);
}

TEST(Director, BringsBackWhatWasPushedOut) {
    TestGame game;
    Fight fight({TestGame::wave({{1, 1}}), TestGame::wave({{2, 1}})});
    BattleMob& mob = *fight.model->getMob(3);
    const int column = mob.body->getAnchorCell().x;
    // Placed one row below the mob, so that it is pushed out one move later.
    BattleActivator& activator = fight.addActivator(1, {column, TOP - 1});
    fight.director().stepBack();
    EXPECT_TRUE(mob.hidden);
    // Whatever leaves at the top waits hidden in the row above the highest one.
    EXPECT_EQ(mob.body->getAnchorCell(), (QKVec2<int>{column, TOP + 1}));
    EXPECT_FALSE(activator.hidden);
    fight.director().stepBack();
    EXPECT_TRUE(activator.hidden);

    // The last one comes first, and no new wave until all are back.
    fight.director().stepFront_DEBUG();
    EXPECT_FALSE(activator.hidden);
    EXPECT_TRUE(mob.hidden);
    fight.director().stepFront_DEBUG();
    EXPECT_FALSE(mob.hidden);
    EXPECT_EQ(mob.body->getAnchorCell(), (QKVec2<int>{column, TOP}));
    EXPECT_EQ(activator.body->getAnchorCell(), (QKVec2<int>{column, TOP - 1}));
    // One line for the first wave and one for each of the two that came back.
    EXPECT_EQ(fight.director().addedLinesNum, 3);
    EXPECT_EQ(fight.model->mobsManager->getMobs().size(), 1u);
    fight.director().stepFront_DEBUG();
    // With nothing waiting outside any more, the second wave brings its mob.
    EXPECT_EQ(fight.model->mobsManager->getMobs().size(), 2u);
}

// It is poisoned, pushed out, and dead before its line returns.
TEST(Director, WaitsForALineWhoseMobsHaveDied) {
    TestGame game;
    Fight fight({TestGame::wave({{1, 1}})});
    fight.director().start();
    BattleMob& mob = *fight.model->getMob(3);
    // Takes 10 points after 500 ms, enough to kill this mob, so the 32 steps below (512 ms) just
    // suffice.
    mob.addPoision({500, 10});
    fight.director().stepBack();
    fight.ear->listenFor("mob");
    fight.step(32);
    EXPECT_EQ(fight.ear->take(), (Texts{"mobHpChanged 3", "mobHided 3 1", "mobDead 3", "mobAffected 3 poison"}));
    // Nobody is alive and no wave is left, but the line pushed out still counts, so the battle
    // goes on.
    EXPECT_EQ(fight.director().state, BattleState::FIGHT);
    fight.step(63);
    EXPECT_EQ(fight.ear->take(), Texts{"mobDestroy 3"});

    fight.director().stepFront_DEBUG();
    // This move uses up the waiting line although it is empty by now. Only the next one finds
    // nothing more to bring and ends the battle.
    EXPECT_EQ(fight.director().state, BattleState::FIGHT);
    EXPECT_EQ(fight.director().turnNum, 1);
    EXPECT_EQ(fight.director().addedLinesNum, 1) << "nothing came back";
    fight.director().stepFront_DEBUG();
    EXPECT_EQ(fight.director().state, BattleState::FINISHED);
}

TEST(Director, PlacesALineFromTheLeft) {
    TestGame game;
    Fight fight;
    BattleLine line(10);
    line[2].mobArticleId = 1;
    line[4] = {3, 1, 0};  // the mob wins
    line[5].activatorArticleId = 1;
    // No such article exists. The cell is skipped with two asserts, and the rest of the line is
    // placed all the same.
    line[6].mobArticleId = 12345;
    line[7].activatorArticleId = 12345;
    fight.ear->listenFor("Moved");
    const int draws = fight.model->context.random.counter;
    const int first = fight.model->context.lastEntityId + 1;
    ExpectedAsserts asserts;
    fight.director().addLine(5, line);
    EXPECT_EQ(asserts.take(),
              (Texts{"article is empty", "fail to create mob", "article is empty", "fail to create activator"}));
    // Ids are compared relative to the first one given out here, so the test doesn't depend on
    // what the fight created before.
    const auto id = [&](int offset) { return std::to_string(first + offset); };
    EXPECT_EQ(fight.ear->take(), (Texts{"mobMoved " + id(0), "mobMoved " + id(1), "activatorMoved " + id(3)}));
    EXPECT_EQ(fight.model->getMob(first + 1)->body->getAnchorCell(), (QKVec2<int>{4, 5}));
    // Nine draws for each of the two mobs that could be made; the activators and the failed mob
    // take none.
    EXPECT_EQ(fight.model->context.random.counter - draws, 2 * 9);
    // A line counts once, even if some of its cells failed.
    EXPECT_EQ(fight.director().addedLinesNum, 1);

    // Rows run from 1 to TOP, so these two lie just outside. A wrong row or width rejects the
    // whole line before anything is placed.
    for (int y : {0, TOP + 1}) fight.director().addLine(y, line);
    fight.director().addLine(5, BattleLine(9));
    // A line of the right width with nothing in it raises no assert, but it doesn't count as added
    // either.
    fight.director().addLine(5, BattleLine(10));
    EXPECT_EQ(asserts.take(), (Texts{"wrong line y", "wrong line y", "wrong line width"}));
    EXPECT_EQ(fight.director().addedLinesNum, 1);
}

TEST(Director, DrawsDefences) {
    TestGame game;
    auto& modifiers = const_cast<std::map<int, MobModifierArticle>&>(MobsDataHolder::instance()->getModifiers());
    // The huge weight makes any other outcome so unlikely that the test can name the result,
    // although it is drawn.
    modifiers[7] = {7, 200, 1000000, 1};  // nearly always
    modifiers[8] = {8, -100, 1000000, 1};
    Fight fight;
    BattleMob& mob = fight.addMob(2, {4, 5});
    const int draws = fight.model->context.random.counter;
    fight.director().generateDefenceToMob(&mob);
    EXPECT_EQ(fight.model->context.random.counter - draws, 8) << "none for the bottom, which has one";
    EXPECT_EQ(mob.stats.getDefence(Side::DOWN), 200);
    // The bottom got the defence of 200, and each of the remaining sides the weakness.
    for (Side side : {Side::LEFT, Side::RIGHT, Side::TOP}) EXPECT_EQ(mob.stats.getDefence(side), -100);
    EXPECT_EQ(mob.stats.getStats().damage, 24);
}

TEST(Waves, BecomeLines) {
    TestGame game;
    const Amf activators = Record{
        {"choice", "standart"}, {"cnt", 2}, {"enemyChoice", Record{{"choice", "activator"}, {"activatorItem", 1}}}};
    struct {
        const char* what;
        List waves;
        std::vector<std::string> lines;  // their cells, in order of the signs
        // The second addend is the number of cells left empty, which take one draw each: an empty
        // wave of width 10 draws 10 times. Once no wave is left, the line is blank and nothing is
        // drawn.
        std::vector<int> draws;
    } const cases[] = {
        {"no wave", {}, {".........."}, {0}},
        {"an empty wave", {TestGame::wave({})}, {"..........", ".........."}, {10, 0}},
        {"small mobs", {TestGame::wave({{1, 2}, {2, 1}})}, {".......112"}, {2 + 7}},
        {"activators", {Record{{"mobs", List{activators}}}}, {"........bb"}, {1 + 8}},
    };
    for (const auto& test : cases) {
        Fight fight;
        const Encounter encounter(test.waves);
        BattleEncounterWaveFactory factory(fight.model->context, encounter);
        // Calls the factory as often as there are expected counts, so lines and draws need the
        // same length.
        for (size_t i = 0; i < test.draws.size(); ++i) {
            const int draws = fight.model->context.random.counter;
            EXPECT_EQ(sorted(drawing(factory.generateWave())), test.lines[i]) << test.what;
            EXPECT_EQ(fight.model->context.random.counter - draws, test.draws[i]) << test.what;
        }
        EXPECT_FALSE(factory.hasWavesToGenerate());
    }
}

TEST(Waves, GiveTallMobsRoom) {
    TestGame game;
    Fight fight;
    // Articles 5 and 6 take more than one cell, while a line marks just one cell for each mob.
    const Encounter encounter(List{TestGame::wave({{6, 1}}), TestGame::wave({{1, 1}, {5, 3}, {6, 2}})});
    BattleEncounterWaveFactory factory(fight.model->context, encounter);
    EXPECT_EQ(sorted(drawing(factory.generateWave())), ".........6") << "the first wave comes at once";
    // Two blank lines precede a wave with tall mobs, to give them room above the field's earlier
    // lines. The wave is still pending meanwhile, so hasWavesToGenerate stays true.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(drawing(factory.generateWave()), "..........");
        EXPECT_TRUE(factory.hasWavesToGenerate());
    }
    // Of the wave's six mobs four are placed: one of the two 6s and all three 5s. The small 1 is
    // left out as well, though it is the smallest.
    const std::string line = drawing(factory.generateWave());
    EXPECT_EQ(sorted(line), "......5556") << "the second of the biggest doesn't fit, so nothing comes after it";
    EXPECT_FALSE(factory.hasWavesToGenerate());
}

TEST(Waves, ChooseByWeight) {
    TestGame game;
    const auto filler = [](const char* kind, int mobId, int weight) {
        return Record{{"enemyChoice", Record{{"choice", kind}, {"mobItem", mobId}}}, {"cnt", 1}, {"weight", weight}};
    };
    struct {
        const char* what;
        List fillers;
        int draws;
        std::set<std::string> lines;  // that come out
    } const cases[] = {
        {"nothing to choose from", {}, 0, {"."}},
        {"without weights the first", {filler("mob", 1, 0), filler("mob", 2, 0)}, 0, {"1"}},
        {"negative weights", {filler("mob", 1, -5), filler("mob", 2, 1)}, 0, {"1"}},
        {"one has no chance", {filler("mob", 1, 1), filler("mob", 2, 0), filler("mob", 3, 3)}, 1, {"1", "3"}},
        {"neither mob nor activator", {filler("", 1, 1)}, 1, {"."}},
    };
    // With a single cell a line is just the one sign chosen. It must be set before the fight is
    // created.
    game.set({{"arenaWidth", 1}});
    for (const auto& test : cases) {
        ExpectedAsserts asserts;
        Fight fight;
        const Amf wave = Record{{"mobs", List{Record{{"choice", "weightPack"}, {"mobPack", test.fillers}}}}};
        // Mobs 1 and 3 have chances of 1/4 and 3/4. That 50 waves bring no 1 at all has a chance
        // of 0.75 to the power of 50, under one in a million.
        const Encounter encounter(List(50, wave));
        // Reading these odd packs may raise asserts; they are taken here and not compared.
        asserts.take();
        BattleEncounterWaveFactory factory(fight.model->context, encounter);
        std::set<std::string> lines;
        for (int i = 0; i < 50; ++i) {
            const int draws = fight.model->context.random.counter;
            const std::string line = drawing(factory.generateWave());
            // The addend is the draw that an empty cell costs, on top of the one for the choice.
            EXPECT_EQ(fight.model->context.random.counter - draws, test.draws + (line == ".")) << test.what;
            lines.insert(line);
        }
        EXPECT_EQ(lines, test.lines) << test.what;
    }
}

TEST(Waves, BringThePlayersActivators) {
    TestGame game;
    Fight fight;
    const Amf full = TestGame::wave({{1, 10}});
    const Amf overfull = TestGame::wave({{5, 4}, {6, 1}});  // one cell stays free, but not for this
    const Amf empty = TestGame::wave({});
    // The first wave gets no activator although it has room, and the full one has no cell for any.
    // The third takes one of each kind, and the fifth the second 6. The overfull wave comes after
    // its two blank lines, which carry none either.
    const Encounter encounter(List{empty, full, empty, overfull, empty, empty});
    BattleEncounterWaveFactory factory(fight.model->context, encounter);
    // Two of article 6 and one of article 1, shown as 'g' and 'b'.
    factory.limitedActivators = {{2, 0, 6}, {1, 0, 1}};
    Texts lines;
    while (factory.hasWavesToGenerate()) lines.push_back(sorted(drawing(factory.generateWave())));
    EXPECT_EQ(lines, (Texts{"..........", "1111111111", "........bg", "..........", "..........", "......5555",
                            ".........g", ".........."}));
}

// No battle has it yet, but it must not hang on a catalogue of soldiers, who never come alone.
TEST(Waves, ComeFromTheWholeCatalogue) {
    TestGame game;
    Fight fight;
    struct {
        const char* kind;
        // The limited activator set below would fill a cell too. A most of 0 therefore also shows
        // that this factory doesn't place it.
        int fewest, most;  // cells that hold something
    } const cases[] = {{"SOLDIER", 0, 0}, {"HEALER", 0, 0}, {"SHOOTER", 1, 1}, {"LOOSER", 5, 10}};
    for (const auto& test : cases) {
        // The catalogue holds nothing but this one kind, so the factory has no other mob to fall
        // back on.
        deliver("mobs", List{TestGame::mob(1, test.kind, 10)});
        BattleRandomWaveFactory factory(fight.model->context);
        factory.limitedActivators = {{1, 0, 6}};
        for (int i = 0; i < 20; ++i) {
            const std::string line = drawing(factory.generateWave());
            // The count of filled cells below is taken from 10 and would be wrong for any other
            // width.
            ASSERT_EQ(line.size(), 10u);
            const int filled = 10 - static_cast<int>(std::count(line.begin(), line.end(), '.'));
            EXPECT_TRUE(filled >= test.fewest && filled <= test.most) << test.kind << ": " << line;
        }
        // Unlike an encounter, the catalogue isn't used up by the lines made from it.
        EXPECT_TRUE(factory.hasWavesToGenerate());
    }
}
