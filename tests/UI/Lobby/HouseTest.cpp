/*
 * Plays through the house, where the hero's ability and the perks are upgraded for caps. Static
 * data come in through deliver(), the player's own state through given() and givenMoney(), and the
 * rows are then read back by the names of their nodes. Row 0 is the ability and perk n is row n;
 * without the hero the perks start at row 0. An upgrade shows at once and goes to the server as a
 * request, so the tests look at the rows, the wallet and the requests together.
 */
#include "UI/House/HouseItemWindow.h"
#include "UI/House/HouseScrollItem.h"
#include "UI/House/HouseWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"
#include "support/Sections.h"

using namespace engine;

// With the demo's first ability, and perks of its own.
class House : public LobbyTest {
protected:
    // Perks 1, 2 and so on, each with these skills at its levels from 1 on, for 10 caps a level.
    void givenPerks(int count, const std::vector<Members>& skills, const std::string& description = "") {
        std::vector<Amf> levels;
        for (const Members& values : skills) {
            // The number is taken before the push, so the first entry becomes level 1.
            levels.push_back(Members{{"level", static_cast<int>(levels.size()) + 1},
                                     {"skills", values},
                                     {"price", Members{{"money", 10}, {"moneyType", 1}}}});
        }
        Members perks;
        for (int id = 1; id <= count; ++id) {
            perks[std::to_string(id)] = Members{{"id", id},
                                                {"title", "Perk"},
                                                {"image", "perk_aim.png"},
                                                {"description", "never shown"},
                                                {"upgradeDescription", description},
                                                {"levels", levels}};
        }
        deliver("perks", perks);
    }
    void givenAbilityLevel(int level) {
        given({{"heroes", Members{{"1", Members{{"abilities", Members{{"1", level}}}}}}}});
    }

    UiScrollView2* scroll() const {
        // Looks in the house itself and not in the top window, so rows can still be found while a
        // popup lies over them.
        return dynamic_cast<UiScrollView2*>(find("scroll", Screens::findFirstWindow<HouseWindow>()));
    }
    Node* row(size_t index) const { return scroll()->getItems().at(index); }

    Texts statsOf(const Node* item) const {
        Texts lines;
        for (const char* name : {"stat1", "stat2", "stat3", "stat4", "stat5"}) {
            const Node* line = find(name, item);
            // Lines that are not needed stay in the layout but hidden, so they are skipped.
            if (!line->isVisible()) continue;
            lines.push_back(textOf("statName", line) + textOf("curVal", line));
            // Builds texts like "Damage:25>40". At the last level there is neither arrow nor next
            // value, which leaves "Damage:120".
            if (find("arrow", line)->isVisible()) lines.back() += ">";
            if (find("nextVal", line)->isVisible()) lines.back() += textOf("nextVal", line);
        }
        return lines;
    }
    std::string offerOf(const Node* item) const {
        std::string offer = isShown("upCost", item) ? textOf("cost", item) : "";
        // Every shown button adds its name, so two at once would be noticed. Each name brings a
        // space, which is why a row without a price gives " maximum".
        for (const std::string name : {"upBtn", "upBtnBlocked", "maximum"}) {
            if (isShown(name, item)) offer += " " + name;
        }
        return offer;
    }
};

TEST_F(House, AnUpgradeIsPaidSentAndShownInEveryRow) {
    // Enough for either row but not for both: 75 - 50 = 25, which is less than the 30 for the
    // perk, so the first upgrade blocks the second row.
    givenMoney(75, 10);
    const HubWindow* hub = open<HubWindow>();
    open<HouseWindow>();
    savePicture("house");
    EXPECT_EQ(textOf("title", row(0)), "Flood [1]");
    EXPECT_TRUE(showsFrame("icon", "ability_flood.png", row(0)));
    EXPECT_EQ(statsOf(row(0)), Texts{"Damage:25>40"});
    EXPECT_EQ(offerOf(row(0)), "50 upBtn");
    EXPECT_EQ(offerOf(row(1)), "30 upBtn");

    tap(find("upBtn", row(0)));
    EXPECT_EQ(takeRequests(), Texts{"upgradeAbility abilityId=1 heroId=1"});
    // The hub lies below the house and still has to show the new balance.
    EXPECT_EQ(textOf("ammoLbl", hub), "25");
    // The server hasn't answered yet; the row goes by the upgrade made here.
    EXPECT_EQ(textOf("title", row(0)), "Flood [2]");
    EXPECT_EQ(statsOf(row(0)), Texts{"Damage:40>60"});
    EXPECT_EQ(offerOf(row(1)), "30 upBtnBlocked");

    // The blocked button can still be tapped. It explains itself and sends nothing.
    tap(find("upBtnBlocked", row(1)));
    settle();
    savePicture("house-no-caps");
    EXPECT_TRUE(showsText(manager, "You do not have enough caps."));
    EXPECT_EQ(takeRequests(), Texts{});

    tap("btnClose");
    settle();
    EXPECT_EQ(manager->lastStackWindow(), hub);
}

TEST_F(House, AReconnectUndoesNoUpgradeButBringsWhatTheServerKnows) {
    open<HouseWindow>();
    tap(find("upBtn", row(1)));
    // Takes the request without answering it, so the upgrade is still open when the line is cut.
    takeRequests();
    server.cut();
    // The login reports no perks at all, which would set the row back to 0 if it were taken over
    // while the request is open.
    server.logIn({{"perks", Members{}}});  // it hasn't heard of the upgrade yet
    server.pass(1);
    EXPECT_EQ(textOf("title", row(1)), "Oilskin [1]");
    for (const Amf& request : server.takeRequests()) server.answer(request);
    // Once the requests are answered the server's word counts again, even when it differs from the
    // level reached here.
    given({{"perks", Members{{"1", 3}}}});
    EXPECT_EQ(textOf("title", row(1)), "Oilskin [3]");
}

TEST_F(House, ARowOffersWhatTheWalletAllows) {
    // The price of 110 is met by exactly 110 caps and missed by 109. Level 5 is the last, so no
    // price is shown however much he has.
    const struct {
        int level, caps;
        const char *offer, *stat;
    } cases[] = {{2, 110, "110 upBtn", "Damage:40>60"},
                 {2, 109, "110 upBtnBlocked", "Damage:40>60"},
                 {5, 9999, " maximum", "Damage:120"}};
    for (const auto& [level, caps, offer, stat] : cases) {
        givenAbilityLevel(level);
        givenMoney(caps, 10);
        HouseWindow* house = open<HouseWindow>();
        EXPECT_EQ(offerOf(row(0)), offer);
        EXPECT_EQ(statsOf(row(0)), Texts{stat});
        // scroll() takes the first house it finds, so this one has to go before the next is
        // opened.
        house->safeRemove();
    }
}

TEST_F(House, APerkListsTheSkillsOfBothLevelsAndItsRowGrows) {
    // In the order of the codes; "i" has no title.
    givenPerks(2, {{{"hp", 5}, {"power", -1}}, {{"hp", 9}, {"aim", 2}, {"i", 3}}});
    given({{"perks", Members{{"1", 1}}}});
    givenAbilityLevel(5);
    open<HouseWindow>();
    savePicture("house-long-row");
    // The row joins the skills of level 1 and level 2, and a skill that one of them lacks counts
    // as 0 there. So aim goes from 0 to 2, and the power of -1 returns to 0.
    EXPECT_EQ(statsOf(row(1)), (Texts{"Aim:0>2", "Health:5>9", "i:0>3", "Power:-1>0"}));

    EXPECT_FLOAT_EQ(row(0)->getPositionY(), -6.5f);
    // The least height of a row: 161.2 for the plate, and 106.6 and 52 around it, 319.8 in all.
    EXPECT_FLOAT_EQ(row(0)->getContentSize().height, 161.2f + 106.6f + 52);
    // Positions fall below zero on the way down, so the lower the last line stands, the higher the
    // plate gets.
    const float plate = 11.7f - find("stat4", row(1))->getPositionY();
    EXPECT_FLOAT_EQ(find("bg", row(1))->getContentSize().height, plate);
    EXPECT_FLOAT_EQ(find("patch", row(1))->getPositionY(), plate);
    // The third row starts where the first two end: the top margin, the first row's 319.8, then
    // the stretched row with its own plate and the same 158.6 around it.
    EXPECT_FLOAT_EQ(row(2)->getPositionY(), -6.5f - 319.8f - (plate + 106.6f + 52));

    const Node* line = find("stat2", row(1));
    // The value follows the end of the name at a distance of 2.6, whatever the length of the name.
    EXPECT_NEAR(find("curVal", line)->getBoundingBox().getMinX(),
                find("statName", line)->getBoundingBox().getMaxX() + 2.6f, 0.01f);
}

TEST_F(House, SkillsWithoutALineAreReportedAndLeftOut) {
    givenPerks(1, {{{"a", 1}, {"b", 2}, {"c", 3}, {"d", 4}, {"e", 5}, {"f", 6}, {"g", 7}}});
    EXPECT_EQ(statsOf(HouseScrollItem::create(1)), (Texts{"a:0>1", "b:0>2", "c:0>3", "d:0>4", "e:0>5"}));
    // The layout has five lines. The sixth skill is reported and the seventh isn't tried, or stat7
    // would be the last assert.
    EXPECT_EQ(asserts.take().back(), "no root node for stat6");

    removeFromLayout("layout/houseItem.amf", {"arrow"});
    givenPerks(1, {{{"a", 1}, {"b", 2}, {"c", 3}, {"d", 4}}});
    // A line without its arrow can't be filled and must not stretch the row, so four skills leave
    // it at the least height. Here each line is tried, and the last report is for stat4.
    EXPECT_FLOAT_EQ(HouseScrollItem::create(1)->getContentSize().height, 319.8f);
    EXPECT_EQ(asserts.take().back(), "no arrow node for stat4");
}

TEST_F(House, TheColumnStaysWhereItIsAfterAnUpgrade) {
    givenPerks(5, {{{"hp", 5}}, {{"hp", 9}}});
    open<HouseWindow>();
    // Two long pulls upwards bring the column to its end, where row 5 is the last one. The wait
    // lets it come to rest before the offset is noted.
    for (int pulls = 0; pulls < 2; ++pulls) drag(centre - Vec2(200, 400), centre + Vec2(-200, 300));
    wait(3);
    const Vec2 offset = scroll()->getContentOffset();
    ASSERT_NEAR(offset.y, scroll()->maxContainerOffset().y, 1);

    for (const char* title : {"Perk [1]", "Perk [2]"}) {
        tap(find("upBtn", row(5)));
        settle();
        EXPECT_EQ(takeRequests(), Texts{"upgradePerk perkId=5"});
        EXPECT_EQ(textOf("title", row(5)), title);
        // The upgrade changes the rows, and at the last level the row also loses its next value.
        // The column must neither jump to the top nor slip off its end.
        EXPECT_NEAR(scroll()->getContentOffset().y, offset.y, 1);
    }
    // Two upgrades for 10 each, out of 100.
    EXPECT_EQ(balance(Money::kCaps), 80);
}

TEST_F(House, WithoutTheHeroThePerksMoveUp) {
    givenPerks(1, {{}});
    given({{"heroes", Members{}}});
    open<HouseWindow>();
    EXPECT_EQ(asserts.take().back(), "no hero");
    ASSERT_EQ(scroll()->getItems().size(), 1u);
    // The missing row leaves no gap: the perk takes the first place, 6.5 below the top.
    EXPECT_FLOAT_EQ(row(0)->getPositionY(), -6.5f);
    EXPECT_EQ(statsOf(row(0)), Texts{});
    // One row is lower than the view, so the content is stretched to the view's height.
    EXPECT_EQ(scroll()->getContentSize().height, scroll()->getViewSize().height);
}

TEST_F(House, TheInfoButtonDescribesTheLevelReached) {
    givenAbilityLevel(2);
    open<HubWindow>();
    open<HouseWindow>();
    deliver("abilities", sections.at("abilities"));  // the row's article is gone
    tap(find("btnI", row(0)));
    settle();
    ASSERT_TRUE(topWindow<HouseItemWindow>());
    savePicture("item-ability");
    EXPECT_EQ(textOf("title"), "Flood [2]");
    // 40 is the value of level 2, the one reached, and not the 60 that the row offers next.
    EXPECT_EQ(textOf("descr"), "A wave hits every monster for 40");
    tap(find("upBtn", row(1)));  // below the popup
    EXPECT_EQ(takeRequests(), Texts{});
    tap("btnClose");
    settle();

    tap(find("btnI", row(1)));
    settle();
    savePicture("item-perk");
    // A perk that hasn't been bought is described too, as level 0.
    EXPECT_EQ(textOf("title"), "Oilskin [0]");
    // Closes only the popup; the house below stays open.
    pressBack();
    settle();
    EXPECT_TRUE(topWindow<HouseWindow>());
}

TEST_F(House, EveryPerkOfTheDemoHasADescriptionFromLevelZeroOn) {
    for (const auto& [id, perk] : PerksHolder::instance()->getPerks()) {
        // Level 0 stands for a perk not yet bought, and the last key of the map is the highest
        // level.
        for (const int level : {0, 1, perk.levels.rbegin()->first}) {
            auto* window = Window::show<HouseItemWindow>(perk, level);
            EXPECT_NE(textOf("descr"), "") << perk.title << level;
            // Each popup goes before the next opens, so the text read is that of the current perk.
            window->safeRemove();
        }
    }
}

TEST_F(House, ThePopupGrowsWithItsDescription) {
    // Delivers perk 1 anew with this description, opens its popup at level 1, checks the filled-in
    // text and returns the height of the plate, so that the texts can be compared by height.
    const auto heightFor = [&](const std::string& format, const std::string& text) {
        givenPerks(1, {{{"hp", 5}, {"aim", -2}}}, format);
        Window::show<HouseItemWindow>(PerksHolder::instance()->getPerk(1), 1);
        EXPECT_EQ(textOf("descr"), text);
        return find("bg")->getContentSize().height;
    };
    // Names in braces are replaced by the perk's values at this level: {hp} becomes 5 and {aim}
    // becomes -2.
    const float oneLine = heightFor("{hp} and {aim}", "5 and -2");
    const std::string longWords = "wwwwwwwwwwww wwwwwwwwwwww wwwwwwwwwwww";
    EXPECT_FLOAT_EQ(heightFor(longWords, longWords), oneLine + 78);
    // The perk has no power, so the text comes out empty with a single assert, and the plate keeps
    // the height of one line.
    EXPECT_EQ(heightFor("{power}", ""), oneLine);
    EXPECT_EQ(asserts.take().size(), 1u);
}
