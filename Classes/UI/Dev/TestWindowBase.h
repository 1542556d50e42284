#pragma once

#include <string>

#include "UI/CommonWidgets/QKButton/QKButton.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

// The base of the developer's windows: a close button in the top right corner, and columns of text buttons that fill
// an area about the centre of the screen from its top left. It is seen only while it is the top window.
class TestWindowBase : public FarmWindow {
public:
    explicit TestWindowBase(engine::Vec2 size);  // of the area; (0, 0): nearly the whole screen
    bool init() override;

    void enableButtons() override;
    void disableButtons() override;

protected:
    virtual void addButtons() = 0;
    QKButton* addButton(const std::string& text, const QKFunctorT<void>& click);  // the last that fits ends its column
    virtual void addSpace(float distance);                                        // never ends a column
    virtual void addBR();  // on to the next column; an empty one is half as wide

    engine::Vec2 areaSize;

private:
    float top() const { return (areaSize.y - cellSize.y) / 2; }  // of a column's first centre

    const engine::Vec2 cellSize;  // of a button with the room around it
    engine::Vec2 cursor;          // the centre of the next button
};
