#pragma once

#include <string>
#include <vector>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Sprite.h"

// A sprite that shows frames of one atlas in turn for as long as it lives, also while hidden or off the scene.
class MultiFrameIcon : public engine::Sprite, public QKCallableProtocol {
public:
    // The period is the time of one pass through the names, in seconds.
    static MultiFrameIcon* create(const std::string& atlasName, float period,
                                  const std::vector<std::string>& frameNames);
    using Sprite::init;
    bool init(const std::string& atlasName, float period, const std::vector<std::string>& frameNames);

    void setFrame(int index);  // one that isn't there is reported
    void switchFrame(float elapsed);

private:
    float period = 0;
    engine::RefVector<engine::SpriteFrame> frames;  // those that were found
    int currentFrame = 0;
};
