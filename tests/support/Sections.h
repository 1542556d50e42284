#pragma once

#include "QK/AMF/Amf.h"
#include "QK/Observer/Observer.h"
#include "QK/Observer/UpdateStaticAmfProtocol.h"

// Hands a section of admin data to every holder that exists, as the loader does.
inline void deliver(const std::string& section, const Amf& data) {
    Observer<UpdateStaticAmfProtocol>::notify(nullptr, &UpdateStaticAmfProtocol::updateAdminAmf, section,
                                              std::make_shared<const Amf>(data));
}
