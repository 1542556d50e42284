#pragma once

#include <functional>
#include <string>

#include "engine/Widget.h"

namespace engine {

// Takes one line of text from the keyboard, and draws nothing. A touch inside attaches it to the keyboard; a touch
// outside, the Enter key, another field, being disabled or leaving the scene detaches it.
class TextField : public Widget {
public:
    enum class Change { attached, detached, inserted, deletedBackward };

    static TextField* create();
    ~TextField() override;

    // Hears each change once it is made. It may do anything, even free this field.
    void setListener(std::function<void(Change)> function) { listener = std::move(function); }
    void setString(const std::string& value) { text = value; }  // unheard
    const std::string& getString() const { return text; }

    void attach();
    void detach();
    static TextField* getAttached() { return attached; }  // at most one is

    void insertText(const std::string& typed);  // UTF-8; a line feed ends it, and the editing
    void deleteBackward();                      // a whole character

    void setEnabled(bool value) override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event* event) override;

private:
    static void setAttached(TextField* field);
    void tell(Change change);

    static TextField* attached;  // not retained
    std::string text;
    std::function<void(Change)> listener;
};

}  // namespace engine
