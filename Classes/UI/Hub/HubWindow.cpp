/*
 * Builds the lobby from its layout and then keeps the energy, the caps and the co-op call in step
 * with the user's data. init connects the nodes first and registers for notifications and timed
 * calls afterwards, as those handlers write to the nodes. Balances, invites and the gender arrive
 * as notifications; the energy is polled as well, because its countdown moves with time alone.
 * Apart from this, a call in each frame runs the timer of the soft hint, which touches restart and
 * disabled buttons freeze.
 */
#include "UI/Hub/HubWindow.h"

#include "GameLogic/Battle/BattlesController.h"
#include "GameLogic/Map/MapController.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/QKFormat/QKFmt.h"
#include "QK/Screen/QKDefine.h"
#include "Sound/SoundManager.h"
#include "UI/Buy/Price.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/Exit/ExitWindow.h"
#include "UI/House/HouseWindow.h"
#include "UI/OverBattle/CoopInviteWindow.h"
#include "UI/OverBattle/PreBattleWindow.h"
#include "UI/Settings/SettingsWindow.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "UIExtensions/SpineFactory/SpineFactory.h"
#include "Utils/TimeUtils.h"

using namespace engine;
using Screens::Layout;
using Screens::user;

namespace {

constexpr float energyRefreshSeconds = 0.5f;
constexpr float softTutorSeconds = 10;
constexpr int softTutorCaptures = 15;  // who has won so often knows the way
constexpr int callboxGroup = 20;       // in the SpineFactory

// A node without which there is no hub.
template <class T>
T* require(const Layout& layout, const std::string& name, int line) {
    // The cast turns null into null, so a missing node and one of another type end in the same
    // report.
    T* node = dynamic_cast<T*>(layout.root->findByName(name));
    if (!node) qkAssertFailed(__FILE__, "init", line, "no " + name);
    return node;
}

// Null passes through, so the result of a button maker can be handed in unchecked when the layout
// may lack the node.
QKButton* withHubSound(QKButton* button) {
    if (!button) return nullptr;
    button->clickSoundFunctor =
        QKFuncCreate(SoundManager::instance(), &SoundManager::playEffect, "zombie_UI_tap2", false, false);
    return button;
}

// A button over a part of the background's picture.
QKButton* makeZone(const Layout& layout, const std::string& name, const QKFunctorT<void>& click) {
    Node* zone = layout.getNode<Node>(name);
    return zone ? QKButtonFactory::createForExistingNode(click, zone) : nullptr;
}

}  // namespace

// --- building

bool HubWindow::init(bool withCloseButton) {
    Window::init();
    if (withCloseButton) addCloseButton();

    // Everything else lies in the background and so behind us: we hear each touch before a button swallows it.
    Sprite* scenery = Screens::createBackground("hub-bg.png");
    // The negative order puts the scenery behind the close button, although that was added
    // earlier.
    addChild(scenery, -1);
    setTouchEnabled(true);
    setSwallowTouches(false);

    const Layout layout = Screens::loadLayout("layout/hub.amf", scenery, this, {__FILE__, 62}, 10);
    if (!layout.root) return false;
    layout.root->setPosition(Screens::middleOf(*scenery));
    // A failure leaves before the registrations below, so none of them is made for a window that
    // has no complete set of nodes.
    if (!connectLayout(layout)) return false;

    Observer<MoneyProtocol>::add(this);
    Observer<CoopProtocol>::add(this);
    Observer<UserProtocol>::add(this);
    QKCallManager* calls = QKSingleton<QKCallManager>::instance();
    calls->schedule(QKFuncCreate(this, &HubWindow::updateEnergy), energyRefreshSeconds, 0);
    calls->scheduleEveryFrame(QKFuncCreate(this, &HubWindow::update));

    // The first values, without waiting for a notification. The caps are not among them because
    // connectLayout has already set them.
    updateEnergy(0);
    coopInviteChanged(Screens::battles().getActiveInvite());
    genderChanged(user().gender);
    return true;
}

// With its anchor at its own top right, the button touches the window's corner from inside instead
// of lying half beyond it.
void HubWindow::addCloseButton() {
    QKButton* button = QKButtonFactory::createSpriteButton(closeFunctor, Screens::atlas, "icon_close.png");
    button->setAnchorPoint({1, 1});
    button->setPosition(topRightCorner());
    addChild(button);
}

// What comes from require is a must, and the first such node that is missing ends the function
// with false. What comes from layout.getNode may stay null, so code that uses it has to allow for
// that.
bool HubWindow::connectLayout(const Layout& layout) {
    withHubSound(makeZone(layout, "houseClickZone", QKFuncCreate(this, &HubWindow::onHouseClick)));
    withHubSound(Screens::makeButton(layout, "btnSettings", QKFuncCreate(this, &HubWindow::onSettingsClick)));
    Screens::makeButton(layout, "avatar", QKFuncCreate(this, &HubWindow::onUserClick));
    inviteAvatar = layout.getNode<Sprite>("inviteAvatar");

    Sprite* energyBar = require<Sprite>(layout, "energyProgress", 85);
    if (!energyBar) return false;
    energyProgress = {energyBar, TextureRectProgressBarHelper::Orientation::Horizontal};
    energyLabel = require<Node>(layout, "energyLbl", 90);
    if (!energyLabel) return false;
    energyRegenBg = layout.getNode<Node>("erergyRegenBg");
    energyRegenCountdown = layout.getNode<Label>("energyRegenCD");

    ammoLabel = require<Node>(layout, "ammoLbl", 96);
    if (!ammoLabel) return false;
    // Has to follow the check of ammoLabel, which it writes to.
    updateCaps();
    withHubSound(Screens::makeButton(layout, "buyAmmoBtn", QKFuncCreate(this, &HubWindow::onByAmmoClick)));

    avatar = require<Sprite>(layout, "avatar", 106);
    if (!avatar) return false;
    topLeft = require<Node>(layout, "topLeft", 109);
    if (!topLeft) return false;
    topRight = require<Node>(layout, "topRight", 112);
    if (!topRight) return false;
    const Vec2 corner = topRightCorner();
    topLeft->setPosition({-corner.x, corner.y});
    topRight->setPosition(corner);

    // Taken before makeZone puts a button in its place: afterwards the search by name would no
    // longer find this node, and nothing of ours would keep it alive.
    pveZone = layout.root->findByName("pveBtn");
    withHubSound(makeZone(layout, "pveBtn", QKFuncCreate(this, &HubWindow::onPVEClick)));
    for (const char* name : {"garageLbl", "houseLbl", "bgLbl", "mailLbl"}) {
        if (Node* label = layout.root->findByName(name)) adjustLabelParentWidth(label, QKDefine::forDevice(40, 52, 80));
    }
    addCall(layout);
    return true;
}

// Both buttons of the call are optional and start hidden; coopInviteChanged, which init calls at
// its end, decides whether the first one appears.
void HubWindow::addCall(const Layout& layout) {
    if (Sprite* picture = layout.getNode<Sprite>("coopInvite")) {
        coopInviteButton = withHubSound(
            QKButtonFactory::createForExistingSprite(QKFuncCreate(this, &HubWindow::inviteClick), picture));
        coopInviteButton->setVisible(false);

        // The picture is inside the button by now, so the animation that takes its place comes and goes with that.
        callbox = SpineFactory::crSkeleton(callboxGroup, "effects/callbox.json", "effects/callbox.txt.atlas");
        callbox->setAnimation(0, "idle", true);
        // A position counts from the parent, so the animation takes over the picture's place only
        // because it also gets the picture's parent.
        callbox->setPosition(picture->getPosition());
        callbox->setScale(QKDefine::forDevice(0.5f, 0.65f, 1.f));
        picture->getParent()->addChild(callbox);
        picture->setVisible(false);
    }
    coopInviteBubbleButton =
        withHubSound(Screens::makeButton(layout, "coopInviteBouble", QKFuncCreate(this, &HubWindow::inviteClick)));
    Screens::setVisible(coopInviteBubbleButton, false);
}

// Fits the plate to its label and puts the label in the middle. A label 100 wide with a margin of
// 40 gives a plate of 140 and the label's x as 70. The height stays as it was.
void HubWindow::adjustLabelParentWidth(Node* label, int margin) {
    Node* plate = label->getParent();
    const float width = label->getContentSize().width + static_cast<float>(margin);
    plate->setContentSize({width, plate->getContentSize().height});
    label->setPositionX(width / 2);
}

// Counted from the window's centre: 800 by 600 gives (400, 300), and connectLayout negates x to
// get the top left, (-400, 300).
Vec2 HubWindow::topRightCorner() const { return {getWindowSize().width / 2, getWindowSize().height / 2}; }

// --- the window manager and the player

void HubWindow::fullOverlapedChanged(bool covered) {
    // A new player's first battle starts right above us, with its own music.
    const TutorialStep step = BeginnerTutorial::step();
    // In these two steps the lobby's sound would cut into that battle's music, so it is left
    // alone; the base class is told in either case.
    const bool beforeFirstBattle = step == BeginnerTutorial::choosingHero || step == BeginnerTutorial::heroChosen;
    if (!covered && !beforeFirstBattle) SoundManager::instance()->setSoundEnviroment(SOUND_ENVIROMENT::LOBBY);
    Window::fullOverlapedChanged(covered);
}

// Idle time counts anew from here. Whatever had run before the freeze is dropped, so a hint can't
// pop up the moment the buttons come back.
void HubWindow::enableButtons() {
    Window::enableButtons();
    checkTutor();
    softTutorTimer.frozen = false;
    resetSoftTutorTimer();
}

void HubWindow::disableButtons() {
    Window::disableButtons();
    softTutorTimer.frozen = true;
}

// Being called is enough to know that the player isn't idle. With false we decline the rest of the
// touch, its moves and its end.
bool HubWindow::onTouchBegan(Touch*, Event*) {
    resetSoftTutorTimer();
    return false;
}

void HubWindow::onBackClick() { Window::show<ExitWindow>(); }

void HubWindow::onHouseClick() { Window::show<HouseWindow>(); }

void HubWindow::onSettingsClick() { Window::show<SettingsWindow>(); }

void HubWindow::onPVEClick() { Window::show<PreBattleWindow>(); }

void HubWindow::inviteClick() { CoopInviteWindow::showUnlessOpen(); }

// --- what the user has

void HubWindow::updateMoney(const Money& balance) {
    // A balance of any other currency changes nothing on this screen.
    if (balance.getType() == Money::kEnergy) updateEnergy(0);
    if (balance.getType() == Money::kCaps) updateCaps();
}

// The call doesn't say what has changed, so energy, caps and invite are all read anew. The gender
// has a notification of its own.
void HubWindow::userFinishUpdating() {
    updateEnergy(0);
    updateCaps();
    coopInviteChanged(Screens::battles().getActiveInvite());
}

// Serves the timed call as well as direct ones, which pass 0, since the time step isn't used. With
// 30 of 40 the label reads "30/40" and the bar stands at 0.75.
void HubWindow::updateEnergy(float) {
    const MoneyController& wallet = *user().moneyController;
    const int count = wallet.getMoney(Money::kEnergy).getCount();
    const int cap = wallet.getRegenCap(Money::kEnergy);
    Screens::setText(energyLabel, QKFmt("{}/{}", count, cap));
    energyProgress.setProgress(static_cast<float>(count) / static_cast<float>(cap));

    const int secondsLeft = Screens::secondsUntil(wallet.getNextTimeRegenerate(Money::kEnergy));
    // The plate needs both a time to wait for and room for more energy: at 40 of 40 it is hidden,
    // however many seconds are left.
    Screens::setVisible(energyRegenBg, secondsLeft > 0 && count < cap);
    Screens::setText(energyRegenCountdown, TimeUtils::getTimeStrCompact(secondsLeft, false, true));
}

void HubWindow::updateCaps() {
    Screens::setText(ammoLabel, user().moneyController->getMoney(Money::kCaps).getCountStr());
}

void HubWindow::genderChanged(Gender gender) { Screens::showAvatar(avatar, gender); }

void HubWindow::coopInviteChanged(const BattleCoopInvite& invite) {
    // An id of 0 stands for no invite. During a tutorial even a valid one is held back, so that
    // nothing draws the player away from it.
    const bool isCalling = invite.inviteId != 0 && !invite.isExpired() && !user().tutorialController->isAnyActive();
    Screens::setVisible(coopInviteButton, isCalling);
    Screens::setVisible(coopInviteBubbleButton, false);

    const Gender caller{invite.ownerGender};
    // The button is already visible here, so a caller of any other gender still rings, with the
    // skin and the figure that were there before.
    if (!isCalling || (caller != Gender::Boy && caller != Gender::Girl)) return;
    if (callbox) callbox->setSkin(caller == Gender::Girl ? "call_female" : "call_male");
    Screens::showFigure(inviteAvatar, caller);
}

// --- hints

void HubWindow::checkTutor() {
    // Below another window this does nothing, so the tutorial doesn't advance for a hub that the
    // player can't see in front.
    if (isTopWindow()) BeginnerTutorial::advance(BeginnerTutorial::Place::Hub);
}

void HubWindow::update(float dt) {
    // The order matters: a frozen timer is not even advanced, so a pause doesn't count as idle
    // time.
    if (softTutorTimer.frozen || softTutorTimer.updateReturnIsActive(dt)) return;

    // The timer stays run out until all of this holds.
    const MapController& map = *user().mapController;
    // From the fifteenth captured point on, the hint never comes; with 14 it still does.
    if (map.getNumCapturedPoints() >= softTutorCaptures) return;
    // No use pointing to a fight that the user lacks the energy for.
    if (!Price::isCovered(map.getPointToFight().energy)) return;
    if (TutorialOverlay::anyExist() || !isTopWindow()) return;
    if (!getEventDispatcher()->isEnabled()) return;  // he isn't idle, but waits for the server

    TutorialOverlay::show(BeginnerTutorial::nextFightLayout, TutorialOverlay::PassTouchMode::PassAll);
    // Without a new start the timer would stay run out, and the hint would be back in the first
    // frame after the overlay has gone.
    resetSoftTutorTimer();
}

void HubWindow::resetSoftTutorTimer() { softTutorTimer.startWithCustomDuration(softTutorSeconds); }

bool HubWindow::isTopWindow() const { return WindowManager::instance()->lastStackWindow() == this; }
