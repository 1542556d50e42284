/*
 * Builds the battle screen and gives the rest of the window its way to the model. init first makes
 * the arena with its drawing layers, then loads the layout and binds the bars, labels and ability
 * button, and only then shows the model and starts listening to the tutorial. A required node that
 * is missing ends init with false, while the head, the ice and the aim line are optional and stay
 * null. The getters at the end all go through the battle pointer, except those for views, and give
 * null or an empty value once it is detached.
 */
#include "Battle/View/BattleWindow.h"

#include "Battle/ClientBattle.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleActivatorView.h"
#include "Battle/View/BattleMobView.h"
#include "Battle/View/BattlePlayerView.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/SkeletonPlay.h"
#include "GameLogic/Hero/HeroDataHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "Sound/SoundManager.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/CommonWidgets/TexturedCurve/TexturedCurve.h"
#include "UI/Dev/BattleDebugLayer.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/RenderGrouppable/RenderGrouppableControllerNode.h"
#include "UIExtensions/SpineFactory/SpineFactory.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "engine/Label.h"

using namespace engine;
using namespace BattleViewMath;

namespace {

// Null, and reported, when there is none of that kind.
template <class T>
T* findRequired(const Node* root, const char* name, const char* complaint) {
    // The cast gives null both for a missing name and for a node of another type, so the one check
    // covers both.
    T* node = dynamic_cast<T*>(root->findByName(name));
    if (!node) qkAssertFailed(__FILE__, "init", __LINE__, complaint);
    return node;
}

}  // namespace

BattleWindow::BattleWindow() = default;

BattleWindow::~BattleWindow() {
    // The offer is a window of its own, so it has to be closed here or it would remain after the
    // battle.
    closeResurrectionOffer();
    SpineFactory::instance()->releaseGroup(skeletonGroup);
    QK_LOG("BATTLE", "destroy battle window");
}

bool BattleWindow::init(ClientBattle* owner) {
    Window::init();
    setTouchEnabled(true);
    coversWindowsBelow = true;
    SetCloseByBackBtnAllowed(false);
    battle = owner;

    // The arena comes before everything that is placed in it: the debug layer is given it as an
    // argument, and the views of the model need its layers.
    createArena();
    createDebugLayer();
    QKCallManager* calls = QKSingleton<QKCallManager>::instance();
    calls->scheduleEveryFrame(QKFuncCreate(this, &BattleWindow::checkCanAbil));
    calls->scheduleEveryFrame(QKFuncCreate(this, &BattleWindow::update));

    const auto layout = Screens::loadLayout("layout/battle.amf", background, this, {__FILE__, __LINE__}, 10);
    if (!layout.root) return false;
    layoutRoot = layout.root;
    layoutRoot->setPosition(Screens::middleOf(*background));

    closeButton = Screens::makeButton(layout, "close", closeFunctor);
    // Shown only when the battle's room has no name and developer asserts are on.
    Screens::setVisible(closeButton, battle->getParams().roomName.empty() && QKLog::enableUserAsserts);
    if (!bindWaveBar()) return false;
    head = layout.getNode<Node>("head");
    // The checks stop at the first failure, so whatever is bound after it keeps its null.
    if (!bindAbility() || !bindTimer() || !bindWaveCounter()) return false;

    // From here on the views are made, which needs the arena and the bound nodes to be complete.
    modelSwitched(getModel());
    if (Node* holder = layout.getNode<Node>("freese")) createFrozenEffect(holder);
    Observer<TutorialProtocol>::add(this);
    // The step may have been reached before we began to observe, so it is checked once by hand.
    checkTutorial();
    return true;
}

void BattleWindow::createArena() {
    background = Screens::createBackground("back1.png");
    addChild(background);

    arena = Node::create();
    // Seven by twelve cells, which is 826 by 1416 points at a cell size of 118. getAimDirFromTouch
    // takes this size as the limit for touches, so it matters beyond layout.
    arena->setContentSize(Size(7, 12) * cellSize());
    arena->setAnchorPoint({0, 0});
    // The offset is measured in the big drawing and scaled with it: at 0.5 it is (153.5, 129).
    // With the anchor at the corner, it places the arena's origin, which the conversions from
    // cells rely on.
    arena->setPosition(Vec2(307, 258) * deviceScale());
    background->addChild(arena);

    renderGroupNode = RenderGrouppableControllerNode::create();
    arena->addChild(renderGroupNode, MobsAndCells);
    effectLayer = Node::create();
    arena->addChild(effectLayer, Effects);

    SpriteFrame* stroke = SpriteFactory::instance()->getSpriteFrame(Screens::atlas, "aim_stroke.png");
    // The two points only give the curve something to start with. drawAimTrace replaces them
    // before it makes the curve visible.
    aimCurve = TexturedCurve::create(stroke, {{0, 0}, {1, 1}});
    if (!aimCurve) return;
    aimCurve->setVisible(false);
    arena->addChild(aimCurve, Aim);
}

void BattleWindow::createDebugLayer() {
    debugLayer = BattleDebugLayer::create(battle, getWindowSize(), arena);
    if (!debugLayer) return;
    debugLayer->setPosition(Screens::middleOf(*background));
    // The layer exists even while hidden, so aimTo writes the shot into it in either case.
    debugLayer->setVisible(QKLog::enableUserAsserts);
    addButtonStateObserver(debugLayer->getButtonsController());
    background->addChild(debugLayer, 100);
}

bool BattleWindow::bindWaveBar() {
    waveTimerProgress = findRequired<Sprite>(layoutRoot, "waveTimerProgress", "no waveTimerProgress");
    waveTimerBar = {waveTimerProgress, TextureRectProgressBarHelper::Orientation::Horizontal};
    return waveTimerProgress;
}

bool BattleWindow::bindAbility() {
    Sprite* rage = findRequired<Sprite>(layoutRoot, "rageProgress", "no rageProgress");
    if (!rage) return false;
    rageBar = {rage, TextureRectProgressBarHelper::Orientation::Vertical};
    firstAbilBgActive = findRequired<Sprite>(layoutRoot, "firstAbilBgActive", "no firstAbilActiveBg");
    if (!firstAbilBgActive) return false;
    firstAbilBgInactive = findRequired<Sprite>(layoutRoot, "firstAbilBgInactive", "no firstAbilInActiveBg");
    if (!firstAbilBgInactive) return false;
    Sprite* icon = findRequired<Sprite>(layoutRoot, "firstAbilIcon", "no firstAbilIcon");
    if (!icon) return false;
    abilButton = QKButtonFactory::createForExistingSprite(QKFuncCreate(this, &BattleWindow::onAbil, nullptr), icon);

    // Without a local player the plain icon stays visible and abilEffect stays null, which
    // checkCanAbil allows for.
    if (const BattlePlayer* self = getSelfPlayer()) {
        abilEffect = SkeletonPlay::createEffect(self->info.hero.article.getAbilForSlot(AbilSlot::Primary).smallImage);
        // It must loop on track 0, because checkCanAbil fetches the entry of that track to stop
        // and restart it.
        abilEffect->setAnimation(0, "idle", true);
        abilEffect->setPosition(icon->getPosition());
        // Added beside the icon at the same position, so that it takes the place of the icon
        // hidden below.
        icon->getParent()->addChild(abilEffect);
        icon->setVisible(false);
    }
    return true;
}

bool BattleWindow::bindTimer() {
    timerProgress = Screens::makeProgressTimer(findRequired<Sprite>(layoutRoot, "timerProgress", "no timerProgress"));
    if (!timerProgress) return false;
    timerProgressLabel = findRequired<Label>(layoutRoot, "timerProgressLabel", "no timerProgressLabel");
    if (timerProgressLabel) timerProgressLabel->setString("0");
    return timerProgressLabel;
}

bool BattleWindow::bindWaveCounter() {
    curWaveNum = findRequired<Label>(layoutRoot, "curWaveNum", "no curWaveNumLabel");
    if (!curWaveNum) return false;
    // The dashes stay until updateWaveCounter writes numbers, which it does only for a campaign
    // director.
    curWaveNum->setString("-");
    maxWaveNum = findRequired<Label>(layoutRoot, "maxWaveNum", "no maxWaveNumLabel");
    if (!maxWaveNum) return false;
    maxWaveNum->setString("/-");
    return true;
}

void BattleWindow::createFrozenEffect(Node* holder) {
    frozenEffect = SkeletonPlay::createEffect("frozen_timeline");
    // Visibility doubles as the state of the ice: freezeTimeline starts only while this is hidden,
    // unfreezeTimeline only while it is shown.
    frozenEffect->setVisible(false);
    frozenEffect->setPosition(Screens::middleOf(*holder));
    holder->addChild(frozenEffect, 100);
}

// As a window

void BattleWindow::clcClose(Node*) {
    // Only tells the battle to end. The battle closes this window itself, so nothing is closed
    // here.
    if (battle) battle->leaveBattle();
}

void BattleWindow::fullOverlapedChanged(bool covered) {
    // Set each time the window is uncovered again, not when it gets covered.
    if (!covered) SoundManager::instance()->setSoundEnviroment(SOUND_ENVIROMENT::BATTLE);
    Window::fullOverlapedChanged(covered);
}

// What it looks at

int BattleWindow::getOwnId() { return UserController::instance()->uid; }

BattleModel* BattleWindow::getModel() const { return battle ? &battle->getModel() : nullptr; }

BattlePlayer* BattleWindow::getSelfPlayer() const { return battle ? battle->getSelfPlayer() : nullptr; }

// getModel() is not null here, since it depends on the same pointer that was just tested.
BattlePlayer* BattleWindow::getPlayer(int playerId) const { return battle ? getModel()->getPlayer(playerId) : nullptr; }

Vec2 BattleWindow::getArenaSize() const { return battle ? toVec2(getModel()->arenaSize()) : Vec2(); }

BattlePlayerView* BattleWindow::getPlayerView(int playerId) const { return playerViews.at(playerId); }

// The id is the user's uid, so this lookup works without a battle, unlike getSelfPlayer().
BattlePlayerView* BattleWindow::getSelfPlayerView() const { return getPlayerView(getOwnId()); }
