/*
 * Makes buttons, checkboxes and progress bars from the keys of their records. Nine-slice pictures
 * come through one helper that falls back to an empty picture, so a missing one doesn't keep the
 * widget from being made. Position and final size are not set here; the base class applies them to
 * the finished node.
 */
#include "UI/UIEditor/Readers/ControlReaders.h"

#include "QK/AMF/Amf.h"
#include "UI/CommonWidgets/LabeledCheckBox/LabeledCheckBox.h"
#include "UI/CommonWidgets/LongTouchButton/LongTouchButton.h"
#include "UI/CommonWidgets/ProgressScale9x/ProgressScale9x.h"
#include "UIExtensions/GameButtons/Scale9SpriteButtonText.h"
#include "UIExtensions/SpriteFactory/SpriteFactory.h"

using namespace engine;

namespace {

// The nine-slice that ROLEBatch and ROLESprite name; an empty one when not even the placeholder can be had.
Scale9Sprite* readNineSlice(const Amf& record, const std::string& role, float width) {
    // With the role "button" this reads "buttonBatch" and "buttonSprite".
    const std::string atlas = record.at(role + "Batch").stringValue(), frame = record.at(role + "Sprite").stringValue();
    Scale9Sprite* picture = Scale9Sprite::create(atlas, frame, width);
    // ProgressbarReader uses its bar without a check, so a missing picture is replaced here and
    // not passed on as null.
    return picture ? picture : Scale9Sprite::create();
}

}  // namespace

Node* ScaleButtonReader::createNode(const Amf& record, Window*) {
    Sprite* sprite =
        SpriteFactory::crSprite(record.at("buttonBatch").stringValue(), record.at("buttonSprite").stringValue());
    if (record.at("longTouch").intValue() > 0) return LongTouchButton::create(sprite, nullptr, nullptr);
    return ScaleButton::create(sprite, nullptr, nullptr);
}

Node* Scale9SpriteButtonReader::createNode(const Amf& record, Window*) {
    const std::string text = record.at("text").stringValue(), font = record.at("textFont").stringValue();
    // The base of the same record has been read by now, so its width, already scaled to the
    // device, can go into the background.
    Scale9Sprite* background = readNineSlice(record, "button", baseParams.size.width);
    return Scale9SpriteButtonText::create(background, nullptr, nullptr, text, font.c_str());
}

Node* LabeledCheckboxReader::createNode(const Amf& record, Window*) {
    const std::string text = record.at("text").stringValue(), font = record.at("textFont").stringValue();
    const std::string mark = record.at("foregroundSprite").stringValue();
    const std::string box = record.at("backgroundSprite").stringValue();
    return LabeledCheckBox::create(text, font.c_str(), nullptr, mark, 1, box, 1);
}

Node* ProgressbarReader::createNode(const Amf& record, Window*) {
    // The width is left at 0 for both pictures; a size in the record reaches the bar later,
    // through setBaseParams.
    Scale9Sprite* background = readNineSlice(record, "background", 0);
    Scale9Sprite* foreground = readNineSlice(record, "foreground", 0);
    ProgressScale9x* bar = ProgressScale9x::create(background, foreground, {}, 0);
    bar->setProgress(static_cast<float>(record.at("progress").doubleValue()), nullptr, false);
    return bar;
}
