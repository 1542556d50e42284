#pragma once

#include <string>

#include "Battle/Model/Protocols/BattleActivatorProtocol.h"
#include "Battle/View/BattleFieldView.h"
#include "GameLogic/Battle/ActivatorDataHolder.h"

class BattleActivator;
class ScissorBox;

// A pick-up cell on the screen. Its article alone says how it looks and sounds; a bomb also shows its blast.
class BattleActivatorView final : public BattleFieldView, public BattleActivatorProtocol {
public:
    // With a reference that is the caller's. Null, and reported, for a cell that isn't there or has no article.
    static BattleActivatorView* create(ClientBattle* battle, int activatorId, RenderGrouppableController* controller);
    using BattleFieldView::init;
    bool init(ClientBattle* battle, int id, RenderGrouppableController* controller);

    int getActivatorId() const { return activatorId; }
    BattleActivator* getActivator() const;  // null once it is gone

    void makeArenaScissor();  // a clipping box of the arena's size, once. The figure is not put into it

    void activatorMoved(int id) override;
    void activatorHided(int id, bool hidden) override;
    void activatorActivated(int id) override;
    // These may destroy this object.
    void activatorDestroy(int id) override;
    void battleDestructing() override;

private:
    void updatePosition();
    void playBlast();
    // Another figure like ours, which stays until the view goes. The z counts from the layer of blasts.
    void playAnimInSeparateSkelet(const std::string& animation, int z, engine::Vec2 position, bool flip);

    int activatorId = 0;
    ActivatorArticle article;            // our copy: the catalogue may be read again during a battle
    ScissorBox* arenaScissor = nullptr;  // a child, if it was made
};
