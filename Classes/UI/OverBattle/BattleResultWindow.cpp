/*
 * Shows how a battle has ended, in one of two layouts, for a co-op or a solo battle. init reads
 * the record once and keeps nothing of it: it hides the parts of the layout that don't apply, then
 * adds the partner and the award.
 */
#include "UI/OverBattle/BattleResultWindow.h"

#include "GameLogic/Battle/BattleData.h"
#include "GameLogic/UserController/UserController.h"
#include "UI/OverBattle/AwardPlacement.h"
#include "UI/Screens/Screens.h"
#include "engine/Label.h"

using namespace engine;
using Screens::Layout;

namespace {

constexpr int backgroundZOrder = -1000;

void showPartner(const Layout& layout, const BattleInitParams& params, int userId) {
    // The user may be either of the two players; the partner is the one whose id isn't his.
    const BattlePlayerInfo& partner = params.player1.id == userId ? params.player2 : params.player1;
    Screens::showName(layout.getNode<Label>("name"), partner.name);
    Screens::showAvatar(layout.getNode<Sprite>("avatar"), Gender{partner.gender});
}

void showAward(const Layout& layout, const BonusResult& award) {
    // This label stands in for the icons, so it shows just when there are none.
    Screens::setVisible(layout.getNode<Node>("Label_3"), award.isEmpty());
    if (award.isEmpty()) return;
    Node* left = layout.getNode<Node>("awardSlot1");
    Node* middle = layout.getNode<Node>("awardSlot2");
    Node* right = layout.getNode<Node>("awardSlot3");
    OverBattleHelpers::placeAwardHelper(left, middle, right, award.getSubBonusResults());
}

}  // namespace

bool BattleResultWindow::init(const BattleData& data) {
    Window::init();
    coversWindowsBelow = true;
    getWindowNode()->addChild(Screens::createBackground("back1.png"), backgroundZOrder);

    const Layout layout = data.isCoop() ? Screens::loadLayout("layout/coopResult.amf", this, this, {__FILE__, 44})
                                        : Screens::loadLayout("layout/soloResult.amf", this, this, {__FILE__, 41});
    if (!layout.root) return false;

    const int userId = UserController::instance()->uid;
    if (data.isCoop()) showPartner(layout, data.initParams, userId);

    const bool alive = data.hasSurvived(userId);
    // The layout holds both headers, so the one that doesn't fit the outcome is hidden.
    Screens::setVisible(layout.getNode<Node>(alive ? "defeatHeader" : "victoryHeader"), false);
    // Hidden after a lost solo battle alone.
    if (!alive && !data.isCoop()) Screens::setVisible(layout.getNode<Node>("Scale9Sprite_2"), false);

    Screens::makeButton(layout, "continueBtn", closeFunctor);
    showAward(layout, data.award);
    return true;
}
