#pragma once

#include <typeinfo>

// Whatever can keep the input off through the LockScreenController. Its lock and its request for the loading circle end
// with it.
class ScreenLocker {
public:
    virtual ~ScreenLocker();

protected:
    const std::type_info* lockerType = nullptr;  // for the log, since the destructor no longer knows the class

private:
    friend class LockScreenController;
};
