/*
 * Shows an editable line of text with two parts kept in step: an engine text field takes the
 * input, and an HTML label, clipped to the space between the margins, displays it. Input events
 * arrive in onInput, which checks the text, fits the label, tells the owner and redraws cursor and
 * placeholder. The label holds the last accepted text, from which a refused one is restored. Text
 * and alignment can be set only after init has succeeded, as they rely on its parts.
 */
#include "UIExtensions/EditField/EditField.h"

#include "QK/Debug/QKLog.h"
#include "QK/Screen/QKDefine.h"
#include "engine/Actions.h"
#include "engine/Shapes.h"

using namespace engine;

namespace {

float defaultMargin() { return QKDefine::forDevice(10.f, 13.f, 20.f); }
float kursorGap() { return QKDefine::forDevice(3.f, 3.9f, 6.f); }  // behind the text
float kursorWidth() { return QKDefine::forDevice(4.f, 5.2f, 8.f); }

// Changes a to z and leaves other bytes alone, so the multi-byte letters of UTF-8 stay intact.
std::string asciiCapitals(std::string text) {
    for (char& letter : text) {
        if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 'a' + 'A');
    }
    return text;
}

}  // namespace

EditField* EditField::create(const Size& size, const std::string& atlasName, const std::string& frameName,
                             const std::string& fontName) {
    return createAutoreleased<EditField>(
        [&](EditField* field) { return field->init(size, atlasName, frameName, fontName); });
}

EditField::EditField() : margin(defaultMargin()) {}

EditField::~EditField() {
    if (textField) textField->setListener(nullptr);  // in the middle of an event it outlives us
}

// Fails without the background or the label. The placeholder and the cursor's picture may be
// missing, so later code checks them for null.
bool EditField::init(const Size& size, const std::string& atlasName, const std::string& frameName,
                     const std::string& fontName) {
    setAnchorPoint({0.5f, 0.5f});
    setContentSize(size);
    addBackground(atlasName, frameName, 0);
    if (!background) return false;

    clipper = ClippingNode::create();
    updateClipper();
    addChild(clipper);

    label = UiHtmlLabel::create("W", fontName.c_str());  // to measure a line
    if (!label) return false;
    // Measured before the label is emptied, because the cursor takes its height from it.
    const float lineHeight = label->getBoundingBox().size.height;
    label->setString("");
    setLabelAlignment(label, Alignment::Left);
    clipper->addChild(label);

    textField = TextField::create();
    textField->setListener([this](TextField::Change change) { onInput(change); });
    textField->setPosition(getCentre());
    textField->setContentSize(size);
    addChild(textField);

    placeHolder = UiHtmlLabel::create("", fontName.c_str());
    if (placeHolder) {
        setLabelAlignment(placeHolder, Alignment::Left);
        clipper->addChild(placeHolder);
    }
    redrawPlaceHolder();

    addKursor(lineHeight);
    redrawKursor();
    return true;
}

// z is 0 from init, where the background is the first child, and -1 from setBackground, where it
// is added last but must still lie behind the others.
void EditField::addBackground(const std::string& atlasName, const std::string& frameName, int z) {
    background = Scale9Sprite::create(atlasName, frameName, getContentSize());
    if (!background) return;
    background->setPosition(getCentre());
    addChild(background, z);
}

void EditField::addKursor(float height) {
    // Two nodes, because blinking switches the picture's own visibility: the outer one is shown
    // and hidden with the editing, the inner one blinks.
    kursorNode = Node::create();
    kursorNode->setVisible(false);
    clipper->addChild(kursorNode);

    kursor = Scale9Sprite::create("gui/MainInterface/MainInterface", "WhitePixel.png", Size(kursorWidth(), height));
    if (!kursor) return;
    kursor->setAnchorPoint({0, 0.5f});
    kursorNode->addChild(kursor);
    kursor->runAction(RepeatForever::create(Blink::create(1.6f, 1)));
}

// Settings.

void EditField::setContentSize(const Size& size) {
    // The base comes first, because the parts are sized by the new content size. init calls this
    // before it has made them, hence the null checks.
    Node::setContentSize(size);
    for (Node* part : std::initializer_list<Node*>{background, textField}) {
        if (!part) continue;
        part->setContentSize(size);
        part->setPosition(getCentre());
    }
    if (clipper) {
        clipper->setContentSize(size);
        updateClipper();
    }
    for (UiHtmlLabel* text : {label, placeHolder}) {
        if (text) text->setPosition(defaultMargin(), getCentre().y);
    }
    redrawKursor();
}

void EditField::setBackground(const std::string& atlasName, const std::string& frameName) {
    if (background) background->removeFromParent();
    addBackground(atlasName, frameName, -1);
}

void EditField::setAlignment(Alignment value, float newMargin) {
    if (value == alignment && newMargin == margin) return;
    alignment = value;
    margin = newMargin;
    updateClipper();
    fitLabel();
    if (placeHolder) setLabelAlignment(placeHolder, alignment);
    redrawKursor();
}

// Takes the text as it is; the pattern and the capitals apply to typed text.
void EditField::setString(const std::string& text) {
    textField->setString(text);
    label->setString(text);
    redrawKursor();
    if (!kursorNode->isVisible()) redrawPlaceHolder();
}

void EditField::setRegex(const std::string& pattern) {
    try {
        // A bad pattern throws before the assignment, so the former pattern stays in force.
        regex = std::regex(pattern, std::regex::ECMAScript);
        hasRegex = true;
    } catch (const std::regex_error&) {
        QK_ASSERT(false, "invalid pattern " << pattern);
    }
}

void EditField::setIsEnabled(bool value) {
    if (textField) textField->setEnabled(value);
}

// Typing.

void EditField::onInput(TextField::Change change) {
    const RefPtr<EditField> held = this;  // the owner's callback may remove it
    switch (change) {
        case TextField::Change::attached:
            attachCallback.call();
            showEditingState();
            break;
        case TextField::Change::detached:
            callDetachCallback();
            showEditingState();
            break;
        case TextField::Change::inserted:
            // The owner is told once the text is accepted and fitted. The placeholder is redrawn
            // after that, since the callback may have set another text.
            acceptTypedText();
            fitLabel();
            onChangeText();
            redrawPlaceHolder();
            break;
        case TextField::Change::deletedBackward:
            label->setString(textField->getString());
            // The two differ when a long text was switched to the right; now it may be short
            // enough to go back.
            if (labelAlignment != alignment) fitLabel();
            onChangeText();
            if (placeHolder) placeHolder->setVisible(false);
            break;
    }
}

// Asks how things are now, not what the event was: the callback may have ended the editing, or begun it again.
void EditField::showEditingState() {
    const bool editing = TextField::getAttached() == textField;
    kursorNode->setVisible(editing);
    redrawPlaceHolder();
    if (editing && placeHolder) placeHolder->setVisible(false);
}

void EditField::acceptTypedText() {
    // The pattern must match the whole text after each insertion, so it has to allow unfinished
    // input: "[0-9]{4}" refuses the first digit, "[0-9]{0,4}" lets four be typed. It sees the
    // letters before they become capitals. When "12a" is refused, the label still holds "12" and
    // supplies it.
    const bool accepted = !hasRegex || std::regex_match(textField->getString(), regex);
    const std::string text = accepted ? textField->getString() : label->getString();
    label->setString(uppercase ? asciiCapitals(text) : text);  // in one go: the font may have capitals only
    // Without this the next input would build on a text that the label doesn't show.
    if (uppercase || !accepted) textField->setString(label->getString());
}

void EditField::onChangeText() {
    const RefPtr<EditField> held = this;
    callOnChangeCallback();
    redrawKursor();
}

// Layout.

void EditField::updateClipper() {
    auto* stencil = dynamic_cast<DrawNode*>(clipper->getStencil());
    if (!stencil) {
        stencil = DrawNode::create();
        stencil->setName("EditField stencil");
        clipper->setStencil(stencil);
    }
    // Without this the former area would stay open, too. With a width of 200 and a margin of 10, x
    // from 10 to 190 is visible.
    stencil->clear();
    stencil->drawSolidRect({margin, 0}, {getContentSize().width - margin, getContentSize().height}, {1, 1, 1, 1});
}

void EditField::redrawKursor() {
    if (!kursorNode || !label) return;
    const float width = label->getBoundingBox().size.width;
    // Finds the right edge of the text for each anchor, then adds the gap. With a width of 60, a
    // label at 10 with anchor 0 ends at 70, and one at 100 with anchor 0.5 ends at 130.
    kursorNode->setPosition(label->getPosition() + Vec2((1 - label->getAnchorPoint().x) * width + kursorGap(), 0));
}

void EditField::redrawPlaceHolder() {
    if (placeHolder) placeHolder->setVisible(label->getString().empty());
}

void EditField::fitLabel() {
    // With a width of 200, a margin of 10, a cursor of 4 and a gap of 3, there is room for 180 and
    // the cursor needs 7: a text of 173 fits, one of 174 doesn't. A left-aligned label is then
    // anchored at its right end, so the clipper cuts off its beginning and the end stays in sight.
    const float kursorRoom = (kursor ? kursor->getContentSize().width : 0) + kursorGap();
    const bool tooLong = label->getContentSize().width + kursorRoom > getContentSize().width - 2 * margin;
    const Alignment fitting = alignment == Alignment::Left && tooLong ? Alignment::Right : alignment;
    if (fitting == labelAlignment) return;
    labelAlignment = fitting;
    setLabelAlignment(label, fitting);
    if (fitting == Alignment::Right) {
        // Leaves room for the cursor: with the numbers above, the text ends at 183 and the cursor
        // stands from 186 to 190, where the visible area ends.
        label->setPositionX(label->getPositionX() - kursorRoom);
        redrawKursor();
    }
}

void EditField::setLabelAlignment(UiHtmlLabel* target, Alignment value) {
    // The anchor is the point that stays fixed while the text changes its width, so it is set
    // together with x.
    const auto place = [&](float anchorX, float x) {
        target->setAnchorPoint({anchorX, 0.5f});
        target->setPosition(x, getCentre().y);
    };
    switch (value) {
        case Alignment::Right:
            return place(1, getContentSize().width - margin);
        case Alignment::Left:
            return place(0, margin);
        case Alignment::Center:
            return place(0.5f, getCentre().x);
    }
    // Reached with a value outside the enum, as each case returns.
    qkAssertFailed(__FILE__, "setLabelAlignment", 277, "Unknown edit field alignment!");
}
