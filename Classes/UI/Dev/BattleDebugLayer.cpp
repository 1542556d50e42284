/*
 * Lays a debug drawing and a panel of cheat buttons over the field of a battle. init scales the
 * drawing node from cells to the field's points, connects it to the model, builds the buttons and
 * schedules updateLayer, which redraws the model and the aimed path in each frame. The battle may
 * go before this layer does, so getModel checks its id, and the frame update and the handlers that
 * reach into the battle ask it first. After a model has been replaced, modelSwitched has to
 * connect the drawing to the new one.
 */
#include "UI/Dev/BattleDebugLayer.h"

#include <algorithm>
#include <iterator>
#include <sstream>

#include "Battle/ClientBattle.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Directors/BattleDirector.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "Battle/View/BattleViewMath.h"
#include "Common/Numbers.h"
#include "GameLogic/UserController/UserController.h"
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/Dev/Box2dDebugDraw.h"
#include "UI/Dev/DevButtons.h"
#include "UIExtensions/GameButtons/ButtonsController.h"
#include "engine/Director.h"
#include "engine/Scheduler.h"

using namespace engine;
using namespace BattleViewMath;

namespace {

// A button carries its index here, added to firstTimeScaleButton: 10507 means index 7, the normal
// speed of 1. Reordering the list changes what the ids mean.
constexpr float timeScales[] = {0, 0.001f, 0.01f, 0.05f, 0.1f, 0.25f, 0.5f, 1, 3, 6};
constexpr int timeScaleCount = static_cast<int>(std::size(timeScales));
constexpr double damagePart = 0.34;  // of full health, so that three presses kill

}  // namespace

BattleDebugLayer* BattleDebugLayer::create(ClientBattle* battle, const Size& size, Node* field) {
    return createAutoreleased<BattleDebugLayer>(
        [&](BattleDebugLayer* layer) { return layer->init(battle, size, field); });
}

bool BattleDebugLayer::init(ClientBattle* owner, const Size& size, Node* field) {
    Node::init();
    setContentSize(size);
    setAnchorPoint({0.5f, 0.5f});
    fieldNode = field;
    battle = owner;
    // Must be set before the first getModel() below, which judges by this id whether the battle
    // still exists.
    battleId = battle->getCallableProtocolObjectId();

    buttonsController = ButtonsController::create(this, true, -1);
    addChild(buttonsController);

    const Size cells = getArenaSize();
    const Size points = fieldNode->getContentSize();
    debugDrawNode = Box2dDebugDraw::create();
    // Points per cell on each axis: a field 720 points wide over 18 cells gives 40. Without a
    // model the size is zero, and a scale of 1 avoids the division.
    debugDrawNode->setScale(cells.width > 0 ? points.width / cells.width : 1,
                            cells.height > 0 ? points.height / cells.height : 1);
    addChild(debugDrawNode);
    debugDraw.enabled = false;

    // Needs debugDrawNode, and runs before the buttons exist, so it just raises the count from -2
    // to -1. The window's report of the same model makes it 0, and the first rebuild shows as 1.
    modelSwitched(getModel());
    createDevButtons();
    QKSingleton<QKCallManager>::instance()->scheduleEveryFrame(QKFuncCreate(this, &BattleDebugLayer::updateLayer));
    return true;
}

void BattleDebugLayer::setParent(Node* parent) {
    Node::setParent(parent);
    if (!parent) return;  // the tree is taken apart, and the field may be gone already
    // The conversion walks up the parents, so the base call above has to come first. It puts the
    // origin of the drawing, where the grid starts, on the field's anchor point.
    debugDrawNode->setPosition(convertToNodeSpace(fieldNode->convertToWorldSpace(fieldNode->getAnchorPointInPoints())));
}

// The model must not be null: it is dereferenced at once.
void BattleDebugLayer::modelSwitched(BattleModel* model) {
    debugDraw.setDebugDraw(*model, debugDrawNode);
    ++modelSwitchCount;
    // Still null while init reports the first model.
    if (!dbgButton) return;
    dbgButton->setString("DBG " + std::to_string(modelSwitchCount));
    DevButtons::fitText(dbgButton);
}

BattleModel* BattleDebugLayer::getModel() const {
    // The id is asked first, so that the pointer is followed only while the battle is valid.
    return QKCallManager::isObjectValid(battleId) ? &battle->getModel() : nullptr;
}

Size BattleDebugLayer::getArenaSize() const {
    const BattleModel* model = getModel();
    const Vec2 cells = model ? toVec2(model->arenaSize()) : Vec2();
    return {cells.x, cells.y};
}

void BattleDebugLayer::updateLayer(float /*dt*/) {
    BattleModel* model = getModel();
    if (!model) return;
    debugDraw.update(*model);  // by frames, not by the model's steps: the path below must be wiped in a pause, too

    // With the drawing off there is no player here, and so neither ray casting nor a path.
    const BattlePlayer* player = debugDraw.enabled ? battle->getSelfPlayer() : nullptr;
    if (!player) return;
    // Both directions start as (0, 1), so the path stays empty until the aim first turns.
    if (aimDir != tracedAimDir) {
        tracedAimDir = aimDir;
        aimTrace = player->getAimTrace(aimStart, aimDir);
    }
    // Starting at 1 pairs each point with the one before it; an empty path or a single point draws
    // nothing.
    for (size_t i = 1; i < aimTrace.size(); ++i) {
        debugDrawNode->segment(toVec2(aimTrace[i - 1]), toVec2(aimTrace[i]), {0, 1, 0, 0.5f});
    }
}

// Buttons

void BattleDebugLayer::createDevButtons() {
    // A holder of their own lets onFullHideOrShow go through the buttons without touching the
    // drawing.
    buttonsHolder = Node::create();
    addChild(buttonsHolder);

    // The handlers take a sender, and the layer itself is bound as one; they ignore it.
    const auto call = [this](void (BattleDebugLayer::*handler)(Node*)) { return QKFuncCreate(this, handler, this); };
    addButton(call(&BattleDebugLayer::onRecreateModel), "recreate", 160, {90, 150});
    addButton(call(&BattleDebugLayer::onHide), "debug", 160, {260, 150});
    addButton(call(&BattleDebugLayer::onRage), "rage", 160, {420, 150});
    addButton(call(&BattleDebugLayer::onDmg), "dmg slf", 160, {580, 150});
    addButton(call(&BattleDebugLayer::onDmgMob), "dmg mob", 160, {740, 150});
    addButton(call(&BattleDebugLayer::onUp), "up", 160, {900, 150});
    addButton(call(&BattleDebugLayer::onDown), "down", 160, {900, 230});

    dbgButton = addButton(call(&BattleDebugLayer::onFullHideOrShow), "DBG", 100, {0, 50});
    // Anchored at the left edge, as are the time scales, so x is where a button begins. At 100
    // wide and 98 apart, neighbours overlap by 2.
    dbgButton->setAnchorPoint({0, 0.5f});
    dbgButton->setTag(0);
    for (int i = 0; i < timeScaleCount; ++i) {
        std::ostringstream text;
        // A stream prints 0.25 as it is, where std::to_string would make it 0.250000.
        text << timeScales[i];
        const auto click = QKFuncCreate(this, &BattleDebugLayer::onSetGlobalTimeScale, firstTimeScaleButton + i);
        addButton(click, text.str(), 100, {98 * static_cast<float>(i + 1), 50})->setAnchorPoint({0, 0.5f});
    }
    // The tag was set to 0 above, so this call hides the others, and the panel starts folded with
    // DBG alone in sight.
    onFullHideOrShow(this);
}

// The measures are those of a big device.
QKButton* BattleDebugLayer::addButton(const QKFunctorT<void>& click, const std::string& text, float width,
                                      Vec2 fromTopLeft) {
    QKButton* button = QKButtonFactory::createLabelButton(click, ButtonStyle::BLACK, text);
    button->setContentSize({width * deviceScale(), button->getContentSize().height});
    // Offsets are given from the top, while y grows upwards: at a device scale of 1 and a height
    // of 640, 150 becomes 490.
    button->setPosition(fromTopLeft.x * deviceScale(), getContentSize().height - fromTopLeft.y * deviceScale());
    DevButtons::fitText(button);
    buttonsHolder->addChild(button);
    return button;
}

void BattleDebugLayer::onFullHideOrShow(Node* /*sender*/) {
    // The tag holds the state between presses: 1 means that the others are hidden, so this press
    // shows them and puts back 0.
    const bool show = dbgButton->getTag() != 0;
    for (Node* button : buttonsHolder->getChildren()) {
        if (button != dbgButton) button->setVisible(show);
    }
    dbgButton->setTag(show ? 0 : 1);
}

void BattleDebugLayer::onRecreateModel(Node* /*sender*/) {
    if (getModel()) battle->recreateModel_DEBUG();
}

void BattleDebugLayer::onHide(Node* /*sender*/) { debugDraw.enabled = !debugDraw.enabled; }

void BattleDebugLayer::onRage(Node* /*sender*/) {
    if (BattlePlayer* player = getModel() ? battle->getSelfPlayer() : nullptr) player->addRage(100000);
}

void BattleDebugLayer::onDmg(Node* /*sender*/) {
    const BattleModel* model = getModel();
    BattlePlayer* player = model ? model->getPlayer(UserController::instance()->uid) : nullptr;
    // A part of the maximum, not of what is left, so repeated presses take equal amounts: 340 each
    // from a maximum of 1000.
    if (player) player->damage(toInt(player->getMaxHealth() * damagePart));
}

void BattleDebugLayer::onDmgMob(Node* /*sender*/) {
    const BattleModel* model = getModel();
    if (!model) return;
    const EntityTable<BattleMob> mobs = model->mobsManager->getMobs();  // a copy: a death may change the table
    for (const auto& [id, mob] : mobs) {
        constexpr double largestBlow = 32767;  // more would be rounded into a negative one, which heals
        // A maximum of 100000 would ask for a blow of 34000 and gets 32767.
        mob->damage(Fix16(std::min(mob->stats.getStats().maxHp * damagePart, largestBlow)), Side::NONE);
    }
}

void BattleDebugLayer::onUp(Node* /*sender*/) {
    if (const BattleModel* model = getModel()) model->director->stepBack();
}

void BattleDebugLayer::onDown(Node* /*sender*/) {
    if (const BattleModel* model = getModel()) model->director->stepFront_DEBUG();
}

void BattleDebugLayer::onSetGlobalTimeScale(int button) {
    // Ids outside 10500 to 10509 are ignored, which keeps the index within the table.
    if (!getModel() || button < firstTimeScaleButton || button >= firstTimeScaleButton + timeScaleCount) return;
    Director::getInstance()->getScheduler()->setTimeScale(timeScales[button - firstTimeScaleButton]);
}
