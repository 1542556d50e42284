/*
 * Tests the lobby's smaller windows: the choice of a hero, the settings, the lost connection and
 * the outdated version. They compare which buttons are shown after each tap, and check what leaves
 * the window as a request, a stored setting, a sound, a Java call or an opened address. The
 * reconnect tests replace the wall clock and the relaunch by their own and steer the random length
 * of the lock. The last test takes the layout away from each window in its table and expects a
 * refusal.
 */
#include <cstdlib>

#include "GameLogic/Skill/PerksHolder.h"
#include "QK/QKSettings.h"
#include "UI/ChoiceHero/ChoiceHeroWindow.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/House/HouseItemWindow.h"

#include "UI/House/HouseWindow.h"
#include "UI/Hub/HubWindow.h"
#include "UI/Lobby/LobbyTest.h"
#include "UI/Reconnect/ReconnectWindow.h"
#include "UI/Reconnect/WrongVerionWindow.h"
#include "UI/Settings/SettingsWindow.h"

using namespace engine;

class Popups : public LobbyTest {
protected:
    // Keeps the order of the given names, so an expected list must follow that order as well.
    Texts shownOf(const Texts& names) const {
        Texts shown;
        for (const std::string& name : names) {
            if (isShown(name)) shown.push_back(name);
        }
        return shown;
    }

    // Tries the back key and a tap near the lower left corner. Comparing the pointer also notices
    // a new window of the same type put on top.
    void expectNoWayOut() {
        const Window* window = manager->lastStackWindow();
        pressBack();
        tap(Vec2(5, 5));
        settle();
        EXPECT_EQ(manager->lastStackWindow(), window);
    }
};

TEST_F(Popups, TheLastChosenHeroIsSentOnce) {
    given({{"gender", 0}});
    givenTutorialStep(101);
    const auto look = [&] {
        return shownOf({"boyActive", "boyInactive", "girlActive", "girlInactive", "continueBtn", "continueInactive"});
    };
    ASSERT_TRUE(open<ChoiceHeroWindow>());
    savePicture("choice");
    // Without a chosen hero this button does nothing, and the window can't be left either.
    tap("continueInactive");
    expectNoWayOut();
    EXPECT_EQ(look(), (Texts{"boyInactive", "girlInactive", "continueInactive"}));

    tap("boyInactive");
    EXPECT_EQ(look(), (Texts{"boyActive", "girlInactive", "continueBtn"}));
    // The second round taps the card that is already active, which must keep the choice and not
    // undo it.
    for (const char* card : {"girlInactive", "girlActive"}) {
        tap(card);
        EXPECT_EQ(look(), (Texts{"boyInactive", "girlActive", "continueBtn"}));
    }
    savePicture("choice-girl");
    // Changing one's mind sends nothing; the choice goes out with the button below, as the girl
    // alone and followed by the next tutorial step.
    EXPECT_EQ(takeRequests(), Texts{});

    tap("continueBtn");
    EXPECT_EQ(manager->stack.count(), 0);
    EXPECT_EQ(takeRequests(), (Texts{"setGender gender=2", "setTutorialGroupStep group=1 step=102"}));
}

TEST_F(Popups, TheSwitchesActAtOnceAndAreKept) {
    const auto look = [&] { return shownOf({"btnMusicOn", "btnMusicOff", "btnSoundOn", "btnSoundOff"}); };
    open<HubWindow>();
    open<SettingsWindow>();
    EXPECT_EQ(textOf("uidLabel"), "Your ID: 7");
    EXPECT_EQ(look(), (Texts{"btnMusicOn", "btnSoundOn"}));

    tap("btnMusicOn");
    EXPECT_EQ(look(), (Texts{"btnMusicOff", "btnSoundOn"}));
    savePicture("settings");
    tap("btnSoundOn");
    // Throws away what sounded up to here, including the click made while the sound was still on.
    // With both switches off, closing must add neither a click nor the hub's music.
    takeSounds();
    tap("btnClose");
    wait(1);
    ASSERT_TRUE(topWindow<HubWindow>());
    EXPECT_EQ(takeSounds(), Texts{});
    // A separate object, so the value comes from the store and not from the window. Asking isSet
    // as well shows that false was really written.
    const QKSettings stored;
    EXPECT_TRUE(stored.isSet("musicOn") && !stored.boolForKey("musicOn"));

    open<SettingsWindow>();
    EXPECT_EQ(look(), (Texts{"btnMusicOff", "btnSoundOff"}));
    tap("btnSoundOff");
    tap("btnMusicOff");
    EXPECT_EQ(look(), (Texts{"btnMusicOn", "btnSoundOn"}));
    // Switching on works at once: a click can be heard again and the lobby music begins without
    // reopening the hub.
    EXPECT_EQ(takeSounds(), (Texts{"zombie_UI_tap1", "zombie_music_lobby_loop"}));
}

TEST_F(Popups, SupportOpensAboveTheSettings) {
    open<SettingsWindow>();
    tap("supportBtn");
    settle();
    EXPECT_EQ(countJavaCalls("openQuilloSupport"), 1);
    // The support page belongs to Java, so the stack of windows stays as it was.
    EXPECT_TRUE(topWindow<SettingsWindow>());
}

class Reconnect : public Popups {
protected:
    Reconnect() {
        // The clock and the counter are static because these lambdas capture nothing and can reach
        // them just that way.
        TimeUtils::wallClock = [] { return now; };
        ReconnectWindow::relaunch = [] { ++relaunches; };
    }

    // Opens the window with a known random delay. It tries seeds 1, 2, 3 and so on until the first
    // number drawn gives the wanted remainder by 5, then sets that seed again so that the window
    // draws the same number. The chance must be from 0 to 4, or the search never ends.
    void openAt(double time, long chance) {
        long seed = 0;
        do srand48(++seed);
        while (lrand48() % 5 != chance);
        srand48(seed);
        now = time;
        manager->safeRemoveAllWindowsAfter(nullptr);
        Window::show<ReconnectWindow>();
    }
    // Sets the clock and runs 0.6 seconds of frames, in which the window refreshes its label. The
    // wall clock stands still meanwhile, so the text belongs to exactly the given time.
    std::string textAt(double time) {
        now = time;
        step(6, 0.1f);
        return textOf("timer");
    }

    inline static double now = 0;
    inline static int relaunches = 0;
    const std::string available = "Connection is available";
};

TEST_F(Reconnect, CountsDownWholeSeconds) {
    const struct {
        double opened;
        long chance;
        const char* first;
        // The rows fit a lock until the whole second of opening plus 2 plus the chance: 1000.25
        // with 0 gives 1002. The label shows the whole seconds left plus one: 1.75 gives 2, and
        // exactly 0 still gives 1, so the button opens just after that moment.
        double lastLocked;
    } cases[] = {{1000.25, 0, "2", 1002}, {1000.25, 4, "6", 1006}, {1000, 4, "7", 1006}};
    for (const auto& [opened, chance, first, lastLocked] : cases) {
        openAt(opened, chance);
        EXPECT_EQ(textOf("timer"), available + " in: " + first + " sec");
        EXPECT_EQ(textAt(lastLocked), available + " in: 1 sec");
        EXPECT_EQ(textAt(lastLocked + 0.01), available);
    }
}

TEST_F(Reconnect, OnlyTheUnlockedButtonLeadsOn) {
    openAt(1000, 2);
    expectNoWayOut();
    savePicture("reconnect-locked");
    EXPECT_TRUE(showsFrame("conenctBtn", "btn-locked.png"));
    tap("conenctBtn");
    EXPECT_EQ(relaunches, 0);

    // Called to move the clock past the end of the lock, which is 1004 for a chance of 2; the text
    // itself is not needed.
    textAt(1005);
    savePicture("reconnect");
    EXPECT_TRUE(showsFrame("conenctBtn", "btn-turquoise.png"));
    // The place is kept because the button may be gone from the tree by the second tap. That tap
    // must not relaunch twice.
    const Vec2 button = centreOf(find("conenctBtn"));
    tap(button);
    tap(button);  // while it closes
    settle();
    EXPECT_EQ(relaunches, 1);
    EXPECT_EQ(manager->stack.count(), 0);
}

TEST_F(Reconnect, AClockThatIsSetBackDoesNotLengthenTheLock) {
    openAt(10000, 0);
    // An hour back, the old end at 10002 would mean a wait of about 3600 seconds. The lock is cut
    // to 7 instead, the longest that a fresh one can show, and runs out by 6407.
    EXPECT_EQ(textAt(6400), available + " in: 7 sec");
    EXPECT_EQ(textAt(6407), available);
}

TEST_F(Popups, AnOldVersionOnlyLeadsToTheStore) {
    struct Device : Application {
        bool openURL(const std::string& url) override {
            opened.push_back(url);
            return true;
        }
        Texts opened;
    } device;
    open<WrongVerionWindow>("market://game");
    savePicture("version");
    tap("conenctBtn");
    // The first tap leaves the window open, so the store can be visited again.
    tap("conenctBtn");
    expectNoWayOut();
    EXPECT_EQ(device.opened, (Texts{"market://game", "market://game"}));
}

TEST_F(Popups, NoWindowOpensWithoutItsLayout) {
    // The lambdas capture nothing and name Window* as their result, so that they all convert to
    // one type of function pointer despite their different windows and arguments.
    const std::pair<const char*, Window* (*)()> windows[] = {
        {"hub.amf", []() -> Window* { return Window::show<HubWindow>(); }},
        {"house.amf", []() -> Window* { return Window::show<HouseWindow>(); }},
        {"upgradeInfo2.amf", []() -> Window* { return Window::show<HouseItemWindow>(nullPerkArticle, 1); }},
        {"exit.layout", []() -> Window* { return Window::show<ExitWindow>(); }},
        {"settings.amf", []() -> Window* { return Window::show<SettingsWindow>(); }},
        {"choiceHero.amf", []() -> Window* { return Window::show<ChoiceHeroWindow>(); }},
        {"noConection.amf", []() -> Window* { return Window::show<ReconnectWindow>(); }},
        {"lowVersion.amf", []() -> Window* { return Window::show<WrongVerionWindow>("market://game"); }},
    };
    for (const auto& [file, show] : windows) {
        removeLayout(std::string("layout/") + file);
        EXPECT_FALSE(show()) << file;
        EXPECT_EQ(asserts.take(), Texts{"fail load layout"}) << file;
        // Lets anything that a failed attempt has left behind run within its own round.
        settle();
    }
}
