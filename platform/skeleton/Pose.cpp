/*
 * Turns a rig, an animation and a time into the state of a figure at that moment. apply writes the
 * animated values into the bones' local places and the slots, reckoned from the rig's setup values
 * and not from the pose's current ones. The world matrices lag behind until computeBones runs, so
 * it has to follow the last change and come before anything reads them. The chosen skin is a
 * pointer into the rig, which is only read here.
 */
#include "skeleton/Pose.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace skeleton {
namespace {

// The last key that is not later than the time; null before the first one.
template <class Key>
const Key* keyAt(const std::vector<Key>& keys, float time) {
    // With equal times the last of the keys wins, since upper_bound stops at the first one that is
    // later.
    const auto next =
        std::upper_bound(keys.begin(), keys.end(), time, [](float time, const Key& key) { return time < key.time; });
    return next == keys.begin() ? nullptr : &*std::prev(next);
}

std::array<float, 4> valueAt(const Timeline& timeline, const Timeline::Key& key, float time) {
    // Nothing follows the last key, so its value holds from then on. For any other key that keyAt
    // found, the next one is later than the time, so the division below is never by zero.
    if (&key == &timeline.keys.back()) return key.value;
    const Timeline::Key& next = *(&key + 1);
    // Keys at 1 s and 3 s with the values 10 and 20 give, at 2.5 s on a linear curve, part 0.75
    // and the value 17.5.
    const float part = key.curve.at((time - key.time) / (next.time - key.time));
    std::array<float, 4> value;
    for (size_t i = 0; i < value.size(); i++) value[i] = key.value[i] + (next.value[i] - key.value[i]) * part;
    return value;
}

}  // namespace

float Curve::at(float part) const {
    // A stepped curve holds the earlier key's value until the next key's time, hence 0.
    if (kind != bezier) return kind == linear ? part : 0;
    const auto coordinate = [](float first, float second, float s) {
        const float rest = 1 - s;
        return 3 * rest * rest * s * first + 3 * rest * s * s * second + s * s * s;
    };
    // The curve never runs back in time, so halving finds the place on it.
    float low = 0, high = 1;
    // Fourteen halvings narrow the place down to 1/16384 of the curve.
    for (int i = 0; i < 14; i++) {
        const float middle = (low + high) / 2;
        (coordinate(control[0], control[2], middle) < part ? low : high) = middle;
    }
    return coordinate(control[1], control[3], (low + high) / 2);
}

Pose::Pose(const RigData& rig) : rig(rig), skin(&rig.skins.front()), bones(rig.bones.size()), slots(rig.slots.size()) {
    for (size_t i = 0; i < bones.size(); i++) bones[i].name = rig.bones[i].name;
    setToSetupPose();
    computeBones();
}

void Pose::setToSetupPose() {
    for (size_t i = 0; i < bones.size(); i++) bones[i].local = rig.bones[i].setup;
    for (size_t i = 0; i < slots.size(); i++) slots[i] = {rig.slots[i].attachment, rig.slots[i].color};
}

bool Pose::setSkin(const std::string& name) {
    for (const Skin& candidate : rig.skins) {
        if (candidate.name != name) continue;
        skin = &candidate;
        return true;
    }
    return false;
}

const Attachment* Pose::getAttachment(size_t slot) const {
    // The reader numbers attachments from 0, so a slot with -1 finds nothing in either skin.
    const std::pair<int, int> key(static_cast<int>(slot), slots[slot].attachment);
    for (const Skin* source : {skin, &rig.skins.front()}) {
        const auto found = source->attachments.find(key);
        if (found != source->attachments.end()) return &found->second;
    }
    return nullptr;
}

void Pose::apply(const Animation& animation, float time) {
    for (const Timeline& timeline : animation.timelines) {
        const Timeline::Key* key = keyAt(timeline.keys, time);
        const auto target = static_cast<size_t>(timeline.target);
        if (timeline.kind == Timeline::color) {
            slots[target].color = key ? valueAt(timeline, *key, time) : rig.slots[target].color;
            continue;
        }
        const Placing& setup = rig.bones[target].setup;
        Placing& local = bones[target].local;
        // What leaves the setup value as it is: 1 for a factor, 0 for what is added. Before its
        // first key a timeline thus puts its property back to the setup pose.
        const float none = timeline.kind == Timeline::scale ? 1 : 0;
        const std::array<float, 4> value = key ? valueAt(timeline, *key, time) : std::array<float, 4>{none, none};
        switch (timeline.kind) {
            case Timeline::rotate:
                local.rotation = setup.rotation + value[0];
                break;
            case Timeline::translate:
                local.x = setup.x + value[0];
                local.y = setup.y + value[1];
                break;
            default:
                // Scale multiplies: a setup of 2 with a key of 1.5 gives 3.
                local.scaleX = setup.scaleX * value[0];
                local.scaleY = setup.scaleY * value[1];
        }
    }
    for (const AttachmentTimeline& timeline : animation.attachments) {
        const AttachmentTimeline::Key* key = keyAt(timeline.keys, time);
        const auto slot = static_cast<size_t>(timeline.slot);
        slots[slot].attachment = key ? key->attachment : rig.slots[slot].attachment;
    }
}

void Pose::computeBones() {
    for (size_t i = 0; i < bones.size(); i++) {
        Bone& bone = bones[i];
        const float radians = bone.local.rotation * 0.0174532925f;
        const float sine = std::sin(radians), cosine = std::cos(radians);
        // Rotation times scale: 90 degrees with scaleX 2 and scaleY 1 give a = 0, b = 2, c = -1, d
        // = 0.
        const float a = cosine * bone.local.scaleX, b = sine * bone.local.scaleX;
        const float c = -sine * bone.local.scaleY, d = cosine * bone.local.scaleY;
        const int parentIndex = rig.bones[i].parent;
        const Bone root;
        // Parents stand earlier in the list, so this matrix already comes from the current run. A
        // bone without a parent stands on the identity.
        const Bone& parent = parentIndex < 0 ? root : bones[static_cast<size_t>(parentIndex)];
        bone.worldX = parent.a * bone.local.x + parent.c * bone.local.y + parent.worldX;
        bone.worldY = parent.b * bone.local.x + parent.d * bone.local.y + parent.worldY;
        bone.a = parent.a * a + parent.c * b;
        bone.b = parent.b * a + parent.d * b;
        bone.c = parent.a * c + parent.c * d;
        bone.d = parent.b * c + parent.d * d;
    }
}

}  // namespace skeleton
