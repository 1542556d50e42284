#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "QK/QKCallManager/QKFunctor.h"
#include "UIExtensions/QKBatch/QKBatch.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimationData.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimationLayer.h"

// Plays the frame animations of one folder: its file "lib.bin", with the pictures of its atlas "lib". One animation
// shows at a time, one frame for each tick of SkeletAnimationTicker, whether or not the player is in the scene.
class SkeletAnimation : public engine::Node, public QKCallableProtocol {
public:
    using Layers = std::vector<std::shared_ptr<SkeletAnimationLayer>>;  // from the lowest up
    using LayerMap = std::unordered_map<std::string, Layers>;           // by animation
    using Anchors = std::unordered_map<std::string, engine::Vec2>;      // by graphic

    // Null when the folder has no "lib.bin". The sprites go into the batch; without one, into the player.
    static SkeletAnimation* create(const std::string& folder, bool flag, QKBatch* batch);
    SkeletAnimation();
    ~SkeletAnimation() override;
    bool initWithName(const std::string& folder, bool flag);
    void loadGraphic(const std::string& folder);
    void addAnimation(const FlashAnimation& animation, const Anchors& anchors);

    // A folder's file is read once, and its data is never freed.
    static bool checkName(const std::string& folder);               // whether the file is there
    SkeletAnimationData* loadAnimation(const std::string& folder);  // past the cache; null without the file
    static void addSkeletAnimationDataToCache(const std::string& folder, SkeletAnimationData* data);

    // Shows the first frame at once; a loop of that name just goes on. An animation of one frame stands still and never
    // completes. The completion may do anything, also destroy this player; without one, an earlier one stays.
    void playAnimation(const std::string& name, bool once, QKFunctorT<void> onComplete);
    void setupCallback() { completion = pendingCompletion; }
    void resetCompleteCallbacks();
    void restartAnimation();                      // from the next tick on
    void restartCache() { animationId.clear(); }  // the next playAnimation starts anew, whatever plays
    void seekToFrame(int n);
    void seekToEndOfAnim();
    void hideCurrentAnimation();
    void showCurrentAnimation();
    void hideAllAnimations();

    virtual std::string getAnimationId() const { return animationId; }
    virtual SkeletAnimationData* getAnimationData() const { return data; }
    virtual void setAnimationData(SkeletAnimationData* value) { data = value; }
    virtual int getSkipFramesCount() const { return skipFramesCount; }
    virtual void setSkipFramesCount(int count) { skipFramesCount = count; }  // after each one that is shown
    void setKeepAfterEnd(bool keep) { keepAfterEnd = keep; }
    bool isUpdateAnimationSprites() const { return updateAnimationSprites; }
    void setIsUpdateAnimationSprites(bool update) { updateAnimationSprites = update; }  // off: only frame 0 shows
    bool getFlipX() const { return flip == Flip::Mirrored; }
    void setFlipX(bool mirrored);  // a change costs one step for each animation of the file
    void setAllowToDestroyLazySpites(bool allow) { batch->setAllowToDestroyLazySpites(allow); }

    bool haveAnimation(const std::string& name) const { return layerMap.count(name); }
    SkeletAnimationLayer* getLayer(const std::string& name, const std::string& graphicName) const;  // or null
    LayerMap getLayersContainer() const { return layerMap; }
    // Of the current animation.
    int getLongestLayerFramesCount() const;
    int getShortestLayerFramesCount() const;
    virtual engine::Rect frame() const;  // its origin is its centre
    virtual engine::Rect getScaledFrame() const;

    void animate();                        // one step
    void removeFromAnimationScheduller();  // for good

private:
    enum class Flip { NeverSet, Mirrored, Plain };

    inline static const Layers noLayers;

    void complete();

    engine::RefPtr<engine::Node> batchHolder;  // our child; the parent of our own batch and of its sprites
    engine::RefPtr<QKBatch> batch;             // owns the layers' sprites
    SkeletAnimationData* data = nullptr;       // the cache's
    LayerMap layerMap;
    std::unordered_map<std::string, engine::Rect> frameRects;  // by animation, not mirrored
    bool creationFlag = false;                                 // has no effect

    // The current animation.
    std::string animationId;
    const Layers* currentLayers = &noLayers;  // in layerMap, once something was played
    bool playOnce = false;
    bool frozen = false;
    size_t finishedLayers = 0;  // in this pass
    int longestLayerFrames = 0;
    QKFunctorT<void> completion;
    QKFunctorT<void> pendingCompletion;  // becomes the completion a moment after playAnimation

    int skipFramesCount = 0;
    bool keepAfterEnd = false;
    bool updateAnimationSprites = true;
    Flip flip = Flip::NeverSet;
};
