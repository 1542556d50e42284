#pragma once

#include <string>

#include "engine/Node.h"

class ButtonsController;
class UiHtmlLabel;
class UiScrollView2;
class UiScrollView2Protocol;

// A marked-up text in a box of a fixed size: it is wrapped to the width, and scrolls when it is too high. Without its
// font the box stays empty.
class ScrollableLabel : public engine::Node {
public:
    static ScrollableLabel* create(const std::string& text, const std::string& fontFile, const engine::Size& size);
    static ScrollableLabel* create(const std::string& fontFile, const engine::Size& size);
    using Node::init;
    bool init(const std::string& text, const std::string& fontFile, const engine::Size& size);

    void setString(const std::string& text);  // shown from its beginning
    void setContentSize(const engine::Size& size) override;
    void setBorder(int points);  // around the text
    void setColor(const engine::Color3& color) override;
    float getLabelHeight() const;

    // Of the scroll view inside.
    ButtonsController* getButtonsController() const;
    UiScrollView2Protocol* getDelegate() const;
    void setDelegate(UiScrollView2Protocol* delegate);
    bool isScrollEnabled() const;
    void setScrollEnabled(bool enabled);
    float getContentOffsetRelative(bool vertical) const;

private:
    int border = 0;
    UiHtmlLabel* label = nullptr;         // the scroll view's child; null without its font
    UiScrollView2* scrollView = nullptr;  // our child, from init() on
};
