/*
 * Music and sound each have a pair of buttons, one of which shows at a time. A tap goes through
 * storeSwitch, which saves the new value, redraws both pairs from what is saved and then has
 * SoundManager update its settings. The window keeps no copy of the switches.
 */
#include "UI/Settings/SettingsWindow.h"

#include "GameLogic/UserController/UserController.h"
#include "QK/QKFormat/QKFmt.h"
#include "QK/QKSettings.h"
#include "Sound/SoundManager.h"
#include "System/SupportManager.h"
#include "UI/Screens/Screens.h"

namespace {

// The same keys serve for saving and for asking SoundManager. Renaming one would leave the
// player's saved choice behind under the old name.
constexpr const char* musicKey = "musicOn";
constexpr const char* soundKey = "soundOn";

}  // namespace

bool SettingsWindow::init() {
    Window::init();
    const Screens::Layout layout = Screens::loadLayout("layout/settings.amf", this, this, {__FILE__, 23});
    if (!layout.root) return false;

    Screens::makeButton(layout, "btnClose", closeFunctor);
    // The bound value is the state after the tap. This button shows while music is on, so it
    // passes false.
    musicOnButton = Screens::makeButton(layout, "btnMusicOn", QKFuncCreate(this, &SettingsWindow::swichMusic, false));
    musicOffButton = Screens::makeButton(layout, "btnMusicOff", QKFuncCreate(this, &SettingsWindow::swichMusic, true));
    soundOnButton = Screens::makeButton(layout, "btnSoundOn", QKFuncCreate(this, &SettingsWindow::swichSound, false));
    soundOffButton = Screens::makeButton(layout, "btnSoundOff", QKFuncCreate(this, &SettingsWindow::swichSound, true));
    Screens::makeButton(layout, "supportBtn", QKFuncCreate(this, &SettingsWindow::support));

    Screens::setText(layout.getNode<engine::Label>("uidLabel"), QKFmt("Your ID: {}", UserController::instance()->uid));
    // Until this call both buttons of a pair are in the tree, whatever the saved state.
    updateSoundButtons();
    return true;
}

void SettingsWindow::swichMusic(bool on) { storeSwitch(musicKey, on); }

void SettingsWindow::swichSound(bool on) { storeSwitch(soundKey, on); }

void SettingsWindow::storeSwitch(const char* key, bool on) {
    // The value must be saved first, since the buttons are redrawn from it.
    QKSettings::instance()->setBool(on, key);
    updateSoundButtons();
    SoundManager::instance()->updateSettings();
}

void SettingsWindow::support() { SupportManager::instance()->show(); }

void SettingsWindow::updateSoundButtons() {
    const bool musicOn = SoundManager::isSwitchedOn(musicKey);
    const bool soundOn = SoundManager::isSwitchedOn(soundKey);
    Screens::setVisible(musicOnButton, musicOn);
    Screens::setVisible(musicOffButton, !musicOn);
    Screens::setVisible(soundOnButton, soundOn);
    Screens::setVisible(soundOffButton, !soundOn);
}
