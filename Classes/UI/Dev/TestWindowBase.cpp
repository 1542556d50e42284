/*
 * Lays out buttons with a cursor that runs down a column and then jumps to the top of the next.
 * The constructor sets the area, the cursor and the close button; init then calls addButtons,
 * which a constructor couldn't do, as the derived part doesn't exist yet.
 */
#include "UI/Dev/TestWindowBase.h"

#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UI/Dev/DevButtons.h"
#include "UI/Screens/Screens.h"

using namespace engine;
using Screens::deviceScaled;

TestWindowBase::TestWindowBase(Vec2 size) : areaSize(size), cellSize(deviceScaled(140), deviceScaled(60)) {
    withBackground = false;
    withAnimation = false;
    coversWindowsBelow = true;
    SetCloseByBackBtnAllowed(false);

    if (areaSize == Vec2(0, 0)) areaSize = Vec2(getWindowSize().width, getWindowSize().height) * 0.95f;
    // Half a cell inside the left edge: with an area 1000 wide and cells of 140 the first centre
    // is at -430.
    cursor = {(cellSize.x - areaSize.x) / 2, top()};

    QKButton* close = QKButtonFactory::createSpriteButton(closeFunctor, Screens::atlas, "icon_close.png");
    close->setAnchorPoint({1, 1});
    close->setPosition(areaSize * 0.5f);
    addChild(close);
}

bool TestWindowBase::init() {
    if (!Window::init()) return false;
    addButtons();
    return true;
}

void TestWindowBase::enableButtons() {
    Window::enableButtons();
    setVisible(true);
}

void TestWindowBase::disableButtons() {
    Window::disableButtons();
    setVisible(false);
}

QKButton* TestWindowBase::addButton(const std::string& text, const QKFunctorT<void>& click) {
    QKButton* button = QKButtonFactory::createLabelButton(click, ButtonStyle::GREEN, text);
    button->setContentSize({cellSize.x - deviceScaled(10), button->getContentSize().height});
    button->setPosition(cursor);
    DevButtons::fitText(button);
    addChild(button);

    // With an area 300 high and cells of 60, top() is 120: the fifth button stands at -120, and
    // the next would be at -180, so a new column begins.
    cursor.y -= cellSize.y;
    if (cursor.y < -top()) addBR();
    return button;
}

void TestWindowBase::addSpace(float distance) { cursor.y -= distance; }

void TestWindowBase::addBR() {
    cursor.x += cursor.y == top() ? cellSize.x / 2 : cellSize.x;
    cursor.y = top();
}
