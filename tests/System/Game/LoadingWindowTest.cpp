/*
 * Sends the loading window the events of a start and reads the labels after each one, without
 * running frames in between. The helpers stand for a stage reached, a file downloaded and the
 * configuration received. The tests cover the percentage, the log shown with the statistics, and a
 * layout without labels.
 */
#include "GameLogic/Loading/LoadingWindow.h"

#include "QK/Observer/Observer.h"
#include "engine/Label.h"
#include "support/Asserts.h"
#include "support/ScreenTest.h"

namespace {

class LoadingWindowTest : public ScreenTest {
protected:
    void reach(const std::string& stage) {
        Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::gameStartingStatus, stage);
    }
    void download(int size = 0) {
        Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::fileDownloaded, "a.amf", size);
    }
    void configure(const std::unordered_map<std::string, int>& sizes) {
        Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::configDownloaded, sizes);
    }
};

TEST_F(LoadingWindowTest, DownloadsNearNinetyPercentAndOnlyTheConnectGetsThere) {
    open<LoadingWindow>();
    // Stage names are matched by case, so this one moves nothing.
    reach("AUTHPHP");
    EXPECT_EQ(textOf("status"), "Loading 0%");
    reach("authphp");
    EXPECT_EQ(textOf("status"), "Loading 1%");
    configure({});
    EXPECT_EQ(textOf("status"), "Loading 20%");
    // The values fit a step of 30 percent of what is left to 90, rounded down: from 20 the gap of
    // 70 shrinks to 49, giving 41, then to 34.3, giving 55.
    for (const int percent : {41, 55, 65, 73, 78, 81, 84, 85, 87, 88, 88, 89}) {
        download();
        EXPECT_EQ(textOf("status"), "Loading " + std::to_string(percent) + "%");
    }
    // However small the gap gets, the label must not round up to 90.
    for (int file = 0; file < 200; ++file) download();
    EXPECT_EQ(textOf("status"), "Loading 89%");
    reach("eservconnect");
    EXPECT_EQ(textOf("status"), "Loading 90%");
}

TEST_F(LoadingWindowTest, TheLogTakesLinesOnlyWithTheStatisticsAndKeepsTheLastInView) {
    open<LoadingWindow>();
    reach("unseen");
    EXPECT_FALSE(isShown("log"));

    director->setDisplayStats(true);
    configure({{"a", 1}, {"b", 2}});
    for (const int size : {2048, 1234567, 0}) download(size);
    EXPECT_TRUE(isShown("log"));
    // A kb is 1000 bytes here, printed with six significant digits, so 1234567 becomes 1234.57.
    // The stage sent before the statistics were on is missing.
    EXPECT_EQ(textOf("log"), "Caonfig, 2 files\n(2.048 kb) a.amf\n(1234.57 kb) a.amf\n(0 kb) a.amf\n");

    for (int line = 0; line < 80; ++line) reach("more");
    // With more lines than fit, the log's lower edge stays at the bottom of the screen and older
    // lines leave at the top.
    EXPECT_NEAR(find("log")->convertToWorldSpace({0, 0}).y, 0, 1);
}

TEST_F(LoadingWindowTest, ThereIsOnlyOneAndItDoesWithoutItsLabels) {
    removeFromLayout("layout/loading.amf", {"status", "log"});
    ExpectedAsserts asserts;
    EXPECT_TRUE(open<LoadingWindow>());
    EXPECT_EQ(asserts.take().size(), 2u);
    reach("authphp");
    download();

    EXPECT_FALSE(open<LoadingWindow>());
    // Only the refused second window asserts; the two events before it found no labels and raised
    // nothing.
    EXPECT_EQ(asserts.take(), Texts{"another window already open"});
}

}  // namespace
