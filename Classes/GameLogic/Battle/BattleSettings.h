#pragma once

#include <map>
#include <string>
#include <vector>

#include "GameLogic/Money/Money.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// What the first, second, ... resurrection in one battle costs, and what it brings.
struct ResurrectionArticle {
    ResurrectionArticle() = default;
    explicit ResurrectionArticle(const Amf& record);

    int number = 0;  // 0: no such resurrection
    Money price;
    std::vector<Amf> adds;  // each with "choice" and the values of that choice
};

extern const ResurrectionArticle nullResurrectionArticle;

// The numbers that tune battles and the way into them, from the section "battleSettings". All zero until it has come.
class BattleSettings : public QKSingleton<BattleSettings>, public UpdateStaticAmfProtocol {
public:
    BattleSettings();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    int getRageCap() const { return rageCap; }                              // percent over the cost of a cast
    int getArenaWidth() const { return arenaWidth; }                        // cells
    int getArenaHeight() const { return arenaHeight; }                      // cells; the arena has one row more
    int getTurnDuration() const { return turnDuration; }                    // ms of battle time
    int getAutoShootTime() const { return autoShootTime; }                  // ms
    int getOpponentAwaitCooldown() const { return opponentAwaitCooldown; }  // s
    int getRoomClosedCooldown() const { return roomClosedCooldown; }        // s that an empty room lives
    int getHero() const { return hero; }                                    // id of the hero who fights
    int getResurrectionCooldown() const { return resurrectionCooldown; }    // ms of battle time
    int getBulletTTL() const { return bulletTTL; }                          // ms of battle time
    int getReloadDuration() const { return reloadDuration; }                // ms of battle time
    int getBulletOverPowerX() const { return bulletOverPowerX; }            // hits without a bonus
    int getBulletOverPowerY() const { return bulletOverPowerY; }            // per mille for each further hit
    int getBulletOverPowerZ() const { return bulletOverPowerZ; }            // per mille, the most
    int getDashPerSec() const { return dashPerSec; }                        // thousandths of a cell
    float getDashAnimScale() const { return dashAnimScale; }                // speed of the animation
    int getCoopPreparingTime() const { return coopPreparingTime; }          // s
    int getCoopFightMaxDiration() const { return coopFightMaxDiration; }    // s
    const std::string& getPhotonAppid() const { return photonAppid; }       // for the relay
    const ResurrectionArticle& getResurrection(int number) const;  // from 1; good until the section comes again
    int getResurrectionsCount() const { return static_cast<int>(resurrection.size()); }

private:
    int rageCap = 0;
    int arenaWidth = 0;
    int arenaHeight = 0;
    int turnDuration = 0;
    int autoShootTime = 0;
    int opponentAwaitCooldown = 0;
    int roomClosedCooldown = 0;
    int hero = 0;
    int resurrectionCooldown = 0;
    int bulletTTL = 0;
    int reloadDuration = 0;
    int bulletOverPowerX = 0;
    int bulletOverPowerY = 0;
    int bulletOverPowerZ = 0;
    int dashPerSec = 0;
    float dashAnimScale = 0;
    int coopPreparingTime = 0;
    int coopFightMaxDiration = 0;
    std::string photonAppid;
    std::map<int, ResurrectionArticle> resurrection;  // by number
};
