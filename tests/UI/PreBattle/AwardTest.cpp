// The icons of rewards and of a resurrection's bonuses, and the row of slots that they stand in.
#include "UI/OverBattle/AwardNode.h"
#include "UI/OverBattle/AwardPlacement.h"
#include "UI/OverBattle/RiseBonusNode.h"
#include "engine/Label.h"
#include "support/ScreenTest.h"

using namespace engine;

namespace {

// Builds rewards in the shape that the server sends them and puts their icons into slots without a
// window around them.
class Awards : public ScreenTest {
protected:
    static Amf money(int type, int count) {
        return Members{{"choice", "money"}, {"moneyType", type}, {"money", count}};
    }
    static Amf booster(int id, int count) { return Members{{"choice", "booster"}, {"booster", id}, {"count", count}}; }
    // A well-formed reward of a kind that has no icon here, used to provoke a refusal.
    static Amf skill() { return Members{{"choice", "skill"}, {"skill", "might"}, {"value", 1}, {"func", "add"}}; }

    // Three slots 100 apart; the middle one keeps the position 0 that a new node has.
    static OverBattleHelpers::Slots makeSlots() {
        OverBattleHelpers::Slots slots{Node::create(), Node::create(), Node::create()};
        slots[0]->setPosition(-100, 0);
        slots[2]->setPosition(100, 0);
        return slots;
    }
    static void place(const OverBattleHelpers::Slots& slots, const std::vector<Amf>& rewards) {
        OverBattleHelpers::placeAwardHelper(slots[0], slots[1], slots[2], {rewards.begin(), rewards.end()});
    }
    // A missing slot gives no line, while an empty one gives its place alone, so "-50 x1" is a
    // slot at -50 holding a count of 1.
    Texts describe(const OverBattleHelpers::Slots& slots) const {  // the place of each, and its icon's count
        Texts lines;
        for (const Node* slot : slots) {
            if (!slot) continue;
            lines.push_back(std::to_string(std::lround(slot->getPosition().x)));
            if (!slot->getChildren().empty()) lines.back() += " " + textOf("cnt", slot);
        }
        return lines;
    }

    ExpectedAsserts asserts;
};

TEST_F(Awards, AnIconIsCentredOnItsBackgroundAndItsPlateFitsTheCount) {
    AwardBaseNode* icon = AwardBaseNode::create("layout/battleAward.amf");
    ASSERT_TRUE(icon);
    scene->addChild(icon);
    icon->setPosition(centre);
    // Without a background set by code the icon has no size of its own; the next call gives it
    // that of the picture.
    EXPECT_EQ(icon->getContentSize(), Size());

    icon->setBackgound("btn-green.png");  // of another size than the layout's
    EXPECT_EQ(icon->getContentSize(), Size(108, 108));
    EXPECT_TRUE(showsFrame("bg", "btn-green.png", icon));
    EXPECT_TRUE(centreOf(find("bg", icon)).fuzzyEquals(centre, 0.01f));

    // Hidden before the counts are set, to show at the end that setCount changes the text and the
    // plate but does not bring them back.
    icon->hideCount();
    const Node* plate = find("cntBg", icon);
    const float height = plate->getContentSize().height;
    for (const auto& [count, text] : {std::pair{1200, "x1200"}, {0, "x0"}, {-3, "x-3"}}) {
        icon->setCount(count);
        EXPECT_EQ(textOf("cnt", icon), text);
        // The plate is the text's width plus a fixed 23.4, and its height never changes. Measuring
        // the label each time keeps the test independent of the font.
        EXPECT_NEAR(plate->getContentSize().width, find("cnt", icon)->getContentSize().width + 23.4, 0.001);
        EXPECT_EQ(plate->getContentSize().height, height);
    }
    EXPECT_FALSE(isShown("cnt", icon));
    EXPECT_FALSE(isShown("cntBg", icon));
}

TEST_F(Awards, AnIconDoesWithWhatItsLayoutHas) {
    removeFromLayout("layout/battleAward.amf", {"bg", "icon", "cntBg"});
    AwardNode* icon = AwardNode::create(BonusResult(money(1, 5)));
    ASSERT_TRUE(icon);
    // One report for each of the three missing nodes, yet the icon is made and still shows its
    // count.
    EXPECT_EQ(asserts.take().size(), 3u);
    EXPECT_EQ(textOf("cnt", icon), "x5");
    icon->hideCount();  // without a report
    EXPECT_FALSE(find("cnt", icon)->isVisible());

    // A missing node can be borne, a missing layout can't: then there is no icon at all.
    EXPECT_FALSE(AwardBaseNode::create("layout/none.amf"));
    EXPECT_EQ(asserts.take().back(), "fail load layout");
}

TEST_F(Awards, ARewardShowsItsCurrencyOrItsBooster) {
    // The background tells the kind of reward, purple for a booster and the plain one for money,
    // and the picture tells which currency or booster it is.
    const struct {
        Amf reward;
        const char *background, *picture, *count;
    } cases[] = {
        {money(1, 50), "icon-bg.png", "money_caps.png", "x50"},
        {money(5, 1), "icon-bg.png", "money_energy.png", "x1"},
        {booster(2, 3), "icon-bg-purple.png", "booster_power.png", "x3"},
    };
    for (const auto& [reward, background, picture, count] : cases) {
        SCOPED_TRACE(picture);
        const AwardNode* icon = AwardNode::create(BonusResult(reward));
        ASSERT_TRUE(icon);
        EXPECT_TRUE(showsFrame("bg", background, icon));
        EXPECT_TRUE(showsFrame("icon", picture, icon));
        EXPECT_EQ(textOf("cnt", icon), count);
    }

    // An unknown booster is no reason to refuse the reward: it lacks its picture, which is
    // reported, but keeps its count.
    const AwardNode* unknown = AwardNode::create(BonusResult(booster(77, 2)));
    ASSERT_TRUE(unknown);
    EXPECT_EQ(asserts.take().size(), 1u);  // its picture
    EXPECT_EQ(textOf("cnt", unknown), "x2");
}

TEST_F(Awards, OtherRewardsAreRefused) {
    // Even a list with a single reward counts as too many, and money with a count of 0 is as empty
    // as no data.
    const std::pair<Amf, const char*> cases[] = {{std::vector<Amf>{money(1, 5)}, "too many bonuses"},
                                                 {Amf(), "bonus is empty"},
                                                 {money(1, 0), "bonus is empty"},
                                                 {skill(), "unsupport bonus type"}};
    for (const auto& [reward, report] : cases) {
        EXPECT_FALSE(AwardNode::create(BonusResult(reward)));
        EXPECT_EQ(asserts.take(), Texts{report});
    }
}

TEST_F(Awards, FewerThanThreeAreCentredByMovingTheSlots) {
    // The row number is the number of rewards. One reward brings the first slot to 0, two bring
    // the first pair to -50 and 50, and three leave the slots alone. A fourth reward finds no slot
    // and is dropped without a report.
    const Texts expected[] = {{"-100", "0", "100"},
                              {"0 x1", "0", "100"},
                              {"-50 x1", "50 x2", "100"},
                              {"-100 x1", "0 x2", "100 x3"},
                              {"-100 x1", "0 x2", "100 x3"}};
    std::vector<Amf> rewards;
    for (const Texts& row : expected) {
        // Fresh slots for every row, because placing moves them.
        const auto slots = makeSlots();
        place(slots, rewards);
        EXPECT_EQ(describe(slots), row);
        // The counts run 1, 2, 3, so that each icon can be recognised in its slot.
        rewards.push_back(money(1, static_cast<int>(rewards.size()) + 1));
    }

    const auto slots = makeSlots();
    // The slots move from where they stand, so a second call shifts them again: the first goes
    // halfway from -50 to 50, which is 0, and the second halfway from 50 to 100, which is 75.
    for (int call = 0; call < 2; ++call) place(slots, {money(1, 1), money(1, 2)});
    EXPECT_EQ(describe(slots), (Texts{"0 x1", "75 x2", "100"}));
}

TEST_F(Awards, WhatIsRefusedOrMissingLeavesTheOthersTheirSlots) {
    auto slots = makeSlots();
    place(slots, {money(1, 1), skill(), money(1, 3)});
    // The refused reward still takes up its place: the third one stays in the third slot, and
    // nothing is moved to close the gap.
    EXPECT_EQ(describe(slots), (Texts{"-100 x1", "0", "100 x3"}));
    EXPECT_EQ(asserts.take(), Texts{"unsupport bonus type"});

    // Without the first slot nothing is placed, and that is reported. Without the second, the
    // first can't be moved and the second reward is not passed on to the third slot. Without the
    // third, two rewards move the first slot to -50, but the second has no neighbour to move
    // towards and stays at 0.
    const struct {
        size_t missing;
        size_t rewards;
        Texts row;
    } cases[] = {{0, 2, {"0", "100"}},
                 {1, 1, {"-100 x1", "100"}},
                 {1, 2, {"-100 x1", "100"}},
                 {2, 2, {"-50 x1", "0 x1"}},
                 {2, 3, {"-100 x1", "0 x1"}}};
    for (const auto& [missing, rewards, row] : cases) {
        slots = makeSlots();
        slots[missing] = nullptr;
        place(slots, std::vector<Amf>(rewards, money(1, 1)));
        EXPECT_EQ(describe(slots), row);
        EXPECT_EQ(asserts.take(), missing == 0 ? Texts{"slot1 is empty"} : Texts{});
    }
}

TEST_F(Awards, ABonusOfAResurrectionShowsItsKindAndSize) {
    // The size comes from a field that depends on the kind: moveMobs reads moveDistance, ignores
    // the count of 9 and shows x0 if the field is absent. addBombs reads count, and freezeScale
    // hides the number even when a count is given.
    const struct {
        Members bonus;
        const char* picture;
        std::string count;  // empty: hidden
    } cases[] = {
        {{{"choice", "moveMobs"}, {"moveDistance", 2}, {"count", 9}}, "ressurect_0000_Layer-970-copy.png", "x2"},
        {{{"choice", "moveMobs"}}, "ressurect_0000_Layer-970-copy.png", "x0"},
        {{{"choice", "freezeScale"}, {"count", 9}}, "ressurect_0001_Layer-965-copy.png", ""},
        {{{"choice", "addBombs"}, {"count", 3}}, "ressurect_0002_Barrel-copy.png", "x3"},
    };
    for (const auto& [bonus, picture, count] : cases) {
        RiseBonusNode* icon = RiseBonusNode::create(bonus);
        ASSERT_TRUE(icon);
        scene->addChild(icon);
        EXPECT_TRUE(showsFrame("icon", picture, icon)) << picture;
        // The label may keep some text while hidden, so its visibility decides whether the text is
        // read.
        EXPECT_EQ(isShown("cnt", icon) ? textOf("cnt", icon) : "", count);
    }

    // The kind is compared with its case, so this spelling is unknown and is named in the report.
    EXPECT_FALSE(RiseBonusNode::create(Members{{"choice", "movemobs"}}));
    EXPECT_EQ(asserts.take(), Texts{"unknown type " + Amf("movemobs").dump()});
}

}  // namespace
