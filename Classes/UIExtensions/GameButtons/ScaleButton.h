#pragma once

#include <functional>
#include <vector>

#include "QK/QKCallManager/QKFunctor.h"
#include "UIExtensions/GameButtons/AButton.h"

// A button over a sprite, which shrinks while it is pressed. The button's own scale stays 1: scale and children go to
// the sprite, which must have its anchor in its centre.
//
// A sprite that has another parent, such as a batch, stays there and is tracked: it follows the button's position and
// visibility, and goes with it. Both parents must share one space.
class ScaleButton : public AButton {
public:
    // All autoreleased. A null sprite is reported, and the button stays without a picture.
    static ScaleButton* create(engine::Node* sprite, const QKFunctorT<void>& functor);
    static ScaleButton* create(engine::Node* sprite, std::function<void()> callback);
    static ScaleButton* create(engine::Node* sprite, Callback callback);
    static ScaleButton* create(engine::Node* sprite, engine::RefCounted* target, engine::Selector selector);

    ScaleButton();
    ~ScaleButton() override;
    virtual bool initWithSprite(engine::Node* sprite);

    void setButtonSprite(engine::Node* sprite);  // the button takes its size
    engine::Node* getButtonSprite() const { return buttonSprite; }
    bool shouldTrackSprite() const;
    void setCallbackVoid(std::function<void()> callback);

    virtual float getScaleOnClick() const { return scaleOnClick; }
    virtual void setScaleOnClick(float value) { scaleOnClick = value; }
    void pushButton() override;
    void releaseButton() override;
    int getWidth() const override { return wholePoints(Node::getContentSize().width); }
    int getHeight() const override { return wholePoints(Node::getContentSize().height); }

    // Without a sprite, no child is added.
    void addChild(engine::Node* child) override;
    void addChild(engine::Node* child, int z) override;
    void addChild(engine::Node* child, int z, int tag) override;
    engine::Node* getChildByTag(int tag) const override;
    engine::Node* getChildByName(const std::string& name) const override;
    void removeChildByTag(int tag, bool cleanup = true) override;
    void removeAllButtonChilds();

    void setPosition(const engine::Vec2& value) override;
    void setPosition(float x, float y) override { setPosition({x, y}); }
    void setAnchorPoint(const engine::Vec2& value) override;
    void setVisible(bool value) override;

    void setScale(float value) override { setScale(value, value); }
    void setScale(float x, float y) override;
    void setScaleX(float value) override;
    void setScaleY(float value) override;
    float getScale() const override { return baseScaleX; }
    float getScaleX() const override { return baseScaleX; }
    float getScaleY() const override { return baseScaleY; }
    engine::Rect getBoundingBox() const override;  // scaled away from its lower-left corner

    void setOpacity(uint8_t value) override;
    void setColor(const engine::Color3& value) override;
    void setCascadeOpacityEnabled(bool value) override;
    void setCascadeColorEnabled(bool value) override;
    void setOpacityLimit(uint8_t) {}

protected:
    // The children that a kind of button holds as parts of itself, or null: they move over to a new sprite.
    virtual std::vector<engine::Node*> getParts() const { return {}; }
    engine::Vec2 getCentre() const;  // of the size in whole points

private:
    static ScaleButton* createOver(engine::Node* sprite);
    void showScale(float x, float y);

    float scaleOnClick = 0.95f;  // a factor on the base scale
    engine::RefPtr<engine::Node> buttonSprite;
    const engine::RefPtr<engine::Node> childrenNode;  // takes the children while the sprite is tracked
    float baseScaleX = 1, baseScaleY = 1;             // what was asked of the button
};
