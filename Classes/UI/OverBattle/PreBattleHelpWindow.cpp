/*
 * Opens the helper's side of a match that is being prepared. init checks the match, builds the
 * shared panel, hangs the block about the owner into it and starts the countdown, in that order,
 * and gives up at the first step that fails. Afterwards the window keeps no copy of the match: the
 * countdown reads the state anew, and the buttons only send requests.
 */
#include "UI/OverBattle/PreBattleHelpWindow.h"

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UI/Screens/Screens.h"
#include "engine/Label.h"

using namespace engine;
using Screens::battles;

namespace {

constexpr float refreshSeconds = 0.5f;
constexpr int blockZOrder = 10;

// Why the user can't get ready for this match; null when he can.
const char* findObstacle(const BattleCoopState& state, const MapPointArticle& point) {
    // The checks run from the general to the particular, and the first that fails names the
    // reason. So a missing match is reported as such and not as a wrong status.
    if (state.status == BattleCoopState::STATUS_NONE) return "no coop state";
    if (state.status != BattleCoopState::STATUS_PREPARING) return "wrong coop status";
    if (state.helper.id != UserController::instance()->uid) return "wrong coop helper";
    return point.id == 0 ? "point not found" : nullptr;
}

}  // namespace

bool PreBattleHelpWindow::init() {
    Window::init();
    const BattleCoopState& state = battles().getCoopState();
    // Looked up before the state is checked. An id that isn't found yields an article with id 0,
    // which findObstacle tests last.
    const MapPointArticle& point = MapHolder::instance()->getPoint(state.pointId);
    const char* obstacle = findObstacle(state, point);
    QK_ASSERT(!obstacle, obstacle);
    if (obstacle) return false;

    Node* panel = preBattleUI.init(state.pointId, point.energyHelper, point.bonusHelp,
                                   QKFuncCreate(this, &PreBattleHelpWindow::onCancel),
                                   QKFuncCreate(this, &PreBattleHelpWindow::onFight));
    QK_ASSERT(panel, "fail to init ui");
    if (!panel) return false;
    addChild(panel);

    Node* anchor = preBattleUI.getHelperBlockAnchorNode();
    // A panel without the anchor is accepted, and the window opens without the block. An anchor
    // whose block can't be loaded makes init fail.
    if (anchor && !addHelperBlock(anchor, state)) return false;

    QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &PreBattleHelpWindow::update), refreshSeconds,
                                                     0);
    // Fills the label at once; otherwise the text of the layout would stay until the first
    // scheduled call, half a second later. It has to follow addHelperBlock, which finds the label.
    update(0);
    return true;
}

bool PreBattleHelpWindow::addHelperBlock(Node* anchor, const BattleCoopState& state) {
    const Screens::Layout layout =
        Screens::loadLayout("layout/preBattleHelper.amf", nullptr, nullptr, {__FILE__, __LINE__}, blockZOrder);
    if (!layout.root) return false;
    anchor->addChild(layout.root);

    Screens::showName(layout.getNode<Label>("ownerName"), state.owner.name);
    Screens::showAvatar(layout.getNode<Sprite>("avatar"), Gender{state.owner.gender});
    helpTimerLbl = layout.getNode<Label>("helpTimer");
    return true;
}

void PreBattleHelpWindow::update(float) {
    const int secondsLeft = Screens::secondsUntil(battles().getCoopState().fightStartCooldown);
    Screens::setText(helpTimerLbl, std::to_string(secondsLeft) + "s");
}

// The panel calls this only after it has found the price covered. The boosters are those selected
// at this moment.
void PreBattleHelpWindow::onFight() { battles().requestCoopFight(preBattleUI.getSelectedBusters()); }

void PreBattleHelpWindow::onCancel() { battles().requestCoopCancel(); }
