#pragma once

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "UI/UIEditor/NodesFactory.h"
#include "engine/Sprite.h"

// One booster of the pre-battle panel. A tap takes it along or leaves it behind; when the user has none, a tap offers
// to buy one. The panel tells it the count and reads the selection.
class BusterButton : public engine::Node, public QKCallableProtocol {
public:
    static BusterButton* create(int boosterId, int count);  // null, and reported, without the layout
    using Node::init;
    bool init(int newBoosterId, int newCount);

    void setCount(int newCount);    // 0 ends the selection
    void setChecked(bool checked);  // whatever the count

    int getBoosterId() const { return boosterId; }
    bool isSelected() const { return selected; }

private:
    void onClick();
    void onNotEnough();

    int boosterId = 0;
    bool selected = false;
    engine::Sprite* selectMark = nullptr;  // both in our tree; null for what the layout lacks
    engine::Sprite* unselectMark = nullptr;
    int count = 0;  // that the user has
    NodesFactory::ResultStruct layout;
};
