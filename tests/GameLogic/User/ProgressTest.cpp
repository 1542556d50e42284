#include "GameLogic/User/Account.h"

class Campaign : public Account {
protected:
    Campaign() {
        const auto point = [](int id, int num) { return Record{{"id", id}, {"num", num}}; };
        deliver("mapPoints", List{point(11, 30), point(12, 10), point(13, 20)});
        deliver("mapSettings", Record{{"loosePointCnt", 1}});
    }

    MapController& map = *user.mapController;
};

TEST_F(Campaign, GoesOnWithWinsAndBackWithLossesUntilTheServerNamesThePoints) {
    struct {
        int point;
        bool win;
        int named;
    } const fights[] = {{12, false, 0}, {12, true, 0},  {13, false, 0}, {13, true, 0},   {11, false, 0},
                        {13, false, 0}, {13, true, 12}, {11, true, 13}, {13, false, 12}, {12, false, 11}};
    for (const auto& fight : fights) {
        ASSERT_EQ(map.getPointToFight().id, fight.point) << "fight " << &fight - fights;
        map.pointFightFinished(fight.point, fight.win, fight.named);
    }
    EXPECT_TRUE(map.inRotationMode());
    EXPECT_EQ(map.getNumCapturedPoints(), 4);

    map.pointFightFinished(11, true, 0);
    EXPECT_EQ(map.getPointToFight().id, 0);
    EXPECT_EQ(asserts.take(), (Texts{"next rotation point is not set!", "next rotation point is not set"}));
}

TEST_F(Campaign, UserDataMergesTheCountsAndReplacesThePlace) {
    map.updateMap(Record{{"points", Record{{"12", Record{{"count", 2}}}}}, {"lastPoint", 12}});
    EXPECT_EQ(map.getPointToFight().id, 13);
    map.updateMap(Record{{"points", Record{{"11", Record{}}, {"x", Record{{"count", 1}}}}}});
    EXPECT_EQ(map.getPointToFight().id, 12);
    EXPECT_EQ(map.getNumCapturedPoints(), 2);
    EXPECT_FALSE(map.isPointCaptured(11));
    EXPECT_EQ(map.getMaxCapturedPoint(), 11);
}

using Tutorial = Account;

TEST_F(Tutorial, SavesTheStepsThatAreNotLocal) {
    TutorialController& tutorial = *user.tutorialController;
    const TutorialGroup first{1}, second{2};
    tutorial.switchStep(first, TutorialStep{102}, false);
    tutorial.switchStep(first, TutorialStep{102}, false);
    tutorial.switchStep(first, TutorialStep{103}, true);
    tutorial.switchStep(second, kTutorialNotStarted, false);
    EXPECT_EQ(journal.take(), (Texts{"-> setTutorialGroupStep group=1 step=102", "step 1 102", "step 1 103"}));
    EXPECT_EQ(asserts.take(), Texts{"switch step to inactive group"});
    EXPECT_TRUE(tutorial.isAnyActive());

    tutorial.update(Record{{"1", 102}});  // as a reconnect brings it
    EXPECT_EQ(tutorial.getStep(first), TutorialStep{103});
    tutorial.update(Record{{"01", 5}, {"1", 199}});
    EXPECT_TRUE(tutorial.isGroupFinished(first));
    EXPECT_FALSE(tutorial.isAnyActive());
}

TEST_F(Tutorial, TakesTheServersWordForWhatThisDeviceHasNotReached) {
    TutorialController& tutorial = *user.tutorialController;
    const TutorialGroup first{1}, second{2};
    tutorial.update(Record{{"1", 104}});
    tutorial.update(Record{{"x", 5}});  // group 0 keeps no other one waiting
    EXPECT_EQ(tutorial.getStep(first), kTutorialNotStarted);
    EXPECT_TRUE(tutorial.isAnyActive());
    tutorial.switchStep(second, TutorialStep{1}, true);
    EXPECT_EQ(journal.take(), Texts{"step 2 1"});
}
