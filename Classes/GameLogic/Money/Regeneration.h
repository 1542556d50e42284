#pragma once

// How a currency grows by one unit a period up to its cap, apart from the wallet that holds it. Times are server times
// in seconds.
struct Regeneration {
    struct State {
        int count = 0;
        double last = 0;  // from when the next unit's period counts
    };

    // From what the server reports: a count, and when the cap will be reached. Never lowers the count.
    State reconstruct(int count, int fullTime, int now) const;

    // Adds the units that have come due, in one step however many they are.
    State catchUp(State state, int now) const;

    int cap = 0;
    float period = 0;  // seconds for a unit. Infinite: none ever comes; 0 or less: all come at once
};
