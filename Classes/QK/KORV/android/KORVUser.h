#pragma once

#include <string>

namespace korv {

// The games-service SDK's record of who plays on this device.
struct KORVUser {
    static bool isAuthorized();
    static std::string getLastAuthorizedUserId();  // "" for nobody
    static void registerNewUser(const std::string& userId);
    static void removeCurrentUser();
    static void authUser(const std::string& userId);
};

}  // namespace korv
