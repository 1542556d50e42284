#pragma once

#include <string>
#include <vector>

#include "GameLogic/Busters/BusterProtocol.h"
#include "GameLogic/Money/Money.h"
#include "GameLogic/Money/MoneyProtocol.h"
#include "GameLogic/UserController/UserProtocol.h"
#include "QK/QKCallManager/QKFunctor.h"
#include "UI/UIEditor/NodesFactory.h"

class BusterButton;

// What the owner and the helper of a fight both see before it: the level, its award, the boosters and the fight button
// with its price. It follows the wallet and the boosters, and spends nothing itself.
//
// It is no node but a member of its window, which adds the tree that init gives and fills one of the two blocks.
class PreBattleUI : public QKCallableProtocol, public MoneyProtocol, public BusterProtocol, public UserProtocol {
public:
    // Once. Null, and reported, for an unknown point or without the layout. The fight action runs only when the wallet
    // covers the cost; otherwise the button offers energy.
    engine::Node* init(int pointId, const Money& newCost, int awardBonusId, const QKFunctorT<void>& closeAction,
                       const QKFunctorT<void>& newFightAction);

    engine::Node* getOwnerBlockAnchorNode() const;  // both null when the layout lacks them
    engine::Node* getHelperBlockAnchorNode() const;
    void setCenterLabelText(const std::string& text);

    std::vector<int> getSelectedBusters() const;  // ids, from left to right

    void updateBuster(int busterId, int count) override;
    void updateMoney(const Money& balance) override;
    void userSettled() override;

private:
    void addPlate();
    void showLevel(int pointId);
    void addFightButton();
    void addBusterButtons();
    void updateFightButton();
    void onFight();
    void onNotEnough();

    QKFunctorT<void> fightAction;
    NodesFactory::ResultStruct layout;
    engine::RefPtr<engine::Node> rootNode;     // held: we may be notified after the window has emptied its tree
    std::vector<BusterButton*> busterButtons;  // in that tree, from left to right
    Money cost;
};
