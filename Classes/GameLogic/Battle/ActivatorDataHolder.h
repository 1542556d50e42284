#pragma once

#include <map>
#include <string>

#include "QK/AMF/Amf.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"
#include "QK/QKSingleton.h"

enum class ActivatorKind : int {
    NONE = 0,
    BULLETS = 1,
    POWER = 2,
    POISON = 3,
    AIM_DIST = 4,
    FREEZE = 5,
    BOMB = 6,
};

// One kind of pick-up cell of the battle field.
struct ActivatorArticle {
    ActivatorArticle() = default;
    explicit ActivatorArticle(const Amf& record);

    int id = 0;  // 0: no activator
    std::string techName;
    ActivatorKind kind = ActivatorKind::NONE;
    Amf params;  // what the effect of its kind reads
    std::string skeleton;
    std::string atlas;
    std::string skin;
    std::string sound;
    std::string animIdle;
    std::string animDisappear;
};

extern const ActivatorArticle nullActivatorArticle;

// The activators, from the section "activator". A reference that it gives is good until the section comes again.
class ActivatorDataHolder : public QKSingleton<ActivatorDataHolder>, public UpdateStaticAmfProtocol {
public:
    ActivatorDataHolder();
    void updateAdminAmf(const std::string& section, const std::shared_ptr<const Amf>& data) override;

    const ActivatorArticle& getActivator(int id) const;
    const ActivatorArticle& getArticleForOrder(int position) const;  // by id
    int getActivatorsCount() const { return static_cast<int>(activators.size()); }

private:
    std::map<int, ActivatorArticle> activators;
};
