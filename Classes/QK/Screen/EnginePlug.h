#pragma once

// Gives the engine the game's log, assertions, pictures and math, and lets TouchesHandlers hear of its touches. At
// start-up, before other threads exist.
void plugIntoEngine();
