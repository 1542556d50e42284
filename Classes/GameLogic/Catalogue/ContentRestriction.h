#pragma once

#include <string>

#include "GameLogic/Restrictions/Restrictions.h"

// One of the groups into which the server divides the content, as the admin data describes it.
struct ContentRestriction {
    explicit ContentRestriction(const Amf& record);

    int getIsSatisfied() const;  // 1: the conditions hold, 2: they don't

    int id = 0;
    bool requiredOnStart = false;
    std::string title;
    Restrictions restrictions;
};
