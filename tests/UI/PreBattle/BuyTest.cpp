// The offers of energy and of boosters.
#include "GameLogic/Busters/BusterController.h"
#include "GameLogic/Money/MoneyController.h"
#include "UI/Buy/BuyWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UI/Screens/Screens.h"
#include "support/Sections.h"

using namespace engine;

namespace {

// Sets the rate of exchange itself, ten caps for five energy, so the prices and balances that the
// energy tests expect follow from this fixture. A test that needs another rate delivers its own
// over it.
class Buying : public LobbyTest {
protected:
    Buying() { givenExchange({10, Money::kCaps}, {5, Money::kEnergy}); }

    static Amf record(const Money& money) {
        return Members{{"money", money.getCount()}, {"moneyType", money.getType()}};
    }
    static void givenExchange(const Money& from, const Money& to) {
        deliver("gameSettings", Members{{"exchangeMoneyFrom", record(from)}, {"exchangeMoneyTo", record(to)}});
    }
    Rect boxOf(const std::string& name) const { return find(name)->getBoundingBox(); }
};

TEST_F(Buying, TheLastCapsBuyEnergyOnce) {
    givenMoney(10, 0, 1200);
    BuyWindow::offerEnergy();
    settle();
    savePicture("buy-energy");
    EXPECT_EQ(textOf("buyStr2"), "5?");
    EXPECT_EQ(textOf("buyCostLbl"), "10");
    EXPECT_EQ(textOf("buyCostLblTop"), "10");
    EXPECT_TRUE(isShown("moneyIcon"));
    EXPECT_FALSE(isShown("buserIcon"));

    // The place is taken before the first tap, so the second one lands on the same point whatever
    // has become of the button by then. One request, no caps and five energy show that the second
    // tap bought nothing.
    const Vec2 button = centreOf(find("buyBtn"));
    tap(button);
    tap(button);  // while it closes
    settle();
    EXPECT_EQ(balance(Money::kCaps), 0);
    EXPECT_EQ(balance(Money::kEnergy), 5);
    EXPECT_EQ(takeRequests(), Texts{"buyEnergy"});
    EXPECT_EQ(manager->stack.count(), 0);
}

TEST_F(Buying, ABoosterIsOfferedWithItsPictureAndPrice) {
    BuyWindow::offerBooster(2);
    settle();
    savePicture("buy-booster");
    EXPECT_EQ(textOf("buyStr2"), "?");
    EXPECT_EQ(textOf("buyCostLblTop"), "20");
    EXPECT_TRUE(showsFrame("buserIcon", "booster_power.png"));
    EXPECT_TRUE(isShown("buserIcon"));
    EXPECT_FALSE(isShown("moneyIcon"));
    // Text, icon and question mark form one row. The icon follows the text by 1.3, and the row is
    // centred about x = 0: its left edge is the mirror image of its right edge.
    EXPECT_NEAR(boxOf("buserIcon").getMinX() - boxOf("buyStr1").getMaxX(), 1.3, 0.01);
    EXPECT_NEAR(boxOf("buyStr1").getMinX(), -boxOf("buyStr2").getMaxX(), 0.01);

    tap("buyBtn");
    // The booster costs 20 of the 100 caps, which leaves 80.
    EXPECT_EQ(balance(Money::kCaps), 80);
    EXPECT_EQ(user.busterController->getBusterCount(2), 1);
    EXPECT_EQ(takeRequests(), Texts{"purchaseBooster boosterId=2 count=1"});
}

// The lock is settled when the window opens, with 9 caps against a price of 10. The 50 that come
// later make 59, yet the button stays locked and a tap brings a message in place of a request. The
// player has to close the window and open it again.
TEST_F(Buying, OneCapShortTheButtonStaysLockedEvenWhenMoneyComes) {
    givenMoney(9, 0, 1200);
    BuyWindow::offerEnergy();
    settle();
    user.moneyController->addMoney(MoneySet(Money(50, Money::kCaps), false), false);
    EXPECT_TRUE(showsFrame("buyBtn", "btn-big-locked.png"));

    tap("buyBtn");
    savePicture("buy-locked");
    EXPECT_TRUE(showsText(manager, "You do not have enough caps."));
    EXPECT_EQ(takeRequests(), Texts{});
    EXPECT_EQ(balance(Money::kCaps), 59);
    EXPECT_TRUE(Screens::findOpenWindow<BuyWindow>());

    tap("btnClose");
    settle();
    EXPECT_EQ(manager->stack.count(), 0);
}

TEST_F(Buying, ThePriceStandsOverItsShadowWithOneIcon) {
    BuyWindow::offerEnergy();
    // The suffix tells the two copies of the row apart: "Top" is the price in front, the plain
    // names are its shadow. They lie 2.6 apart in height, and the gaps around the icon differ too,
    // so each row is measured by its own numbers.
    const struct {
        std::string suffix;
        float height, gap;
    } rows[] = {{"", 53.3f, 2.6f}, {"Top", 55.9f, 5.2f}};
    for (const auto& [suffix, height, gap] : rows) {
        const Rect caption = boxOf("buyLbl" + suffix);
        const Rect icon = boxOf("buyBtnIcoCost" + suffix);
        const Rect cost = boxOf("buyCostLbl" + suffix);
        EXPECT_NEAR(icon.getMinX() - caption.getMaxX(), gap, 0.01);
        EXPECT_NEAR(cost.getMinX() - icon.getMaxX(), gap, 0.01);
        // Equal margins: what is free to the left of the caption equals what is free to the right
        // of the cost, so their sum is the button's width.
        EXPECT_NEAR(caption.getMinX() + cost.getMaxX(), boxOf("buyBtn").size.width, 0.01);
        EXPECT_NEAR(cost.getMidY(), height, 0.01);
    }
    EXPECT_TRUE(isShown("buyBtnIcoCost"));
    EXPECT_FALSE(isShown("buyBtnIcoCostTop"));
}

TEST_F(Buying, AnOfferThatCantBeMadeLeavesNothingBehind) {
    // Looks at the last report, as others may come before it, and at the stack before any frame
    // has run, so a refused window may not be there even for a moment. Taking the reports also
    // empties the list for the next case.
    const auto expectRefused = [&](const char* report) {
        EXPECT_EQ(asserts.take().back(), report);
        EXPECT_EQ(manager->stack.count(), 0);
        settle();
    };
    BuyWindow::offerBooster(77);
    expectRefused("buster not found");

    // Caps for caps is no offer of energy, so it is refused by the type of what would be bought.
    givenExchange({10, Money::kCaps}, {5, Money::kCaps});
    BuyWindow::offerEnergy();
    expectRefused("wrong money type");

    givenExchange({10, 2}, {5, Money::kEnergy});  // found only when the layout is built
    BuyWindow::offerEnergy();
    expectRefused("wrong money type");

    removeLayout("layout/noEnergy.amf");
    BuyWindow::offerBooster(1);
    expectRefused("fail load layout");

    EXPECT_TRUE(open<FarmWindow>());  // the manager asks no dead delegate
}

TEST_F(Buying, ItOpensAndClosesWithoutItsOtherNodes) {
    // The close button stays in both rounds, since it is the way out that the test uses. A node
    // may be looked up more than once, hence at least one report for each missing name, not
    // exactly one.
    for (const Texts& missing : {Texts{"moneyIcon", "buyStr1", "buyLbl", "buyCostLblTop"}, {"buyBtn", "buyStr2"}}) {
        removeFromLayout("layout/noEnergy.amf", missing);
        BuyWindow::offerEnergy();
        settle();
        EXPECT_GE(asserts.take().size(), missing.size());
        tap("btnClose");
        settle();
        EXPECT_EQ(manager->stack.count(), 0);
    }
}

}  // namespace
