#pragma once

#include "UIExtensions/GameButtons/ButtonText.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"

// A text button whose picture is a nine-slice sprite. Its button sprite is an empty node that carries both. The picture
// keeps its own size: resizing the button only centres it anew.
class Scale9SpriteButtonText : public ButtonText {
public:
    static Scale9SpriteButtonText* create(Scale9Sprite* picture, engine::RefCounted* target, engine::Selector selector,
                                          const std::string& text, const char* font);
    using ButtonText::init;
    bool init(Scale9Sprite* picture, engine::RefCounted* target, engine::Selector selector, const std::string& text,
              const char* font);

    void setScale9Sprite(Scale9Sprite* picture);  // the button takes its size; null: none
    Scale9Sprite* getScale9Sprite() const { return scale9Sprite; }
    virtual void setTextScale(float value) { ScaleButton::setScale(value); }  // of the whole button

    void setContentSize(const engine::Size& size) override;
    void setVisible(bool value) override;
    void setOpacity(uint8_t value) override;
    void setColor(const engine::Color3& value) override;
    void setGLProgram(engine::GLProgram* program) override;

protected:
    std::vector<engine::Node*> getParts() const override { return {scale9Sprite, getLabel()}; }

private:
    engine::RefPtr<Scale9Sprite> scale9Sprite;
};
