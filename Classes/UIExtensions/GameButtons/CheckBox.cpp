/*
 * Shows a check mark on a box picture and hides or shows it again on each click. The mark's
 * visibility is itself the checked state, so there is no second flag to keep in step. A click
 * changes the mark first and then calls the listener; setChecked called from code tells no
 * listener.
 */
#include "UIExtensions/GameButtons/CheckBox.h"

#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "engine/Actions.h"

using namespace engine;

CheckBox* CheckBox::create(const std::string& checkFrame, float checkScale, const std::string& boxFrame,
                           float boxScale) {
    return createAutoreleased<CheckBox>(
        [&](CheckBox* box) { return box->init(checkFrame, checkScale, boxFrame, boxScale); });
}

bool CheckBox::init(const std::string& checkFrame, float markScale, const std::string& boxFrame, float boxScale) {
    initWithSprite(interfaceSprite(boxFrame));
    setScale(boxScale);

    checkScale = markScale;
    checkMark = interfaceSprite(checkFrame);
    checkMark->setPosition(getCentre());
    // The mark inherits the scale of the box, so that is divided out: 0.6 on a box of 0.5 gives
    // 1.2 here, seen as 0.6. A box scale of zero would break this.
    checkMark->setScale(checkScale / boxScale);
    addChild(checkMark);
    setCallback(nullptr);  // it toggles also while nobody listens
    return true;
}

void CheckBox::setChecked(bool checked) {
    if (checked == isChecked()) return;
    checkMark->setVisible(checked);
    if (!checked) return;
    const float restingScale = checkScale / getScale();
    // A pop still running would go on changing the scale against the new one.
    checkMark->stopAllActions();
    checkMark->setScale(restingScale * 0.8f);
    checkMark->runAction(
        Sequence::create({ScaleTo::create(0.03f, restingScale * 1.2f), ScaleTo::create(0.03f, restingScale)}));
}

void CheckBox::setCallback(Callback value) {
    checkCallback = std::move(value);
    AButton::setCallback([this](RefCounted*) { toggle(); });
}

void CheckBox::toggle() {
    setChecked(!isChecked());
    if (const Callback listener = checkCallback) listener(this);  // a copy: it may set another one
}
