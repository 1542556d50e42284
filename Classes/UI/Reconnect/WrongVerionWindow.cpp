#include "UI/Reconnect/WrongVerionWindow.h"

#include "QK/Debug/QKLog.h"
#include "UI/Screens/Screens.h"
#include "engine/Director.h"

bool WrongVerionWindow::init(std::string url) {
    Window::init();
    SetCloseByBackBtnAllowed(false);
    updateUrl = std::move(url);
    const Screens::Layout layout = Screens::loadLayout("layout/lowVersion.amf", this, this, {__FILE__, 26});
    if (!layout.root) return false;

    Screens::makeButton(layout, "conenctBtn", QKFuncCreate(this, &WrongVerionWindow::onConnect));
    return true;
}

void WrongVerionWindow::onConnect() {
    // The address came over an open line: the engine opens only those of the web and of the store.
    if (!engine::Application::getInstance()->openURL(updateUrl)) {
        QKLog::logError(__FILE__, __func__, __LINE__, "can't open " + updateUrl);
    }
}
