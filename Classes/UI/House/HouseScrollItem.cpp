/*
 * Builds a row of the house from an ability or a perk. The plain init loads the layout and hides
 * the stat lines; the article versions then set icon, title and price, show a line for each value
 * and bind the two actions that the clicks run later. The lines decide the height of the plate,
 * the plate the place of the bottom part, and that the size of the row, by which the house stacks
 * its rows. Positions inside the layout run downwards from 0, so they are negative.
 */
#include "UI/House/HouseScrollItem.h"

#include <algorithm>
#include <set>

#include "GameLogic/Hero/HeroController.h"
#include "GameLogic/Skill/PerksController.h"
#include "GameLogic/Skill/SkillsHolder.h"
#include "GameLogic/UserController/UserController.h"
#include "QK/Debug/QKLog.h"
#include "UI/Buy/Price.h"
#include "UI/House/HouseItemHeading.h"
#include "UI/House/HouseItemWindow.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"

using namespace engine;
using Boost = HouseScrollItem::Boost;
using Screens::deviceScaled;

namespace {

// The lines "stat1" to "stat5" are hidden at first; setupUpgrades shows those it fills.
constexpr int statLineCount = 5;

// Lengths of the small device.
constexpr double statTextGap = 2;
// From the lowest stat line down to the lower edge of the plate.
constexpr double marginBelowStats = 9;
constexpr double leastPlateHeight = 124;
constexpr double plateToBottom = 82;
constexpr double marginBelowBottom = 40;

// One for each skill that either level has, in the order of their codes.
std::vector<Boost> boostsOf(const PerkLevel& current, const PerkLevel& next) {
    // A set, so a skill that both levels have gives one line, and the order is stable from row to
    // row.
    std::set<std::string> codes;
    for (const PerkLevel* level : {&current, &next}) {
        for (const auto& skill : level->skills) codes.insert(skill.first);
    }
    std::vector<Boost> boosts;
    for (const std::string& code : codes) {
        // A skill that one level lacks counts as 0 there: with a = 5 now and a = 7, b = 2 next,
        // the lines read 5 to 7 and 0 to 2.
        boosts.push_back({SkillsHolder::instance()->getTranslation(code), valueOrZero(current.skills, code),
                          valueOrZero(next.skills, code), next.level != 0});
    }
    return boosts;
}

void reportMissing(const std::string& node, const std::string& lineName) {
    qkAssertFailed(__FILE__, "setupUpgrades", __LINE__, "no " + node + " node for " + lineName);
}

// False when the line lacks a part; what came before that part stays.
bool fillStatLine(Node* line, const Boost& boost) {
    // Reports a missing part under its own name and the line's; the caller then gives up the line.
    const auto part = [&](const char* name) {
        Node* node = line->findByName(name);
        if (!node) reportMissing(name, line->getName());
        return node;
    };
    Node* name = part("statName");
    if (!name) return false;
    Screens::setText(name, boost.name + ":");

    Node* current = part("curVal");
    if (!current) return false;
    Screens::setText(current, std::to_string(boost.curVal));

    Node* arrow = part("arrow");
    if (!arrow) return false;
    // At the top level the arrow and the next value are hidden, and the current value stands
    // alone.
    if (!boost.hasNext) arrow->setVisible(false);

    Node* next = part("nextVal");
    if (!next) return false;
    if (boost.hasNext) {
        Screens::setText(next, std::to_string(boost.nextVal));
    } else {
        next->setVisible(false);
    }

    const Vec2 start = name->getPosition() + Vec2(0, name->getContentSize().height / 2);
    // Comes after the texts are set, because they change the widths by which the parts are put
    // side by side.
    AlignNodes::align({name, current, arrow, next}, AlignNodes::Mode::Horizontal::LEFT,
                      AlignNodes::Mode::Vertical::NONE, start, {deviceScaled(statTextGap), 0}, true);
    return true;
}

}  // namespace

HouseScrollItem* HouseScrollItem::create(int heroId, AbilSlot slot) {
    // The lambda picks the init overload and carries its arguments, as the helper passes it
    // nothing but the row.
    return createAutoreleased<HouseScrollItem>([=](HouseScrollItem* row) { return row->init(heroId, slot); });
}

HouseScrollItem* HouseScrollItem::create(int perkId) {
    return createAutoreleased<HouseScrollItem>([=](HouseScrollItem* row) { return row->init(perkId); });
}

bool HouseScrollItem::init() {
    Node::init();
    setAnchorPoint({0, 1});
    layout = Screens::loadLayout("layout/houseItem.amf", this, nullptr, {__FILE__, 120});
    if (!layout.root) return false;

    Screens::makeButton(layout, "btnI", QKFuncCreate(this, &HouseScrollItem::onClickI));
    upgradeButton = Screens::makeButton(layout, "upBtn", QKFuncCreate(this, &HouseScrollItem::onClickUpgrade));
    upgradeBlockedButton =
        Screens::makeButton(layout, "upBtnBlocked", QKFuncCreate(this, &HouseScrollItem::onClickNoMoney));
    for (int number = 1; number <= statLineCount; ++number) {
        Screens::setVisible(layout.getNode<Node>("stat" + std::to_string(number)), false);
    }
    // Gives the empty frame a size too; setupUpgrades computes it again once the lines are known.
    updagteContentSize();
    return true;
}

bool HouseScrollItem::init(int heroId, AbilSlot slot) {
    if (!init()) return false;
    HeroController* heroes = UserController::instance()->heroController.get();
    const Hero& hero = heroes->getHero(heroId);
    // A hero that the user lacks comes back with article id 0, so the id is checked before the
    // article is used.
    QK_ASSERT(hero.article.id != 0, "no hero");
    if (hero.article.id == 0) return false;

    const AbilArticle& ability = hero.article.getAbilForSlot(slot);
    const AbilLevel& current = hero.getAbilLevel(ability.id);
    const AbilLevel& next = hero.getNextAbilLevel(ability.id);
    // Level 0 stands for "no such level": the current one is then the last.
    const bool hasNext = next.level != 0;
    setIcon(ability.image);
    setTitle(ability.name, current.level);
    hasNext ? setUpgradeCost(next.price) : setNoMoreUpgrade();
    setupUpgrades({{"Damage", current.params.at("damage").intValue(), next.params.at("damage").intValue(), hasNext}});

    // Bound to the controller with plain ids, so the request itself needs nothing from this row.
    upgradeAction = QKFuncCreate(heroes, &HeroController::requestUpgradeAbil, heroId, ability.id);
    infoAction = QKFuncCreate(this, &HouseScrollItem::showAbilInfoWindow, ability, current.level);
    return true;
}

bool HouseScrollItem::init(int perkId) {
    if (!init()) return false;
    PerksController* perks = UserController::instance()->perksController.get();
    const PerkArticle& perk = PerksHolder::instance()->getPerk(perkId);
    const PerkLevel& current = perks->getLevel(perkId);
    const PerkLevel& next = perks->getNextLevel(perkId);
    setIcon(perk.image);
    setTitle(perk.title, current.level);
    next.level != 0 ? setUpgradeCost(next.price) : setNoMoreUpgrade();
    // A perk may change several skills, while an ability has its damage as the one line.
    setupUpgrades(boostsOf(current, next));

    upgradeAction = QKFuncCreate(perks, &PerksController::requestUpgradePerk, perkId);
    infoAction = QKFuncCreate(this, &HouseScrollItem::showPerkInfoWindow, perk, current.level);
    return true;
}

void HouseScrollItem::setIcon(const std::string& image) { HouseItemHeading::setIcon(layout, image); }

void HouseScrollItem::setTitle(const std::string& name, int level) { HouseItemHeading::setTitle(layout, name, level); }

// Shows one of the two upgrade buttons, by whether the user can pay at this moment. The price
// stays in view in both cases.
void HouseScrollItem::setUpgradeCost(Money price) {
    upgradeCost = price;
    const bool canPay = Price::isCovered(upgradeCost);
    Screens::setVisible(layout.getNode<Node>("upCost"), true);
    Screens::setVisible(layout.getNode<Node>("maximum"), false);
    Screens::setVisible(upgradeButton, canPay);
    Screens::setVisible(upgradeBlockedButton, !canPay);
    Screens::setText(layout.getNode<Label>("cost"), upgradeCost.getCountStr());
}

// The top level: "maximum" replaces the price, and neither upgrade button is left to click.
void HouseScrollItem::setNoMoreUpgrade() {
    Screens::setVisible(layout.getNode<Node>("upCost"), false);
    Screens::setVisible(layout.getNode<Node>("maximum"), true);
    Screens::setVisible(upgradeButton, false);
    Screens::setVisible(upgradeBlockedButton, false);
}

void HouseScrollItem::setupUpgrades(const std::vector<Boost>& boosts) {
    // Starts at 0 so that a row without values still gets the least plate height.
    float lowestLineY = 0;
    for (size_t index = 0; index < boosts.size(); ++index) {
        const std::string lineName = "stat" + std::to_string(index + 1);
        Node* line = layout.getNode<Node>(lineName);
        // Line names count from 1. A value with no line of its number is reported and ends the
        // loop, as the lines after it would be missing too; those already filled stay.
        if (!line) {
            reportMissing("root", lineName);
            break;
        }
        line->setVisible(true);
        // A line that lacks a part doesn't count towards the height.
        if (fillStatLine(line, boosts[index])) lowestLineY = std::min(lowestLineY, line->getPositionY());
    }

    // In lengths of the small device: a lowest line at -130 gives 9 + 130 = 139, while one at -100
    // gives 109 and is raised to 124.
    const float height = std::max(deviceScaled(marginBelowStats) - lowestLineY, deviceScaled(leastPlateHeight));
    if (auto* plate = layout.getNode<Scale9Sprite>("bg")) {
        plate->setHeight(height);
        if (Node* patch = layout.getNode<Node>("patch")) patch->setPositionY(plate->getContentSize().height);
    }
    // Hangs a fixed distance below the plate: for a height of 139 it goes to -139 - 82 = -221.
    if (Node* bottom = layout.getNode<Node>("bottom")) bottom->setPositionY(-height - deviceScaled(plateToBottom));
    updagteContentSize();
}

// The height reaches from the top of the row to a margin below the bottom part: at -221 that is 40
// + 221 = 261. Without both nodes the earlier size stays.
void HouseScrollItem::updagteContentSize() {
    const Node* bottom = layout.getNode<Node>("bottom");
    const Node* frame = layout.getNode<Node>("root");
    if (!bottom || !frame) return;
    const float height = deviceScaled(marginBelowBottom) - bottom->getPositionY();
    setContentSize({frame->getContentSize().width, height});
    // A node's own space starts at its lower edge, while the layout hangs down from its origin.
    // Lifting the root by the full height puts its top at the top of the row.
    layout.root->setPosition({0, height});
}

// Both actions are set by the article versions of init; a row made by the plain one has none to
// run.
void HouseScrollItem::onClickI() { infoAction(); }

void HouseScrollItem::onClickUpgrade() {
    upgradeAction();  // our end: the house hears of the upgrade at once
}

void HouseScrollItem::onClickNoMoney() { Price::tellNotEnoughCaps(); }

// The type of the article picks the init overload of the popup, here and in showPerkInfoWindow.
void HouseScrollItem::showAbilInfoWindow(const AbilArticle& ability, int level) {
    Window::show<HouseItemWindow>(ability, level);
}

void HouseScrollItem::showPerkInfoWindow(const PerkArticle& perk, int level) {
    Window::show<HouseItemWindow>(perk, level);
}
