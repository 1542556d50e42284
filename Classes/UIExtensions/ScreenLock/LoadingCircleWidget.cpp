/*
 * Lays the skulls out on a circle and keeps the lit tail moving with timed actions. Each step
 * starts the fades of the tail, moves the head on and queues the next step on the widget itself,
 * so the chain feeds itself until a step finds the widget hidden. Forced animation starts before
 * the first step and is finished by the destructor.
 */
#include "UIExtensions/ScreenLock/LoadingCircleWidget.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/Screen/QKDefine.h"
#include "QK/StableMath.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "Utils/Screen/ScreenUtils.h"
#include "engine/Actions.h"

using namespace engine;

namespace {

constexpr int tailLength = 4;  // skulls that are lit at a time
constexpr int dimOpacity = 50;
constexpr float stepTime = 0.25f;  // seconds
constexpr int nextStepTag = 1;

void runForced(Node* node, IntervalAction* action, int tag) {
    action->setTag(tag);
    node->runAction(action);
    GameUtils::addActionToForceAnimation(node, action);
}

}  // namespace

LoadingCircleWidget* LoadingCircleWidget::create(Type kind) {
    return createAutoreleased<LoadingCircleWidget>([kind](LoadingCircleWidget* widget) { return widget->init(kind); });
}

LoadingCircleWidget::~LoadingCircleWidget() {
    GameUtils::finishForceAnimation();
    if (kind == Type::Default) EasyJNI::callStaticVoidMethod("com/kq/utils/Utils", "hideLoadingWidget");
}

bool LoadingCircleWidget::init(Type newKind) {
    if (!Node::init()) return false;
    kind = newKind;
    initCrossplatform();
    return true;
}

void LoadingCircleWidget::initCrossplatform() {
    GameUtils::startForceAnimate();
    setAnchorPoint({0.5f, 0.5f});
    for (Sprite*& skull : skulls) {
        skull = interfaceSprite("skull.png");
        addChild(skull);
    }

    const float radius = QKDefine::forDevice(48.5f, 63.05f, 97.f);
    // The diameter plus half a skull's width on either side, so that the ring's outermost pictures
    // lie within the content size too.
    const float side = 2 * radius + skulls[0]->getContentSize().width;
    setContentSize({side, side});
    for (int i = 0; i < skullCount; ++i) {
        // The angle starts at 90 degrees and falls by 360 / 8 = 45 per skull, so skull 2 is at 0
        // degrees, on the right. The factor is pi / 180.
        const float radians = static_cast<float>(90 - 360 / skullCount * i) * 0.017453292f;
        skulls[i]->setOpacity(dimOpacity);
        skulls[i]->setPosition(stable_cosf(radians) * radius + side / 2, stable_sinf(radians) * radius + side / 2);
    }
    updateCircles();
}

void LoadingCircleWidget::updateCircles() {
    // (255 - 50) / 3 = 68 makes the tail 255, 187, 119 and 51. The last is nearly the dim level,
    // so a skull that leaves the tail needs no fade of its own.
    constexpr int dimming = (255 - dimOpacity) / (tailLength - 1);  // from skull to skull
    for (int behind = 0; behind < tailLength; ++behind) {
        // Adding skullCount keeps the remainder from being negative: head 0 and behind 1 give (0 +
        // 8 - 1) % 8 = 7.
        const int index = (head + skullCount - behind) % skullCount;
        runForced(skulls[index], FadeTo::create(stepTime, static_cast<uint8_t>(255 - behind * dimming)), index);
    }
    head = (head + 1) % skullCount;
    if (!isVisible()) return;
    runForced(this, Sequence::create({Delay::create(stepTime), CallFunction::create([this] { updateCircles(); })}),
              nextStepTag);
}

void LoadingCircleWidget::setVisible(bool value) {
    // A call without a change must not get further, or it would start a second step on a turning
    // ring.
    if (value == isVisible()) return;
    Node::setVisible(value);
    if (!value || kind != Type::Embedded) return;
    stopActionByTag(nextStepTag);  // hidden for less than a step, it would turn twice as fast from now on
    updateCircles();
}
