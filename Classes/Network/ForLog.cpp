#include "Network/ForLog.h"

Amf forLog(const Amf& request) {
    if (!request.isArray()) return request;
    Amf copy(Amf::Array);
    for (const auto& entry : request) {
        const std::string name = entry.first;
        if (name == "key") continue;
        const bool secret = name == "unique_user_key" || name == "device_id" || name == "deviceId" || name == "idfa";
        copy[name] = secret ? Amf("***") : forLog(entry.second);
    }
    for (const Amf& element : request.vecValue()) copy.add(forLog(element));
    return copy;
}
