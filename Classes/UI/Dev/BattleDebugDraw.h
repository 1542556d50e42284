#pragma once

#include <string>
#include <vector>

#include "Battle/Model/Utils/QKVec2.h"
#include "QK/Noncopyable.h"
#include "engine/Base.h"

class BattleMob;
class BattleModel;
class Box2dDebugDraw;
namespace engine {
class Label;
class Node;
}  // namespace engine

// Draws a battle as the model sees it, in the model's units: bodies, the grid, where shots start, bullets, and the
// state of each mob. It only reads. BattleDebugLayer owns it, because the model knows nothing of the screen.
class BattleDebugDraw : public Noncopyable {
public:
    BattleDebugDraw();
    ~BattleDebugDraw();  // takes its labels off the node

    void setDebugDraw(BattleModel& model, Box2dDebugDraw* node);  // for each model, before its first update
    void update(BattleModel& model);                              // wipes the node, also when it is off

    bool enabled = true;

private:
    void drawPlayers(const BattleModel& model);
    void drawGrid(QKVec2<int> cells);
    void drawMob(const BattleMob& mob);
    void drawDefences(const BattleMob& mob);

    engine::Label* getLabel();  // the next of the pool; null without the font
    void placeLabel(const std::string& text, QKVec2<Fix16> position);
    void resetLabels();
    void dropLabels();

    Box2dDebugDraw* draw = nullptr;             // null: nothing is drawn
    engine::RefPtr<engine::Node> labelsParent;  // the same node, which this keeps alive
    engine::RefVector<engine::Label> labels;    // its children
    size_t labelsInUse = 0;                     // the others are hidden
};
