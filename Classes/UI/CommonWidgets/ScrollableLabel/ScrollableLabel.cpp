/*
 * Builds a box from a scroll view with one marked-up label in it and lays both out. Every change
 * of text, border or size goes through setContentSize(), which wraps the text first, reads the
 * height that results and then sizes the scroll view to it. The remaining methods pass on to the
 * scroll view, and do nothing or return a neutral value while there is none.
 */
#include "UI/CommonWidgets/ScrollableLabel/ScrollableLabel.h"

#include <algorithm>

#include "QK/Screen/QKDefine.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"

using namespace engine;

ScrollableLabel* ScrollableLabel::create(const std::string& text, const std::string& fontFile, const Size& size) {
    return createAutoreleased<ScrollableLabel>([&](ScrollableLabel* node) { return node->init(text, fontFile, size); });
}

ScrollableLabel* ScrollableLabel::create(const std::string& fontFile, const Size& size) {
    return create("", fontFile, size);
}

bool ScrollableLabel::init(const std::string& text, const std::string& fontFile, const Size& size) {
    if (!Node::init()) return false;
    setCascadeColorEnabled(true);
    setCascadeOpacityEnabled(true);
    setAnchorPoint({0.5f, 0.5f});

    scrollView = UiScrollView2::create(size, ScrollingDirection::VERTICAL);
    addChild(scrollView);
    label = UiHtmlLabel::create(text, fontFile.c_str());
    scrollView->addChild(label);
    border = QKDefine::forDevice(0, 1, 1);
    // Comes last because the layout needs both children and the border; a border set before init()
    // is lost here.
    setContentSize(size);
    return true;
}

void ScrollableLabel::setContentSize(const Size& size) {
    Node::setContentSize(size);
    // Without a label only the node's own size changes.
    if (!scrollView || !label) return;

    const auto margin = static_cast<float>(border);
    const double slack = QKDefine::forDevice(0.7692307692307692, 1.0, 1.5384615384615383);
    // The width must be set before the height is read, as the wrapping decides the height. A box
    // 200 wide with a border of 1 and a slack of 1 leaves 197 for the text.
    label->setLabelContentWidth(static_cast<float>(size.width - 2 * margin - slack));
    const float textHeight = getLabelHeight() + 2 * margin;
    label->setPosition(size.width * 0.5f + margin, textHeight * -0.5f);

    scrollView->setPosition({size.width / 2, size.height / 2});
    scrollView->setViewSize(size);
    scrollView->buttonsEnabled = size.height < textHeight;  // a text that fits does not follow the finger
    scrollView->updateShadows();
    // The content is never lower than the box: in a box 100 high, a text of 150 with its margins
    // gives 150, one of 60 gives 100.
    const Size wanted(size.width, std::max(size.height, textHeight));
    if (scrollView->getContentSize() != wanted) scrollView->setContentSize(wanted);
}

void ScrollableLabel::setString(const std::string& text) {
    if (!label) return;
    label->setString(text);
    // The size stays the same, but the new text may have another height, so the layout has to run
    // again before the offset is taken.
    setContentSize(getContentSize());
    scrollView->setContentOffset(scrollView->getBeginingContainerPosition());  // a fling would go on in the new text
}

void ScrollableLabel::setBorder(int points) {
    border = points;
    setContentSize(getContentSize());
}

void ScrollableLabel::setColor(const Color3& color) {
    Node::setColor(color);
    if (label) label->setColor(color);
}

float ScrollableLabel::getLabelHeight() const { return label ? label->getContentSize().height : 0; }

ButtonsController* ScrollableLabel::getButtonsController() const {
    return scrollView ? scrollView->buttons.get() : nullptr;
}

UiScrollView2Protocol* ScrollableLabel::getDelegate() const { return scrollView ? scrollView->delegate : nullptr; }

void ScrollableLabel::setDelegate(UiScrollView2Protocol* delegate) {
    if (scrollView) scrollView->delegate = delegate;
}

bool ScrollableLabel::isScrollEnabled() const { return scrollView && scrollView->scrollEnabled; }

void ScrollableLabel::setScrollEnabled(bool enabled) {
    if (!scrollView) return;
    scrollView->scrollEnabled = enabled;
    scrollView->updateShadows();
}

float ScrollableLabel::getContentOffsetRelative(bool vertical) const {
    return scrollView ? scrollView->getContentOffsetRelative(vertical) : 0;
}
