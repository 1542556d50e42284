/*
 * Looks up its frames by name once, in init, and then shows them in turn. The call manager calls
 * switchFrame at a fixed interval, which hands the next index to setFrame, and that stores it and
 * swaps the picture.
 */
#include "UI/CommonWidgets/MultiFrameIcon/MultiFrameIcon.h"

#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;

MultiFrameIcon* MultiFrameIcon::create(const std::string& atlasName, float period,
                                       const std::vector<std::string>& frameNames) {
    return createAutoreleased<MultiFrameIcon>(
        [&](MultiFrameIcon* icon) { return icon->init(atlasName, period, frameNames); });
}

bool MultiFrameIcon::init(const std::string& atlasName, float seconds, const std::vector<std::string>& frameNames) {
    if (!Sprite::init()) return false;
    period = seconds;
    for (const std::string& name : frameNames) {
        // For a name that the atlas lacks the factory gives its placeholder, which is no frame of the cycle.
        const SpriteFactory::SpriteFrameData found = SpriteFactory::instance()->getSpriteFrameData(atlasName, name);
        if (found.pack && found.frame) frames.pushBack(found.frame);
    }
    if (frameNames.size() > 1) {
        // The interval comes from the number of names, not of frames found: 1.2 s over four names
        // gives steps of 0.3 s, so with one name missing a pass takes 0.9 s.
        QKSingleton<QKCallManager>::instance()->schedule(QKFuncCreate(this, &MultiFrameIcon::switchFrame),
                                                         period / static_cast<float>(frameNames.size()), 0);
    }
    if (!frameNames.empty()) setFrame(0);
    return true;
}

void MultiFrameIcon::setFrame(int index) {
    SpriteFrame* frame = index >= 0 ? frames.at(static_cast<size_t>(index)) : nullptr;
    QK_ASSERT(frame, "no sprite frame with idx " << index);
    if (!frame) return;
    currentFrame = index;
    setSpriteFrame(frame);
}

void MultiFrameIcon::switchFrame(float) {
    // With three frames, 2 is followed by 3 % 3 = 0; the check keeps the divisor from being zero.
    if (!frames.empty()) setFrame((currentFrame + 1) % static_cast<int>(frames.size()));
}
