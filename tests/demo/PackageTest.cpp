// The package that the build makes from demo/data, as the game reads it.
#include <cmath>
#include <filesystem>

#include "UIExtensions/SkeletAnimation/SkeletAnimation.h"
#include "UIExtensions/SpineFactory/SpineFactory.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "engine/Label.h"
#include "skeleton/SkeletonNode.h"
#include "sources/Sources.h"
#include "support/WidgetTest.h"

using namespace skeleton;

namespace {

class Package : public WidgetTest {
protected:
    // PACKAGE is the one search path set here, so the tests look for assets in the built package
    // and not in demo/data.
    Package() { engine::FileUtils::getInstance()->setSearchPaths({PACKAGE}); }
    // figure() asks the factory for its skeletons under group 0, so releasing that group ends what
    // one test has loaded before the next begins.
    ~Package() override { SpineFactory::instance()->releaseGroup(0); }

    // Paths in the package, without that ending.
    static Texts filesEndingIn(const std::string& ending) {
        Texts stems;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(PACKAGE)) {
            const std::string path = entry.path().lexically_relative(PACKAGE).string();
            // The last match counts, and it has to reach the end of the path. For
            // mobs/drowned.txt.atlas and .txt.atlas, at is 12 and 12 + 10 is the whole length of
            // 22, so the stem is mobs/drowned. A path with more behind the ending is left out.
            const size_t at = path.rfind(ending);
            if (at != std::string::npos && at + ending.size() == path.size()) stems.push_back(path.substr(0, at));
        }
        // Callers loop over the stems, and a loop over none would pass without having checked a
        // thing.
        EXPECT_FALSE(stems.empty()) << ending;
        return stems;
    }

    static SkeletonNode* figure(const std::string& json, const std::string& atlasFile) {
        return SpineFactory::crSkeleton(0, json, atlasFile);
    }
    static SkeletonNode* figure(const std::string& stem) { return figure(stem + ".json", stem + ".txt.atlas"); }

    // Reads the source data, not the package, so that a test can hold one against the other.
    static std::vector<Amf> section(const std::string& name) {
        return demo::readJson("demo/data/sections/" + name + ".json").vecValue();
    }
};

TEST_F(Package, EveryAtlasFigureAndFontLoads) {
    SpriteFactory* factory = SpriteFactory::instance();
    for (const std::string& atlas : filesEndingIn(".xml")) {
        for (const auto& frame : factory->getAtlas(atlas).packs.at(0).valueMap.at("frames").asMap()) {
            EXPECT_GT(factory->createSprite(atlas, frame.first)->getContentSize().width, 0) << frame.first;
        }
    }
    for (const std::string& stem : filesEndingIn(".txt.atlas")) figure(stem);
    // The ending takes the slash with it, so the stem is the folder itself, which is the form
    // create() gets in the next test, too.
    for (const std::string& animations : filesEndingIn("/lib.bin")) {
        EXPECT_TRUE(SkeletAnimation::create(animations, true, nullptr));
    }
    for (const std::string& font : filesEndingIn(".fnt")) {
        // The stem still has its folder, but the label is given the bare file name with its
        // ending.
        const std::string name = std::filesystem::path(font).filename().string() + ".fnt";
        // A label that could not be made counts as 0 wide, so the comparisons below fail instead
        // of reading through a null pointer.
        const auto width = [&](const char* text) {
            const UiHtmlLabel* label = UiHtmlLabel::create(text, name.c_str());
            return label ? label->getContentSize().width : 0;
        };
        // Different widths show that the font's own glyph sizes are in use, and the next line
        // shows that a space takes up room.
        EXPECT_GT(width("W-W"), width("I-I"));
        EXPECT_GT(width("I I"), width("II"));
    }
    EXPECT_GT(engine::Label::create("160", "fonts/rub_cb.ttf", 27)->getContentSize().width, 0);
}

TEST_F(Package, TheFrameAnimationPlaysAsItsSourceSays) {
    SkeletAnimation* player = SkeletAnimation::create("effects/efx_death_", true, nullptr);
    ASSERT_TRUE(player);
    scene->addChild(player);
    player->playAnimation("img", false, {});
    EXPECT_EQ(player->frame(), engine::Rect(0, 80, 200, 320));
    step(51);
    const auto& shown = player->getChildren().at(0)->getChildren();
    ASSERT_EQ(shown.size(), 2u);  // the batch, and the ghost at three quarters of its way
    const engine::Node* ghost = shown.at(1);
    EXPECT_EQ(ghost->getAnchorPoint(), engine::Vec2(0.5f, 0.2f));
    EXPECT_EQ(ghost->getPosition(), engine::Vec2(-8, 92.5f));
    EXPECT_EQ(ghost->getRotation(), -10);
    // 0.7 * 255 is 178.5, so the tolerance accepts both 178 and 179.
    EXPECT_NEAR(ghost->getOpacity(), 0.7 * 255, 1);
}

TEST_F(Package, HoldsWhatTheDataNames) {
    // Each section goes with the folder that its file names are relative to.
    for (const auto& [name, place] : {std::pair{"mobSkins", "mobs/"}, {"activator", "effects/"}}) {
        for (const Amf& look : section(name)) {
            SCOPED_TRACE(look.dump());
            SkeletonNode* node = figure(place + look.at("skeleton").toStr(), place + look.at("atlas").toStr());
            EXPECT_TRUE(node->setSkin(look.at("skin").toStr()));
            for (const char* key : {"animIdle", "animWound", "animDeath", "animAbil", "animDisappear"}) {
                // A look need not name all of these animations. An absent key reads as empty and
                // passes, but a name that is given must exist in the skeleton.
                const std::string animation = look.getString(key, "");
                EXPECT_TRUE(animation.empty() || node->findAnimation(animation)) << key;
            }
        }
    }
    for (const Amf& ability : section("abilities")) {
        EXPECT_TRUE(figure("effects/" + ability.at("smallImage").toStr())->findAnimation("idle"));
    }
    for (const char* name : {"abilities", "boosters", "perks", "moneyTypes"}) {
        for (const Amf& article : section(name)) {  // a missing frame is an assertion
            SpriteFactory::crSprite("gui/MainInterface/MainInterface", article.at("image").toStr());
        }
    }
}

TEST_F(Package, TheHeroAimsEvenlyAndShootsFromInsideTheArena) {
    SkeletonNode* hero = figure("heroes/character_boy");
    const Bone* grip = hero->findBone("JNT_weapon_start");
    const Bone* muzzle = hero->findBone("JNT_weapon_end");
    ASSERT_TRUE(grip && muzzle);
    TrackEntry* aim = hero->setAnimation(1, "rotate_weapon", true);
    ASSERT_TRUE(aim);
    // The aim lies on track 1, above the body's track 0, and serves as a dial. With a time scale
    // of 0 it does not advance in update(), so the trackTime set below is the pose that gets
    // measured.
    aim->timeScale = 0;
    for (const char* body : {"idle", "shoot"}) {
        ASSERT_TRUE(hero->setAnimation(0, body, true));
        // The weapon turns 45 degrees per second of the track: 0.5 * 45 = 22.5. The last time
        // stays just short of 2 because a looping track begins again at its end.
        for (const auto& [time, degrees] : {std::pair{0.f, 0.f}, {0.5f, 22.5f}, {1.9999999f, 90.f}}) {
            aim->trackTime = time;
            hero->update(0.05f);
            // The angle is that of the line from grip to muzzle, turned from radians into degrees
            // by 57.29578, which is 180 / pi.
            EXPECT_NEAR(std::atan2(muzzle->worldY - grip->worldY, muzzle->worldX - grip->worldX) * 57.29578f, degrees,
                        0.01f);
            EXPECT_GT(muzzle->worldY, 0);
            EXPECT_LE(std::abs(muzzle->worldX), 76);
        }
    }
}

TEST_F(Package, AnAnimationThatIsCutOffLeavesNothingBehind) {
    SkeletonNode* mob = figure("mobs/drowned");
    const Bone* arm = mob->findBone("left");
    ASSERT_TRUE(arm);
    const float atRest = arm->local.y;
    mob->setAnimation(0, "cast", false);
    mob->update(0.4f);
    // Unless the cast has really moved the arm, the comparison at the end would prove nothing.
    ASSERT_GT(arm->local.y, atRest);
    // It replaces the cast on the same track. The arm must then be back exactly, with no rest of
    // the cast's offset blended in.
    mob->setAnimation(0, "wound", false);
    mob->update(0.1f);
    EXPECT_EQ(arm->local.y, atRest);
}

}  // namespace
