/*
 * Builds a gallery page of stroked HTML labels and text fields. The layout is loaded first,
 * because the labels and the places for the fields are looked up in it by name. The digit fields
 * are ordinary fields with a filter and an alignment added, so they report their text through the
 * same callback.
 */
#include "UIExtensions/EditField/EditField.h"
#include "gallery/Page.h"

namespace {

class TextsPage : public Page {
public:
    bool init() override {
        if (!load("texts", "Drag the story. Type into a field; Enter ends it.")) return false;
        addStroke("outline", 2, StrokeDirection::Outline);
        addStroke("shadow", 3, StrokeDirection::DropShadow);

        addField("anyText", "Any text");
        addField("capitals", "In capitals")->setUppercase(true);
        addDigitField("digits", "To the right", Alignment::Right);
        addDigitField("centred", "Centred", Alignment::Center);
        return true;
    }

private:
    void addStroke(const std::string& name, float size, StrokeDirection direction) {
        auto* label = find<UiHtmlLabel>(name);
        label->setStrokeColor({200, 60, 70});
        label->setStrokeEnabled(true, size, direction);
    }

    EditField* addField(const std::string& place, const std::string& hint) {
        EditField* field = put(EditField::create({330, 60}, atlas, "plate-dark.png", font), place);
        field->getPlaceHolder()->setString("<font color=#8291AB>" + hint + "</font>");
        // The field is bound into the callback as its argument, so one method can report for
        // whichever field is left.
        field->setDetachCallback(QKFuncCreate(this, &TextsPage::tellText, field));
        return field;
    }

    void addDigitField(const std::string& place, const std::string& hint, Alignment alignment) {
        EditField* field = addField(place, hint);
        // Zero to six digits match, so the field may also be emptied.
        field->setRegex("[0-9]{0,6}");
        field->setAlignment(alignment, 13);
    }

    void tellText(const EditField* field) { say("The field holds \"" + field->getString() + "\"."); }
};

}  // namespace

void showTextsPage() { Window::show<TextsPage>(); }
