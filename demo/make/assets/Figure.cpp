#include "Figure.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <stdexcept>

#include "Atlas.h"
#include "QK/AMF/Amf.h"

namespace demo {
namespace {

// Figures are shown at two thirds of their size, so their outline is bolder than that of frames.
constexpr double OUTLINE = 4;

const std::vector<Amf>& listOf(const Amf& value) {
    static const std::vector<Amf> none;
    return value.isArray() ? value.vecValue() : none;
}

std::string toJson(const Amf& value) {
    if (value.isString()) return '"' + value.stringValue() + '"';
    if (!value.isArray()) return fmt::format("{:.5g}", value.doubleValue());
    std::string text;
    for (const Amf& element : value.vecValue()) text += (text.empty() ? "" : ",") + toJson(element);
    if (!text.empty()) return '[' + text + ']';
    for (const auto& member : value)
        text += (text.empty() ? "\"" : ",\"") + member.first + "\":" + toJson(member.second);
    return '{' + text + '}';
}

Amf record(const std::map<std::string, Amf>& members) { return members; }

// The entry of that name, with all that it leaves unsaid taken from the one that it is "like".
Amf resolved(const Amf& entries, const std::string& name, int depth = 0) {
    if (!entries.isSet(name) || depth > entries.size()) throw std::runtime_error("nothing to be like: " + name);
    Amf entry = entries.at(name);
    if (!entry.isSet("like")) return entry;
    for (const auto& member : resolved(entries, entry.at("like").stringValue(), depth + 1)) {
        if (!entry.isSet(member.first)) {
            entry[member.first] = member.second;
        } else if (member.second.isArray() && member.second.indexedSize() == 0) {
            entry[member.first].merge(member.second);
        }
    }
    return entry;
}

// What a part does in an animation is a list of values for each thing that changes. The skeleton file has one
// timeline for each group of them.
struct Timeline {
    const char* owner;
    const char* name;
    std::vector<std::string> values;
};

const Timeline TIMELINES[] = {
    {"bones", "translate", {"x", "y"}},
    {"bones", "rotate", {"turn"}},
    {"bones", "scale", {"scale", "scaleX", "scaleY"}},
    {"slots", "color", {"alpha", "tint"}},
    {"slots", "attachment", {"show"}},
};

const std::map<std::string, std::vector<Amf>> EASINGS = {
    {"smooth", {0.4, 0, 0.6, 1}}, {"in", {0.5, 0, 1, 1}}, {"out", {0, 0, 0.3, 1}}, {"linear", {}}};

int countKeys(const Amf& motion, const Timeline& timeline) {
    int count = 0;
    for (const std::string& value : timeline.values) count = std::max(count, motion.at(value).indexedSize());
    return count;
}

// Turns the description of one figure into a skeleton file. Each copy of a part becomes a bone and a slot of one name.
class Figure {
public:
    Figure(const Amf& description, const Drawings& drawings)
        : description(description), drawings(drawings), zoom(description.getDouble("zoom", 1)) {
        skeleton["bones"].add(record({{"name", "root"}}));
        for (const Amf& part : listOf(description.at("parts"))) parts[part.at("name").stringValue()] = part;
        for (const Amf& part : listOf(description.at("parts"))) {
            addBones(part);
            addSlots(part);
        }
        for (const auto& animation : description.at("animations")) {
            animations[animation.first] = resolved(description.at("animations"), animation.first);
        }
        for (const auto& [name, animation] : animations) addAnimation(name, animation);
    }

    void write(const Path& stem) const {
        writeFigureAtlas(pack(pictures), stem);
        writeFile(withEnding(stem, ".json"), toJson(skeleton));
    }

private:
    const Amf& findPart(const std::string& name) const {
        const auto found = parts.find(name);
        if (found == parts.end()) throw std::runtime_error("no part is named \"" + name + '"');
        return found->second;
    }

    // [x, y, degrees, scale]; what is left out changes nothing.
    Amf bone(const std::string& name, const std::string& parent, const Amf& place) const {
        const std::vector<Amf>& numbers = listOf(place);
        const auto number = [&](size_t i, double otherwise) {
            return i < numbers.size() ? numbers[i].doubleValue() : otherwise;
        };
        return record({{"name", name},
                       {"parent", parent},
                       {"x", number(0, 0) * zoom},
                       {"y", number(1, 0) * zoom},
                       {"rotation", number(2, 0)},
                       {"scaleX", number(3, 1)},
                       {"scaleY", number(3, 1)}});
    }

    void addBones(const Amf& part) {
        const std::string name = part.at("name").stringValue(), parent = part.getString("on", "root");
        if (!copies.try_emplace(name).second) return;
        if (parent != "root") addBones(findPart(parent));  // it may be drawn later, but its bone must come first

        std::vector<Amf> places = listOf(part.at("copies"));
        const int ring = part.getInt("ring", 0);
        for (int i = 0; i < ring; i++) places.emplace_back(std::vector<Amf>{0, 0, 360.0 * (i + 0.3) / ring});
        if (places.empty()) {
            skeleton["bones"].add(bone(name, parent, part.at("at")));
            copies[name].push_back(name);
        }
        // A copy moves along the axes of its own place: so one motion sends a ring of sparks in all directions.
        for (size_t i = 0; i < places.size(); i++) {
            const std::string copy = fmt::format("{}#{}", name, i);
            skeleton["bones"].add(bone(copy + " place", parent, places[i]));
            skeleton["bones"].add(bone(copy, copy + " place", part.at("at")));
            copies[name].push_back(copy);
        }
    }

    void addSlots(const Amf& part) {
        for (const std::string& copy : copies.at(part.at("name").stringValue())) {
            Amf& slot = skeleton["slots"].add(record({{"name", copy}, {"bone", copy}}));
            slot["color"] = color(part.at("tint"), part.getDouble("alpha", 1));
            if (part.isSet("show")) slot["attachment"] = attach(copy, part.at("show").stringValue());
        }
    }

    std::string color(const Amf& tint, double alpha) const {
        return fmt::format("{}{:02x}", drawings.palette.digits(tint.isString() ? tint.stringValue() : "white"),
                           std::lround(alpha * 255));
    }

    // Lets the slot show the drawing NAME, or SKIN.NAME in a skin that has one of its own.
    std::string attach(const std::string& slot, const std::string& name) {
        bool found = false;
        const auto offer = [&](const std::string& skin, const std::string& drawing) {
            if (!drawings.has(drawing)) return;
            found = true;
            if (pictures.count(drawing) == 0)
                pictures.emplace(drawing, drawings.render(drawing, zoom, OUTLINE / std::sqrt(zoom)));
            const Drawings::Box& box = drawings.box(drawing);  // its origin lies on the bone
            skeleton["skins"][skin][slot][name] = record({{"path", drawing},
                                                          {"x", (box.left + box.width / 2) * zoom},
                                                          {"y", -(box.top + box.height / 2) * zoom}});
        };
        offer("default", name);
        for (const Amf& skin : listOf(description.at("skins"))) {
            skeleton["skins"][skin.stringValue()].array1();
            offer(skin.stringValue(), skin.stringValue() + '.' + name);
        }
        if (!found) throw std::runtime_error("no drawing is named \"" + name + '"');
        return name;
    }

    // Key `index` of a timeline. A list that is shorter than the others stays at its last value.
    Amf key(const std::string& timeline, const std::string& copy, const Amf& part, const Amf& motion, int index) {
        const auto value = [&](const char* name, const Amf& atRest) {
            const std::vector<Amf>& values = listOf(motion.at(name));
            return values.empty() ? atRest : values[std::min(static_cast<size_t>(index), values.size() - 1)];
        };
        const auto number = [&](const char* name, double atRest) { return value(name, atRest).doubleValue(); };
        if (timeline == "translate") return record({{"x", number("x", 0) * zoom}, {"y", number("y", 0) * zoom}});
        if (timeline == "rotate") return record({{"angle", number("turn", 0)}});
        if (timeline == "scale") {
            const double both = number("scale", 1);
            return record({{"x", both * number("scaleX", 1)}, {"y", both * number("scaleY", 1)}});
        }
        if (timeline == "color") {
            return record(
                {{"color", color(value("tint", part.at("tint")), number("alpha", part.getDouble("alpha", 1)))}});
        }
        const Amf shown = value("show", part.at("show"));
        return shown.isString() ? record({{"name", attach(copy, shown.stringValue())}}) : Amf(Amf::Array);
    }

    // A pose keeps what no animation sets, and animations cut each other off. So each one puts to rest what the others
    // move, unless it is meant to be played over them.
    bool putsToRest(const Amf& animation, const std::string& part, const Timeline& timeline) const {
        return !animation.isSet("overlay") && std::any_of(animations.begin(), animations.end(), [&](const auto& other) {
            return countKeys(other.second.at("parts").at(part), timeline) > 0;
        });
    }

    void addAnimation(const std::string& name, const Amf& animation) {
        Amf& made = skeleton["animations"][name];
        const double seconds = animation.getDouble("seconds", 1);
        made["bones"]["root"]["rotate"].add(record({{"time", seconds}}));  // an animation lasts until its last key
        for (const auto& event : Amf(animation.at("events"))) {
            skeleton["events"][event.first].array1();
            made["events"].add(record({{"name", event.first}, {"time", event.second}}));
        }
        for (const auto& motion : animation.at("parts")) findPart(motion.first);

        for (const auto& [partName, part] : parts) {
            const Amf& motion = animation.at("parts").at(partName);
            const std::vector<Amf>& curve = EASINGS.at(motion.getString("ease", "smooth"));
            const double lag = motion.getDouble("lag", 0);
            const std::vector<std::string>& names = copies.at(partName);
            const double first = motion.getDouble("from", 0);
            const double length = motion.getDouble("to", seconds) - first - lag * static_cast<double>(names.size() - 1);
            for (const Timeline& timeline : TIMELINES) {
                const int count =
                    std::max(countKeys(motion, timeline), putsToRest(animation, partName, timeline) ? 1 : 0);
                for (size_t copy = 0; copy < names.size(); copy++) {
                    const double start = first + lag * static_cast<double>(copy);
                    for (int i = 0; i < count; i++) {
                        Amf next = key(timeline.name, names[copy], part, motion, i);
                        next["time"] = count == 1 ? 0 : start + length * i / (count - 1);
                        if (!curve.empty() && i + 1 < count) next["curve"] = Amf(curve);
                        made[timeline.owner][names[copy]][timeline.name].add(next);
                    }
                }
            }
        }
    }

    const Amf& description;
    const Drawings& drawings;
    const double zoom;  // of all lengths and drawings

    std::map<std::string, Amf> parts, animations;
    std::map<std::string, std::vector<std::string>> copies;  // of each part that has its bones
    std::map<std::string, Picture> pictures;
    Amf skeleton;
};

}  // namespace

void writeFigures(const Amf& figures, const Drawings& drawings, const Path& folder) {
    for (const auto& figure : figures) {
        try {
            const Amf description = resolved(figures, figure.first);
            Figure(description, drawings).write(folder / figure.first);
        } catch (const std::exception& error) {
            throw std::runtime_error(figure.first + ": " + error.what());
        }
    }
}

}  // namespace demo
