/*
 * Answers questions about the device mostly by calling static Java methods through EasyJNI, with
 * arguments and results passed straight through. Only the test for staff devices is decided here,
 * from a list that the build supplies.
 */
#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "QK/KORV/android/EasyJNI.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/StrUtils.h"

namespace {

const char utilsClass[] = "com/kq/utils/Utils";

}  // namespace

// Filled while static objects are set up, so the static initialisers of other files can't count on
// it.
std::vector<std::string> GameUtils::testDevices = StrUtils::split(GRAVETIDE_TEST_DEVICES, " ");

bool GameUtils::isTestDevice() {
    const std::string device = QKUniqData::instance()->getUniqueIdentifier();
    // An empty identifier is refused first, so it can't match an empty entry of the list.
    return !device.empty() && std::find(testDevices.begin(), testDevices.end(), device) != testDevices.end();
}

bool GameUtils::canOpenURL(const std::string& url) {
    return EasyJNI::callStaticBooleanMethod(utilsClass, "canOpenURL", url);
}

void GameUtils::setScreenOn(bool on) { EasyJNI::callStaticVoidMethod(utilsClass, "setScreenOn", on); }

bool GameUtils::hasGoogleAccount() { return EasyJNI::callStaticBooleanMethod(utilsClass, "hasGoogleAccount"); }

int GameUtils::getFreeDiskSpace() { return EasyJNI::callStaticIntMethod(utilsClass, "getFreeDiskSpace"); }

void GameUtils::closeApplication() { EasyJNI::callStaticVoidMethod("com/kq/gravetide/Gravetide", "closeApplication"); }

// Goes through Java as well, so it costs a JNI call each time.
std::string StrUtils::toUpper(const std::string& text) {
    return EasyJNI::callStaticStringMethod(utilsClass, "toUpper", text);
}

void GameUtils::nativePrint(const std::string& text) { QK_LOG("UNKNOWN", text); }

const std::string& GameUtils::getEditorSign() {
    static const std::string sign = "shr/g/";
    return sign;
}
