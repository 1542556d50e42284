/*
 * Keeps the GL scissor box in step with nested clip rectangles. A push cuts the new rectangle down
 * to the top entry and makes the result the box; a pull drops the top and brings back the entry
 * below. The first push turns the scissor test on and the last pull turns it off, so the two must
 * be paired.
 */
#include "Utils/Screen/ScissorStack.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "engine/Director.h"

using namespace engine;

namespace {

Rect partInside(const Rect& rect, const Rect& outer) {
    // Without an overlap the differences below could be negative. The empty entry is still pushed,
    // so that the matching pull has something to drop.
    if (!rect.intersectsRect(outer)) return {rect.origin, Size()};
    const float left = std::max(rect.getMinX(), outer.getMinX());
    const float bottom = std::max(rect.getMinY(), outer.getMinY());
    // A rectangle from 0 to 100 inside one from 50 to 200 keeps left 50 and width 50.
    return {left, bottom, std::min(rect.getMaxX(), outer.getMaxX()) - left,
            std::min(rect.getMaxY(), outer.getMaxY()) - bottom};
}

void clipTo(GLView* view, const Rect& box) {
    view->setScissorInPoints(box.origin.x, box.origin.y, box.size.width, box.size.height);
}

}  // namespace

std::stack<Rect>& scissorStack() {
    static std::stack<Rect> stack;
    return stack;
}

const Rect& GameUtils::getTopScissor() {
    // Static, because the caller gets a reference to it when the stack is empty.
    static constexpr Rect nothing;
    QK_ASSERT(!scissorStack().empty(), "GameUtils::getTopScissor error, scissors stack is empty");
    return scissorStack().empty() ? nothing : scissorStack().top();
}

void GameUtils::pushScissor(const Rect& rect) {
    GLView* view = Director::getInstance()->getGLView();
    std::stack<Rect>& stack = scissorStack();
    if (stack.empty()) {
        QK_ASSERT(!view->isScissorEnabled(),
                  "GameUtils::pushScissor WARNING, stack is empty, but why scissor test is set enabled already? "
                  "It looks like someone used GL_SCISSOR_TEST directly, not through this function. Sad but true.");
        view->setScissorEnabled(true);
        stack.push(rect);
    } else {
        QK_ASSERT(view->isScissorEnabled(),
                  "GameUtils::pushScissor WARNING, stack not empty, but why scissor test is not set enabled?");
        stack.push(partInside(rect, stack.top()));
    }
    clipTo(view, stack.top());
}

void GameUtils::pullScissor() {
    std::stack<Rect>& stack = scissorStack();
    QK_ASSERT(!stack.empty(), "GameUtils::pullScissor error, scissors stack is empty");
    if (stack.empty()) return;

    GLView* view = Director::getInstance()->getGLView();
    stack.pop();
    // The entry below was already cut to its own outer ones, so it can be the box as it is.
    if (!stack.empty()) return clipTo(view, stack.top());
    QK_ASSERT(view->isScissorEnabled(), "GameUtils::pullScissor WARNING, why scissor test is not set enabled?");
    view->setScissorEnabled(false);
}
