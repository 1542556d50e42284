#pragma once

#include "UIExtensions/Windows/Window/FarmWindow.h"

struct BattleData;

// Victory or defeat, the partner if there was one, and the award. It shows the record as it was at the opening.
class BattleResultWindow : public FarmWindow {
public:
    using Window::init;
    bool init(const BattleData& data);  // false without the layout
};
