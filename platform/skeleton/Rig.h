#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace engine {
class Texture;
}

// A figure of bones as its files describe it: read once, then shared by every node that shows it and never changed.
// Lengths are points, y up; angles are degrees, counter-clockwise.
namespace skeleton {

constexpr size_t MOST_SLOTS = 4096;  // of a figure, which is drawn with 16-bit indices

using Color = std::array<float, 4>;  // red, green, blue, alpha from 0 to 1

struct Placing {
    float x = 0, y = 0, rotation = 0, scaleX = 1, scaleY = 1;
};

// One picture of an atlas.
struct Page {
    std::string file;  // beside the atlas
    int width = 0, height = 0;
    std::shared_ptr<engine::Texture> texture;  // null until a loader binds it
};

// A piece of a page. What is empty around the original picture was cut off.
struct Region {
    std::string name;
    int page = 0;
    int x = 0, y = 0;           // pixels from the page's upper left corner
    int width = 0, height = 0;  // of the piece when it stands upright
    bool rotated = false;       // lies in the page turned by 90 degrees clockwise: covers height x width pixels
    int originalWidth = 0, originalHeight = 0;
    int offsetX = 0, offsetY = 0;  // cut off on the left and below
};

struct Atlas {
    std::vector<std::shared_ptr<Page>> pages;
    std::map<std::string, Region> regions;
};

// A piece of picture that a slot can show, placed on the slot's bone.
struct Attachment {
    struct Corner {
        float x, y;  // on the bone
        float u, v;  // in the page, v down
    };
    int page = 0;
    std::array<Corner, 4> corners{};  // upper left, lower left, upper right, lower right
};

struct BoneData {
    std::string name;
    int parent = -1;  // comes before its children; -1: the root
    Placing setup;    // on the parent
};

// Attachments have numbers instead of names; -1 shows nothing.
struct SlotData {
    std::string name;
    int bone = 0;
    int attachment = -1;
    Color color{1, 1, 1, 1};
};

struct Skin {
    std::string name;
    std::map<std::pair<int, int>, Attachment> attachments;  // by slot and number
};

// How a value moves from one key to the next.
struct Curve {
    enum Kind { linear, stepped, bezier } kind = linear;
    std::array<float, 4> control{};  // two points between (0,0) and (1,1)

    float at(float part) const;  // 0 to 1 in time gives 0 to 1 in value
};

// Changes one property of a bone or slot, relative to the setup pose but for colours.
struct Timeline {
    enum Kind { rotate, translate, scale, color } kind = rotate;
    struct Key {
        float time = 0;
        std::array<float, 4> value{};  // the angle, x and y, or a colour
        Curve curve;
    };
    int target = 0;         // bone; for colours, slot
    std::vector<Key> keys;  // by time, never empty
};

struct AttachmentTimeline {
    struct Key {
        float time = 0;
        int attachment = -1;
    };
    int slot = 0;
    std::vector<Key> keys;  // by time, never empty
};

struct EventKey {
    float time = 0;
    std::string name;
};

struct Animation {
    std::string name;
    float duration = 0;  // seconds: the time of the last key
    std::vector<Timeline> timelines;
    std::vector<AttachmentTimeline> attachments;
    std::vector<EventKey> events;  // by time
};

struct RigData {
    std::vector<std::shared_ptr<Page>> pages;
    std::vector<BoneData> bones;
    std::vector<SlotData> slots;               // in drawing order
    std::vector<Skin> skins{{"default", {}}};  // what another skin lacks is taken from this first one
    std::map<std::string, Animation> animations;
};

}  // namespace skeleton
