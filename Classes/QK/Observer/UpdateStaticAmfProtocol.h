#pragma once

#include <memory>
#include <string>

#include "QK/Observer/BaseObserverProtocol.h"

class Amf;

// Hears every section of admin data that has been loaded, and keeps what it needs of its own: sections are shared by
// all observers and never change. "phrases", "settings", "moneyTypes" and "battleSettings" come before the others.
class UpdateStaticAmfProtocol : public BaseObserverProtocol {
public:
    virtual void updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>& section) = 0;
};
