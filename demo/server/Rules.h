#pragma once

#include <functional>
#include <map>
#include <stdexcept>
#include <string>

#include "QK/AMF/Amf.h"
#include "server/Turn.h"

namespace demo {

// One request of a user. However often the client repeats it, its command sees it once.
struct Call {
    Turn& turn;
    const int userId;
    Amf& user;           // his record
    const Amf& request;  // as the client sent it: nothing in it is checked
    Amf& answer;         // the command's own keys, such as "data"; the envelope is added
};

// Thrown by a command: nothing changes, and the answer is this error. The client resets unless it expects the code.
struct Refusal : std::runtime_error {
    explicit Refusal(const std::string& code) : runtime_error(code) {}
};

// The game, as far as the server knows it: nothing of sockets, sessions or repeated requests. Any of it may be unset.
struct Rules {
    std::map<std::string, std::function<void(Call&)>> commands;  // by "rc"; any other request gets an empty answer

    std::function<void(Turn&, int userId)> newUser;     // fills his empty record
    std::function<void(Turn&, int userId)> newSession;  // he logs in: whatever his last client was doing is over
    std::function<Amf(Turn&, int userId)> userData;     // what "userInfo" tells him; unset: his whole record
    std::function<void(Turn&)> tick;                    // for what happens with time
};

}  // namespace demo
