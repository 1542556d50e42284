/*
 * Turns the texts of an atlas and a rig into data that the pose can index without checks, or into
 * null and a reason. readAtlas walks its text line by line and stores a region once the next one,
 * an empty line or the end shows it complete. readRig parses the JSON and hands it to a RigReader,
 * which replaces names by numbers as it goes; so bones are read before slots, slots before skins,
 * and animations last. The atlas has to be read first, since attachments take their page and
 * texture coordinates from its regions. Faults found on the way throw Broken, which the two public
 * functions catch.
 */
#include "skeleton/Reader.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <set>
#include <tuple>
#include <utility>

#include "skeleton/Json.h"

namespace skeleton {
namespace {

// Also keeps the sums of position and size in finish small: at most 32768, far inside an int.
constexpr int LARGEST_PAGE = 16384;  // pixels

// "12, 34"
std::pair<int, int> twoNumbers(const std::string& text) {
    int numbers[2] = {};
    const char* at = text.data();
    const char* const end = at + text.size();
    for (int& number : numbers) {
        while (at != end && (*at == ' ' || *at == ',')) at++;
        const auto [stop, error] = std::from_chars(at, end, number);
        // A missing second number ends here too, since from_chars reports an error for an empty
        // rest.
        if (error != std::errc() || number < 0 || number > LARGEST_PAGE) throw Broken{"bad numbers \"" + text + '"'};
        at = stop;
    }
    return {numbers[0], numbers[1]};
}

std::string trimmed(const std::string& line) {
    const size_t first = line.find_first_not_of(" \t\r");
    return first == std::string::npos ? "" : line.substr(first, line.find_last_not_of(" \t\r") - first + 1);
}

// Checks a completed region and files it under the last page. It must run before the next page is
// added, as it takes pages.back() for the region's own. A region without a name stands for none
// and is skipped; of two with the same name the first stays.
void finish(Region region, Atlas& atlas) {
    if (region.name.empty()) return;
    const Page& page = *atlas.pages.back();
    // A rotated region of 20 x 10 covers 10 pixels across and 20 down.
    const int wide = region.rotated ? region.height : region.width;
    const int high = region.rotated ? region.width : region.height;
    if (region.x + wide > page.width || region.y + high > page.height) {
        throw Broken{"region \"" + region.name + "\" leaves its page"};
    }
    // Without an original size nothing counts as cut off, and the region's own size is taken.
    if (region.originalWidth == 0) region.originalWidth = region.width;
    if (region.originalHeight == 0) region.originalHeight = region.height;
    region.page = static_cast<int>(atlas.pages.size()) - 1;
    atlas.regions.emplace(region.name, std::move(region));
}

Color readColor(const std::string& digits) {
    uint32_t rgba = 0;
    const char* const end = digits.data() + digits.size();
    const auto [stop, error] = std::from_chars(digits.data(), end, rgba, 16);
    // from_chars is content with fewer digits and stops quietly at a wrong one, so the length and
    // the stopping place are checked as well.
    if (digits.size() != 8 || error != std::errc() || stop != end) throw Broken{"bad color \"" + digits + '"'};
    Color color;
    // Red sits in the highest byte: ff8000ff gives 1, 0.502, 0 and 1.
    for (size_t i = 0; i < 4; i++) color[i] = static_cast<float>(rgba >> (24 - 8 * i) & 0xFF) / 255;
    return color;
}

// Reads one rig and is then spent, since read moves the result out. The Numbers maps give bones,
// slots and skins their index in the rig and attachments a running number; they are needed only
// while reading. If something throws, the unfinished rig goes with the reader.
class RigReader {
public:
    RigReader(const Atlas& atlas, float scale) : atlas(atlas), scale(scale) {}

    std::unique_ptr<RigData> read(const Json& json) {
        // The pages are shared, not copied: a texture bound to one of the atlas's pages later
        // appears in the rig too, and the pages outlive the atlas.
        rig->pages = atlas.pages;
        if (const Json* bones = json.find("bones")) {
            for (const Json& bone : bones->asList()) readBone(bone);
        }
        if (const Json* slots = json.find("slots")) {
            for (const Json& slot : slots->asList()) readSlot(slot);
        }
        forMembers(json, "skins", [&](const std::string& name, const Json& skin) { readSkin(name, skin); });
        // Only the names are kept, to check the event keys of the animations against them.
        forMembers(json, "events", [&](const std::string& name, const Json&) { events.insert(name); });
        forMembers(json, "animations", [&](const std::string& name, const Json& animation) {
            readAnimation(rig->animations[name], name, animation);
        });
        return std::move(rig);
    }

private:
    using Numbers = std::map<std::string, int>;

    template <class Function>
    static void forMembers(const Json& object, const char* name, Function function) {
        const Json* found = object.find(name);
        if (!found) return;
        for (size_t i = 0; i < found->members().size(); i++) function(found->names()[i], found->members()[i]);
    }

    // Bone and slot names are resolved here, so the indices stored in the rig are in range and
    // Pose can use them unchecked.
    static int known(const Numbers& numbers, const std::string& name, const char* what) {
        const auto found = numbers.find(name);
        if (found == numbers.end()) throw Broken{std::string("unknown ") + what + " \"" + name + '"'};
        return found->second;
    }

    // A name gets the next number on first sight and the same one from then on, whether a slot, a
    // skin or a timeline uses it. A name that no skin defines is no error: Pose::getAttachment
    // finds nothing for it and the slot shows nothing.
    int attachmentNumber(const Json* name) {  // -1 for none
        if (!name || name->isNull()) return -1;
        return attachments.emplace(name->asText(), static_cast<int>(attachments.size())).first->second;
    }

    // Only the position is a length and takes the reader's scale; the angle and the two factors
    // stay as they are.
    Placing readPlacing(const Json& json) const {
        return {json.number("x", 0) * scale, json.number("y", 0) * scale, json.number("rotation", 0),
                json.number("scaleX", 1), json.number("scaleY", 1)};
    }

    void readBone(const Json& json) {
        BoneData bone;
        bone.name = json.text("name");
        // Looked up before this bone is registered below, so neither the bone itself nor a later
        // one can be the parent. That rules out cycles and lets Pose::computeBones manage with one
        // pass.
        if (const Json* parent = json.find("parent")) bone.parent = known(bones, parent->asText(), "bone");
        bone.setup = readPlacing(json);
        if (!bones.emplace(bone.name, static_cast<int>(rig->bones.size())).second) {
            throw Broken{"two bones \"" + bone.name + '"'};
        }
        rig->bones.push_back(std::move(bone));
    }

    void readSlot(const Json& json) {
        SlotData slot;
        slot.name = json.text("name");
        slot.bone = known(bones, json.text("bone"), "bone");
        slot.attachment = attachmentNumber(json.find("attachment"));
        slot.color = readColor(json.text("color", "ffffffff"));
        // Four vertices for each of 4096 slots make 16384, within reach of 16-bit indices.
        if (rig->slots.size() == MOST_SLOTS) throw Broken{"too many slots"};
        if (!slots.emplace(slot.name, static_cast<int>(rig->slots.size())).second) {
            throw Broken{"two slots \"" + slot.name + '"'};
        }
        rig->slots.push_back(std::move(slot));
    }

    void readSkin(const std::string& name, const Json& json) {
        // The default skin is registered from the start with index 0, so a skin of that name fills
        // the existing first entry instead of adding another, wherever it stands in the file.
        const auto [number, added] = skins.emplace(name, static_cast<int>(rig->skins.size()));
        if (added) rig->skins.push_back({name, {}});
        Skin& skin = rig->skins[static_cast<size_t>(number->second)];
        for (size_t i = 0; i < json.members().size(); i++) {
            const int slot = known(slots, json.names()[i], "slot");
            const Json& choices = json.members()[i];
            for (size_t j = 0; j < choices.members().size(); j++) {
                const std::string& attachment = choices.names()[j];
                const int number = attachments.emplace(attachment, static_cast<int>(attachments.size())).first->second;
                // The slot is part of the key, since the same attachment name may mean another
                // picture in another slot.
                skin.attachments[{slot, number}] = readAttachment(attachment, choices.members()[j]);
            }
        }
    }

    // Works out the four corners in the bone's space once, so that drawing only has to apply the
    // bone's matrix. The attachment's own scale comes first, then its rotation, then its position.
    Attachment readAttachment(const std::string& name, const Json& json) const {
        const std::string path = json.text("path", name);
        const auto found = atlas.regions.find(path);
        if (found == atlas.regions.end()) throw Broken{"the atlas has no region \"" + path + '"'};
        const Region& region = found->second;
        const Page& page = *atlas.pages[static_cast<size_t>(region.page)];
        const Placing placing = readPlacing(json);

        // The attachment's size is that of the uncut picture, whose centre lies on the place.
        const auto originalWidth = static_cast<float>(region.originalWidth);
        const auto originalHeight = static_cast<float>(region.originalHeight);
        const float width = json.find("width") ? json.number("width", 0) * scale : originalWidth * scale;
        const float height = json.find("height") ? json.number("height", 0) * scale : originalHeight * scale;
        // Length per pixel of the uncut picture, so a width given in the file stretches the piece
        // and its cut-off margin alike. An original size of 0 gives 0 instead of a division by
        // zero.
        const float perPixelX = originalWidth > 0 ? width / originalWidth : 0;
        const float perPixelY = originalHeight > 0 ? height / originalHeight : 0;
        // A piece of 20 x 10 at offset 1, 0 in an uncut picture of 24 x 12 gives, with all scales
        // 1, left -11, right 9, bottom -6 and top 4. A negative scaleX swaps the sides and so
        // mirrors the picture, as the texture coordinates stay with their corners.
        const float left = (static_cast<float>(region.offsetX) * perPixelX - width / 2) * placing.scaleX;
        const float bottom = (static_cast<float>(region.offsetY) * perPixelY - height / 2) * placing.scaleY;
        const float right = left + static_cast<float>(region.width) * perPixelX * placing.scaleX;
        const float top = bottom + static_cast<float>(region.height) * perPixelY * placing.scaleY;
        const float radians = placing.rotation * 0.0174532925f;
        const float sine = std::sin(radians), cosine = std::cos(radians);

        Attachment attachment;
        attachment.page = region.page;
        // Turns a corner about the picture's centre and then moves it. A page without a size line
        // has width and height 0, hence the 1 as the least divisor.
        const auto corner = [&](float x, float y, int pixelX, int pixelY) -> Attachment::Corner {
            return {cosine * x - sine * y + placing.x, sine * x + cosine * y + placing.y,
                    static_cast<float>(region.x + pixelX) / static_cast<float>(std::max(page.width, 1)),
                    static_cast<float>(region.y + pixelY) / static_cast<float>(std::max(page.height, 1))};
        };
        const int w = region.width, h = region.height;
        // Turned clockwise, the picture's upper left corner lies at the upper right of its place
        // in the page. For 20 x 10 the four corners are at (10, 0), (0, 0), (10, 20) and (0, 20).
        if (region.rotated) {
            attachment.corners = {corner(left, top, h, 0), corner(left, bottom, 0, 0), corner(right, top, h, w),
                                  corner(right, bottom, 0, w)};
        } else {
            attachment.corners = {corner(left, top, 0, 0), corner(left, bottom, 0, h), corner(right, top, w, 0),
                                  corner(right, bottom, w, h)};
        }
        return attachment;
    }

    static float readTime(const Json& key) {
        const float time = key.number("time", 0);
        if (time < 0) throw Broken{"a time below 0"};
        return time;
    }

    static Curve readCurve(const Json& key) {
        Curve curve;
        const Json* json = key.find("curve");
        if (!json) return curve;
        if (json->isText()) {
            // Any other word leaves the curve linear.
            if (json->asText() == "stepped") curve.kind = Curve::stepped;
            return curve;
        }
        if (json->asList().size() != 4) throw Broken{"a curve needs four numbers"};
        curve.kind = Curve::bezier;
        for (size_t i = 0; i < 4; i++) curve.control[i] = json->asList()[i].asNumber();
        // Times between 0 and 1 keep the curve from running back, which the halving in Curve::at
        // relies on. The values at 1 and 3 are not limited, so a movement may overshoot its key.
        for (const size_t time : {0, 2}) curve.control[time] = std::clamp(curve.control[time], 0.f, 1.f);
        return curve;
    }

    // Sorted by time; the animation lasts at least until the last key.
    template <class Key, class Function>
    static std::vector<Key> readKeys(const Json& json, Animation& animation, Function value) {
        std::vector<Key> keys;
        for (const Json& item : json.asList()) {
            Key key;
            key.time = readTime(item);
            value(key, item);
            animation.duration = std::max(animation.duration, key.time);
            keys.push_back(std::move(key));
        }
        // Stable, so that of several keys with one time the last in the file stays last and is the
        // one the pose picks.
        std::stable_sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) { return a.time < b.time; });
        return keys;
    }

    template <class Function>
    static void readTimeline(const Json& parent, const char* name, Timeline::Kind kind, int target,
                             Animation& animation, Function value) {
        const Json* json = parent.find(name);
        if (!json) return;
        Timeline timeline;
        timeline.kind = kind;
        timeline.target = target;
        timeline.keys = readKeys<Timeline::Key>(*json, animation, [&](Timeline::Key& key, const Json& item) {
            key.value = value(item);
            key.curve = readCurve(item);
        });
        // An empty list adds nothing, so the caller can tell by the number of timelines whether
        // one was added.
        if (!timeline.keys.empty()) animation.timelines.push_back(std::move(timeline));
    }

    void readAnimation(Animation& animation, const std::string& name, const Json& json) {
        using Value = std::array<float, 4>;
        // Starts afresh if the name was read before, so that the timelines of two animations never
        // mix.
        animation = {};
        animation.name = name;
        forMembers(json, "bones", [&](const std::string& boneName, const Json& bone) {
            const int target = known(bones, boneName, "bone");
            const size_t rotation = animation.timelines.size();
            readTimeline(bone, "rotate", Timeline::rotate, target, animation,
                         [](const Json& key) { return Value{key.number("angle", 0)}; });
            // The new timeline, if one came, has the former count as its index. Its keys are
            // sorted by now, which matters because neighbours in time are compared.
            if (animation.timelines.size() > rotation) takeShortWay(animation.timelines[rotation].keys);
            readTimeline(bone, "translate", Timeline::translate, target, animation, [&](const Json& key) {
                return Value{key.number("x", 0) * scale, key.number("y", 0) * scale};
            });
            // A missing factor is 1 and not 0, since the pose multiplies by it.
            readTimeline(bone, "scale", Timeline::scale, target, animation, [](const Json& key) {
                return Value{key.number("x", 1), key.number("y", 1)};
            });
        });
        forMembers(json, "slots", [&](const std::string& slotName, const Json& slot) {
            const int target = known(slots, slotName, "slot");
            readTimeline(slot, "color", Timeline::color, target, animation,
                         [](const Json& key) { return readColor(key.text("color", "ffffffff")); });
            if (const Json* keys = slot.find("attachment")) {
                AttachmentTimeline timeline;
                timeline.slot = target;
                timeline.keys = readKeys<AttachmentTimeline::Key>(*keys, animation, [&](auto& key, const Json& item) {
                    // A null or missing name gives -1, which empties the slot from this key on.
                    key.attachment = attachmentNumber(item.find("name"));
                });
                if (!timeline.keys.empty()) animation.attachments.push_back(std::move(timeline));
            }
        });
        if (const Json* keys = json.find("events")) {
            animation.events = readKeys<EventKey>(*keys, animation, [&](EventKey& key, const Json& item) {
                key.name = item.text("name");
                if (events.count(key.name) == 0) throw Broken{"unknown event \"" + key.name + '"'};
            });
        }
    }

    // Rewrites each angle as the one before it plus a difference of at most 180 degrees either
    // way, so that plain interpolation goes the short way: 10, 350 becomes 10, -10. Each step
    // builds on the rewritten angle, so 0, 120, 240, 360, 480 stays as it is. But 0, 360 becomes
    // 0, 0: a full turn needs keys in between.
    static void takeShortWay(std::vector<Timeline::Key>& keys) {
        for (size_t i = 1; i < keys.size(); i++) {
            const float before = keys[i - 1].value[0];
            keys[i].value[0] = before + std::remainder(keys[i].value[0] - before, 360.f);
        }
    }

    const Atlas& atlas;
    const float scale;
    std::unique_ptr<RigData> rig = std::make_unique<RigData>();
    Numbers bones, slots, attachments;
    Numbers skins{{"default", 0}};
    std::set<std::string> events;
};

}  // namespace

// One pass with two pieces of state: inPage tells whether the current page's file has been read,
// and region is the one being gathered. On success the error is left as it was.
std::unique_ptr<Atlas> readAtlas(const std::string& text, std::string& error) try {
    auto atlas = std::make_unique<Atlas>();
    Region region;  // without a name: none has begun on this page
    bool inPage = false;
    for (size_t at = 0; at < text.size();) {
        // The last line may lack its line break; then at passes the end of the text and the loop
        // stops.
        const size_t end = std::min(text.find('\n', at), text.size());
        const std::string line = trimmed(text.substr(at, end - at));
        at = end + 1;
        if (line.empty()) {
            // Ends both the region and the page. Further empty lines do nothing, as the region
            // left behind has no name.
            finish(std::exchange(region, {}), *atlas);
            inPage = false;
            continue;
        }
        // The first line of a page is taken whole as its file, even with a colon in it.
        if (!inPage) {
            atlas->pages.push_back(std::make_shared<Page>());
            atlas->pages.back()->file = line;
            inPage = true;
            continue;
        }
        const size_t colon = line.find(':');
        // A name begins a region and so completes the one before it.
        if (colon == std::string::npos) {
            finish(std::exchange(region, {}), *atlas);
            region.name = line;
            continue;
        }
        const std::string key = trimmed(line.substr(0, colon)), value = trimmed(line.substr(colon + 1));
        // No region has begun yet, so a size here is that of the page.
        if (region.name.empty()) {
            Page& page = *atlas->pages.back();
            if (key == "size") std::tie(page.width, page.height) = twoNumbers(value);
        } else if (key == "rotate") {
            region.rotated = value == "true";
        } else if (key == "xy") {
            std::tie(region.x, region.y) = twoNumbers(value);
        } else if (key == "size") {
            std::tie(region.width, region.height) = twoNumbers(value);
        } else if (key == "orig") {
            std::tie(region.originalWidth, region.originalHeight) = twoNumbers(value);
        } else if (key == "offset") {
            std::tie(region.offsetX, region.offsetY) = twoNumbers(value);
        }
    }
    // The last region has no later line that would complete it.
    finish(std::move(region), *atlas);
    if (atlas->pages.empty()) throw Broken{"an atlas without a page"};
    return atlas;
} catch (const Broken& broken) {
    error = broken.why;
    return nullptr;
}

std::unique_ptr<RigData> readRig(const std::string& json, const Atlas& atlas, float scale, std::string& error) try {
    const Json parsed = Json::parse(json);
    return RigReader(atlas, scale).read(parsed);
} catch (const Broken& broken) {
    error = broken.why;
    return nullptr;
}

}  // namespace skeleton
