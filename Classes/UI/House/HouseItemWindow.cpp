/*
 * Fills a popup from an article and a level. Both article versions of init first call the plain
 * one, which loads the layout into a field, because the setters look up their nodes there. The
 * description comes last and stretches the background plate to its number of lines.
 */
#include "UI/House/HouseItemWindow.h"

#include "GameLogic/Hero/HeroDataHolder.h"
#include "GameLogic/Skill/PerksHolder.h"
#include "QK/QKFormat/QKFmtContainer.h"
#include "UI/House/HouseItemHeading.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"

bool HouseItemWindow::init() {
    Window::init();
    layout = Screens::loadLayout("layout/upgradeInfo2.amf", this, this, {__FILE__, 37});
    if (!layout.root) return false;
    Screens::makeButton(layout, "btnClose", closeFunctor);
    return true;
}

bool HouseItemWindow::init(const AbilArticle& ability, int level) {
    if (!init()) return false;
    setIcon(ability.image);
    setTitle(ability.name, level);
    setDescription(ability.description, {{"damage", ability.getLevel(level).params.at("damage").intValue()}});
    return true;
}

bool HouseItemWindow::init(const PerkArticle& perk, int level) {
    if (!init()) return false;
    setIcon(perk.image);
    setTitle(perk.title, level);
    const SkillValues& skills = perk.getLevel(level).skills;
    // The text may name the skills of this level by their codes; the pairs are copied into the map
    // that the formatter takes.
    setDescription(perk.upgradeDescription, {skills.begin(), skills.end()});
    return true;
}

void HouseItemWindow::setIcon(const std::string& image) { HouseItemHeading::setIcon(layout, image); }

void HouseItemWindow::setTitle(const std::string& name, int level) { HouseItemHeading::setTitle(layout, name, level); }

void HouseItemWindow::setDescription(const std::string& format, const std::unordered_map<std::string, int>& values) {
    auto* label = layout.getNode<engine::Label>("descr");
    if (!label) return;
    label->setString(QKFmtContainer(format, values));
    label->setMaxLineWidth(Screens::deviceScaled(420));
    label->setLineHeight(Screens::deviceScaled(30));

    auto* plate = layout.getNode<Scale9Sprite>("bg");
    if (!plate) return;
    // The plate of the layout has room for one line, and each further one adds a line height:
    // three lines of 30 add 60. The sum starts from the present height, so a second call would
    // stretch it again.
    const float extraLines = static_cast<float>(label->getLinesCount() - 1);
    plate->setHeight(plate->getContentSize().height + extraLines * label->getLineHeight());
}
