#pragma once

#include "engine/Sprite.h"

// A skin of one picture, tiled over an area around the node's origin.
class GroupSprite1x : public engine::Node {
public:
    // The folder ends with "/".
    static GroupSprite1x* createWithGroupName(const char* name, const engine::Size& size, const char* folder);

    void setContentSize(const engine::Size& size) override;

private:
    GroupSprite1x(const char* name, const char* folder);

    engine::Sprite* const sprite;  // a child
};
