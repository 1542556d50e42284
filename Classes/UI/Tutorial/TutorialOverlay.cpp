/*
 * Lays a hint over the scene and decides for each touch whether it reaches the screen below. In
 * the passing modes the overlay leaves as the touch begins and lets that touch go on. In Swallow
 * mode it waits for a tap that begins and ends in the tap zone, leaves in the next frame and plays
 * a tap of its own at the zone's centre.
 */
#include "UI/Tutorial/TutorialOverlay.h"

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/Screen/QKDefine.h"
#include "UI/Screens/Screens.h"
#include "engine/Director.h"

using namespace engine;

namespace {

constexpr int relayedTouchId = 255;  // no finger has it

void playTap(const Vec2& world) {
    Director* director = Director::getInstance();
    // The touch is set up in view coordinates, while the caller gives a point of the world.
    const Vec2 inView = director->convertToUI(world);
    Touch* touch = Touch::create();
    touch->setTouchInfo(relayedTouchId, inView.x, inView.y);

    EventTouch event;
    event.setTouches({touch});
    // Began and ended at the same spot make a whole tap for whatever lies there.
    for (const EventTouch::Code code : {EventTouch::began, EventTouch::ended}) {
        event.setEventCode(code);
        director->getEventDispatcher()->dispatchEvent(&event);
    }
}

}  // namespace

TutorialOverlay* TutorialOverlay::show(const std::string& layout, PassTouchMode mode) {
    if (anyExist()) {
        qkAssertFailed(__FILE__, "show", 30, "add tutor overlay when another tutor overlay already exists");
        return nullptr;
    }
    TutorialOverlay* overlay = create(layout, mode);
    if (overlay) WindowManager::instance()->addOverlay(overlay, 0);
    return overlay;
}

bool TutorialOverlay::anyExist() { return Screens::findOverlay<TutorialOverlay>(); }

TutorialOverlay* TutorialOverlay::create(const std::string& layout, PassTouchMode mode) {
    return createAutoreleased<TutorialOverlay>([&](TutorialOverlay* overlay) { return overlay->init(layout, mode); });
}

TutorialOverlay::~TutorialOverlay() {
    // The touch listener's callbacks hold a bare pointer to this overlay, so they must not outlive
    // it.
    stopListening(touchListener);
    stopListening(keyboardListener);
    QK_LOG("TUTOR", "destroy overlay");
}

bool TutorialOverlay::init(const std::string& layoutFile, PassTouchMode mode) {
    Node::init();
    const float scale = Window::getWindowScale();
    setScale(scale);
    // The size is divided by the scale that is applied to it. A screen 1000 wide at scale 2 gives
    // a width of 500, which covers the 1000 again.
    setContentSize({QKDefine::width() / scale, QKDefine::height() / scale});
    setAnchorPoint({0.5f, 0.5f});

    const Screens::Layout layout = Screens::loadLayout(layoutFile, this, nullptr, {__FILE__, 72});
    if (!layout.root) return false;
    layout.root->setPosition(Screens::middleOf(*this));
    tapZone = layout.getNode<Node>("tapZone");

    // A hint that waits for a tap on a zone which it lacks would shut the player in.
    passMode = tapZone ? mode : PassTouchMode::PassAll;
    listenToTouches();
    // Otherwise keys would still work the screen beneath while touches are held back.
    if (passMode != PassTouchMode::PassAll) stopKeys();
    QK_LOG("TUTOR", "create overlay");
    return true;
}

void TutorialOverlay::listenToTouches() {
    TouchListener* listener = TouchListener::create();
    // This concerns only touches for which onTouchBegan returns true; the others go on to the
    // listeners below.
    listener->setSwallowTouches(true);
    listener->onTouchBegan = [this](Touch* touch, Event*) { return onTouchBegan(touch); };
    listener->onTouchEnded = [this](Touch* touch, Event*) { onTouchEnded(touch); };
    getEventDispatcher()->addSceneListener(listener, this);
    touchListener = listener;
}

void TutorialOverlay::stopKeys() {
    KeyListener* listener = KeyListener::create();
    listener->onKeyPressed = listener->onKeyReleased = [](int, Event* event) { event->stopPropagation(); };
    getEventDispatcher()->addSceneListener(listener, this);
    keyboardListener = listener;
}

void TutorialOverlay::stopListening(RefPtr<EventListener>& listener) {
    if (listener) getEventDispatcher()->removeListener(listener);
    // Clearing the reference allows a second call, as when the destructor runs after onTouchEnded
    // has already stopped the touches.
    listener = nullptr;
}

bool TutorialOverlay::onTouchBegan(const Touch* touch) {
    touchBeganInTapZone = isInTapZone(touch);
    const bool passes =
        passMode == PassTouchMode::PassAll || (passMode == PassTouchMode::PassInTapZone && touchBeganInTapZone);
    // The answer is kept in a local, because no member may be read once the overlay is gone. In
    // PassInTapZone a touch outside the zone is swallowed and the hint stays.
    if (passes) removeFromParent();  // may be our end
    return !passes;
}

void TutorialOverlay::onTouchEnded(const Touch* touch) {
    // A finger that slides into the zone or out of it makes no tap.
    if (passMode != PassTouchMode::Swallow || !touchBeganInTapZone || !isInTapZone(touch)) return;
    // No further tap can then queue a second onClick. Waiting for the next frame keeps the played
    // tap out of the handling of the real one.
    stopListening(touchListener);
    QKSingleton<QKCallManager>::instance()->performInNextFrame(QKFuncCreate(this, &TutorialOverlay::onClick));
}

bool TutorialOverlay::isInTapZone(const Touch* touch) const {
    // The point is tested in the zone's own space, so the scale and position of the nodes above it
    // are accounted for.
    return tapZone &&
           Rect(Vec2(), tapZone->getContentSize()).containsPoint(tapZone->convertToNodeSpace(touch->getLocation()));
}

void TutorialOverlay::onClick() {
    // The overlay may have left the tree since the tap was queued, and then no tap is played.
    if (!getParent() || !tapZone) return;
    const RefPtr<Node> held = this;
    // The place is known only in the tree. But we must be out of it before the tap, which may ask for the next hint.
    const Vec2 place = tapZone->convertToWorldSpace(Screens::middleOf(*tapZone));
    removeFromParent();
    playTap(place);
}
