/*
 * Turns the record of one bonus into an icon: "choice" picks the picture, and the number beside it
 * comes from a field that depends on the choice.
 */
#include "UI/OverBattle/RiseBonusNode.h"

#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"

RiseBonusNode* RiseBonusNode::create(const Amf& bonus) {
    return engine::createAutoreleased<RiseBonusNode>([&](RiseBonusNode* node) { return node->init(bonus); });
}

bool RiseBonusNode::init(const Amf& bonus) {
    if (!AwardBaseNode::init("layout/riseAward.amf")) return false;

    const std::string choice = bonus.at("choice").stringValue();
    if (choice == "moveMobs") {
        setIcon("ressurect_0000_Layer-970-copy.png");
        setCount(bonus.at("moveDistance").intValue());
    } else if (choice == "freezeScale") {
        setIcon("ressurect_0001_Layer-965-copy.png");
        // No number is read for this choice, so the count of the shared layout is hidden.
        hideCount();
    } else if (choice == "addBombs") {
        setIcon("ressurect_0002_Barrel-copy.png");
        setCount(bonus.at("count").intValue());
    } else {
        QK_ASSERT(false, "unknown type " << bonus.at("choice"));
        return false;
    }
    return true;
}
