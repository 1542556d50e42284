#pragma once

// Self-test of functors and the call manager, for the developer menu. What fails is reported as an assertion. It ticks
// the game's call manager through 43 seconds, so whatever else is queued there runs too: never start it from a call
// that the manager runs.
void QKFunctorTest();

void testSimpleCalls();
void testDeadObjectCalls();
void testPerformsAndSchedulesCalls();
