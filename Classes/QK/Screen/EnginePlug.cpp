/*
 * Fills the engine's hooks with the game's functions, so that the engine can call them without
 * knowing the game, and passes each touch's start and end on to the TouchesHandler observers.
 */
#include "QK/Screen/EnginePlug.h"

#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/Observer/TouchesHandler.h"
#include "QK/QKFile/QKFile.h"
#include "QK/StableMath.h"
#include "engine/Hooks.h"

void plugIntoEngine() {
    engine::Hooks& hooks = engine::hooks();
    hooks.log = [](const std::string& text) { QK_LOG("VEXEL2D", text); };
    hooks.onAssert = qkAssertFailed;
    hooks.resolveImage = QKFile::pathForImage;
    // Filled by position: the order must follow the members of the engine's struct.
    hooks.math = {stable_sqrt, stable_sin, stable_cos, stable_sinf, stable_cosf, stable_tan, stable_acos, stable_atan2};
    hooks.beforeTouch = [](engine::EventDispatcher* dispatcher) {
        Observer<TouchesHandler>::notify(dispatcher, &TouchesHandler::beginTouchesHandling);
    };
    hooks.afterTouch = [](engine::EventDispatcher* dispatcher) {
        Observer<TouchesHandler>::notify(dispatcher, &TouchesHandler::allTouchesHandled);
    };
}
