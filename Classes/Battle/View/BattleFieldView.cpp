/*
 * Gives a view on the field its skeleton figure, its place and depth from a body's cells, and a
 * link to the battle that can be cut. bind has to come first, because the model and the window are
 * reached through the battle. addFigure sets the content size before anything is centred, since
 * addAtCenter takes the middle from it. After unbind both getters give null.
 */
#include "Battle/View/BattleFieldView.h"

#include <cstdlib>

#include "Battle/ClientBattle.h"
#include "Battle/Model/BattleModel.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/View/BattleViewMath.h"
#include "Battle/View/SkeletonPlay.h"
#include "QK/Debug/QKLog.h"

using namespace engine;
using namespace BattleViewMath;

void BattleFieldView::bind(ClientBattle* owner, RenderGrouppableController* controller) {
    RenderGrouppableNode::init(controller);
    setAnchorPoint({0.5f, 0.5f});
    battle = owner;
}

BattleModel* BattleFieldView::getModel() const { return battle ? &battle->getModel() : nullptr; }

BattleWindow* BattleFieldView::getWindow() const { return battle ? battle->getWindow() : nullptr; }

BattleWindow* BattleFieldView::unbind() {
    BattleWindow* window = getWindow();
    // The window has been fetched already, since getWindow goes through the battle that is
    // forgotten here.
    battle = nullptr;
    return window;
}

void BattleFieldView::addFigure(const BattleBody& body, const std::string& jsonFile, const std::string& atlasFile,
                                const std::string& skin, const std::string& idle, Layer layer) {
    const QKVec2<int> cells = body.getSizeInCells();
    setContentSize(Size(static_cast<float>(cells.x), static_cast<float>(cells.y)) * cellSize());

    skeletonNode = SkeletonPlay::createFigure(jsonFile, atlasFile);
    skeletonNode->setAnimation(0, idle, true);
    // So that a line doesn't move in step. Never by the battle's own dice, which all devices must throw alike.
    skeletonNode->update(static_cast<float>(lrand48() % 1000) / 100);
    skeletonNode->setSkin(skin);
    addAtCenter(skeletonNode, layer);
}

void BattleFieldView::addAtCenter(Node* child, int z) {
    child->setPosition(getAnchorPointInPoints());
    addChild(child, z);
}

void BattleFieldView::placeOver(const BattleBody& body) {
    const BattleModel& model = battle->getModel();
    const QKVec2<Fix16> center = body.getCenter();
    setPosition(toPoints(center));
    // In a field of 10 rows a body anchored in row 2 gets 8 and one in row 5 gets 5, so the first
    // covers the second.
    setLocalZOrder(model.arenaCellsSize().y - body.getAnchorCell().y);  // the lower row stands in front
    if (center.y < 1 || center.y > model.arenaSize().y) setVisible(false);
}

float BattleFieldView::playLastAnimation(const std::string& name) {
    if (name.empty()) return 0;
    const skeleton::TrackEntry* entry = skeletonNode->setAnimation(0, name, false);
    QK_ASSERT(entry, "no animation named " << name);
    // The length lets the caller put off hiding the view until the animation has played.
    return entry ? entry->duration : 0;
}

void BattleFieldView::hideAfter(float seconds) {
    QKSingleton<QKCallManager>::instance()->perform(QKFuncCreate(this, &Node::setVisible, false), seconds);
}
