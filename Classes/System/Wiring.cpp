/*
 * Sets the static hooks of lower classes, group by group: engine and clock, network, battle logic,
 * screens. A hook gets either a function directly or a small lambda that looks up its singleton
 * when it is called. So wiring itself asks for no Launcher, SpriteFactory or Application instance,
 * and those may come into being later. The engine group goes first, and it begins with
 * plugIntoEngine().
 */
#include "System/Wiring.h"

#include "AudioBackend/AudioBackend.h"
#include "Battle/ClientBattle.h"
#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/UserController/UserController.h"
#include "Network/AdminDataLoader/AdminDataLoader.h"
#include "Network/Authorization/Authorization.h"
#include "Network/ClientApiRequest/ClientApiController.h"
#include "QK/Screen/EnginePlug.h"
#include "QK/UniqData/QKUniqData.h"
#include "System/Launcher.h"
#include "UI/Dev/DevWindow.h"
#include "UI/Reconnect/ReconnectWindow.h"
#include "UI/Reconnect/WrongVerionWindow.h"
#include "UIExtensions/QKBatch/QKBatch.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "UIExtensions/UiHtmlLabel/FontStructures.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "UIExtensions/UiScrollView2/InertialSoftBoundedValue.h"
#include "UIExtensions/Windows/PopupMessage.h"
#include "Utils/StrUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Director.h"
#include "engine/Hooks.h"

namespace {

void wireEngine() {
    plugIntoEngine();
    engine::hooks().createAudioBackend = AudioBackend::create;
    QKUniqData::engineLanguageCode = [] { return engine::Application::getInstance()->getCurrentLanguageCode(); };
    // The clock is copied here, so one put into the hook later goes unnoticed. Without one, both
    // TimeUtils::wallClock and timerMs keep what they had. The timer cuts to whole milliseconds: a
    // time of 12.3456 gives 12345.
    if (engine::hooks().wallClock) {
        TimeUtils::wallClock = engine::hooks().wallClock;
        InertialSoftBoundedValue::timerMs = [] { return static_cast<int64_t>(TimeUtils::getTime() * 1000); };
    }
}

void wireNetwork() {
    ClientApiController::serveReports();
    UserController::installHooks();
    Authorization::openWrongVersion = [](const std::string& url) { Window::show<WrongVerionWindow>(url); };
    AdminDataLoader::clearAllCaches = [] { SpriteFactory::instance()->clearAllCaches(); };
    AdminDataLoader::clearCacheForAtlas = [](const std::string& atlas) {
        SpriteFactory::instance()->clearCacheForAtlas(atlas);
    };
    // The name on the right is the free function, not the pointer that is being set.
    AdminDataLoader::resetFonstCache = resetFonstCache;
}

void wireLogic() {
    BattlesController::createBattle = ClientBattle::create;
    // The active battle is a variable, so it is read at each call; storing its present value would
    // freeze it.
    BattlesController::activeBattle = []() -> ClientBattleBase* { return ClientBattle::activeBattle; };
    BattlesController::addPopupMessage = GameUtils::addPopupMessage;
    GameLogicPerformer::isStarted = [] { return Launcher::instance()->isStarted(); };
}

void wireScreens() {
    StrUtils::layOutLabelText = UiHtmlLabel::layOutLabelText;
    QKBatch::guiNode = [] { return Launcher::instance()->getGuiNode(); };
    ReconnectWindow::relaunch = [] { Launcher::instance()->relaunch(); };
    DevWindow::loadStaticData = [] { Launcher::instance()->loadStaticData(); };
}

}  // namespace

void wireLibraries() {
    wireEngine();
    wireNetwork();
    wireLogic();
    wireScreens();
}
