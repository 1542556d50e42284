#include "engine/Widget.h"

namespace engine {

Widget* Widget::create() {
    return createAutoreleased<Widget>([](Widget* widget) { return widget->init(); });
}
Widget::Widget() = default;
Widget::~Widget() = default;
void Widget::setTouchEnabled(bool) {}
void Widget::setSwallowTouches(bool) {}
bool Widget::hitTest(const Vec2&) { return false; }
bool Widget::onTouchBegan(Touch*, Event*) { return false; }
void Widget::onTouchMoved(Touch*, Event*) {}
void Widget::onTouchEnded(Touch*, Event*) {}
void Widget::onTouchCancelled(Touch*, Event*) {}

}  // namespace engine
