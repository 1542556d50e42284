#pragma once

#include <string>

#include "UI/UIEditor/NodesFactory.h"
#include "engine/Node.h"

// One thing that the player may get: a picture on a background, with a count on a little plate. The layout has the
// sprites "bg" and "icon", the label "cnt" and its plate "cntBg". Frames are those of the screens' atlas.
class AwardBaseNode : public engine::Node {
public:
    static AwardBaseNode* create(const std::string& layoutFile);  // null, and reported, without the layout
    using Node::init;
    bool init(const std::string& layoutFile);

    void setBackgound(const std::string& frameName);  // we take the size of the one before; until then we have none
    void setIcon(const std::string& frameName);
    void setCount(int count);  // a hidden one stays hidden
    void hideCount();

private:
    NodesFactory::ResultStruct layout;  // its root is our child
};
