#pragma once

#include "GameLogic/Battle/CoopProtocol.h"
#include "GameLogic/Money/MoneyProtocol.h"
#include "GameLogic/UserController/UserProtocol.h"
#include "QK/QKTimer/QKTimer.h"
#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"
#include "UI/Screens/Screens.h"
#include "UIExtensions/Windows/Window/Window.h"

namespace skeleton {
class SkeletonNode;
}

// The lobby's main screen: the user's energy and caps, the ways to the house, the settings and the next fight, and the
// call of a player who wants help. The launcher opens it, and it stays below all other windows until a full reset.
class HubWindow : public Window, public MoneyProtocol, public CoopProtocol, public UserProtocol {
public:
    bool init() override { return init(false); }
    bool init(bool withCloseButton);  // the developer's window wants one

    void fullOverlapedChanged(bool covered) override;
    void enableButtons() override;
    void disableButtons() override;
    void update(float dt) override;  // the soft hint
    bool onTouchBegan(engine::Touch* touch, engine::Event* event) override;
    void onBackClick() override;

    void updateMoney(const Money& balance) override;
    void coopInviteChanged(const BattleCoopInvite& invite) override;
    void userFinishUpdating() override;
    void genderChanged(Gender gender) override;

private:
    void addCloseButton();
    bool connectLayout(const Screens::Layout& layout);
    void addCall(const Screens::Layout& layout);
    static void adjustLabelParentWidth(engine::Node* label, int margin);
    engine::Vec2 topRightCorner() const;

    void onHouseClick();
    void onSettingsClick();
    void onPVEClick();
    void inviteClick();
    void onUserClick() {}  // these two buttons only sound
    void onByAmmoClick() {}

    void updateEnergy(float dt);
    void updateCaps();

    void checkTutor();
    void resetSoftTutorTimer();
    bool isTopWindow() const;

    // The layout's "pveBtn", no longer in the tree: a button has replaced it. We keep it alive because, in some layout,
    // nodes that we point to below could be its children.
    engine::RefPtr<engine::Node> pveZone;

    // All other nodes are in our tree. These are there once init has succeeded;
    TextureRectProgressBarHelper energyProgress;
    engine::Node* energyLabel = nullptr;
    engine::Node* ammoLabel = nullptr;  // the caps
    engine::Sprite* avatar = nullptr;
    engine::Node* topLeft = nullptr;
    engine::Node* topRight = nullptr;
    // and these unless the layout lacks them.
    engine::Node* energyRegenBg = nullptr;
    engine::Node* energyRegenCountdown = nullptr;
    QKButton* coopInviteButton = nullptr;
    QKButton* coopInviteBubbleButton = nullptr;  // never shown
    engine::Sprite* inviteAvatar = nullptr;
    skeleton::SkeletonNode* callbox = nullptr;  // the look of coopInviteButton

    QKTimer softTutorTimer;  // seconds until an idle player gets a hint; frozen while our buttons are off
};
