#pragma once

#include "Battle/View/LifeBarController.h"
#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Node.h"

// The bars over an actor's head, for his view to add: health and shield with their trails, or the frame of a boss, and
// a place for damage labels and a buff's icon. Its parent has its origin in the middle of the screen.
class BattleActorGUI final : public engine::Node, public QKCallableProtocol {
public:
    enum class View : int { REGULAR = 0, BOSS = 1, MINI_BOSS = 2 };  // only the first has bars

    // The program darkens the bars by its uniform "u_color"; null: they are drawn as they are.
    static BattleActorGUI* createForAlly(engine::GLProgram* program) { return create(program, View::REGULAR, true); }
    static BattleActorGUI* createForEnemy(engine::GLProgram* program) { return create(program, View::REGULAR, false); }
    static BattleActorGUI* createForBoss(engine::GLProgram* program) { return create(program, View::BOSS, false); }
    static BattleActorGUI* createForMiniBoss(engine::GLProgram* program) {
        return create(program, View::MINI_BOSS, false);
    }
    using Node::init;
    bool init(engine::GLProgram* program, View look, bool ally);

    void setHp(int hp, int maxHp, bool instant) { hpBars.setHp(hp, maxHp, instant); }
    void setAbsorb(int absorb, int maxAbsorb);  // the shield's bar is there only while it holds
    void setRage(float rage) { hpBars.setRage(rage); }
    void relocateBars();

    void setDarkCoef(float coef);  // 0: as drawn; 1: a black shadow
    void setHealthbarVisible(bool visible) { barBack->setVisible(visible); }
    void setHealthBarOpacity(uint8_t opacity) { barBack->setOpacity(opacity); }

    void addDamageLabel(engine::Node* label, bool toLabelLayer);  // there it lies under the bars, and never fades
    int getLabelNum(int tag) const;                               // without those of the label layer
    void placeBuffIcon(engine::Node* icon) const;                 // the caller adds it

    void onDead();
    void onRise();
    void pause() override;
    void resume() override;

    // The bars follow this offset from our position. The hitch keeps them on the screen; it sets in over a second.
    void setHealthBarShift(engine::Vec2 shift);
    void enableLifeBarBorterHitch();
    void updateLifeBarBorterHitchStrength(float dt);
    void resetLifeBarBorterHitch();

private:
    static BattleActorGUI* create(engine::GLProgram* program, View look, bool ally);
    void addBars(bool ally);
    engine::Sprite* addBar(const char* frameName, int z);
    void addBossFrame();

    View view = View::REGULAR;
    engine::RefPtr<engine::GLProgramState> programState;  // of all bars; or null
    float hitchStrength = 0;                              // 0 to 1

    // All nodes belong to our tree.
    engine::Node* labelLayer = nullptr;
    engine::Node* barBack = nullptr;  // carries the bars or the frame
    // All four or none.
    engine::Sprite* damageBar = nullptr;
    engine::Sprite* healthBar = nullptr;
    engine::Sprite* shieldDamageBar = nullptr;
    engine::Sprite* shieldBar = nullptr;
    LifeBarController hpBars;
    LifeBarController shieldBars;
};
