/*
 * Prepares data for logs: requests are copied level by level without their secrets, and raw bodies
 * are shown only if they have no control bytes.
 */
#include "Network/ForLog.h"

#include <algorithm>

Amf forLog(const Amf& request) {
    if (!request.isArray()) return request;
    Amf copy(Amf::Array);
    for (const auto& entry : request) {
        const std::string name = entry.first;
        if (name == "key") continue;
        const bool secret = name == "unique_user_key" || name == "device_id" || name == "deviceId" || name == "idfa";
        copy[name] = secret ? Amf("***") : forLog(entry.second);
    }
    // The loop above meets named members only; plain elements may hold nested requests too.
    for (const Amf& element : request.vecValue()) copy.add(forLog(element));
    return copy;
}

std::string rawBodyForLog(const std::string& body) {
    // Unsigned, since bytes from 0x80 up, as in UTF-8, could otherwise be negative and count as
    // control bytes.
    const auto isControl = [](unsigned char byte) {
        return byte < ' ' && byte != '\t' && byte != '\r' && byte != '\n';
    };
    return std::any_of(body.begin(), body.end(), isControl) ? std::to_string(body.size()) + " bytes" : body;
}
