/*
 * Draws a horizontal bar by clipping a full-width fill to the share that is due. setProgress,
 * setContentSize and setEndingSprite end in updateProgress, which lays out the clip box, the fill
 * and the ending sprite from the stored progress and the current size. An action, if given,
 * animates the fill's x scale inside the box, and a looped sound may accompany it; stopFilling
 * ends both.
 */
#include "UI/CommonWidgets/ProgressScale9x/ProgressScale9x.h"

#include <algorithm>

#include "Sound/SoundManager.h"
#include "engine/Actions.h"

using namespace engine;

namespace {

constexpr float full = 100;
constexpr int fillAboveBackground = 5;
constexpr int endingZOrder = 100;
constexpr int fillingTag = 1;  // of the foreground's action

}  // namespace

ProgressScale9x* ProgressScale9x::create(const std::string& atlasName, const std::string& backgroundFrame,
                                         const std::string& foregroundFrame, ProgressShift shift, int zOrder) {
    Scale9Sprite* back = Scale9Sprite::create(atlasName, backgroundFrame, 0.f);
    return create(back, Scale9Sprite::create(atlasName, foregroundFrame, 0.f), shift, zOrder);
}

ProgressScale9x* ProgressScale9x::create(Scale9Sprite* background, Scale9Sprite* foreground, ProgressShift shift,
                                         int zOrder) {
    return createAutoreleased<ProgressScale9x>(
        [&](ProgressScale9x* bar) { return bar->init(background, foreground, shift, zOrder); });
}

ProgressScale9x* ProgressScale9x::create(QKBatch* batch, const std::string& backgroundFrame,
                                         const std::string& foregroundFrame, ProgressShift shift, int zOrder) {
    return createAutoreleased<ProgressScale9x>(
        [&](ProgressScale9x* bar) { return bar->init(batch, backgroundFrame, foregroundFrame, shift, zOrder); });
}

// The looped sound would outlast the bar, and the action's last step refers to the bar, so both
// are ended here.
ProgressScale9x::~ProgressScale9x() { stopFilling(); }

bool ProgressScale9x::init(QKBatch* batch, const std::string& backgroundFrame, const std::string& foregroundFrame,
                           ProgressShift insets, int zOrder) {
    Scale9Sprite* back = backgroundFrame.empty() ? nullptr : Scale9Sprite::create(batch, backgroundFrame);
    Scale9Sprite* fill = Scale9Sprite::create(batch, foregroundFrame);
    if (fill) fill->setCascadeOpacityEnabled(true);
    return init(back, fill, insets, zOrder);
}

bool ProgressScale9x::init(Scale9Sprite* back, Scale9Sprite* fill, ProgressShift insets, int zOrder) {
    if (!fill) return false;
    background = back;
    foreground = fill;
    shift = insets;
    setCascadeOpacityEnabled(true);
    setCascadeColorEnabled(true);
    if (background) addChild(background, zOrder);

    scissorBox = ScissorBox::create();
    scissorBox->setAnchorPoint({0, 0});
    addChild(scissorBox, zOrder + fillAboveBackground);
    foreground->setAnchorPoint({0, 0.5f});
    scissorBox->addChild(foreground);

    // A copy, since without a background the size comes from the fill, which setContentSize then
    // resizes. That call runs the first layout, so the box and the fill must be in place by now.
    const Size size = (background ? background : foreground)->getContentSize();
    setContentSize(size);
    setAnchorPoint({0.5f, 0.5f});
    return true;
}

void ProgressScale9x::setProgress(float percent, Action* action, bool withSound) {
    progress = percent > 0 ? std::min(percent, full) : 0;  // NaN gives 0
    updateProgress(action, withSound);
}

void ProgressScale9x::updateProgress(Action* action, bool withSound) {
    if (!scissorBox) return;
    const Size& size = getContentSize();
    const float innerWidth = size.width - shift.leftInset - shift.rightInset;
    // A width of 200 with insets of 10 on both sides leaves 180; at 50 percent 90 of it are
    // filled, and the box below gets a width of 180, half of it left of the start.
    const float filled = progress * innerWidth / full;
    foreground->setWidth(innerWidth);

    // The box clips around its position, where the fill begins: only its right half has anything to show.
    const Vec2 start(shift.leftInset, size.height * 0.5f + shift.verticalOffset);
    scissorBox->setPosition(start);
    scissorBox->setContentSize({2 * filled, foreground->getContentSize().height});

    if (action) startFilling(action, withSound);
    if (endingSprite) {
        endingSprite->setPosition(start + Vec2(filled, 0));
        endingSprite->setVisible(progress <= endingThreshold);
    }
}

void ProgressScale9x::setContentSize(const Size& size) {
    Node::setContentSize(size);
    if (background) {
        background->setContentSize(size);
        background->setPosition(size.width / 2, size.height / 2);
    }
    // The inset counts twice: a bar 30 high with an inset of 4 has a fill 22 high.
    if (foreground) foreground->setHeight(size.height - 2 * shift.verticalInset);
    // No action is passed, so one that is still running goes on through the resize.
    updateProgress();
}

void ProgressScale9x::setEndingSprite(Node* node, float threshold) {
    endingSprite = node;
    endingThreshold = threshold;
    if (node) addChild(node, endingZOrder);
    updateProgress();
}

void ProgressScale9x::startFilling(Action* action, bool withSound) {
    std::vector<Action*> steps{action};
    if (withSound) steps.push_back(CallFunction::create([this] { stopSound(); }));
    Sequence* filling = Sequence::create(steps);
    filling->setTag(fillingTag);

    // Must come before the new sound starts: stopFilling stops whatever soundId holds, and removes
    // by tag the earlier fill, whose last step could otherwise silence the new sound.
    stopFilling();
    if (withSound) soundId = SoundManager::instance()->playEffect("/UI/victory/xp_loop", true, false);
    foreground->setScaleX(0);
    foreground->runAction(filling);
}

void ProgressScale9x::stopFilling() {
    // Removing the sequence also drops its closing stopSound step, so the sound has to be stopped
    // separately.
    if (foreground) foreground->stopActionByTag(fillingTag);
    stopSound();
}

void ProgressScale9x::stopSound() {
    if (soundId == SoundManager::noSound) return;
    SoundManager::instance()->stopEffect(soundId);
    soundId = SoundManager::noSound;
}
