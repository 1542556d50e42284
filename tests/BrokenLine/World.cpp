#include "BrokenLine/World.h"

#include <filesystem>

#include "make/sections/Publisher.h"
#include "sources/Sources.h"

namespace fs = std::filesystem;

namespace {

// Over those of the package. To decode them would take longer than a fight.
void blankPictures(const std::string& home) {
    const fs::path package = DEMO_FILES "/assets";
    for (const auto& file : fs::recursive_directory_iterator(package)) {
        if (file.path().extension() != ".png") continue;
        const fs::path copy = home / file.path().lexically_relative(package);
        fs::create_directories(copy.parent_path());
        fs::create_symlink(package / "WhitePixel.png", copy);
    }
}

}  // namespace

World::World(const std::string& folder)
    : home(folder + "device"), www(folder + "www"), sections(demo::readJsonFolder("demo/data/sections")) {
    blankPictures(home);
    sections["settings"]["disableHTTP"] = 1;  // that way would lead round the line
    // One hit kills and charges the ability, and who doesn't shoot is soon dead.
    sections["battleSettings"]["turnDuration"] = 2500;
    for (int i = 0; i < sections["mobs"].size(); ++i) {
        sections["mobs"][i]["baseHP"] = 10;
        sections["mobs"][i]["baseAttack"] = 1000;
        sections["mobs"][i]["rageForKill"] = 50;
    }
}

void World::lengthenFirstBattle() {
    Amf& encounter = sections["mapPoints"][0]["encounter"];
    const std::vector<Amf> waves = encounter.vecValue();
    for (const Amf& wave : waves) encounter.add(wave);
}

void World::publish() const {
    demo::Publisher publisher(www);
    for (const auto& [name, section] : sections) publisher.addSection(name, section);
    publisher.publish();
}
