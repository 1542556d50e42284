#pragma once

#include <string>

#include "UI/CommonWidgets/ScissorBox/ScissorBox.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"

// Where the fill of a bar lies inside its background, in points.
struct ProgressShift {
    ProgressShift() = default;
    ProgressShift(float left, float right, float vertical, float offset)
        : leftInset(left), rightInset(right), verticalInset(vertical), verticalOffset(offset) {}

    float leftInset = 0;
    float rightInset = 0;
    float verticalInset = 0;   // above, and again below
    float verticalOffset = 0;  // of its centre line, upwards
};

// A horizontal bar of two nine-slices. The fill always has its full width; a scissor box shows the part that is due.
class ProgressScale9x : public engine::Node {
public:
    // All null without a foreground. The background is optional: null, or with a batch an empty name.
    static ProgressScale9x* create(const std::string& atlasName, const std::string& backgroundFrame,
                                   const std::string& foregroundFrame, ProgressShift shift, int zOrder);
    static ProgressScale9x* create(Scale9Sprite* background, Scale9Sprite* foreground, ProgressShift shift, int zOrder);
    static ProgressScale9x* create(QKBatch* batch, const std::string& backgroundFrame,
                                   const std::string& foregroundFrame, ProgressShift shift, int zOrder);
    ~ProgressScale9x() override;
    using Node::init;
    bool init(QKBatch* batch, const std::string& backgroundFrame, const std::string& foregroundFrame,
              ProgressShift insets, int zOrder);
    bool init(Scale9Sprite* back, Scale9Sprite* fill, ProgressShift insets, int zOrder);

    // With an action, the fill starts at an x scale of 0 and the action must bring that back to 1; the sound plays for
    // as long as it runs. It takes the place of an action that is still running.
    void setProgress(float percent, engine::Action* action = nullptr, bool withSound = false);
    float getProgress() const { return progress; }
    void updateProgress(engine::Action* action = nullptr, bool withSound = false);

    void setContentSize(const engine::Size& size) override;
    void setEndingSprite(engine::Node* node, float threshold);  // rides on the fill's edge up to that percentage

private:
    void startFilling(engine::Action* action, bool withSound);
    void stopFilling();
    void stopSound();

    engine::RefPtr<Scale9Sprite> background;  // may be null
    engine::RefPtr<Scale9Sprite> foreground;  // inside the scissor box
    ProgressShift shift;
    float progress = 0;                     // percent, 0 to 100
    engine::RefPtr<ScissorBox> scissorBox;  // null before init()
    int soundId = -1;                       // of the fill's looped sound, while it plays
    engine::RefPtr<engine::Node> endingSprite;
    float endingThreshold = 100;
};
