#pragma once

// Whether the network can be reached, and whether it is still the same kind of connection. Main thread only.
class Reachability {
public:
    enum { unchanged = 0, changed = 1, offline = 2 };

    static void init();     // remembers the connection of this moment
    static int isOnline();  // compared with the one remembered last

    Reachability() = delete;

private:
    static int recorded;  // as the games-service SDK names it; 0 = none
};
