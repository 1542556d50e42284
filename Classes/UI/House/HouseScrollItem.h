#pragma once

#include <string>
#include <vector>

#include "GameLogic/Hero/HeroDataHolder.h"
#include "GameLogic/Skill/PerksHolder.h"
#include "UI/Screens/Screens.h"

// One row of the house: an ability or a perk, its values now and at the next level, and the button that buys that
// level. It shows the moment at which it was made and never changes: the house makes new rows after each upgrade, and
// for new user data. Its anchor is its top-left corner.
class HouseScrollItem : public engine::Node, public QKCallableProtocol {
public:
    // One line of values.
    struct Boost {
        std::string name;
        int curVal = 0;
        int nextVal = 0;
        bool hasNext = false;  // false at the top level
    };

    // Autoreleased. Null, and reported, without the layout or when the user lacks the hero.
    static HouseScrollItem* create(int heroId, AbilSlot slot);
    static HouseScrollItem* create(int perkId);

    bool init() override;  // the empty frame; the other two call it
    bool init(int heroId, AbilSlot slot);
    bool init(int perkId);

private:
    void setIcon(const std::string& image);
    void setTitle(const std::string& name, int level);
    void setUpgradeCost(Money price);
    void setNoMoreUpgrade();
    void setupUpgrades(const std::vector<Boost>& boosts);
    void updagteContentSize();

    void onClickI();
    void onClickUpgrade();
    void onClickNoMoney();
    void showAbilInfoWindow(const AbilArticle& ability, int level);
    void showPerkInfoWindow(const PerkArticle& perk, int level);

    QKButton* upgradeButton = nullptr;         // both in our tree; null when the layout lacks them
    QKButton* upgradeBlockedButton = nullptr;  // in its place while the user can't pay
    Screens::Layout layout;
    QKFunctorT<void> upgradeAction;
    QKFunctorT<void> infoAction;  // with its own copy of the article: the catalogue may be read again
    Money upgradeCost;
};
