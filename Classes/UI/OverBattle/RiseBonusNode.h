#pragma once

#include "UI/OverBattle/AwardBaseNode.h"

// The icon of one bonus that comes with a resurrection. It keeps its layout's background, and has no size.
class RiseBonusNode : public AwardBaseNode {
public:
    static RiseBonusNode* create(const Amf& bonus);  // null, and reported, for an unknown "choice"
    using Node::init;
    bool init(const Amf& bonus);
};
