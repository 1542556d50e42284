/*
 * Draws what hangs over a fighter: health and shield bars or a boss's frame, damage labels, and
 * the place of a buff icon. init() builds the pictures first and only then hands them to the
 * shader state and to hpBars and shieldBars, which need them ready. The four bars are made
 * together or not at all, so a check of one answers for the others. Once the hitch is enabled its
 * strength grows with time, but the bars move only when setHealthBarShift() is called, which
 * blends the free place with the one held inside the screen.
 */
#include "Battle/View/BattleActorGUI.h"

#include <algorithm>

#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/QKDefine.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"
#include "UIExtensions/Windows/Window/Window.h"
#include "engine/Actions.h"
#include "engine/Director.h"

using namespace engine;

namespace {

// Scheduling and both ways of stopping must use the same tag, or the strength would go on growing
// after a reset.
constexpr int hitchTag = 23918;

float unit() { return QKDefine::forDevice(1 / 1.3f, 1.f, 2 / 1.3f); }  // a point of a medium device

// How near to the screen's edges the hitch lets the middle of the bars come, in units.
struct Margins {
    float sides, bottom, top;
};

Margins marginsOf(BattleActorGUI::View view) {
    if (view == BattleActorGUI::View::BOSS) return {72, 40, 45};
    if (view == BattleActorGUI::View::MINI_BOSS) return {65, 35, 35};
    return {25, 25, 25};
}

}  // namespace

BattleActorGUI* BattleActorGUI::create(GLProgram* program, View look, bool ally) {
    return createAutoreleased<BattleActorGUI>([&](BattleActorGUI* gui) { return gui->init(program, look, ally); });
}

bool BattleActorGUI::init(GLProgram* program, View look, bool ally) {
    view = look;
    setCascadeColorEnabled(true);
    setCascadeOpacityEnabled(true);
    // This layer isn't told to cascade, unlike the node itself and barBack, so labels in it don't
    // take part in the fades of onDead() and onRise().
    labelLayer = Node::create();
    addChild(labelLayer);

    if (view == View::REGULAR) barBack = Scale9Sprite::create(Screens::atlas, "bar_bg.png", Size(52, 19) * unit());
    // Bosses get a plain node, and so does a regular view whose background couldn't be made. The
    // other methods can therefore use barBack without a check.
    if (!barBack) barBack = Node::create();
    barBack->setAnchorPoint({0.5f, 0.5f});
    barBack->setCascadeColorEnabled(true);
    barBack->setCascadeOpacityEnabled(true);
    addChild(barBack);
    if (view == View::REGULAR) {
        addBars(ally);
    } else {
        addBossFrame();
    }

    if (program) {
        // One state is shared by all the pictures, so a single uniform in setDarkCoef() changes
        // them together. Only children that barBack has by now receive it.
        programState = GLProgramState::create(program);
        setDarkCoef(0);
        for (Node* picture : barBack->getChildren()) picture->setGLProgramState(programState);
    }

    // For a boss all four bars are null here.
    hpBars.init(damageBar, nullptr, healthBar, nullptr);
    shieldBars.init(shieldDamageBar, nullptr, shieldBar, nullptr);
    shieldBars.setHp(0, 1, true);
    return true;
}

void BattleActorGUI::addBars(bool ally) {
    if (!SpriteFactory::instance()->getNoImageSpriteFrame()) return;  // with it, there is a sprite for every name
    // The damage bars lie under the health and shield bars, so they show only where the upper one
    // is shorter.
    damageBar = addBar("bar_damage.png", 1);
    shieldDamageBar = addBar("bar_shield_damage.png", 1);
    healthBar = addBar(ally ? "bar_health.png" : "bar_xp.png", 2);
    shieldBar = addBar("bar_shield.png", 3);

    // One unit stays free at each side: a background of 52 units gives bars of 50, and addBar()
    // starts them at 1.
    const Size size(barBack->getContentSize().width - 2 * unit(), healthBar->getContentSize().height);
    for (Sprite* bar : {damageBar, shieldDamageBar, healthBar, shieldBar}) bar->setContentSize(size);
    relocateBars();
}

Sprite* BattleActorGUI::addBar(const char* frameName, int z) {
    Sprite* bar = SpriteFactory::crSprite(Screens::atlas, frameName);
    bar->setAnchorPoint({0, 0.5f});
    bar->setPositionX(unit());
    barBack->addChild(bar, z);
    return bar;
}

void BattleActorGUI::addBossFrame() {
    Sprite* bossFrame =
        SpriteFactory::crSprite(Screens::atlas, view == View::BOSS ? "lvl-boss_final.png" : "mini-boss_final.png");
    if (!bossFrame) return;
    bossFrame->setAnchorPoint({0, 0});
    // barBack is anchored at its middle, so it needs the frame's size for the picture to be
    // centred on its position.
    barBack->setContentSize(bossFrame->getContentSize());
    barBack->addChild(bossFrame, 10);
}

// Health keeps to the upper edge and shield to the lower one, so this must run after each change
// of barBack's height. With a unit of 1 and bars 5 high, a background of 14 puts them at 10.5 and
// 3.5; at 9, health comes down to 5.5.
void BattleActorGUI::relocateBars() {
    if (!healthBar) return;
    const auto inset = [](const Sprite* bar) { return bar->getContentSize().height / (2 * unit()) + unit(); };
    const float top = barBack->getContentSize().height - inset(healthBar);
    const float bottom = inset(shieldBar);
    for (Sprite* bar : {damageBar, healthBar}) bar->setPositionY(top);
    for (Sprite* bar : {shieldDamageBar, shieldBar}) bar->setPositionY(bottom);
}

void BattleActorGUI::setAbsorb(int absorb, int maxAbsorb) {
    if (shieldBar) {
        const bool shielded = absorb >= 1;
        shieldBar->setVisible(shielded);
        shieldDamageBar->setVisible(shielded);
        barBack->setContentSize(Size(51, shielded ? 14 : 9) * unit());
        relocateBars();
    }
    shieldBars.setHp(absorb, maxAbsorb, false);
}

void BattleActorGUI::setDarkCoef(float coef) {
    // Without a program this does nothing. A coef of 0 gives four ones, 0.5 gives (0.5, 0.5, 0.5,
    // 0.8), and 1 gives black with 0.6.
    if (programState) programState->setUniformVec4("u_color", {1 - coef, 1 - coef, 1 - coef, 1 - 0.4f * coef});
}

// Labels and icons

void BattleActorGUI::addDamageLabel(Node* label, bool toLabelLayer) {
    (toLabelLayer ? labelLayer : this)->addChild(label);
}

// Counts direct children only, so labels that went to labelLayer are not included.
int BattleActorGUI::getLabelNum(int tag) const {
    const auto hasTag = [tag](const Node* child) { return child->getTag() == tag; };
    return static_cast<int>(std::count_if(getChildren().begin(), getChildren().end(), hasTag));
}

void BattleActorGUI::placeBuffIcon(Node* icon) const {
    if (!icon) return;
    if (view == View::REGULAR) return icon->setAnchorPoint({1, 0.25f});
    icon->setPosition(Vec2(2, view == View::BOSS ? 10 : 7) * unit());
    icon->setAnchorPoint({1, 0});
}

// Coming and going

void BattleActorGUI::onDead() {
    stopAllActions();
    runAction(Sequence::create({FadeOut::create(0.5f), Delay::create(2), Hide::create()}));
}

void BattleActorGUI::onRise() {
    // Stops the sequence of onDead() too. It hides the node 2.5 s after death, so without this an
    // actor who rises sooner would lose the bars again.
    stopAllActions();
    runAction(Sequence::create({Show::create(), FadeIn::create(0.1f)}));
}

void BattleActorGUI::pause() {
    Node::pause();
    hpBars.pause();
    // Pausing a node doesn't reach its children, so they are paused one by one, and the labels
    // once more because they are a level deeper. resume() must walk the same nodes.
    for (Node* child : getChildren()) child->pause();
    for (Node* label : labelLayer->getChildren()) label->pause();
}

void BattleActorGUI::resume() {
    Node::resume();
    hpBars.resume();
    for (Node* child : getChildren()) child->resume();
    for (Node* label : labelLayer->getChildren()) label->resume();
}

// The hitch

void BattleActorGUI::setHealthBarShift(Vec2 shift) {
    const Size half = Director::getInstance()->getGLView()->getDesignResolutionSize() / Window::getWindowScale() / 2;
    const Margins margins = marginsOf(view);
    const auto within = [](float value, float reach, float below, float above) {
        // The upper limit is applied last and wins if the two cross. With a reach of 400, margins
        // of 25 and a unit of 1, a value of 500 becomes 375.
        return std::min(std::max(value, below * unit() - reach), reach - above * unit());  // they may cross
    };

    const Vec2 free = getPosition() + shift;
    const Vec2 held(within(free.x, half.width, margins.sides, margins.sides),
                    within(free.y, half.height, margins.bottom, margins.top));
    // Both places are in the parent's space, while barBack is our child, so our position is taken
    // off again. At strength 0.5, a free x of 500 and a held one of 375 give 437.5.
    barBack->setPosition(free.lerp(held, hitchStrength) - getPosition());
}

void BattleActorGUI::enableLifeBarBorterHitch() {
    if (hitchStrength > 0) return;
    QKSingleton<QKCallManager>::instance()->schedule(
        QKFuncCreate(hitchTag, this, &BattleActorGUI::updateLifeBarBorterHitchStrength), 1.f / 60, 0);
}

void BattleActorGUI::updateLifeBarBorterHitchStrength(float dt) {
    // Grows by the seconds passed, so it is full after about one. The cap makes it exactly 1,
    // which the comparison below relies on to stop the schedule.
    hitchStrength = std::min(hitchStrength + dt, 1.f);
    if (hitchStrength == 1) QKSingleton<QKCallManager>::instance()->breakByTargetAndTag(this, hitchTag);
}

void BattleActorGUI::resetLifeBarBorterHitch() {
    // The growth may still be running; left alone, it would raise the strength again from 0.
    QKSingleton<QKCallManager>::instance()->breakByTargetAndTag(this, hitchTag);
    hitchStrength = 0;
}
