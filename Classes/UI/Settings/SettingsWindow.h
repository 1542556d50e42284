#pragma once

#include "UIExtensions/Windows/Window/FarmWindow.h"

class QKButton;

// The switches for music and sound, the way to the support, and the user's id. The switches live in QKSettings alone.
class SettingsWindow : public FarmWindow {
public:
    bool init() override;

private:
    void swichMusic(bool on);
    void swichSound(bool on);
    void storeSwitch(const char* key, bool on);
    void support();
    void updateSoundButtons();

    // In our tree; null for what the layout lacks. Each is named after the state in which it shows.
    QKButton* musicOnButton = nullptr;
    QKButton* musicOffButton = nullptr;
    QKButton* soundOnButton = nullptr;
    QKButton* soundOffButton = nullptr;
};
