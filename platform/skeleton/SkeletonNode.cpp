/*
 * Shows a figure as a node: the tracks hold the running animations, the pose holds the state they
 * write, and draw turns that state into textured triangles. update, scheduled by init, advances
 * the tracks on the pose and then reports the events that fired. draw goes through the slots in
 * drawing order and joins neighbours on the same page into one command. The started mark links the
 * two: it tells draw that an animation was set or added since the last update began.
 */
#include "skeleton/SkeletonNode.h"

#include <algorithm>
#include <new>
#include <utility>

#include "engine/Texture.h"

namespace skeleton {
namespace {

// Without data a node gets an empty rig, so the pose has something to refer to and draw finds no
// slots.
std::shared_ptr<const RigData> orEmpty(std::shared_ptr<const RigData> data) {
    static const auto empty = std::make_shared<const RigData>();
    return data ? std::move(data) : empty;
}

uint8_t toByte(float part) { return static_cast<uint8_t>(std::max(0.f, std::min(part, 1.f)) * 255 + 0.5f); }

}  // namespace

SkeletonNode* SkeletonNode::createWithSkeletonDataPtr(std::shared_ptr<const RigData> data) {
    auto* node = new (std::nothrow) SkeletonNode(std::move(data));
    if (!node || !node->init()) {
        delete node;
        return nullptr;
    }
    node->autorelease();
    return node;
}

// The pose keeps a reference to the rig, so data has to be initialised before it and held as long.
// The parameter of the same name is already moved from, hence this->data.
SkeletonNode::SkeletonNode(std::shared_ptr<const RigData> data) : data(orEmpty(std::move(data))), pose(*this->data) {}

bool SkeletonNode::init() {
    if (!Node::init()) return false;
    scheduleUpdate();
    return true;
}

bool SkeletonNode::setSkin(const std::string& name) { return pose.setSkin(name); }

void SkeletonNode::setToSetupPose() {
    pose.setToSetupPose();
    // Brings the world matrices up to date at once, so a bone from findBone is right without
    // waiting for an update.
    pose.computeBones();
}

TrackEntry* SkeletonNode::setAnimation(int track, const std::string& name, bool loop) {
    const Animation* animation = findAnimation(name);
    // Combined with the old value, so an unknown name does not undo the mark of an earlier call.
    started |= animation != nullptr;
    return animation ? tracks.set(track, *animation, loop) : nullptr;
}

TrackEntry* SkeletonNode::addAnimation(int track, const std::string& name, bool loop, float delay) {
    const Animation* animation = findAnimation(name);
    started |= animation != nullptr;
    return animation ? tracks.add(track, *animation, loop, delay) : nullptr;
}

const Animation* SkeletonNode::findAnimation(const std::string& name) const {
    const auto found = data->animations.find(name);
    return found == data->animations.end() ? nullptr : &found->second;
}

const Bone* SkeletonNode::findBone(const std::string& name) const {
    for (const Bone& bone : pose.getBones()) {
        if (bone.name == name) return &bone;
    }
    return nullptr;
}

void SkeletonNode::update(float dt) {
    // Cleared before the listener runs: an animation it starts sets the mark again, and draw then
    // applies it.
    started = false;
    const std::vector<Tracks::Fired> fired = tracks.update(dt, pose);
    if (fired.empty()) return;
    // The listener may drop the last other reference to this node; this one holds it until the
    // loop is done.
    const engine::RefPtr<SkeletonNode> alive(this);
    for (const Tracks::Fired& one : fired) {
        // Taken anew for each event, so a new listener gets the events still left, and an empty
        // one silences them.
        const auto call = listener;  // it may replace itself
        if (call) call(one.entry.get(), one.event);
    }
}

void SkeletonNode::setEventListener(std::function<void(TrackEntry*, const std::string& event)> function) {
    listener = std::move(function);
}

void SkeletonNode::draw(engine::Renderer* renderer, const engine::Mat4& transform, uint32_t flags) {
    // A figure that was made in this frame is first updated in the next one: until then its setup pose would flash up.
    if (std::exchange(started, false)) tracks.apply(pose);
    vertices.clear();
    vertices.reserve(4 * data->slots.size());  // the commands point into it
    size_t used = 0;
    const engine::Color3& tint = getDisplayedColor();
    const float opacity = static_cast<float>(getDisplayedOpacity()) / 255;
    int page = -1;
    for (size_t slot = 0; slot < data->slots.size(); slot++) {
        const Attachment* attachment = pose.getAttachment(slot);
        if (!attachment) continue;
        const engine::Texture* texture = data->pages[static_cast<size_t>(attachment->page)]->texture.get();
        const bool premultiplied = texture && texture->hasPremultipliedAlpha();
        // Slots on pages 0, 0, 1, 0 make three commands, which keeps the drawing order. As page
        // starts at -1, the first attachment always opens one.
        if (attachment->page != page) {
            page = attachment->page;
            if (used == commands.size()) commands.emplace_back();
            // Begins empty at the place of the next vertex; the counts grow with each slot below.
            commands[used++].init(getGlobalZOrder(), texture ? texture->getName() : 0, getGLProgramState(),
                                  premultiplied ? engine::BlendFunc::premultiplied() : engine::BlendFunc::plain(),
                                  {vertices.data() + vertices.size(), engine::Quad::indices, 0, 0}, transform, flags);
        }
        const Color& color = pose.getColor(slot);
        // With premultiplied alpha the colours carry it too: white at alpha 0.5 gives 128 in each
        // colour byte instead of 255.
        const float alpha = color[3] * opacity, strength = premultiplied ? alpha / 255 : 1.f / 255;
        const Bone& bone = pose.getBones()[static_cast<size_t>(data->slots[slot].bone)];
        engine::Vertex vertex;
        vertex.r = toByte(color[0] * tint.r * strength);
        vertex.g = toByte(color[1] * tint.g * strength);
        vertex.b = toByte(color[2] * tint.b * strength);
        vertex.a = toByte(alpha);
        for (const Attachment::Corner& corner : attachment->corners) {
            vertex.x = bone.a * corner.x + bone.c * corner.y + bone.worldX;
            vertex.y = bone.b * corner.x + bone.d * corner.y + bone.worldY;
            vertex.u = corner.u;
            vertex.v = corner.v;
            vertices.push_back(vertex);
        }
        commands[used - 1].triangles.vertCount += 4;
        commands[used - 1].triangles.indexCount += 6;
    }
    // Handed over only now, since emplace_back above can move the commands. Those beyond used are
    // left from an earlier draw and stay out.
    for (size_t i = 0; i < used; i++) renderer->addCommand(&commands[i]);
}

}  // namespace skeleton
