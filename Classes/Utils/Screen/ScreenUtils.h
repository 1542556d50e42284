#pragma once

#include <string>
#include <vector>

#include "engine/Action.h"
#include "engine/Camera.h"

// The shared helpers that ask the screen or the graphics chip, for the main thread.
namespace GameUtils {

// --- formats: which variant of the downloadable files this device uses. Decided at the first call, when GL is ready.

const std::string& getCompressedBinaryDirName();  // folder of the graphics
const std::string& getPlatformConfigSuffix();     // of the remote configuration
const std::string& getCompressedSFXDirName();
const std::string& getCompressedSFXFileExt();
const std::string& getCompressedMusicFileExt();
const std::vector<std::string>& getAllPossibleCompressedFormats();  // folders of graphics that may lie on the device

void enableMaxFps(bool on);  // 60 frames a second, else 30

// --- forced animation: keeps a few actions moving, by the wall clock, while long work blocks the main loop

void startForceAnimate();
// One action for each node, the latest. One that is not running yet is run on the node.
void addActionToForceAnimation(engine::Node* node, engine::IntervalAction* action);
void forceAnimate();          // steps the actions and draws a frame; nothing unless it was started
void finishForceAnimation();  // forgets all actions

// --- a 3D world seen through a camera. Places on the screen are in points.

// The ray goes from the near plane to the far one through a place counted from the lower-left corner.
void getRayToScreenXy(engine::Ray& ray, const engine::Vec2& point, const engine::Camera& camera);
engine::Vec3 screenXyToWorldXY0(const engine::Vec2& point, const engine::Camera& camera);       // where z is 0
engine::Vec2 getWorldToScreenCenter(const engine::Vec3& place, const engine::Camera& camera);   // from the centre, y up
engine::Vec2 getWorldToBottomLeft(const engine::Vec3& place, const engine::Camera& camera);     // y up
engine::Vec2 getWorldToScreenLeftTop(const engine::Vec3& place, const engine::Camera& camera);  // y down
bool isPointProjectionOutOfScreen(const engine::Vec3& place, const engine::Camera& camera);
// How far away a camera with this field of view (radians) sees the screen as large as it is; wider screens than 3:2 by
// their height.
float getPerspMul(float fieldOfView);

}  // namespace GameUtils
