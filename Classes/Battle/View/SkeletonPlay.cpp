/*
 * Creates skeleton figures at the device's scale and plays a single animation on track 0, after
 * which the figure either leaves its parent or goes over to a looping idle.
 */
#include "Battle/View/SkeletonPlay.h"

#include "Battle/View/BattleViewMath.h"
#include "UIExtensions/SpineFactory/SpineFactory.h"
#include "engine/Actions.h"

using namespace engine;
using skeleton::SkeletonNode;

namespace SkeletonPlay {

SkeletonNode* createFigure(const std::string& jsonFile, const std::string& atlasFile) {
    SkeletonNode* figure = SpineFactory::crSkeleton(BattleViewMath::skeletonGroup, jsonFile, atlasFile);
    figure->setScale(BattleViewMath::deviceScale());
    return figure;
}

SkeletonNode* createEffect(const std::string& name) {
    return createFigure("effects/" + name + ".json", "effects/" + name + ".txt.atlas");
}

SkeletonNode* playAndRemove(SkeletonNode* effect, const std::string& animation) {
    const skeleton::TrackEntry* entry = effect->setAnimation(0, animation, false);
    // The caller gets null and has nothing to add to the scene.
    if (!entry) return nullptr;
    // The effect carries its own timer, so whoever adds it needn't keep track of it.
    effect->runAction(Sequence::create({Delay::create(entry->duration), RemoveSelf::create()}));
    return effect;
}

bool playThenIdle(SkeletonNode* figure, const std::string& animation, const std::string& idle) {
    const skeleton::TrackEntry* entry = figure->setAnimation(0, animation, false);
    // Queued behind the first animation, with its duration as the delay.
    if (entry) figure->addAnimation(0, idle, true, entry->duration);
    return entry != nullptr;
}

}  // namespace SkeletonPlay
