/*
 * Shows a message on a plate over the windows and takes it away after a time, on a touch beside it
 * or on the back key. The text variant works out a reading time, drops a text that was shown a
 * moment ago, and wraps the rest in a label for the node variant. That one builds the plate around
 * the content, adds it to the window manager and starts its listeners and actions. All three ways
 * out run the same closing function.
 */
#include "UIExtensions/Windows/PopupMessage.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "QK/Debug/QKLog.h"
#include "QK/Screen/QKDefine.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "UIExtensions/Windows/WindowManager/WindowManager.h"
#include "Utils/StrUtils.h"
#include "Utils/TimeUtils.h"
#include "engine/Actions.h"
#include "engine/Director.h"

using namespace engine;

namespace {

constexpr int touchPriority = -10;  // before all buttons

float readingTime(const std::string& text) {
    // Tags are removed first, so markup does not lengthen the time. 100 characters give about 2.35
    // seconds, and up to 63 characters stay at the minimum of 1.5.
    const int characters = UiHtmlLabel::getUtf8StringLen(StrUtils::removeHtmlTags(text, 0));
    return static_cast<float>(std::max(1.5, static_cast<float>(characters) * 2.3469388f / 100.0));
}

// False when the text is still there from an earlier showing.
bool enterShownText(const std::string& text, float seconds) {
    static auto& textsByExpiry = *new std::map<int64_t, std::string>();  // in seconds of client time
    const int64_t now = TimeUtils::getClientTime();
    // Drops each entry whose second has come. A text shown at 1000 for 2.35 seconds is entered
    // under 1003, so it is refused at 1002 and accepted at 1003.
    textsByExpiry.erase(textsByExpiry.begin(), textsByExpiry.upper_bound(now));
    for (const auto& [expiry, shown] : textsByExpiry) {
        if (shown == text) return false;
    }
    textsByExpiry[now + static_cast<int64_t>(std::ceil(seconds))] = text;
    return true;
}

Node* makePlate(Node* content) {
    const float minWidth = QKDefine::forDevice(192.3077f, 250.f, 384.6154f);
    const Size padding = QKDefine::forDevice(Size(76.9231f, 23.0769f), Size(100, 30), Size(153.8462f, 46.1538f));
    // The minimum applies to the content before the padding: with the second set of values,
    // content of 100 by 40 gets a plate of 350 by 70.
    const Size size(std::max(minWidth, content->getContentSize().width) + padding.width,
                    content->getContentSize().height + padding.height);

    Scale9Sprite* plate = Scale9Sprite::create("gui/OneByOne/plate.png");
    plate->setContentSize(size);
    plate->setScale(Window::getWindowScale());

    content->setCascadeOpacityEnabled(true);
    content->setAnchorPoint({0.5f, 0.5f});
    content->setPosition(plate->getContentSize().width / 2, plate->getContentSize().height / 2);
    plate->addChild(content);
    return plate;
}

// Listeners and actions go with the plate, however it goes, so none of them holds it.
void runMessage(Node* plate, float seconds) {
    EventDispatcher* dispatcher = plate->getEventDispatcher();
    const auto close = [plate, dispatcher] {
        // Must come before the removal from the parent, which may destroy the plate that is used
        // as the key here.
        dispatcher->removeListenersOf(plate);
        plate->removeFromParent();
    };

    TouchListener* touches = TouchListener::create();
    touches->onTouchBegan = [plate](Touch* touch, Event* event) {
        // Tested in the plate's own space, so its scale and its position need no allowance. A
        // touch on the plate is stopped and refused; one beside it is accepted, so that its end
        // closes the message, and is not stopped.
        const bool onPlate = Rect(Vec2(), plate->getContentSize()).containsPoint(plate->convertTouchToNodeSpace(touch));
        if (onPlate) event->stopPropagation();
        return !onPlate;
    };
    touches->onTouchEnded = [close](Touch*, Event*) { close(); };
    dispatcher->addFixedListener(touches, touchPriority, plate);

    KeyListener* keys = KeyListener::create();
    keys->onKeyReleased = [close](int key, Event* event) {
        if (key != EventDispatcher::keyBack) return;
        close();
        event->stopPropagation();
    };
    dispatcher->addSceneListener(keys, plate);

    const Vec2 rise(0, QKDefine::getScreenHeight() / 4);
    // The fade starts 0.2 seconds after the rise and takes 0.3, so both end together: for 1.5
    // seconds the plate rises from 1.5, fades from 1.7 and is closed at 2.0.
    plate->runAction(Sequence::create(
        {Delay::create(seconds), EaseIn::create(MoveBy::create(0.5f, rise), 3), CallFunction::create(close)}));
    plate->runAction(Sequence::create({Delay::create(seconds + 0.2f), FadeOut::create(0.3f)}));
}

}  // namespace

void GameUtils::addPopupMessage(const std::string& text) {
    const float seconds = readingTime(text);
    if (!enterShownText(text, seconds)) return;
    Label* label = Label::create(FONT_RUBCB_42, text);
    if (label) {
        label->setMaxLineWidth(QKDefine::forDevice(315.3846f, 410.f, 630.7692f));
        label->setTextColor({87, 62, 37, 255});
        label->setAlignment(Label::center);
    }
    addPopupMessage(label, seconds);  // which reports a label that could not be made
}

void GameUtils::addPopupMessage(Node* content, float seconds) {
    if (!content) return qkAssertFailed(__FILE__, __func__, 711, "Content node is null.");
    if (content->getParent()) return qkAssertFailed(__FILE__, __func__, 712, "Content node already has parent.");

    WindowManager* manager = WindowManager::instance();
    Node* plate = makePlate(content);
    manager->addChild(plate, WindowManager::overlayZOrder);
    // The screen centre is converted because the plate's position counts in the manager's space.
    plate->setPosition(manager->convertToNodeSpace(QKDefine::getScreenCenter()));
    runMessage(plate, seconds);
}
