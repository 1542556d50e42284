#pragma once

#include <map>
#include <memory>

#include "GameLogic/Bonus/Bonus.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// The bonuses, from the section "bonuses". Few of them are ever shown, so each is read when it is first asked for. A
// reference that it gives is good until the section comes again.
class BonusHolder : public QKSingleton<BonusHolder>, public UpdateStaticAmfProtocol {
public:
    BonusHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const Bonus& getBonus(int id);  // an empty one, of id 0, when the section has no record of that name

private:
    std::shared_ptr<const Amf> bonusesAmf;  // null until delivered
    std::map<int, Bonus> bonuses;           // those read so far, by the id asked for
};
