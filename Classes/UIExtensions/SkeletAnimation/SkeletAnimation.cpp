/*
 * Turns a folder's animation data into layers, each with at most one sprite, and steps the layers
 * of the current animation. initWithName takes the data from a shared cache or reads the file,
 * registers the player with the ticker and builds the layers of all animations. playAnimation then
 * selects one list of layers and makes the first step itself; later calls of animate move it on
 * until the last layer is done, and then either restart it or complete.
 */
#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"

#include <algorithm>
#include <map>
#include <utility>

#include "Common/Numbers.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "UIExtensions/SkeletAnimation/SkeletAnimationTicker.h"

using namespace engine;

namespace {

constexpr float lift = 20;                // points; of all pictures above the player's origin
constexpr float completionDelay = 0.01f;  // seconds

// By folder, the current one last. Those before it stay: players may still be reading them.
std::map<std::string, std::vector<SkeletAnimationData*>>& dataCache() {
    // Never deleted, so the cache can still be used while static objects are destroyed at exit.
    static auto* cache = new std::map<std::string, std::vector<SkeletAnimationData*>>;
    return *cache;
}

std::string fullPathOf(const std::string& folder) {
    return FileUtils::getInstance()->fullPathForFilename(folder + "/lib.bin");
}

// A layer has one picture: the first that any of its frames names.
int graphicIdOf(const FlashLayer& layer) {
    // A layer may begin with empty frames, so the search goes past them. If all are empty, the
    // layer gets no sprite.
    for (int i = 0; i < layer.frameCount; ++i) {
        const int id = layer.frameAt(i).graphicId;
        if (id != FlashGraphic::none) return id;
    }
    return FlashGraphic::none;
}

bool isShorter(const std::shared_ptr<SkeletAnimationLayer>& a, const std::shared_ptr<SkeletAnimationLayer>& b) {
    return a->layerLength() < b->layerLength();
}

}  // namespace

SkeletAnimation* SkeletAnimation::create(const std::string& folder, bool flag, QKBatch* batch) {
    return createAutoreleased<SkeletAnimation>([&](SkeletAnimation* player) {
        // Set before the init, because loadGraphic makes a batch of its own when it finds none.
        player->batch = batch;
        return player->initWithName(folder, flag);
    });
}

SkeletAnimation::SkeletAnimation() : batchHolder(Node::create()) {
    // Both nodes have to pass colour and opacity on, or a fade of the player would not reach
    // sprites under batchHolder.
    for (Node* node : {static_cast<Node*>(this), batchHolder.get()}) {
        node->setCascadeColorEnabled(true);
        node->setCascadeOpacityEnabled(true);
    }
    batchHolder->setPosition(0, lift);
    Node::addChild(batchHolder);
    SkeletAnimationTicker::instance()->start();
}

SkeletAnimation::~SkeletAnimation() {
    resetCompleteCallbacks();
    // This also runs for a player that was never added to the ticker, as after a failed
    // initWithName.
    removeFromAnimationScheduller();
}

bool SkeletAnimation::initWithName(const std::string& folder, bool flag) {
    if (const auto cached = dataCache().find(folder); cached != dataCache().end()) {
        data = cached->second.back();
    } else if (loadAnimation(folder)) {
        // Only data whose file was found is cached, so the next create looks again for a missing
        // one.
        addSkeletAnimationDataToCache(folder, data);
    }
    if (!data) return false;
    SkeletAnimationTicker::instance()->add(this);
    creationFlag = flag;
    loadGraphic(folder);
    return true;
}

void SkeletAnimation::loadGraphic(const std::string& folder) {
    Anchors anchors;
    for (const FlashGraphic& graphic : data->getGraphics()) anchors[graphic.name] = graphic.anchor;
    if (!batch) {
        size_t capacity = anchors.size();
        for (const auto& animation : data->getAnimations()) capacity += animation->layers.size();
        // Room for every named graphic and every layer: 10 graphics and 3 animations of 4 layers
        // make 10 + 12 = 22. A sum of 1 is raised to 2.
        batch = QKBatch::create(batchHolder, folder + "/lib", capacity == 1 ? 2 : static_cast<int>(capacity));
        batch->switchBatching(false);
    }
    for (const auto& animation : data->getAnimations()) addAnimation(*animation, anchors);
}

void SkeletAnimation::addAnimation(const FlashAnimation& animation, const Anchors& anchors) {
    // The data's x and y are taken as the top left corner, and the stored origin is the centre,
    // raised like the sprites. With x -50, y 80, width 100 and height 80, it is (0, 80 - 40 + 20)
    // = (0, 60).
    frameRects[animation.name] = {animation.x + animation.width * 0.5f, animation.y - animation.height * 0.5f + lift,
                                  animation.width, animation.height};
    Layers& layers = layerMap[animation.name];
    int z = 0;
    for (const FlashLayer& fileLayer : animation.layers) {
        const int id = graphicIdOf(fileLayer);
        const char* graphicName = id == FlashGraphic::none ? nullptr : data->getSpriteNameForId(id);
        // A layer without a picture, or with an id that has no name, still becomes a
        // SkeletAnimationLayer with a null sprite: its length counts in the pass, and it takes up
        // a z.
        QKLazySprite* sprite = graphicName ? batch->addLazySprite(std::string(graphicName) + ".png", 0) : nullptr;
        if (sprite) {
            const auto anchor = anchors.find(graphicName);
            sprite->setIgnoreThisInInterfaceServer(true);
            sprite->setAnchorPoint(anchor == anchors.end() ? Vec2() : anchor->second);
            sprite->setZOrder(z);
        }
        layers.push_back(std::make_shared<SkeletAnimationLayer>(fileLayer, sprite, graphicName));
        layers.back()->setOwner(this);
        ++z;
    }
}

// The file.

bool SkeletAnimation::checkName(const std::string& folder) { return !fullPathOf(folder).empty(); }

SkeletAnimationData* SkeletAnimation::loadAnimation(const std::string& folder) {
    if (!checkName(folder)) return nullptr;
    data = new SkeletAnimationData;
    data->create(fullPathOf(folder));
    return data;
}

void SkeletAnimation::addSkeletAnimationDataToCache(const std::string& folder, SkeletAnimationData* data) {
    dataCache()[folder].push_back(data);
}

// Playing.

void SkeletAnimation::playAnimation(const std::string& name, bool once, QKFunctorT<void> onComplete) {
    const auto found = layerMap.find(name);
    if (found == layerMap.end()) {
        return QKLog::logError(__FILE__, __func__, __LINE__, "Animaiton id " + name + " not found");
    }
    // A one-shot of the same name starts over instead. When a loop goes on, the new onComplete is
    // not taken over either.
    if (name == animationId && !playOnce) return;

    const RefPtr<Node> kept(this);  // the first step may be the last
    // Has to come before currentLayers changes, since it hides the layers of the animation that is
    // leaving.
    hideCurrentAnimation();
    playOnce = once;
    pendingCompletion = std::move(onComplete);
    // setupCallback copies it into completion only after the delay. Until then, complete still
    // finds the earlier one, if there is any.
    if (pendingCompletion) {
        QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &SkeletAnimation::setupCallback),
                                                        completionDelay);
    }
    animationId = name;
    // The address stays good when the map grows, as unordered_map does not move its elements.
    // Erasing the entry would leave it dangling.
    currentLayers = &found->second;
    // The order matters: this clears frozen, without which animate would do nothing; animate
    // compares layers with longestLayerFrames; and freezing comes last, so that a single frame is
    // still shown once.
    restartAnimation();
    longestLayerFrames = getLongestLayerFramesCount();
    animate();
    if (longestLayerFrames == 1) frozen = true;
}

void SkeletAnimation::resetCompleteCallbacks() {
    pendingCompletion = {};
    completion = {};
}

void SkeletAnimation::restartAnimation() {
    frozen = false;
    finishedLayers = 0;
    for (const auto& layer : *currentLayers) layer->reloadAnimation();
}

// Before the first playAnimation, currentLayers is the empty noLayers, never null, so loops like
// this one simply do nothing.
void SkeletAnimation::seekToFrame(int n) {
    for (const auto& layer : *currentLayers) layer->setCurrentFrame(n);
}

void SkeletAnimation::seekToEndOfAnim() {
    // Each layer goes to its own last frame: 11 for a length of 12. The lower bound keeps a length
    // of 0 from giving -1.
    for (const auto& layer : *currentLayers) layer->setCurrentFrame(std::max(layer->layerLength() - 1, 0));
}

void SkeletAnimation::hideCurrentAnimation() {
    if (animationId.empty()) return;
    for (const auto& layer : *currentLayers) layer->hideLayer();
}

void SkeletAnimation::showCurrentAnimation() {
    if (animationId.empty()) return;
    for (const auto& layer : *currentLayers) layer->showLayer();
}

void SkeletAnimation::hideAllAnimations() {
    for (const auto& [name, layers] : layerMap) {
        for (const auto& layer : layers) layer->hideLayer();
    }
}

void SkeletAnimation::setFlipX(bool mirrored) {
    const Flip wanted = mirrored ? Flip::Mirrored : Flip::Plain;
    // flip starts as NeverSet, which equals neither value, so the first call takes effect even
    // with false.
    if (flip == wanted) return;
    flip = wanted;
    const RefPtr<Node> kept(this);  // any of the steps may be the last
    // Lifted for the steps below, as animate returns at once while frozen and a still picture
    // would not be redrawn.
    const bool wasFrozen = std::exchange(frozen, false);
    for (const auto& [name, layers] : layerMap) {
        for (const auto& layer : layers) layer->setMirrored(getFlipX());  // a completion may have flipped us back
        animate();
    }
    frozen = wasFrozen;
}

void SkeletAnimation::animate() {
    if (frozen) return;
    // All ends first: so a loop shows its first frame in the very step that finds it over.
    for (const auto& layer : *currentLayers) {
        // A stopped layer has been counted already; counting it again would end the pass too
        // early.
        if (!layer->isAnimationDone() || layer->isStopped()) continue;
        layer->stop();
        // Shorter layers vanish as they end, while the longest stay until the pass is over.
        if (layer->layerLength() < longestLayerFrames) layer->hideLayer();
        // With layers of 5 and 12 frames, the count is 1 after the short one ends and 2 after the
        // long one, and only then is the pass over.
        if (++finishedLayers < currentLayers->size()) continue;
        // Nothing may follow this call: the completion may have destroyed the player or switched
        // currentLayers.
        if (playOnce) return complete();
        restartAnimation();
    }
    for (const auto& layer : *currentLayers) layer->playFrame(toInt(skipFramesCount + 1.0));
}

void SkeletAnimation::complete() {
    // Hidden before the completion runs, because an animation started there would be the current
    // one and would be hidden in its place.
    if (!keepAfterEnd) hideCurrentAnimation();
    const RefPtr<Node> kept(this);
    std::exchange(completion, {}).call();  // taken out first: it may start an animation that ends at once
}

void SkeletAnimation::removeFromAnimationScheduller() { SkeletAnimationTicker::instance()->remove(this, layerMap); }

// Questions.

SkeletAnimationLayer* SkeletAnimation::getLayer(const std::string& name, const std::string& graphicName) const {
    const auto found = layerMap.find(name);
    if (found == layerMap.end()) return nullptr;
    for (const auto& layer : found->second) {
        // A layer without a picture has a null name, which must not be compared with a string. Of
        // several layers with the same graphic, the lowest is given.
        if (layer->getGraphicName() && layer->getGraphicName() == graphicName) return layer.get();
    }
    return nullptr;
}

int SkeletAnimation::getLongestLayerFramesCount() const {
    if (currentLayers == &noLayers) return 0;
    if (!haveAnimation(animationId)) {
        QKLog::logError(__FILE__, __func__, __LINE__, "animationId not valid: " + animationId);
        return 0;
    }
    // An animation without layers counts as one frame, so playAnimation freezes it.
    if (currentLayers->empty()) return 1;
    return (*std::max_element(currentLayers->begin(), currentLayers->end(), isShorter))->layerLength();
}

int SkeletAnimation::getShortestLayerFramesCount() const {
    if (currentLayers == &noLayers) return 0;
    // Unlike the longest count, this treats an animation without layers as an error, since there
    // is no element to take the minimum of.
    if (!haveAnimation(animationId) || currentLayers->empty()) {
        QKLog::logError(__FILE__, __func__, __LINE__, "animationId not valid: " + animationId);
        return 0;
    }
    return (*std::min_element(currentLayers->begin(), currentLayers->end(), isShorter))->layerLength();
}

Rect SkeletAnimation::frame() const {
    const auto found = frameRects.find(animationId);
    if (found == frameRects.end()) return {};
    Rect rect = found->second;
    // Mirroring happens about the player's origin, so only the centre's x changes sign: 30 becomes
    // -30, and the size stays.
    if (getFlipX()) rect.origin.x = -rect.origin.x;
    return rect;
}

Rect SkeletAnimation::getScaledFrame() const {
    const Rect rect = frame();
    // The centre is scaled along with the size, as it is measured from the player's origin: (0,
    // 60) with 100 x 80 at scale 0.5 gives (0, 30) with 50 x 40.
    return {rect.origin * getScale(), rect.size * getScale()};
}
