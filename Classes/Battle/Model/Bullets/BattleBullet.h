#pragma once

#include "Battle/Model/BattleEntity.h"
#include "Battle/Model/Mobs/BattleMobStuff.h"
#include "Battle/Model/Utils/QKRect2.h"

class BattleBulletBody;

// One bullet. It bounces about, and strikes harder the more it has struck, until it comes down to the ground or its
// time is over. BattleBulletsManager owns it; the physics moves it.
class BattleBullet final : public BattleEntity {
public:
    explicit BattleBullet(BattleContext& context) : BattleEntity(context), id(context.nextEntityId()) {}
    ~BattleBullet() override;
    void init(int owner, int power, PoisonArticle poison, bool reversed);  // right after construction

    void launch(const QKVec2<Fix16>& position, const QKVec2<Fix16>& direction, Fix16 force);  // force: cells a second
    void hit(BattleMob* mob);
    void shiftDown(const QKVec2<Fix16>& offset);

    QKVec2<Fix16> getPosition() const;
    Fix16 getRotation() const;  // flight angle in radians
    QKRect2<Fix16> getRect() const;

    Fix16 getPower() const;     // hit points that it takes now
    int getPowerGrade() const;  // hits that made it stronger
    bool isOwerPowered() const { return getPowerGrade() > 0; }
    bool isSuperOwerPowered() const;  // it can't get stronger
    Fix16 getGravityScale() const;    // 0 for eight seconds, then by height
    void updateGravity();             // the physics is about to trace a new path
    void addTo(BattleStateHash& hash) const;

    const int id;
    int owner = 0;  // player id
    int power = 0;  // hit points, at first
    PoisonArticle poison{0, 0};
    bool reversed = false;             // its owner stands at the top
    BattleBulletBody* body = nullptr;  // of the physics; we give it back
    int launchTime = 0;                // ms of model time
    int hits = 0;                      // on living mobs
    bool electric = false;             // these two only for the eye
    bool additional = false;

private:
    Fix16 getPowerFactor() const;

    int gravityTime = 0;  // model time of the last update; one a step counts
};
