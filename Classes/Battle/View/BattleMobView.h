#pragma once

#include <string>

#include "Battle/Model/Protocols/BattleMobProtocol.h"
#include "Battle/Model/Utils/QKVec2.h"
#include "Battle/View/BattleFieldView.h"
#include "GameLogic/Battle/MobsDataHolder.h"
#include "UI/CommonHelpers/TextureRectProgressBarHelper/TextureRectProgressBarHelper.h"

class BattleMob;
class Scale9Sprite;
namespace engine {
class Label;
}

// A mob on the screen, with its health as a bar and a number. It shows what the model tells of the mob: wounds, its
// ability, what others do to it, and its death.
class BattleMobView final : public BattleFieldView, public BattleMobProtocol {
public:
    // With a reference that is the caller's. Null, and reported, for a mob that isn't there or has no skin.
    static BattleMobView* create(ClientBattle* battle, int mobId, RenderGrouppableController* controller);
    using BattleFieldView::init;
    bool init(ClientBattle* battle, int id, RenderGrouppableController* controller);

    int getMobId() const { return mobId; }
    BattleMob* getMob() const;  // null once it is gone

    void mobMoved(int id) override;
    void mobHided(int id, bool hidden) override;
    void mobHpChanged(int id) override;
    void mobWound(int id) override;
    void mobAffected(int id, const std::string& effect) override;
    void mobAbilCast(int id) override;
    void mobDead(int id) override;
    // These may destroy this object.
    void mobDestroy(int id) override;
    void battleDestructing() override;

private:
    void addHealthBar();
    void updateHp();
    void updatePosition();

    void spineEvent(const std::string& event);
    void playWound();
    bool playThenIdle(const std::string& animation);  // false, and reported, for a name that the figure lacks
    skeleton::SkeletonNode* playEffect(const std::string& name, const std::string& animation, Layer layer);  // or null
    void playBulletHit();

    int mobId = 0;
    MobSkin mobSkin;  // our copy: the catalogue may be read again during a battle
    QKVec2<int> sizeInCells{0, 0};

    // Children. One that the package lacks stays null.
    Scale9Sprite* hpBarBack = nullptr;
    engine::Label* hpLabel = nullptr;
    TextureRectProgressBarHelper hpBarProgress;  // of the fill on hpBarBack
};
