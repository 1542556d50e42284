/*
 * Lists the ways to break a line, each with a function that Playthrough calls once, at the chosen
 * place. Flags that aren't given are false.
 */
#include "BrokenLine/Ways.h"

const std::vector<Way> ways{
    {"Cut", Way::Game, [](Playthrough& game) { game.getLine().cut(); }},
    {"DownFor4s", Way::Game, [](Playthrough& game) { game.getLine().cut(4); }, true},
    {"DownFor24s", Way::Game, [](Playthrough& game) { game.getLine().cut(24); }, true},
    {"DownAndAwayFor40s", Way::Game,
     [](Playthrough& game) {
         game.getLine().cut(40);
         // The phone goes away a second after the break and comes back a second after the line
         // may: for a break at 100, the line is down until 140 and the phone away from 101 to 141.
         game.putPhoneAway(40);
     },
     /*isLong*/ false, /*isForOne*/ true},
    {"SilentlyDead", Way::Game, [](Playthrough& game) { game.getLine().die(); }, true},
    {"SlowToAuthorise", Way::Game,
     [](Playthrough& game) {
         game.getLine().authorisationTime = 3;
         game.getLine().cut();
     }},
    {"SlowAfterReturn", Way::Game,
     [](Playthrough& game) {
         // This stays for the rest of the run, so a request and its answer take at least 3 s
         // together.
         game.getLine().tripTime = 1.5;
         game.getLine().cut();
     }},
    {"RoomCut", Way::Room, [](Playthrough& game) { game.getRoomLine().cut(); }},
    {"RoomDownFor4s", Way::Room, [](Playthrough& game) { game.getRoomLine().cut(4); }},
    {"RoomSilentlyDead", Way::Room, [](Playthrough& game) { game.getRoomLine().die(); }},
    {"RoomCutAndThin", Way::Room,
     [](Playthrough& game) {
         game.getRoomLine().isThin = true;
         game.getRoomLine().cut();
     }},
    {"BothDownFor4s", Way::Both,
     [](Playthrough& game) {
         game.getLine().cut(4);
         game.getRoomLine().cut(4);
     }},
};
