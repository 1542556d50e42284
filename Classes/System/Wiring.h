#pragma once

// A library may link only what lies below it. Where it needs something from above, it calls through a pointer, and here
// all those pointers are set. It makes no object, so any thread may call it: once, before anything else of the game.
void wireLibraries();
