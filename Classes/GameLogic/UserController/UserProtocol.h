#pragma once

#include <cstdint>

#include "QK/Observer/BaseObserverProtocol.h"

// Of the user's hero.
enum class Gender : int32_t {
    NotChosen = 0,
    Boy = 1,
    Girl = 2,
};

// Hears of the user's data as it comes from the server.
class UserProtocol : public BaseObserverProtocol {
public:
    virtual void userFinishUpdating() {}  // all of it is applied; anything may have changed
    // The same, once every request is answered: until then the data may lack what the user has just done.
    virtual void userSettled() {}

    // In the middle of it: wallet, heroes and the rest are still the old ones.
    virtual void avatarChanged() {}
    virtual void nameChanged() {}

    virtual void genderChanged(Gender) {}  // by the user's own choice only
};
