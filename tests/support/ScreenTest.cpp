/*
 * Builds the world a game screen needs, then lets a test drive and inspect it. The constructor
 * sets the screen size and search paths, creates the data holders, delivers the demo's sections
 * and logs the user in, in that order. After that, data is pushed through the scripted server,
 * requests are read back as text lines, and nodes are looked up by name for their text, visibility
 * or frame. The environment can replace the screen size and turn on pictures.
 */
#include "support/ScreenTest.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "GameLogic/Battle/ActivatorDataHolder.h"
#include "GameLogic/Battle/BattleSettings.h"
#include "GameLogic/Battle/GameLogicPerformer.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "GameLogic/Bonus/BonusHolder.h"
#include "GameLogic/Busters/BusterHolder.h"
#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "GameLogic/Catalogue/CountryHolder.h"
#include "GameLogic/Hero/HeroDataHolder.h"
#include "GameLogic/Map/MapHolder.h"
#include "GameLogic/Money/MoneyController.h"
#include "GameLogic/Money/MoneyHolder.h"
#include "GameLogic/Skill/PerksHolder.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/Tutorial/TutorialController.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Fonts.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "Utils/StrUtils.h"
#include "host/SdlView.h"
#include "sources/Sources.h"
#include "support/Sections.h"

using namespace engine;

namespace {

const char* const pictureFolder = std::getenv("GRAVETIDE_PICTURES");

// The fold over the comma operator calls instance() on each type from left to right, for the
// effect of creating it.
template <class... Holders>
void makeHolders() {
    (Holders::instance(), ...);
}

void setUpScreen(Size size) {
    // A value such as 936x1248 replaces both sides; a side that cannot be read keeps the test's
    // own size.
    if (const char* wanted = std::getenv("GRAVETIDE_SCREEN")) std::sscanf(wanted, "%fx%f", &size.width, &size.height);
    Director* director = Director::getInstance();
    // Only pictures need a view that can be read back; otherwise the director keeps the view it
    // has.
    if (pictureFolder) {
        setenv("SDL_VIDEODRIVER", "offscreen", 1);
        GLView* view = host::SdlView::create("test", static_cast<int>(size.width), static_cast<int>(size.height));
        if (!view) std::abort();
        director->setGLView(view);
    }
    director->getGLView()->setDesignResolutionSize(size.width, size.height, 0);
    WindowManager::instance()->setPosition({size.width / 2, size.height / 2});
}

// Walks the layout tree and blanks each listed name, so that a search by that name finds nothing
// while the node itself and its children stay in place.
void renameNodes(Amf& record, const std::vector<std::string>& names) {
    Amf& name = record["base"]["name"];
    if (std::find(names.begin(), names.end(), name.stringValue()) != names.end()) name = "";
    for (int i = 0; i < record.at("children").size(); ++i) renameNodes(record["children"][i], names);
}

}  // namespace

ScreenTest::ScreenTest(Size screen) : sections(demo::readJsonFolder("demo/data/sections")) {
    setUpScreen(screen);
    std::filesystem::remove_all(folder.path + "gui");  // the made-up atlas
    // The test's folder comes before the package, so a layout written there by removeFromLayout or
    // removeLayout hides the packaged one of the same name.
    FileUtils::getInstance()->setSearchPaths({folder.path, DEMO_PACKAGE});
    scaleFonts();
    GameLogicPerformer::isStarted = [] { return true; };
    StrUtils::layOutLabelText = UiHtmlLabel::layOutLabelText;

    // The holders are created before the sections are delivered below, so that they exist when
    // their data comes.
    makeHolders<ActivatorDataHolder, BattleSettings, BonusHolder, BusterHolder, ContentRestrictionsHolder,
                CountryHolder, DataHolder, HeroDataHolder, MapHolder, MobsDataHolder, MoneyHolder, PerksHolder,
                QKStringsFromAmf, SkillsHolder>();
    // Without "settings" the session neither pings nor gives up on the requests that a test leaves unanswered.
    for (const auto& [name, section] : sections) {
        if (name != "settings") deliver(name, section);
    }
    server.logIn({{"uid", userId},
                  {"name", "Maren"},
                  {"gender", static_cast<int>(Gender::Boy)},
                  {"heroes", Members{{"1", Members{{"abilities", Members{{"1", 1}, {"2", 1}}}}}}},
                  {"tutorialGroupSteps", Members{{"1", static_cast<int>(kTutorialFinished)}}},
                  {"money", Members{{"1", 100}, {"5", 10}}},
                  {"regeneration", Members{{"money", Members{{"5", server.now()}}}}}});
    // Discards what start and login have sent, so that a test's first takeRequests shows only its
    // own requests.
    server.takeRequests();
}

void ScreenTest::givenMoney(int caps, int energy, int secondsUntilFull) {
    // Currency 1 is the caps and 5 the energy. The regeneration time is absolute on the server's
    // clock, so 0 seconds means full as of now.
    given({{"money", Members{{"1", caps}, {"5", energy}}},
           {"regeneration", Members{{"money", Members{{"5", server.now() + secondsUntilFull}}}}}});
}

int ScreenTest::tutorialStep() const { return static_cast<int>(user.tutorialController->getStep(TutorialGroup{1})); }

int ScreenTest::balance(int currency) const { return user.moneyController->getMoney(currency).getCount(); }

ScreenTest::Texts ScreenTest::takeRequests() {
    Texts lines;
    for (const Amf& request : server.takeRequests()) {
        std::string line = request.at("rc").stringValue();
        for (const auto& [name, value] : request) {
            // These fields are left out of the name=value part; rc already opens the line. A
            // request with rc "buy", sq 5 and id 3 becomes "buy id=3".
            const bool isEnvelope = name == "rc" || name == "sq" || name == "uniqid" || name == "buildNum";
            if (!isEnvelope) line += " " + name + "=" + value.stringValue();
        }
        lines.push_back(line);
    }
    return lines;
}

void ScreenTest::removeFromLayout(const std::string& file, const Texts& names) {
    Amf layout;
    // On failure this leaves only the helper: nothing is written, and the test goes on with the
    // packaged layout.
    ASSERT_TRUE(NodesFactory::readFile(DEMO_PACKAGE + file, layout)) << file;
    renameNodes(layout["nodes"][0], names);
    folder.write(file, layout.serializeAmf());
}

Node* ScreenTest::find(const std::string& name, const Node* root) const {
    if (root) return root->findByName(name);
    // Overlays are searched before the top window, so a name that is in both is found in the
    // overlay.
    for (const Node* overlay : manager->getOverlays()) {
        if (Node* found = overlay->findByName(name)) return found;
    }
    return manager->lastStackWindow() ? manager->lastStackWindow()->findByName(name) : nullptr;
}

std::string ScreenTest::textOf(const std::string& name, const Node* root) const {
    const auto* label = dynamic_cast<const LabelProtocol*>(find(name, root));
    // Marks the test as failed but goes on, and the empty string returned below spares the caller
    // a null pointer.
    EXPECT_TRUE(label) << "no label " << name;
    return label ? label->getString() : "";
}

bool ScreenTest::isShown(const std::string& name, const Node* root) const {
    const Node* node = find(name, root);
    EXPECT_TRUE(node) << "no node " << name;
    while (node && node != scene && node->isVisible()) node = node->getParent();
    // The walk up stops at a hidden node, at the scene or past the root. Only reaching the scene
    // counts, so a visible node in a detached tree is not shown.
    return node == scene;
}

bool ScreenTest::showsFrame(const std::string& name, const std::string& frame, const Node* root) const {
    const auto* sprite = dynamic_cast<const Sprite*>(find(name, root));
    EXPECT_TRUE(sprite) << "no sprite " << name;
    const Sprite* wanted = SpriteFactory::crSprite(Screens::atlas, frame);
    // Frames of one atlas share its texture, so the origin of the rectangle tells them apart. The
    // size is not compared.
    return sprite && sprite->getTexture() == wanted->getTexture() &&
           sprite->getTextureRect().origin == wanted->getTextureRect().origin;
}

void ScreenTest::savePicture(const std::string& name) {
    if (!pictureFolder) return;
    std::filesystem::create_directories(pictureFolder);
    // Renders here and now, since nothing else may have drawn the current state.
    director->getRenderer()->clear();
    scene->render(director->getRenderer());
    // The cast holds because setUpScreen installs an SdlView whenever a picture folder is set.
    const auto* view = static_cast<host::SdlView*>(director->getGLView());
    EXPECT_TRUE(view->savePng(std::string(pictureFolder) + "/" + name + ".png"));
}
