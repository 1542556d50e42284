#pragma once

#include <map>
#include <string>

#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

// A currency. Its limits are skills, so that perks can raise them.
struct MoneyArticle {
    MoneyArticle() = default;
    explicit MoneyArticle(const Amf& record);

    bool isRegenerating() const { return !regenSkill.empty(); }

    int code = 0;  // the type of its amounts; 0: no currency
    std::string image;
    std::string bigImage;  // as a reward
    bool accumulateFraction = false;
    std::string capSkill;            // gives the count at which regeneration stops; empty: nowhere
    std::string regenSkill;          // gives its speed
    bool regenIsSeconds = false;     // that skill is seconds for a unit, not units in an hour
    bool onlyRegenIsCapped = false;  // rewards and purchases stop at hardCap, not where regeneration stops
    int hardCap = 0;                 // 0: none
};

extern const MoneyArticle nullMoneyArticle;

// The currencies, from the section "moneyTypes". A reference that it gives is good until the section comes again.
class MoneyHolder : public QKSingleton<MoneyHolder>, public UpdateStaticAmfProtocol {
public:
    MoneyHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const MoneyArticle& getArticle(int code) const;
    const std::map<int, MoneyArticle>& getArticles() const { return articles; }

private:
    std::map<int, MoneyArticle> articles;
};
