/*
 * Keeps the bars, the wave counter, the tutorial and the offer to rise in step with the model. Two
 * callbacks poll the model on every frame: checkCanAbil for the ability button, and update for the
 * lock, the turn's bar, the rage bar and the bullets. Turn starts, deaths, rises and tutorial
 * steps arrive as events. Because of the polling, the freeze, the thaw and the ability hint each
 * guard themselves against being started again on the next frame.
 */
#include <algorithm>

#include "Battle/ClientBattle.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/BattleWindow.h"
#include "Common/Numbers.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "GameLogic/UserController/UserController.h"
#include "Sound/SoundManager.h"
#include "UI/CommonWidgets/QKButton/QKButton.h"
#include "UI/OverBattle/ResurrectionWindow.h"
#include "UI/Screens/Screens.h"
#include "UI/Tutorial/TutorialHints.h"
#include "UI/Tutorial/TutorialOverlay.h"
#include "engine/Actions.h"
#include "engine/Label.h"
#include "skeleton/SkeletonNode.h"

using namespace engine;

namespace {

constexpr int THAW_TIME = 500;  // ms before the end of a freeze at which the ice begins to go
constexpr int THAW_TAG = 123;

// An animation that the figure lacks counts as 0 seconds, so the callers can go on with their
// delays.
float durationOf(const skeleton::SkeletonNode* figure, const std::string& name) {
    const skeleton::Animation* animation = figure->findAnimation(name);
    return animation ? animation->duration : 0;
}

}  // namespace

void BattleWindow::checkCanAbil(float) {
    // bindAbility makes the button after both backgrounds, so this one check covers them too.
    if (!abilButton) return;
    const BattlePlayer* self = getSelfPlayer();
    const bool ready = self && self->canAbil();
    abilButton->setEnabled(ready);
    firstAbilBgActive->setVisible(ready);
    firstAbilBgInactive->setVisible(!ready);
    if (skeleton::TrackEntry* idle = abilEffect ? abilEffect->getCurrent(0) : nullptr) {
        idle->timeScale = ready ? 1 : 0;
        // Rewinding as well as stopping holds the picture on its first frame, and the loop starts
        // from there once the ability is ready.
        if (!ready) idle->trackTime = 0;
    }
}

void BattleWindow::update(float dt) {
    actionTimer.update(dt);
    actionTimer.update(dt);  // the lock runs at twice the speed of the clock
    updateTimeline();
    if (const BattlePlayer* self = getSelfPlayer()) {
        const int cost = self->getRageToAbil(AbilSlot::Primary);
        rageBar.setProgress(BattleViewMath::rageProgress(self->rage, cost, self->rageCap));
        // self was found through the battle, so checkAbilTutor may use that pointer without a
        // check.
        if (self->canAbil()) checkAbilTutor();
    }
    updateBullets();
}

// The turn's bar and the count of waves

const BattleDirectorCampaign* BattleWindow::getCampaignDirector() const {
    // Null as well when the battle is run by another kind of director, so callers must check it.
    return battle ? dynamic_cast<const BattleDirectorCampaign*>(getModel()->director.get()) : nullptr;
}

void BattleWindow::updateTimeline() {
    // Outside a fight this stays 1, which draws an empty bar, and the ice is left as it is.
    float turnLeft = 1;
    const BattleDirectorCampaign* director = getCampaignDirector();
    if (director && director->state == BattleState::FIGHT) {
        turnLeft = director->getTimeToTurnNormalized().toFloat();
        // With 501 ms left the ice is still called for, with 500 it begins to thaw. When nothing
        // is frozen, the other branch does nothing.
        if (toInt(director->getFreezeTimeLeft()) > THAW_TIME) {
            freezeTimeline();
        } else {
            unfreezeTimeline();
        }
    }
    // The bar shows time passed: with a quarter of the turn left it stands at 0.75.
    waveTimerBar.setProgress(1 - turnLeft);
    // The width is read after setProgress, so that the head sits at this frame's end of the bar.
    if (head) head->setPositionX(waveTimerProgress->getContentSize().width);
}

void BattleWindow::freezeTimeline() {
    // Called on every frame of a freeze. The visibility check lets the animation and the sound
    // start only once.
    if (!frozenEffect || frozenEffect->isVisible() || !frozenEffect->findAnimation("appear")) return;
    frozenEffect->setVisible(true);
    frozenEffect->clearTracks();
    frozenEffect->setAnimation(0, "appear", false);
    // Queued with the length of "appear" as its delay, so the loop takes over when that has
    // played.
    frozenEffect->addAnimation(0, "idle", true, durationOf(frozenEffect, "appear"));
    SoundManager::instance()->playEffect("zombie_bonus_ice", false, false);
}

void BattleWindow::unfreezeTimeline() {
    // The tag marks a thaw that is already running. Without that check each frame would restart it
    // and the ice would never get hidden.
    if (!frozenEffect || !frozenEffect->isVisible() || frozenEffect->getActionByTag(THAW_TAG)) return;
    // The effect is hidden after the longer of the two: with 0.5 s and 0.8 s, after 0.8 s.
    const float duration = std::max(durationOf(frozenEffect, "disappear"), durationOf(frozenEffect, "disappear_frost"));
    frozenEffect->clearTracks();
    frozenEffect->setAnimation(0, "disappear", false);
    Action* thaw = Sequence::create({Delay::create(duration), Hide::create()});
    thaw->setTag(THAW_TAG);
    frozenEffect->runAction(thaw);
}

void BattleWindow::turnStarted(int) {
    checkMobs();
    checkActivators();
    updateWaveCounter();
}

void BattleWindow::updateWaveCounter() {
    const BattleDirectorCampaign* director = getCampaignDirector();
    // maxWaveNum is bound after curWaveNum, so when it is there, both are.
    if (!director || !maxWaveNum) return;
    curWaveNum->setString(std::to_string(director->addedLinesNum));
    maxWaveNum->setString("/" + std::to_string(director->getNotEmptyWavesNum()));
}

// The beginners' tutorial

void BattleWindow::updateTutorialStep(TutorialGroup group, TutorialStep) {
    if (group == BeginnerTutorial::group) checkTutorial();
}

void BattleWindow::checkTutorial() {
    if (!battle || BeginnerTutorial::step() != BeginnerTutorial::heroChosen) return;
    checkPlayers();
    TutorialOverlay::show("layout/beginnerTutor1", TutorialOverlay::PassTouchMode::PassInTapZone);
    // Moving the step on makes the check at the top fail from now on, so the overlay is not shown
    // a second time.
    Screens::user().tutorialController->switchStep(BeginnerTutorial::group, BeginnerTutorial::endingFirstBattle, true);
}

// The battle waits until the ability's button is pressed.
void BattleWindow::checkAbilTutor() {
    // update asks again on each frame while the ability is ready, so the hint simply waits until
    // no other overlay is open.
    if (abilTutorShown || BeginnerTutorial::step() != BeginnerTutorial::endingFirstBattle ||
        TutorialOverlay::anyExist())
        return;
    // onAbil lifts this pause while the tutorial is still at the same step.
    battle->setPaused(true);
    TutorialOverlay::show("layout/beginnerTutor5.amf", TutorialOverlay::PassTouchMode::Swallow);
    abilTutorShown = true;
}

// The offer to rise

void BattleWindow::playerDied(int) { checkResurrection(); }

void BattleWindow::playerRised(int) { checkResurrection(); }

void BattleWindow::checkResurrection() {
    const BattlePlayer* self = getSelfPlayer();
    const bool canRise = self && self->dead && !self->isRiseExpired();
    const bool isRising = self && battle->isRessurectInProgress();  // the offer that he has accepted waits for it
    // Without a battle both flags are false, so this returns before getModel() could be
    // dereferenced as null. The offer is also taken back when the model is no longer running, even
    // if he could still rise.
    if ((!canRise && !isRising) || getModel()->state != BattleModelState::RUNNING) return closeResurrectionOffer();
    // Before we are shown, we would come to lie above the offer.
    if (!isRising && isOpen() && !Screens::findOpenWindow<ResurrectionWindow>()) Window::show<ResurrectionWindow>();
}

void BattleWindow::closeResurrectionOffer() {
    if (Window* offer = Screens::findFirstWindow<ResurrectionWindow>()) offer->clcClose(nullptr);
}
