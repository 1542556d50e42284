#pragma once

#include <memory>
#include <string>

#include "skeleton/Rig.h"

// Reads the two files of a figure. Their content may come from anywhere: what is wrong gives null and a reason.
//
// An atlas is a text. Each page begins after an empty line (or at the start) with the file of its picture and has a
// "size: width, height". Its regions follow, each a name and then lines "rotate: true", "xy: 2, 2", "size: 20, 10",
// "orig: 24, 12", "offset: 1, 0"; only xy and size must be there. Other lines with a colon are ignored.
//
// A rig is a JSON object:
//   bones       [{name, parent, x, y, rotation, scaleX, scaleY}], parents first
//   slots       [{name, bone, attachment, color "rrggbbaa"}], in drawing order
//   skins       {skin: {slot: {attachment: {x, y, rotation, scaleX, scaleY, width, height, path}}}}; the path names the
//               region, if the attachment's own name does not
//   events      {name: {}}
//   animations  {name: {bones: {bone: {rotate [{angle}], translate [{x, y}], scale [{x, y}]}},
//                       slots: {slot: {attachment [{name}], color [{color}]}}, events [{name}]}}
// Each key has a time in seconds and may have a curve: "stepped" or the four numbers of a Bézier curve's inner points.
// Angles go the short way from key to key. Everything else is ignored.
namespace skeleton {

std::unique_ptr<Atlas> readAtlas(const std::string& text, std::string& error);
std::unique_ptr<RigData> readRig(const std::string& json, const Atlas& atlas, float scale, std::string& error);

}  // namespace skeleton
