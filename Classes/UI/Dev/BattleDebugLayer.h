#pragma once

#include <string>
#include <vector>

#include "Battle/Model/Utils/QKVec2.h"
#include "QK/QKCallManager/QKFunctor.h"
#include "UI/Dev/BattleDebugDraw.h"
#include "UIExtensions/GameButtons/ButtonsProtocol.h"
#include "engine/Node.h"

class ButtonsController;
class ClientBattle;
class QKButton;

// The developer's overlay of the battle screen: the model's debug drawing with the path of the aimed shot, and buttons
// that cheat. Every battle's window has one as a child; hidden, as it is for players, it takes no touches. One that
// outlives its battle does nothing.
class BattleDebugLayer final : public engine::Node, public ButtonsProtocol, public QKCallableProtocol {
public:
    // The field is the node of the arena, in the same tree.
    static BattleDebugLayer* create(ClientBattle* battle, const engine::Size& size, engine::Node* field);
    using Node::init;
    bool init(ClientBattle* owner, const engine::Size& size, engine::Node* field);
    void setParent(engine::Node* parent) override;  // lays the drawing over the field: set the position first

    void modelSwitched(BattleModel* model);
    ButtonsController* getButtonsController() const { return buttonsController; }
    engine::Size getArenaSize() const;  // cells

    static constexpr int firstTimeScaleButton = 10500;
    void onSetGlobalTimeScale(int button);  // of the whole game, also after the battle

    // The local player's aim, in cells. The window writes it.
    QKVec2<Fix16> aimStart{0, 0};
    QKVec2<Fix16> aimDir{0, 1};

private:
    BattleModel* getModel() const;  // null when the battle is gone
    void createDevButtons();
    QKButton* addButton(const QKFunctorT<void>& click, const std::string& text, float width, engine::Vec2 fromTopLeft);
    void updateLayer(float dt);  // every frame

    void onRecreateModel(engine::Node* sender);
    void onHide(engine::Node* sender);  // the drawing, or shows it
    void onRage(engine::Node* sender);
    void onDmg(engine::Node* sender);
    void onDmgMob(engine::Node* sender);
    void onUp(engine::Node* sender);
    void onDown(engine::Node* sender);
    void onFullHideOrShow(engine::Node* sender);  // the other buttons

    ClientBattle* battle = nullptr;     // not ours, and may be gone:
    int battleId = 0;                   // its id as a callable tells. The next battle may have its address
    engine::Node* fieldNode = nullptr;  // not ours
    int modelSwitchCount = -2;          // rebuilds; we and the window each report the first model

    BattleDebugDraw debugDraw;
    QKVec2<Fix16> tracedAimDir{0, 1};     // casting rays is dear, so the path is kept
    std::vector<QKVec2<Fix16>> aimTrace;  // until the direction changes

    // All in our tree.
    Box2dDebugDraw* debugDrawNode = nullptr;
    ButtonsController* buttonsController = nullptr;
    engine::Node* buttonsHolder = nullptr;
    QKButton* dbgButton = nullptr;  // its tag is 1 while the others are hidden
};
