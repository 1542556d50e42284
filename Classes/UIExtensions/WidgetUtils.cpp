/*
 * Builds dividers and switch backgrounds out of sprites from one atlas, and hands shader settings
 * on to the parts of a nine-piece sprite. The composed widgets are a parent with children, whose
 * positions are computed once from the sizes at that moment. A null piece counts as zero wide and
 * is not added, so the remaining pieces still line up.
 */
#include "UIExtensions/WidgetUtils.h"

#include <algorithm>

#include "QK/Screen/QKDefine.h"
#include "UIExtensions/GameButtons/ScaleButton.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;

namespace {

constexpr char atlas[] = "gui/MainInterface/MainInterface";

Size boxSize(const Node* node) { return node ? node->getBoundingBox().size : Size(); }

void addAboutCentre(Node& parent, Node* child, float shiftX) {
    if (!child) return;
    // Uses the parent's present size, so the parent must have its final size before this call.
    child->setPosition(parent.getContentSize().width / 2 + shiftX, parent.getContentSize().height / 2);
    parent.addChild(child);
}

Node* createTransparentLine(float width) {
    Sprite* ornament = SpriteFactory::crSprite(atlas, "divider_transp_1.png");
    Sprite* rightCap = SpriteFactory::crSprite(atlas, "divider_transp_2.png");
    Sprite* leftCap = SpriteFactory::crSprite(atlas, "divider_transp_2.png");
    if (leftCap) leftCap->setRotation(180);
    // What the ornament and the two caps leave is split between two fillers: 300 - 40 - 2 * 20
    // leaves 220, so 110 each. The floor of 2 keeps each filler at least 1 wide when the width is
    // too small.
    const float fillerWidth = std::max(2.f, width - boxSize(ornament).width - 2 * boxSize(rightCap).width) / 2;
    const float height = boxSize(ornament).height;

    Node* line = Node::create();
    line->setAnchorPoint({0.5f, 0.5f});
    line->setContentSize({width, height});
    float x = 0;
    // Pieces must be appended from left to right, as x is the running right end of those placed so
    // far. A missing one does not move x, so the next closes the gap.
    const auto append = [&](Node* piece, float anchorX) {
        if (!piece) return;
        piece->setAnchorPoint({anchorX, 0.5f});
        piece->setPosition(x, height / 2);
        line->addChild(piece);
        x += boxSize(piece).width;
    };
    append(leftCap, 1);  // turned, its right end is on the left
    append(Scale9Sprite::create(atlas, "divider_transp_3.png", fillerWidth), 0);
    append(ornament, 0);
    append(Scale9Sprite::create(atlas, "divider_transp_3.png", fillerWidth), 0);
    append(rightCap, 0);
    return line;
}

}  // namespace

Node* GameUtils::createSplitLine(float width, SplitType type) {
    if (type == SplitType::Transparent) return createTransparentLine(width);
    Scale9Sprite* row = Scale9Sprite::create(atlas, "decor_row.png", width);
    if (row) addAboutCentre(*row, SpriteFactory::crSprite(atlas, "decor_center.png"), 0);
    return row;
}

void GameUtils::makeSwitchButtonSprite(ScaleButton* button, bool on, bool locked) {
    const char* frame = locked ? "rating_switch_locked_left.png" : on ? "switch_back_on.png" : "switch_back_off.png";
    Sprite* background = SpriteFactory::crSprite(atlas, frame);
    // Without a background the button is left untouched and keeps the sprite it had.
    if (!background) return;
    if (!locked) {
        const float offset = QKDefine::forDevice(10.7692f, 14.f, 21.5385f);
        addAboutCentre(*background, SpriteFactory::crSprite(atlas, "switch_pip.png"), on ? offset : -offset);
    }
    button->setButtonSprite(background);
}

void GameUtils::scale9SpriteSetGLProgram(Scale9Sprite* sprite, GLProgram* program) {
    // Reaches one level down only; children of the pieces are not visited.
    for (Node* child : sprite->getChildren()) child->setGLProgram(program);
    sprite->setGLProgram(program);
}

void GameUtils::scale9SpriteSetGLProgramState(Scale9Sprite* sprite, GLProgramState* state) {
    for (Node* child : sprite->getChildren()) child->setGLProgramState(state);
    sprite->setGLProgramState(state);
}
