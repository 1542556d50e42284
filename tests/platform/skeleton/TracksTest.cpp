/*
 * Checks how Tracks moves its entries through time, writes their animations into a Pose and
 * reports the events passed. A test sets or adds entries, calls update with a time step, then
 * reads the bone's worldX and scaleX and the names of the events fired. The times are chosen so
 * that the results are exact floats in nearly all comparisons.
 */
#include "skeleton/Tracks.h"

#include "platform/skeleton/Figures.h"

using namespace skeleton;

namespace {

// "run" takes a bone from 0 to 200 in 2 s, with events at its start, middle and end; "jump" takes it up by 100 in 1 s.
const char* const FIGURE =
    "{'bones': [{'name': 'b'}], 'events': {'start': {}, 'middle': {}, 'end': {}},"
    " 'animations': {"
    "   'run': {'bones': {'b': {'translate': [{'time': 0}, {'time': 2, 'x': 200}]}},"
    "           'events': [{'time': 2, 'name': 'end'}, {'time': 0, 'name': 'start'}, {'time': 1, 'name': 'middle'}]},"
    "   'jump': {'bones': {'b': {'scale': [{'time': 0}, {'time': 1, 'x': 11}]}}}}}";

class TracksTest : public testing::Test {
protected:
    // Joins the fired events in the order Tracks reports them, so one comparison checks both which
    // came and in what order.
    std::string update(float dt) {
        std::string events;
        for (const auto& fired : tracks.update(dt, pose)) events += (events.empty() ? "" : " ") + fired.event;
        return events;
    }
    float x() const { return pose.getBones()[0].worldX; }

    // Must stay the first member: the references and the pose below are initialised from it in
    // order of declaration, and it is destroyed after them.
    std::unique_ptr<RigData> rig = makeRig(FIGURE);
    const Animation& run = rig->animations.at("run");
    // Drives scaleX from 1 to 11 in one second and leaves worldX to "run", so the two values tell
    // which entry moved the bone.
    const Animation& jump = rig->animations.at("jump");
    Pose pose{*rig};
    Tracks tracks;
};

}  // namespace

TEST_F(TracksTest, AnEndedEntryHoldsItsLastPoseAndALoopGoesRound) {
    TrackEntry* entry = tracks.set(0, run, false);
    update(5);
    EXPECT_EQ(tracks.getCurrent(0), entry);
    EXPECT_EQ(entry->trackTime, 5);
    EXPECT_EQ(x(), 200);
    entry = tracks.set(0, run, true);
    update(3);
    // The entry's time is not wrapped; the pose is taken at 3 - 2 = 1 s, halfway along the run.
    EXPECT_EQ(entry->trackTime, 3);
    EXPECT_EQ(x(), 100);
}

TEST_F(TracksTest, AWrittenTimeAppliesEvenWhenTheEntryStandsStill) {
    TrackEntry* entry = tracks.set(1, run, true);
    entry->timeScale = 0;
    entry->trackTime = 1.9999999f;
    // Writing a time skips the events before it: "start" and "middle" stay silent.
    EXPECT_EQ(update(0), "");
    EXPECT_NEAR(x(), 200, 0.001);
    update(1);
    EXPECT_NEAR(x(), 200, 0.001);
    entry->trackTime = 0.5f;
    entry->timeScale = 2;
    // From the written 0.5, a step of 0.25 at double speed reaches exactly 1, where "middle" lies.
    EXPECT_EQ(update(0.25f), "middle");
    EXPECT_EQ(x(), 100);
}

TEST_F(TracksTest, EventsFireOnceWhenTheirTimeIsPassed) {
    tracks.set(0, run, false);
    EXPECT_EQ(update(0), "start");
    EXPECT_EQ(update(0), "");
    EXPECT_EQ(update(1), "middle");
    EXPECT_EQ(update(10), "end");
    EXPECT_EQ(update(10), "");
    tracks.set(0, run, true);
    EXPECT_EQ(update(1.5f), "start middle");
    // Goes from 1.5 to 2.5: the end at 2 is also the start of the next round, and the end is
    // reported first.
    EXPECT_EQ(update(1), "end start");
    EXPECT_EQ(update(100), "middle end start");  // however many rounds have passed
}

TEST_F(TracksTest, TheNextEntryFollowsWithoutAGap) {
    tracks.set(0, jump, false);
    TrackEntry* second = tracks.add(0, run, false, 0);
    // A delay of 0 waits for the end of the entry before, while 0.5 counts from that entry's
    // start. The first update leaves 0.25 s for the second entry. The next brings it to 1.5, which
    // is 1 s past the 0.5 where the third takes over, so "start middle" are the third's events.
    TrackEntry* third = tracks.add(0, run, true, 0.5f);
    EXPECT_EQ(update(1.25f), "start");
    EXPECT_EQ(tracks.getCurrent(0), second);
    EXPECT_EQ(second->trackTime, 0.25f);
    EXPECT_EQ(x(), 25);
    EXPECT_EQ(pose.getBones()[0].local.scaleX, 11);  // the first one ended in its last pose
    EXPECT_EQ(update(1.25f), "start middle");
    EXPECT_EQ(tracks.getCurrent(0), third);
    EXPECT_EQ(third->trackTime, 1);

    // A time written far ahead ends the entry, but is not passed on.
    tracks.set(0, jump, false)->trackTime = 1000;
    second = tracks.add(0, run, false, 0);
    update(0.5f);
    EXPECT_EQ(second->trackTime, 0.5f);
}

TEST_F(TracksTest, HigherTracksOverrideOnlyWhatTheyMove) {
    tracks.set(7, jump, false);
    TrackEntry* above = tracks.set(3, run, false);
    tracks.set(0, run, false);
    above->trackTime = 1;
    update(0.5f);
    // Track 3 stands at 1 + 0.5 = 1.5 s and gives 150, overriding the 50 of track 0. Track 7 is
    // higher still but moves just the scale, so the shift below it shows through. The order in
    // which the tracks were set does not matter.
    EXPECT_EQ(x(), 150);
    EXPECT_EQ(pose.getBones()[0].local.scaleX, 6);
    tracks.clear(3);
    EXPECT_EQ(tracks.getCurrent(3), nullptr);
    update(0);
    EXPECT_EQ(x(), 50);
    tracks.clear();
    update(1);
    EXPECT_EQ(x(), 50);  // nothing plays: the pose stays
}

TEST_F(TracksTest, ALoopStillMovesAfterDays) {
    TrackEntry* entry = tracks.set(0, run, true);
    // Floats near 2^22 are 0.5 apart, so adding 1/64 directly would round away in every frame and
    // the bone would stay at 0. The number is even, so the loop of 2 s begins at its start.
    entry->trackTime = 4194304;  // a float of this size has no place for a frame's time
    update(0);
    EXPECT_EQ(x(), 0);
    for (int frame = 0; frame < 64; frame++) update(1.f / 64);
    EXPECT_EQ(x(), 100);
}
