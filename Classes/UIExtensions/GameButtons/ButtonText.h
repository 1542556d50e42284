#pragma once

#include <string>

#include "UIExtensions/Alignment.h"
#include "UIExtensions/GameButtons/ScaleButton.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"

// A button with a marked-up text on its sprite. When the font is missing it has no label, and works all the same.
class ButtonText : public ScaleButton {
public:
    using Alignment = ::Alignment;

    static ButtonText* create(engine::Node* sprite, engine::RefCounted* target, engine::Selector selector,
                              const std::string& text, const char* font);
    using ScaleButton::init;
    virtual bool init(engine::Node* sprite, engine::RefCounted* target, engine::Selector selector,
                      const std::string& text, const char* font);

    void addLabel(const std::string& text, const char* font);  // not placed yet
    virtual UiHtmlLabel* getLabel() const { return label; }
    virtual void setLabel(UiHtmlLabel* value) { label = value; }  // neither added nor placed
    void setString(const std::string& text);

    void setAlignment(Alignment value, float offset);  // the offset counts inward from the left or right edge
    virtual Alignment getAlignment() const { return alignment; }
    void setContentSize(const engine::Size& size) override;
    virtual void setOpacityLimit(uint8_t) {}

protected:
    std::vector<engine::Node*> getParts() const override { return {label}; }

private:
    Alignment alignment = Alignment::Center;
    engine::RefPtr<UiHtmlLabel> label;
};
