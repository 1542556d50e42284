#pragma once

#include <cstdint>

// One axis of a scroll view: a value that a finger drags, that coasts on after it and is slowed by friction. Behind
// each end of its free range lies a rubber band, out of which it returns by itself:
//
//     hardMin  ~~~~  softMin  --------  softMax  ~~~~  hardMax
//
// Points and seconds. It knows nothing of nodes or frames: its owner calls it. Main thread only.
class InertialSoftBoundedValue {
public:
    // Times the steps of a drag, in milliseconds. Whoever plays a drag faster than life sets a clock of his own.
    static int64_t (*timerMs)();

    // Puts the value at rest on softMin. Bounds out of order are repaired; a softMin above 0 (content that is narrower
    // than its view) leaves 0 as the only free value. The speed of a drag is averaged over the window. A friction that
    // is not above 0 is the standard one.
    void init(double hardMin, double softMin, double softMax, double hardMax, double window, double friction);
    void init(double min, double max, double margin, double window, double friction);
    void setBounds(double hardMin, double softMin, double softMax, double hardMax, bool reset);

    double setValue(double value);  // within the hard bounds; ends coasting and an eased move
    double getValue() const { return value; }
    double getVelocity() const { return velocity; }

    // The drag. In a rubber band the value follows at half the rate.
    void moveStart();
    double move(double delta);
    void moveEnd();
    void processMove(double delta, double dt);
    double getMoveDistance() const { return moveDistance; }  // how far the value has come in this drag

    // Scripted moves. They end coasting, and go before everything else until they end or a drag takes over.
    void niceMoveTo(double target, double duration);  // speeds up, then slows down
    void stopNiceMode() { niceMode = false; }
    void linearMoveTo(double target, double duration);
    void stopLinearMode() { linearMode = false; }

    double updateValue(double dt, int depth = 0);  // once a frame; depth counts the segments begun in it

private:
    double followScript(double dt);
    void startScript(double target, double duration);
    bool calculateMovingEquationKoeficient();  // whether there is a next segment
    void snapToBounds();
    void brake(double deceleration, double lowest, double highest);
    void returnToEdge(double edge);

    double hardMin = 0, softMin = 0, softMax = 0, hardMax = 0;
    double friction = 0;        // points per second squared
    double velocityWindow = 0;  // also the longest time that one step of a drag may take

    double value = 0;
    double velocity = 0;

    bool isDragging = false;
    double windowDistance = 0;  // smoothed, of the last window
    double moveDistance = 0;
    int64_t lastMoveTimeMs = 0;

    // Coasting is a chain of segments, each with a constant acceleration. A scripted move uses the same times and ends.
    bool equationActive = false, niceMode = false, linearMode = false;
    double equationTime = 0, equationDuration = 0;
    double equationStart = 0, equationTarget = 0;
    double equationVelocity = 0, equationAcceleration = 0;  // the velocity at time 0
};

double getStdFrictionByScreenWidth();  // of the window as it was at the first call
