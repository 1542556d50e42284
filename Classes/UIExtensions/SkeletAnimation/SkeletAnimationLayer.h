#pragma once

#include "UIExtensions/SkeletAnimation/FlashAnimation.h"

class QKLazySprite;
class SkeletAnimation;

// Plays one layer of a frame animation on one sprite. Its player makes and steps it; it is of no use after the player.
class SkeletAnimationLayer {
public:
    // Sprite and name are null for a layer without a graphic, which never advances.
    SkeletAnimationLayer(const FlashLayer& fileLayer, QKLazySprite* sprite, const char* graphicName)
        : fileLayer(fileLayer), graphicName(graphicName), sprite(sprite) {}
    SkeletAnimationLayer();  // not to be used: logs an error
    virtual ~SkeletAnimationLayer() = default;

    void setOwner(const SkeletAnimation* player) { owner = player; }
    void setMirrored(bool value) { mirrored = value; }  // from the next frame on

    void playFrame(int step);      // shows the current frame and moves on
    void setCurrentFrame(int n);   // shows that frame and moves on by one, stopped or not
    void updateForCurrentFrame();  // only shows it
    void stop() { stopped = true; }
    void reloadAnimation();  // rewinds without showing
    void resetCurrentFrame() { reloadAnimation(); }
    void hideLayer();
    void showLayer();

    int getCurrentFrame() const { return currentFrame; }
    int layerLength() const { return fileLayer.frameCount; }
    bool isAnimationDone() const { return currentFrame >= layerLength(); }
    bool isStopped() const { return stopped; }
    const char* getGraphicName() const { return graphicName; }

private:
    void advance(int step);

    FlashLayer fileLayer;
    const char* graphicName = nullptr;  // in the file's bytes
    QKLazySprite* sprite = nullptr;     // the batch's
    const SkeletAnimation* owner = nullptr;
    int currentFrame = 0;  // the next one to show
    bool stopped = false;
    bool mirrored = false;
};
