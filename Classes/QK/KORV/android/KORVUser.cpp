/*
 * Forwards questions and orders about the player to the SDK's Java class. Nothing is remembered
 * here, so an answer is Java's at the moment of the call, and asking again costs another JNI call.
 */
#include "QK/KORV/android/KORVUser.h"

#include "QK/KORV/android/EasyJNI.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

bool KORVUser::isAuthorized() { return EasyJNI::callStaticBooleanMethod(serviceClass, "isAuthorized"); }

std::string KORVUser::getLastAuthorizedUserId() {
    return EasyJNI::callStaticStringMethod(serviceClass, "getLastAuthorizedUserId");
}

void KORVUser::registerNewUser(const std::string& userId) {
    EasyJNI::callStaticVoidMethod(serviceClass, "registerNewUser", userId);
}

void KORVUser::removeCurrentUser() { EasyJNI::callStaticVoidMethod(serviceClass, "removeCurrentUser"); }

void KORVUser::authUser(const std::string& userId) { EasyJNI::callStaticVoidMethod(serviceClass, "authUser", userId); }

}  // namespace korv
