/*
 * Swaps between two back pictures and slides a pip across them on each click. The current back is
 * the button sprite, and the pip is reported as a part, so setButtonSprite carries it from one
 * back to the other. Clicks and code both go through setValue, but a click alone calls the
 * callback.
 */
#include "UIExtensions/GameButtons/SwitchButton.h"

#include "QK/Screen/QKDefine.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"

using namespace engine;

SwitchButton* SwitchButton::create(std::function<void()> callback) {
    return createAutoreleased<SwitchButton>([&](SwitchButton* button) {
        if (!button->initWithCallback(std::move(callback))) return false;
        button->setValue(true);
        return true;
    });
}

bool SwitchButton::initWithCallback(std::function<void()> callback) {
    onSprite = interfaceSprite("switch_back_on.png");
    offSprite = interfaceSprite("switch_back_off.png");
    pipSprite = interfaceSprite("switch_pip.png");
    initWithSprite(onSprite);
    addChild(pipSprite);
    setScaleOnClick(1);
    setCallbackVoid([this, callback = std::move(callback)] {
        setValue(!value);
        if (callback) callback();
    });
    return true;
}

void SwitchButton::setValue(bool on) {
    value = on;
    Node* back = on ? onSprite : offSprite;
    // Both backs are measured unscaled and shown in the switch's scale, whichever of them was there when that was set.
    back->setScale(1);
    // The back that is taken off stays alive through its member reference, ready for the next
    // change.
    setButtonSprite(back);
    back->setScale(getScaleX(), getScaleY());
    if (!pipSprite->getParent()) addChild(pipSprite);

    const auto shift = static_cast<float>(QKDefine::forDevice(140.0 / 13, 14.0, 280.0 / 13));
    const Size& size = back->getContentSize();
    // The pip is placed in the back's own coordinates: on a back 60 wide with a shift of 14 it
    // stands at 44 when on and at 16 when off.
    pipSprite->setPosition(size.width / 2 + (on ? shift : -shift), size.height / 2);
}
