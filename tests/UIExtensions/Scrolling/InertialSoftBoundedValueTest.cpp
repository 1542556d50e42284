/*
 * Checks the motion of one scroll axis: dragging, coasting, rubber bands at both ends and scripted
 * moves. Two clocks are involved. Drags take their time from nowMs, which move() and release()
 * advance, while coasting and scripted moves advance by the seconds passed to updateValue. The
 * usual order is setValue, moveStart, some moves, moveEnd and then updates until the value rests.
 */
#include "UIExtensions/UiScrollView2/InertialSoftBoundedValue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "UIExtensions/UiScrollView2/SoftBoundedXY.h"

namespace {

// A global, so the lambda given to timerMs needs no capture. It is not reset between tests; what
// counts is the difference between two readings.
int64_t nowMs = 0;

// The Y axis of a view 200 high on a content 5000 high: free from -5000 to -200, with rubber bands of 10.
class Axis : public testing::Test {
protected:
    Axis() {
        InertialSoftBoundedValue::timerMs = [] { return nowMs; };
        axis.init(-5000, -200, 10, 0.1, 873.984);
    }

    double move(double delta, int ms = 16) {
        nowMs += ms;
        return axis.move(delta);
    }
    void release(int ms = 16) {
        nowMs += ms;
        axis.moveEnd();
    }
    // Collects the value after each update. A dt as long as the whole time gives a single step,
    // which the tests use for a very slow frame.
    std::vector<double> run(double seconds, double dt = 1.0 / 60) {
        std::vector<double> values;
        for (double time = 0; time < seconds; time += dt) values.push_back(axis.updateValue(dt));
        return values;
    }

    InertialSoftBoundedValue axis;
};

TEST_F(Axis, RubberBandsHalveADragAndEndIt) {
    for (const auto& [edge, outwards] : {std::pair{-5000, -1}, std::pair{-200, 1}}) {
        axis.setValue(edge);
        axis.moveStart();
        EXPECT_EQ(move(30 * outwards), edge + 15 * outwards);  // only from the very edge
        // The last move left the value 15 out, beyond the band of 10, and this one brings it to
        // the limit.
        EXPECT_EQ(move(4 * outwards), edge + 10 * outwards);
        // The way back out of the band is halved too: 20 of the 30 cover the 10 to the edge, and
        // the other 10 count in full.
        EXPECT_EQ(move(-30 * outwards), edge - 10 * outwards);
        // Here 10 lead to the edge in full, and the remaining 8 are halved to 4.
        EXPECT_EQ(move(18 * outwards), edge + 4 * outwards);
        EXPECT_EQ(axis.getMoveDistance(), 4 * outwards);
    }
}

TEST_F(Axis, AFlingCoastsAsFarAsItsSpeedCarriesIt) {
    axis.setValue(-2600);
    axis.moveStart();
    move(30);
    // The distance is divided by the whole window of 0.1 s, not by the 16 ms that passed: 30 / 0.1
    // = 300.
    EXPECT_NEAR(axis.getVelocity(), 300, 1e-3);
    EXPECT_EQ(axis.updateValue(1), -2570);  // the finger holds it
    release();
    // Another 16 ms without movement use up 16 of the window's 100 ms, which leaves 300 * 0.84 =
    // 252.
    EXPECT_NEAR(axis.getVelocity(), 252, 1e-3);
    // At a deceleration of 873.984, a speed of 252 lasts 0.288 s and covers 252 * 252 / (2 *
    // 873.984) = 36.33. The value is therefore still moving at 0.28 s and at rest by 0.29 s.
    EXPECT_LT(axis.updateValue(0.28), -2570 + 36.31);
    EXPECT_NEAR(axis.updateValue(0.01), -2570 + 36.33, 0.005);
    EXPECT_NEAR(axis.updateValue(5), -2570 + 36.33, 0.005);
}

TEST_F(Axis, TheSpeedIsThatOfTheLastTenthOfASecond) {
    axis.setValue(-2600);
    EXPECT_EQ(move(50), -2600);  // it only begins the drag
    for (int i = 0; i < 100; ++i) move(10);
    EXPECT_NEAR(axis.getVelocity(), 625, 0.01);
    // When no time has passed, the move leaves the value as it is.
    EXPECT_EQ(move(10, 0), -1600);
    // The window is a quarter of the 400 ms, so 40 counts as 10.
    EXPECT_NEAR(move(40, 400), -1590, 1e-3);  // of a slow step only the last window counts
    // Held still for longer than the window, the finger leaves no speed behind.
    release(101);
    EXPECT_EQ(axis.getVelocity(), 0);
}

TEST_F(Axis, ItComesBackOutOfARubberBandExactlyToTheEdge) {
    for (const auto& [edge, pulled] : {std::pair{-5000, -5008}, std::pair{-200, -192}}) {
        axis.setValue(pulled);
        // The way back speeds up over one half and slows down over the other, at three times the
        // normal deceleration. Covering 4 of the 8 points takes sqrt(2 * 4 / (3 * 873.984))
        // seconds. After half of that time an eighth of the way is done.
        const double halfTime = std::sqrt(8 / (3 * 873.984));
        EXPECT_NEAR(axis.updateValue(halfTime / 2), pulled + (edge - pulled) / 8.0, 1e-3);
        EXPECT_NEAR(axis.updateValue(halfTime), edge - (edge - pulled) / 8.0, 1e-3);
        EXPECT_EQ(axis.updateValue(halfTime), edge);
    }
}

TEST_F(Axis, EveryFlingAtAnEndStaysWithinTheHardBoundAndSettlesOnTheEdge) {
    for (const auto& [edge, outwards] : {std::pair{-5000, -1}, std::pair{-200, 1}}) {
        for (double dt : {1.0 / 240, 1.0 / 30, 2.0}) {
            for (double step : {14, 17, 20, 25}) {
                SCOPED_TRACE(testing::Message() << edge << " " << dt << " " << step);
                // The two moves cover 1.9 of the 2 steps, so the finger lets go just short of the
                // edge and the fling itself enters the band.
                axis.setValue(edge - 2 * step * outwards);
                axis.moveStart();
                move(step * outwards);
                move(step * 0.9 * outwards);
                release(0);
                double deepest = -INFINITY;
                for (double value : run(2, dt)) deepest = std::max(deepest, (value - edge) * outwards);
                EXPECT_LE(deepest, 10);
                // Shows that the fling really went into the band. A single step of 2 s ends back
                // on the edge, so there is no depth to see.
                EXPECT_TRUE(dt > 1 || deepest > 5);
                EXPECT_EQ(axis.getValue(), edge);
            }
        }
    }
}

TEST_F(Axis, AHardBoundThrowsItBackAtHalfItsSpeed) {
    axis.setValue(-250);
    axis.moveStart();
    // In the band it slows by 3 * 873.984 = 2621.952, so after 10 points its speed is sqrt(500 *
    // 500 - 2 * 2621.952 * 10), about 444.5.
    move(50);  // at 500 points a second into the band, where it slows to 444.5
    release(0);
    // The bound is hit after about 0.021 s, so the run ends shortly after the bounce, before the
    // pull towards the edge changes the speed much.
    const std::vector<double> values = run(0.0225, 1e-4);
    EXPECT_EQ(*std::max_element(values.begin(), values.end()), -190);
    EXPECT_NEAR(axis.getVelocity(), -222, 5);
}

TEST_F(Axis, ScriptedMoves) {
    axis.linearMoveTo(-4000, 2);
    EXPECT_EQ(axis.updateValue(0.5), -4750);
    EXPECT_EQ(axis.updateValue(2), -4000);

    axis.niceMoveTo(-3000, 2);
    // A quarter of the time gives 3 * 0.25^2 - 2 * 0.25^3 = 0.15625 of the way, which is 156.25 of
    // 1000 points.
    EXPECT_EQ(axis.updateValue(0.5), -3843.75);
    axis.stopNiceMode();
    EXPECT_EQ(axis.updateValue(2), -3843.75);

    // A negative duration or a target that is not a number is ignored, while a duration of 0 jumps
    // at once, without an update.
    axis.niceMoveTo(-1000, -1);
    axis.niceMoveTo(NAN, 1);
    EXPECT_EQ(axis.updateValue(2), -3843.75);
    axis.niceMoveTo(-1000, 0);
    EXPECT_EQ(axis.getValue(), -1000);

    axis.linearMoveTo(-2000, 2);
    // Taking hold of the value cancels the script, so the later update leaves it where the finger
    // put it.
    axis.moveStart();
    move(5);
    EXPECT_EQ(axis.updateValue(3), -995);
}

TEST_F(Axis, AScriptedMoveEndsOnItsTargetWhateverFlingCameBefore) {
    // One fling is still under way; the other has come back to an edge with speed to spare.
    for (const auto& [start, coasting] : {std::pair{-2600, 0.05}, std::pair{-260, 2.0}}) {
        // Pointers to members let both kinds of scripted move run through the same cases.
        for (const auto script : {&InertialSoftBoundedValue::niceMoveTo, &InertialSoftBoundedValue::linearMoveTo}) {
            for (double duration : {0, 1}) {
                SCOPED_TRACE(testing::Message() << start << " " << duration);
                axis.setValue(start);
                axis.moveStart();
                move(55);
                release(0);
                run(coasting);
                (axis.*script)(-4000, duration);
                // The run goes on well past the arrival, so any speed left over from the fling
                // would carry the value off its target.
                EXPECT_EQ(run(3).back(), -4000);
            }
        }
    }
}

TEST_F(Axis, ContentSmallerThanItsViewHasOneFreeValue) {
    InertialSoftBoundedValue y;
    // The bands are 0.05 of the view, 20 in x and 10 in y. The free range shrinks to one point, 0
    // in x and -50 in y, and both axes return to it.
    initializeSoftBoundedXY(axis, y, {400, 200}, {100, 50}, ScrollingDirection::BOTH, 0.05, 0.1, 900);
    EXPECT_EQ(axis.setValue(-999), -20);
    EXPECT_EQ(axis.setValue(999), 20);
    EXPECT_EQ(y.setValue(-999), -60);
    EXPECT_EQ(y.setValue(999), -40);
    updateSoftBondedXY(axis, y, ScrollingDirection::BOTH, 1);
    EXPECT_EQ(axis.getValue(), 0);
    EXPECT_EQ(y.getValue(), -50);
}

}  // namespace
