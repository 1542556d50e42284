/*
 * Turns the section "moneyTypes" into currency articles keyed by their codes. The constructor
 * registers with the observer, whose calls bring the section; getArticle() then answers from the
 * map, with nullMoneyArticle as the fallback.
 */
#include "GameLogic/Money/MoneyHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const MoneyArticle nullMoneyArticle;

MoneyArticle::MoneyArticle(const Amf& record)
    : code(record.at("code").intValue()),
      image(record.at("image").stringValue()),
      bigImage(record.at("bigImage").stringValue()),
      accumulateFraction(record.at("accumulateFraction").intValue() > 0) {
    const Amf& behaviour = record.at("behaviour");
    capSkill = behaviour.at("capSkill").stringValue();
    // Returning here leaves regenSkill empty, which isRegenerating() goes by, and hardCap at 0;
    // capSkill is set for either choice.
    if (behaviour.at("choice").stringValue() != "regenerating") return;
    regenSkill = behaviour.at("regenSkill").stringValue();
    regenIsSeconds = behaviour.at("regenIsSeconds").intValue() > 0;
    onlyRegenIsCapped = behaviour.at("onlyRegenIsCapped").intValue() > 0;
    hardCap = behaviour.at("hardCap").intValue();
}

MoneyHolder::MoneyHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void MoneyHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    // The map is replaced whole, so currencies absent from the new section disappear.
    if (section == "moneyTypes") articles = readArticles(*data, &MoneyArticle::code);
}

const MoneyArticle& MoneyHolder::getArticle(int code) const { return findArticle(articles, code, nullMoneyArticle); }
