#pragma once

#include <map>

#include "GameLogic/Hero/Hero.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "QK/QKCallManager/QKCallableProtocol.h"

extern const Hero nullHero;

// The user's heroes; UserController owns it. A hero that it gives is good until the next user data.
class HeroController : public QKCallableProtocol, public ServerProtocol {
public:
    HeroController();
    void update(const Amf& records);  // from the user data; tells nobody

    const Hero& getHero(int heroId);  // nullHero, whose article has id 0, when the user lacks him
    Hero* getHeroPtr(int heroId);     // null then

    // Pays, raises the level and tells HeroProtocol at once, without waiting for the server.
    void requestUpgradeAbil(int heroId, int abilId);

private:
    std::map<int, Hero> heroes;  // by id
};
