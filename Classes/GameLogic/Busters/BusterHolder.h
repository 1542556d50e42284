#pragma once

#include <map>
#include <string>
#include <vector>

#include "GameLogic/Money/Money.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

enum class BusterType : int {
    NONE = 0,
    BULLET = 1,
    POWER = 2,
    BOMB = 3,
};

// A booster that a player may take into a battle.
struct BusterArticle {
    BusterArticle() = default;
    explicit BusterArticle(const Amf& record);

    // What it does for a player of that might: the highest step that he has reached, or an undefined value.
    const Amf& getParamsForMight(int might) const;

    int id = 0;  // 0: no booster
    std::string title;
    std::string image;
    std::string awardImage;  // the same one
    Money price;
    int pveLevelOpen = 0;
    int maxNum = 0;
    std::string descr;
    std::vector<Money> craftPrice;
    BusterType type = BusterType::NONE;
    std::map<int, Amf> paramsByMight;
};

extern const BusterArticle nullBusterArticle;

// The boosters, from the section "boosters". A reference that it gives is good until the section comes again.
class BusterHolder : public QKSingleton<BusterHolder>, public UpdateStaticAmfProtocol {
public:
    BusterHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const BusterArticle& getBuster(int id) const;
    const std::map<int, BusterArticle>& getBusters() const { return busters; }

private:
    std::map<int, BusterArticle> busters;
};
