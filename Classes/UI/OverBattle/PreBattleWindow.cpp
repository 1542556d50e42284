/*
 * Opens the pre-battle panel for the point the user is to fight next and lets him choose between
 * playing alone and with a helper. changeMode stores the choice and repaints both options, and
 * onFight turns it into a request along with the selected boosters. The tutorial step
 * fightingTogether overrides the choice: a search is played for a few seconds before the start is
 * requested. A solo start closes the window at once, while a start for two leaves it open until
 * CoopUIController sees the fight begin.
 */
#include "UI/OverBattle/PreBattleWindow.h"

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UI/OverBattle/BattleSearchWindow.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "Utils/StrUtils.h"

using namespace engine;
using Screens::battles;

namespace {

constexpr int selectorZOrder = 1;  // a glow behind the background
constexpr int blockZOrder = 10;
constexpr int tutorSearchSeconds = 3;

// Null passes through, so a lookup can be wrapped directly and a node that the layout lacks stays
// null.
template <class T>
T* placeAt(int zOrder, T* node) {
    if (node) node->setLocalZOrder(zOrder);
    return node;
}

void showChoice(Label* caption, Node* selector, Sprite* background, bool chosen) {
    if (caption) caption->setTextColor(Color4(StrUtils::colorFromString(chosen ? "2E7072" : "4D4858")));
    Screens::setVisible(selector, chosen);
    Screens::setFrame(background, chosen ? "mode-bg.png" : "mode-bg-2.png");
}

}  // namespace

bool PreBattleWindow::init() {
    Window::init();
    const MapController& map = *UserController::instance()->mapController;
    pointId = map.getPointToFight().id;
    const MapPointArticle& point = MapHolder::instance()->getPoint(pointId);
    QK_ASSERT(point.id != 0, "point not found");
    if (point.id == 0) return false;

    // The first-win award is offered until the point is captured, the ordinary one from then on.
    const int award = map.isPointCaptured(pointId) ? point.bonusWin : point.bonusFirstWin;
    Node* panel =
        preBattleUI.init(pointId, point.energy, award, closeFunctor, QKFuncCreate(this, &PreBattleWindow::onFight));
    QK_ASSERT(panel, "fail to init ui");
    if (!panel) return false;
    addChild(panel);

    Node* anchor = preBattleUI.getOwnerBlockAnchorNode();
    // Without the anchor the window opens without a choice of mode. If the anchor is there but its
    // block can't be loaded, init fails.
    if (anchor && !addModeBlock(anchor)) return false;

    // Has to follow addModeBlock, which looks up the labels and sprites that are repainted here.
    changeMode(MODE_SOLO);
    checkTutor();
    return true;
}

bool PreBattleWindow::addModeBlock(Node* anchor) {
    const Screens::Layout layout =
        Screens::loadLayout("layout/preBattleOwner.amf", nullptr, nullptr, {__FILE__, __LINE__}, blockZOrder);
    if (!layout.root) return false;
    anchor->addChild(layout.root);

    onePlayerLbl = layout.getNode<Label>("onePlayerLbl");
    twoPlayerLbl = layout.getNode<Label>("twoPlayerLbl");
    onePlayerSelector = placeAt(selectorZOrder, layout.getNode<Node>("onePlayerSelector"));
    twoPlayerSelector = placeAt(selectorZOrder, layout.getNode<Node>("twoPlayerSelector"));
    onePlayersBtn = placeAt(blockZOrder, layout.getNode<Sprite>("onePlayersBtn"));
    twoPlayersBtn = placeAt(blockZOrder, layout.getNode<Sprite>("twoPlayersBtn"));

    // Only now: a button takes over the z-order of its sprite.
    Screens::makeButton(layout, "onePlayerSelector", QKFuncCreate(this, &PreBattleWindow::changeMode, MODE_SOLO));
    // The mode is bound to the callback, so both buttons share changeMode.
    Screens::makeButton(layout, "twoPlayerSelector",
                        QKFuncCreate(this, &PreBattleWindow::changeMode, MODE_TWO_PLAYERS));
    Screens::showFigure(layout.getNode<Sprite>("soloAvatar"), UserController::instance()->gender);
    return true;
}

void PreBattleWindow::changeMode(Mode newMode) {
    mode = newMode;
    // Both options are painted on every change, the second with the opposite test, so exactly one
    // of them is marked as chosen.
    showChoice(onePlayerLbl, onePlayerSelector, onePlayersBtn, mode == MODE_SOLO);
    showChoice(twoPlayerLbl, twoPlayerSelector, twoPlayersBtn, mode != MODE_SOLO);
    // Only choosing two players reports to the tutorial, so the solo mode that init sets doesn't
    // move it.
    if (mode == MODE_TWO_PLAYERS) BeginnerTutorial::advance(BeginnerTutorial::Place::TwoPlayersChosen);
}

void PreBattleWindow::checkTutor() { BeginnerTutorial::advance(BeginnerTutorial::Place::PreBattle); }

void PreBattleWindow::onFight() {
    // Tested before the mode, so in this step it doesn't matter which option is chosen.
    if (BeginnerTutorial::step() == BeginnerTutorial::fightingTogether) {
        Window::showExt<BattleSearchWindow>(&BattleSearchWindow::initForTutor, tutorSearchSeconds);
        // The delay equals the time given to the search window, so the start is requested when the
        // played search is due to end.
        QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &PreBattleWindow::onTutorFight),
                                                        tutorSearchSeconds);
    } else if (mode == MODE_TWO_PLAYERS) {
        battles().requestCoopStart(preBattleUI.getSelectedBusters());
    } else if (mode == MODE_SOLO) {
        battles().requestSoloCampaignStart(preBattleUI.getSelectedBusters());
        // Comes after the request, since the selection is read from the panel, which is a member
        // of this window.
        clcClose(this);
    }
}

void PreBattleWindow::onTutorFight() {
    // CoopUIController leaves the search alone during this tutorial step, so it has to be closed
    // here. It may be gone already, hence the test.
    if (auto* search = Screens::findFirstWindow<BattleSearchWindow>()) search->clcClose(nullptr);
    // The boosters are read now, at the end of the played search, and not at the tap. The window
    // closes only afterwards, as they come from its panel.
    battles().requestTutorCoopStart(preBattleUI.getSelectedBusters());
    closeFunctor();
}

void PreBattleWindow::onCancel() {
    // For two players this only sends the request and the window stays. In solo mode nothing is
    // requested, and closing is enough.
    if (mode == MODE_TWO_PLAYERS) {
        battles().requestCoopCancel();
    } else if (mode == MODE_SOLO) {
        clcClose(this);
    }
}
