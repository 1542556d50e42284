#include "engine/TextField.h"

#include "engine/Director.h"

namespace engine {

TextField* TextField::attached = nullptr;

TextField* TextField::create() {
    return createAutoreleased<TextField>([](TextField* field) {
        field->setTouchEnabled(true);
        return field->init();
    });
}

TextField::~TextField() {
    if (attached == this) setAttached(nullptr);
}

void TextField::setAttached(TextField* field) {
    attached = field;
    if (GLView* view = Director::getInstance()->getGLView()) view->setTextInput(field != nullptr);
}

void TextField::tell(Change change) {
    const RefPtr<TextField> held = this;
    if (const auto heard = listener) heard(change);
}

void TextField::attach() {
    if (attached == this || !isEnabled()) return;
    const RefPtr<TextField> held = this;
    if (attached) attached->detach();
    if (attached) return;  // that field's listener has chosen who is next
    setAttached(this);
    tell(Change::attached);
}

void TextField::detach() {
    if (attached != this) return;
    setAttached(nullptr);
    tell(Change::detached);
}

void TextField::insertText(const std::string& typed) {
    const RefPtr<TextField> held = this;
    const size_t lineEnd = typed.find('\n');
    if (!typed.empty() && lineEnd != 0) {
        text += typed.substr(0, lineEnd);
        tell(Change::inserted);
    }
    if (lineEnd != std::string::npos) detach();
}

void TextField::deleteBackward() {
    if (text.empty()) return;
    size_t start = text.size() - 1;
    while (start > 0 && (static_cast<unsigned char>(text[start]) & 0xC0) == 0x80) --start;
    text.erase(start);
    tell(Change::deletedBackward);
}

void TextField::setEnabled(bool value) {
    Widget::setEnabled(value);
    if (!value) detach();
}

void TextField::onExit() {
    Widget::onExit();
    detach();
}

bool TextField::onTouchBegan(Touch* touch, Event*) {
    const bool inside = hitTest(touch->getLocation());
    inside ? attach() : detach();
    return inside;
}

}  // namespace engine
