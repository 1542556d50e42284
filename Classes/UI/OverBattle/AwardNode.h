#pragma once

#include "UI/OverBattle/AwardBaseNode.h"

class BonusResult;

// The icon of one component of a reward: an amount of a currency, or a number of a booster.
class AwardNode : public AwardBaseNode {
public:
    // Null, and reported, for a list of components, for nothing and for skills.
    static AwardNode* create(const BonusResult& reward);
    using AwardBaseNode::init;
    bool init(const BonusResult& reward);

private:
    bool build(const std::string& backgroundFrame, const std::string& iconFrame, int count);
};
