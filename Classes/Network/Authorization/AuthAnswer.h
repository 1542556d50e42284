#pragma once

#include <string>

#include "Network/Authorization/AuthParams.h"

class Amf;

// What a login's answer says. Missing and ill-typed keys read as "" and 0; nothing here has an effect.

// Why a login failed.
enum class AuthError {
    ERROR_CURL_PERFORM = 0,  // no answer: the device is offline, or the transfer failed
    ERROR_BAD_AUTH = 1,
    ERROR_USER_LOGIN_CONFLICT = 2,
    ERROR_SERVER_UNAVAILABLE = 3,
    ERROR_ANSWER_IS_UNDEF = 4,  // an answer that can't be read
    ERROR_BAD_INPUT = 6,
    ERROR_SOCNET_EXISTS = 9,
    ERROR_USER_BANNED = 10,
    ERROR_SERVER_TECH_WORKS = 11,
    ERROR_UNKNOWN = 12,
};

AuthError authErrorOf(const std::string& code);  // of the answer's "error"

AuthParams authParamsOf(const Amf& answer);  // of a "connect_esrv" answer; configUrl is empty when it names none
