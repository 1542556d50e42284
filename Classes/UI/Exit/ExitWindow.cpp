/*
 * Wires the two buttons of the exit layout: one closes this window, the other the application.
 * Without the layout init fails and no button is made.
 */
#include "UI/Exit/ExitWindow.h"

#include "UI/Screens/Screens.h"
#include "Utils/GameUtils/GameUtils.h"

bool ExitWindow::init() {
    Window::init();
    const Screens::Layout layout = Screens::loadLayout("layout/exit.layout", this, this, {__FILE__, 17});
    if (!layout.root) return false;

    Screens::makeButton(layout, "btnClose", closeFunctor);
    Screens::makeButton(layout, "buyBtn", QKFuncCreate(this, &ExitWindow::exitClick));
    return true;
}

void ExitWindow::exitClick() { GameUtils::closeApplication(); }
