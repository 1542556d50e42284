#pragma once

#include "GameLogic/Hero/HeroProtocol.h"
#include "GameLogic/Skill/PerkProtocol.h"
#include "GameLogic/UserController/UserProtocol.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

class UiScrollView2;

// Where the user buys upgrades: a column of HouseScrollItems, for his hero's first ability and for every perk. It has
// no shade, so that the hub's caps stay in sight.
class HouseWindow : public FarmWindow, public HeroProtocol, public PerkProtocol, public UserProtocol {
public:
    bool init() override;
    void enableButtons() override;

    void onHeroAbilUpgrade(int /*heroId*/, int /*abilId*/) override { updateScroll(); }
    void onPerkUpgraded(int /*perkId*/) override { updateScroll(); }
    void userSettled() override { updateScroll(); }

private:
    void updateScroll();  // all rows anew: what one has cost may put the others out of reach
    void checkTutor();

    UiScrollView2* scroll = nullptr;  // in our tree; there once init has succeeded
    bool filledOnce = false;          // from then on the column stays where the player has left it
};
