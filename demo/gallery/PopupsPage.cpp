/*
 * Builds a gallery page with three buttons: one opens a chain of popups, one posts a message, one
 * shows a loading circle for a while. The page loads its layout first and then attaches callbacks
 * and split lines to places named in it. A popup builds itself from its own layout, and its "more"
 * button opens the next number.
 */
#include "QK/QKCallManager/QKCallManager.h"
#include "UIExtensions/ScreenLock/LockScreenController.h"
#include "UIExtensions/WidgetUtils.h"
#include "UIExtensions/Windows/PopupMessage.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"
#include "engine/Label.h"
#include "gallery/Page.h"

using namespace engine;

namespace {

// Each one can open the next, a little to the side.
class Popup : public FarmWindow {
public:
    using FarmWindow::init;
    bool init(int number) {
        if (!FarmWindow::init()) return false;
        setLocalWindowScale(1);
        const auto layout =
            NodesFactory::instance()->createNodeFromFile("layout/gallery_popup.amf", this, this, 0, true);
        if (!layout.root) return false;
        // The shift repeats after four popups: number 1 stays at (0, 0), number 4 lies at (180,
        // -150), number 5 is back at (0, 0).
        const Vec2 shift = Vec2(60, -50) * static_cast<float>((number - 1) % 4);
        layout.root->setPosition(shift);
        layout.getNode<Label>("title")->setString("Popup " + std::to_string(number));
        layout.getNode<AButton>("more")->setCallback([number](RefCounted*) { Window::show<Popup>(number + 1); });
        layout.getNode<AButton>("close")->setCallback([this](RefCounted*) { clcClose(this); });

        const Rect panel = layout.getNode<Node>("panel")->getBoundingBox();
        // The panel's box doesn't include the shift given to the root, so it is added here;
        // otherwise clicks would be judged against the unshifted place.
        setWindowRect({panel.origin + shift, panel.size});
        setCloseByOutsideWindowRectClick(true);
        return true;
    }
};

class PopupsPage : public Page {
public:
    bool init() override {
        if (!load("popups", "Windows, and what they are dressed in.")) return false;
        onClick("popup", [] { Window::show<Popup>(1); });
        onClick("message", [] { GameUtils::addPopupMessage("The tide is coming in."); });
        onClick("wait", [this] {
            say("No click and no key counts for two seconds.");
            LockScreenController::instance()->showLoadingCircle(this, 0);
            // The delayed call ends what the line above began: endWait hides the circle with the
            // same `this` it was shown for.
            QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &PopupsPage::endWait), 2);
        });
        put(GameUtils::createSplitLine(320, GameUtils::SplitType::Row), "row");
        put(GameUtils::createSplitLine(320, GameUtils::SplitType::Transparent), "transparent");
        return true;
    }

private:
    void endWait() {
        LockScreenController::instance()->hideLoadingCircle(this);
        say("The wait is over.");
    }
};

}  // namespace

void showPopupsPage() { Window::show<PopupsPage>(); }
