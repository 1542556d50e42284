#pragma once

#include <string>

#include "skeleton/SkeletonNode.h"

// How the views of a battle make their figures and play them. A figure that lacks an animation goes on as it was.
namespace SkeletonPlay {

// Autoreleased, never null, and scaled for this device.
skeleton::SkeletonNode* createFigure(const std::string& jsonFile, const std::string& atlasFile);
skeleton::SkeletonNode* createEffect(const std::string& name);  // of the pair of files with that name in "effects/"

// An effect that takes itself out of its parent when it has played. Null when it has no such animation.
skeleton::SkeletonNode* playAndRemove(skeleton::SkeletonNode* effect, const std::string& animation);

// Cuts short what plays. False when the figure has no such animation.
bool playThenIdle(skeleton::SkeletonNode* figure, const std::string& animation, const std::string& idle);

}  // namespace SkeletonPlay
