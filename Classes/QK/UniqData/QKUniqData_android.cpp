/*
 * Answers questions about the device by calling static Java methods through callJava, with small
 * helpers that log a failed call and fall back to an empty string or 0. Country and unique
 * identifier come from KORVDeviceInfo instead. Only the two languages are kept in memory; the
 * other getters ask again at each call. The game language passes through setLanguage wherever it
 * comes from, so one check covers stored, engine and device values.
 */
#include <algorithm>
#include <cctype>

#include "QK/Debug/QKLog.h"
#include "QK/KORV/android/KORVDeviceInfo.h"
#include "QK/QKSettings.h"
#include "QK/QKString.h"
#include "QK/UniqData/JavaCall.h"
#include "QK/UniqData/QKUniqData.h"

namespace {

constexpr const char* uniqueClass = "xy/lynx/games/mobile/unique/Unique";

// Accepts up to 16 ASCII letters, digits, underscores and hyphens: "pt-BR" passes, "../en" fails
// at its first dot. An empty code passes too. The unsigned type matters because isalnum is
// undefined for negative values, and the limit of 128 keeps out bytes of UTF-8 sequences whatever
// the locale.
bool isLanguageCode(const std::string& code) {
    return code.size() <= 16 && std::all_of(code.begin(), code.end(), [](unsigned char c) {
               return c < 128 && (isalnum(c) || c == '_' || c == '-');
           });
}

// The function and line are those of the helper that calls this, so the method name is what tells
// the failed requests apart.
void reportMissing(const char* function, int line, const char* method) {
    QKLog::logError(__FILE__, function, line, std::string("Error during requesting method ") + method + " from java!");
}

std::string getStringFromJni(const char* classPath, const char* method) {
    std::string text;
    if (!callJava(classPath, method, text)) reportMissing(__func__, 110, method);
    return text;
}

int getIntFromJni(const char* classPath, const char* method) {
    // callJava leaves its result alone on failure, so this starting value is what the caller then
    // gets.
    int number = 0;
    if (!callJava(classPath, method, number)) reportMissing(__func__, 123, method);
    return number;
}

float getFloatFromJni(const char* classPath, const char* method) {
    float number = 0;
    if (!callJava(classPath, method, number)) reportMissing(__func__, 135, method);
    return number;
}

}  // namespace

const char* (*QKUniqData::engineLanguageCode)() = nullptr;

std::string QKUniqData::getLanguage() {
    if (language.empty()) {
        const std::string stored = QKSettings::instance()->stringForKey("lang");
        // A stored value that fails the check is passed over here, since setLanguage would refuse
        // it and leave the language empty.
        if (!stored.empty() && isLanguageCode(stored)) {
            setLanguage(stored);
        } else {
            // This also stores the choice, so a later run finds it in the settings and no longer
            // follows a change of the device's language.
            setLanguage(engineLanguageCode ? engineLanguageCode() : getDeviceLanguage());
        }
    }
    // Still empty if the code was empty or refused; the next call then tries again.
    return language;
}

void QKUniqData::setLanguage(const std::string& code) {
    if (!isLanguageCode(code)) {
        // The refused text may have any length, so the log gets at most 64 bytes of it.
        QKLog::logError(__FILE__, __func__, __LINE__, "Not a language code: " + code.substr(0, 64));
        return;
    }
    language = code;
    // Written only when it differs, so taking over the stored language at start causes no write.
    if (QKSettings::instance()->stringForKey("lang") != code) QKSettings::instance()->setString(code, "lang");
}

std::string QKUniqData::getDeviceLanguage() {
    // An empty answer is not remembered as final: Java is asked again next time.
    if (deviceLanguage.empty()) deviceLanguage = lowerCase(getStringFromJni(uniqueClass, "getLanguage"));
    return deviceLanguage;
}

std::string QKUniqData::getCountry() { return korv::KORVDeviceInfo::getCountry(); }
std::string QKUniqData::getGameVersion() { return getStringFromJni(uniqueClass, "getVersionName"); }
std::string QKUniqData::getBuildNumber() { return getStringFromJni(uniqueClass, "getVersionCode"); }
std::string QKUniqData::getBundleIdentifier() { return getStringFromJni(uniqueClass, "getPackageName"); }
std::string QKUniqData::getUniqueIdentifier() { return korv::KORVDeviceInfo::getOpenUDID(); }
std::string QKUniqData::getDeviceId() { return getStringFromJni(uniqueClass, "getDeviceId"); }
std::string QKUniqData::getAndroidId() { return getStringFromJni(uniqueClass, "getAndroidId"); }
std::string QKUniqData::getSystemVersion() { return getStringFromJni(uniqueClass, "getAndroidVersion"); }

// This method lives in another Java class than most others and is reported here directly. The time
// stays 0 when the call fails.
int QKUniqData::getAppCreationTime() {
    int time = 0;
    if (!callJava("com/kq/gravetide/Gravetide", "getAppCreationTime", time)) {
        QKLog::logError(__FILE__, __func__, 66, "Error during requesting getAppCreationTime from java!");
    }
    return time;
}

int QKUniqData::getTotalRamSizeInMb() { return getIntFromJni(uniqueClass, "getTotalRamSize"); }

// Calculated from two separate Java calls: a total of 3000 with 1200 free gives 1800.
int QKUniqData::getUsedMemory() {
    const int total = getIntFromJni(uniqueClass, "getTotalRamSize");
    return total - getIntFromJni(uniqueClass, "getFreeMem");
}

float QKUniqData::getLocalTimeZone() { return getFloatFromJni("xy/lynx/games/mobile/QK", "getLocalTimeZone"); }
