#pragma once

#include <optional>
#include <string>

#include "Battle/Model/Protocols/BattleModelProtocol.h"
#include "Battle/Model/Utils/QKVec2.h"
#include "GameLogic/Tutorial/TutorialProtocol.h"
#include "QK/QKTimer/QKTimer.h"
#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"
#include "UIExtensions/Windows/Window/Window.h"

class BattleActivatorView;
class BattleDebugLayer;
class BattleDirectorCampaign;
class BattleMobView;
class BattleModel;
class BattlePlayer;
class BattlePlayerView;
class ClientBattle;
class QKButton;
class RenderGrouppableControllerNode;
class TexturedCurve;
namespace engine {
class Label;
class ProgressTimer;
}  // namespace engine
namespace skeleton {
class SkeletonNode;
}

// The screen of a running battle: the arena with a view for every player, mob and pick-up cell, the bullets, the bars
// around it, and the finger that aims. It only watches the model; what the player does goes to the ClientBattle, which
// makes this window and closes it. Whoever holds it longer has a window without a battle, which does nothing.
//
// The window adds the views that are missing. Each view follows its own object, and has itself removed with it.
class BattleWindow final : public Window, public BattleModelProtocol, public TutorialProtocol {
public:
    // --- life (BattleWindow.cpp)

    BattleWindow();
    ~BattleWindow() override;
    using Window::init;
    bool init(ClientBattle* owner);  // false, and reported, at the first node that the layout must have and lacks
    void detachFromBattle() { battle = nullptr; }  // it is about to be destroyed

    void clcClose(engine::Node* sender) override;  // gives the battle up
    void fullOverlapedChanged(bool covered) override;

    // Null, or empty, without a battle and for whom it doesn't have.
    BattleModel* getModel() const;
    BattlePlayer* getSelfPlayer() const;
    BattlePlayer* getPlayer(int playerId) const;
    engine::Vec2 getArenaSize() const;  // cells
    BattlePlayerView* getPlayerView(int playerId) const;
    BattlePlayerView* getSelfPlayerView() const;
    engine::Node* getArena() const { return arena; }

    // --- the bars, the tutorial and the offer to rise (BattleWindowHud.cpp)

    void update(float dt) override;  // s; the call manager calls it
    void turnStarted(int turn) override;
    void playerDied(int playerId) override;
    void playerRised(int playerId) override;
    void updateTutorialStep(TutorialGroup group, TutorialStep step) override;
    void checkResurrection();  // makes the offer, or takes it back

    // --- views, bullets and effects (BattleWindowViews.cpp)

    void modelSwitched(BattleModel* model);  // the first one, and each that is built anew
    // These may destroy the view.
    void removePlayer(BattlePlayerView* view);
    void removeMob(BattleMobView* view);
    void removeActivator(BattleActivatorView* view);
    void recreateMobs();
    void addEffect(engine::Node* effect);  // it moves with the field; the lower it lies, the further in front

    void turnFinished(int turn) override;
    void stepBacked() override;
    void playerAbilCasted(int playerId, int abilId) override;

    // --- aiming and shooting (BattleWindowAim.cpp)

    bool onTouchBegan(engine::Touch* touch, engine::Event* event) override;
    void onTouchMoved(engine::Touch* touch, engine::Event* event) override;
    void onTouchEnded(engine::Touch* touch, engine::Event* event) override;
    void makeRandomShoot(int playerId);  // for a partner whom this device plays

    void playerAttack(int playerId) override;

private:
    // The order of drawing in the arena.
    enum ArenaLayer { MobsAndCells = 10, Players = 20, Bullets = 40, Effects = 50, Aim = 70 };

    struct Shot {
        QKVec2<Fix16> start;  // cells
        QKVec2<Fix16> dir;
    };

    static int getOwnId();
    static void closeResurrectionOffer();

    void createArena();
    void createDebugLayer();
    bool bindWaveBar();  // these four: whether the layout has all that they need
    bool bindAbility();
    bool bindTimer();
    bool bindWaveCounter();
    void createFrozenEffect(engine::Node* holder);

    const BattleDirectorCampaign* getCampaignDirector() const;
    void checkCanAbil(float dt);
    void updateTimeline();
    void freezeTimeline();
    void unfreezeTimeline();
    void updateWaveCounter();
    void checkAbilTutor();
    void checkTutorial();

    void checkPlayers();
    void checkMobs();
    void checkActivators();
    void updateBullets();
    static const std::string& getImageForBullet(const BattleBullet* bullet);
    void showFirewall();
    void shiftEffectLayer(float dy);

    bool canAttack() const;  // the local player
    void processTouch(const engine::Touch* touch);
    std::optional<engine::Vec2> getAimDirFromTouch(engine::Vec2 location) const;  // none outside the arena
    // Turns the hero, and draws the line when he is the local one. None when he has no view.
    std::optional<Shot> aimTo(int playerId, engine::Vec2 direction);
    void drawAimTrace(const Shot& shot);
    void hideAim();
    void shoot(int playerId, engine::Vec2 direction);
    void attack(int playerId, const Shot& shot);
    void onAbil(engine::Node* sender);
    bool isActionLocked() const { return actionTimer.timeLeft > 0; }
    void releaseActionLock() { actionTimer = QKTimer(); }

    ClientBattle* battle = nullptr;  // our owner; null once it is gone

    // All nodes belong to our tree. One that the layout or the package lacks stays null.
    BattleDebugLayer* debugLayer = nullptr;
    engine::Node* background = nullptr;  // the yard, and parent of all else. Not the shade of Window
    engine::Node* arena = nullptr;       // its origin is the model's
    RenderGrouppableControllerNode* renderGroupNode = nullptr;  // mobs and cells are drawn here, layer by layer
    engine::Node* effectLayer = nullptr;

    engine::RefMap<int, BattleMobView> mobViews;              // by entity id
    engine::RefMap<int, BattlePlayerView> playerViews;        // by player id
    engine::RefMap<int, BattleActivatorView> activatorViews;  // by entity id
    engine::RefVector<engine::Sprite> bulletSprites;          // in the order of the bullets; the rest is hidden

    engine::Node* layoutRoot = nullptr;
    QKButton* closeButton = nullptr;  // for developers. Not that of Window, which is shown to everybody
    engine::Sprite* waveTimerProgress = nullptr;
    TextureRectProgressBarHelper waveTimerBar;  // how much of the turn has passed
    engine::Node* head = nullptr;               // rides on its end
    skeleton::SkeletonNode* frozenEffect = nullptr;
    engine::Label* curWaveNum = nullptr;
    engine::Label* maxWaveNum = nullptr;
    TextureRectProgressBarHelper rageBar;
    engine::Sprite* firstAbilBgActive = nullptr;
    engine::Sprite* firstAbilBgInactive = nullptr;
    QKButton* abilButton = nullptr;
    skeleton::SkeletonNode* abilEffect = nullptr;    // the button's picture; it stands still until the ability is ready
    engine::ProgressTimer* timerProgress = nullptr;  // these two stay as init leaves them
    engine::Label* timerProgressLabel = nullptr;

    TexturedCurve* aimCurve = nullptr;
    engine::RefVector<engine::Sprite> aimDots;  // where the line bounces; the rest is hidden
    std::optional<engine::Vec2> aimDir;         // of the local player, until he shoots
    QKTimer actionTimer;  // runs from a request until the model plays it; meanwhile no other is made
    bool abilTutorShown = false;
};
