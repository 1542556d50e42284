#pragma once

#include <string>

#include "QK/QKSingleton.h"

// Who this device and this installation are. Most answers come from the Java side; a missing one is reported and reads
// as "" or 0. Main thread only.
class QKUniqData : public QKSingleton<QKUniqData> {
public:
    // The language of the game: what the server chose, else what was stored, else the device's.
    std::string getLanguage();
    // Kept for later runs. The code becomes part of paths and URLs, so anything but a short plain word is refused.
    void setLanguage(const std::string& code);
    std::string getDeviceLanguage();  // lower case

    // The engine's language code of the device ("en"). The application sets it at start; unset, the Java side is asked.
    static const char* (*engineLanguageCode)();

    std::string getCountry();
    std::string getPlatformName() { return "android"; }
    std::string getGameVersion();
    std::string getBuildNumber();
    std::string getBundleIdentifier();
    std::string getBundlePath() { return "assets/"; }  // where packaged resources lie
    std::string getUniqueIdentifier();
    std::string getDeviceId();
    std::string getAndroidId();
    std::string getDeviceModel() { return ""; }  // unknown on this platform
    std::string getSystemVersion();
    int getAppCreationTime();
    int getTotalRamSizeInMb();
    int getUsedMemory();
    float getLocalTimeZone();

private:
    std::string language;        // "" until someone asked or chose
    std::string deviceLanguage;  // "" until Java answered
};
