/*
 * Turns the records of the admin section "activator" into articles and finds them by id or by
 * position in the order of ids; whatever isn't there comes back as the one null article, so
 * callers get a reference either way.
 */
#include "GameLogic/Battle/ActivatorDataHolder.h"

#include "GameLogic/AdminData.h"
#include "QK/Observer/Observer.h"

const ActivatorArticle nullActivatorArticle;

ActivatorArticle::ActivatorArticle(const Amf& record)
    : id(record.at("id").intValue()),
      techName(record.at("techName").stringValue()),
      params(record.at("params")),
      skeleton(record.at("skeleton").stringValue()),
      atlas(record.at("atlas").stringValue()),
      skin(record.at("skin").stringValue()),
      sound(record.at("sound").stringValue()),
      animIdle(record.at("animIdle").stringValue()),
      animDisappear(record.at("animDisappear").stringValue()) {
    const std::string kindName = params.at("kind").stringValue();
    int number = 0;
    // The place in this list is the enum's value, so both must keep the same order: "POISON"
    // stands third and becomes 3. A name that isn't listed leaves the kind at NONE.
    for (const char* name : {"BULLETS", "POWER", "POISON", "AIM_DIST", "FREEZE", "BOMB"}) {
        ++number;
        if (kindName == name) kind = static_cast<ActivatorKind>(number);
    }
}

ActivatorDataHolder::ActivatorDataHolder() { Observer<UpdateStaticAmfProtocol>::add(this); }

void ActivatorDataHolder::updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) {
    if (section == "activator") activators = readArticles<ActivatorArticle>(*data);
}

const ActivatorArticle& ActivatorDataHolder::getActivator(int id) const {
    return findArticle(activators, id, nullActivatorArticle);
}

const ActivatorArticle& ActivatorDataHolder::getArticleForOrder(int position) const {
    return articleForOrder(activators, position, nullActivatorArticle);
}
