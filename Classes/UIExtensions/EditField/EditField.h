#pragma once

#include <regex>
#include <string>

#include "QK/QKCallManager/QKFunctor.h"
#include "UIExtensions/Alignment.h"
#include "UIExtensions/Scale9Sprite/UiScale9Sprite.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "engine/ClippingNode.h"
#include "engine/TextField.h"

// One line that the player types, on a background, with a blinking cursor behind it. An unseen TextField takes touches
// and keys; what it accepts is shown by a rich-text label, markup and all. Main thread only.
class EditField : public engine::Node {
public:
    // Null without the background or the font.
    static EditField* create(const engine::Size& size, const std::string& atlasName, const std::string& frameName,
                             const std::string& fontName);
    EditField();
    ~EditField() override;
    using Node::init;
    bool init(const engine::Size& size, const std::string& atlasName, const std::string& frameName,
              const std::string& fontName);

    void setContentSize(const engine::Size& size) override;  // the text starts at the default margin again
    void setBackground(const std::string& atlasName, const std::string& frameName);
    void setAlignment(Alignment value, float margin);  // the text is cut off within the margins
    virtual Alignment getAlignment() const { return alignment; }

    void setString(const std::string& text);  // as it is: the two filters are for typing only
    std::string getString() const { return label->getString(); }
    // What is typed is taken back unless the whole text then matches. A bad pattern is reported and changes nothing.
    void setRegex(const std::string& pattern);
    void setUppercase(bool value) { uppercase = value; }  // a to z only

    void setIsEnabled(bool value);
    void openIME() { textField->attach(); }
    void closeIME() { textField->detach(); }

    // The callbacks may free the field. That of a change also runs for what the pattern refused.
    void setAttachCallback(QKFunctorT<void> callback) { attachCallback = std::move(callback); }
    void setDetachCallback(QKFunctorT<void> callback) { detachCallback = std::move(callback); }
    void setOnChangeCallback(QKFunctorT<void> callback) { onChangeCallback = std::move(callback); }
    void callDetachCallback() const { detachCallback.call(); }
    void callOnChangeCallback() const { onChangeCallback.call(); }
    void onChangeText();

    UiHtmlLabel* getLabel() const { return label; }
    UiHtmlLabel* getPlaceHolder() const { return placeHolder; }  // shown while the field is empty and not edited
    Scale9Sprite* getKursor() const { return kursor; }

    void updateClipper();
    void redrawKursor();
    void redrawPlaceHolder();
    void fitLabel();  // a left-aligned text that is too long is aligned right, so that its end stays in view
    void setLabelAlignment(UiHtmlLabel* target, Alignment value);

private:
    void addBackground(const std::string& atlasName, const std::string& frameName, int z);
    void addKursor(float height);
    void onInput(engine::TextField::Change change);
    void showEditingState();
    void acceptTypedText();
    engine::Vec2 getCentre() const { return {getContentSize().width / 2, getContentSize().height / 2}; }

    Alignment alignment = Alignment::Left;  // what the owner asked for
    // All in our tree.
    engine::RefPtr<engine::TextField> textField;
    engine::ClippingNode* clipper = nullptr;  // holds the two labels and the cursor
    UiHtmlLabel* label = nullptr;
    UiHtmlLabel* placeHolder = nullptr;
    Scale9Sprite* kursor = nullptr;      // blinks all the time
    engine::Node* kursorNode = nullptr;  // holds it; visible while the field is edited
    Scale9Sprite* background = nullptr;

    std::regex regex;
    bool hasRegex = false;
    QKFunctorT<void> attachCallback, detachCallback, onChangeCallback;
    bool uppercase = false;
    Alignment labelAlignment = Alignment::Left;  // what fitLabel made of it
    float margin;                                // left and right, in points
};
