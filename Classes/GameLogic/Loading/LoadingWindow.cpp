/*
 * Shows the progress of the game's start as a percentage and, beside it, a log. Loading events
 * arrive through GameLoadingProtocol; each adds a line to the log, and those that mark progress
 * also set the percentage. Stages have fixed values, while downloads creep from 20 towards 90,
 * since their share is only estimated.
 */
#include "GameLogic/Loading/LoadingWindow.h"

#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKFormat/QKFmt.h"
#include "UI/Screens/Screens.h"
#include "engine/Director.h"
#include "engine/Label.h"

bool LoadingWindow::init() {
    Window::init();
    SetCloseByBackBtnAllowed(false);
    // A second window is refused before it builds its tree or registers as an observer.
    const bool isOnlyOne = !Screens::findOpenWindow<LoadingWindow>();
    QK_ASSERT(isOnlyOne, "another window already open");
    if (!isOnlyOne) return false;

    addChild(Screens::createBackground("Loading_screen.png"));
    const Screens::Layout layout = Screens::loadLayout("layout/loading.amf", this, this, {__FILE__, __LINE__});
    if (!layout.root) return false;
    statusLabel = layout.getNode<engine::Label>("status");
    logLabel = layout.getNode<engine::Label>("log");
    Screens::setText(logLabel, "");
    setStatus("Loading 0%");

    // Comes last, when the labels are set; a window that failed above never registers.
    Observer<GameLoadingProtocol>::add(this);
    return true;
}

void LoadingWindow::setStatus(const std::string& text) { Screens::setText(statusLabel, text); }

void LoadingWindow::addDetails(const std::string& line) {
    if (!logLabel) return;
    // Read again for each line, so the log follows a switch of the statistics from the next line
    // on.
    logLabel->setVisible(engine::Director::getInstance()->isDisplayStats());
    if (!logLabel->isVisible()) return;

    logLabel->setString(logLabel->getString() + line + "\n");
    // The log hangs from its top. Once it reaches the bottom of the screen it moves up, and the last line stays in
    // view.
    const float lowestTop = logLabel->getContentSize().height - getWindowSize().height * 0.5f;
    // A log 700 high in a window 1000 high gives 700 - 500 = 200: a label that stands lower is
    // raised to 200.
    if (logLabel->getPositionY() < lowestTop) logLabel->setPositionY(lowestTop);
}

void LoadingWindow::gameStartingStatus(std::string stage) {
    if (stage == "authphp") setStatus("Loading 1%");
    if (stage == "eservconnect") setStatus("Loading 90%");
    addDetails(stage);
}

void LoadingWindow::configDownloaded(const std::unordered_map<std::string, int>& sizes) {
    setStatus("Loading 20%");
    addDetails(QKFmt("Caonfig, {} files", sizes.size()));
}

void LoadingWindow::fileDownloaded(const std::string& url, int size) {
    // However many files there are, each takes 30 % of the way that is left between 20 % and 90 %.
    downloadShare = static_cast<float>(downloadShare + (1 - downloadShare) * 0.3);
    // The first file makes the share 0.3 and shows 0.27 + 0.14, so 41 %; the second makes it 0.51
    // and shows 55 %.
    const double done = downloadShare * 0.9 + (1 - downloadShare) * 0.2;
    setStatus(QKFmt("Loading {}%", static_cast<int>(done * 100)));
    addDetails(QKFmt("({1:g} kb) {0}", url, size / 1000.0));
}
