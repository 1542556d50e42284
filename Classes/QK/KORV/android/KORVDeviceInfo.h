#pragma once

#include <string>

namespace korv {

// What the games-service SDK knows about the device. "" for what it does not know.
struct KORVDeviceInfo {
    static std::string getOpenUDID();
    static std::string getLanguage() { return "ru"; }
    static std::string getCountry();
    static std::string getAdvertisingIdentifier();
    static int getReachability();  // 0: no network; any other number names a kind of connection
};

}  // namespace korv
