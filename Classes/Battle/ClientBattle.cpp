#include "Battle/ClientBattle.h"

#include "Battle/View/BattleWindow.h"
#include "UI/OverBattle/CoopUIController.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"

void ClientBattle::create(BattleInitParams params) { (new ClientBattle())->init(std::move(params)); }

ClientBattle::~ClientBattle() {
    QK_LOG("BATTLE", "start destroy battle");
    QK_LOG("BATTLE", "destroy window");
    if (BattleWindow* closing = std::exchange(window, nullptr)) {
        closing->detachFromBattle();  // somebody else may hold it, and it ticks until he lets go
        closing->Window::clcClose(nullptr);
        closing->release();
    }
    destroyModel();  // the views of such a window ask us for it
}

void ClientBattle::init(BattleInitParams params) {
    UserBattle::init(std::move(params));
    window = new BattleWindow();
    window->retain();
    window->init(this);  // with a broken layout the battle can still be fought
    if (!network) WindowManager::instance()->addWindow(window);
}

bool ClientBattle::isShown() const { return window->isOpen(); }

void ClientBattle::show() {
    WindowManager::instance()->addWindow(window);
    window->checkResurrection();  // he may have come back dead
    CoopUIController::instance()->check();
}

void ClientBattle::recreateModel() {
    UserBattle::recreateModel();
    if (window) window->modelSwitched(model.get());
}

void ClientBattle::makeAutoAttack(int playerId) {
    if (window) window->makeRandomShoot(playerId);
}
