/*
 * Streams a connection state as its enumerator's name. The switch has no default label, so a
 * compiler that checks enum switches can point out a state that was added without a name.
 */
#include "Network/ServerConnection/ConnectionState.h"

#include <ostream>

std::ostream& operator<<(std::ostream& out, ConnectionState state) {
    switch (state) {
        case ConnectionState::FULL_DISCONNECTED:
            return out << "FULL_DISCONNECTED";
        case ConnectionState::DISCONNECTED:
            return out << "DISCONNECTED";
        case ConnectionState::CONNECTING:
            return out << "CONNECTING";
        case ConnectionState::LOOP_CONNECTING:
            return out << "LOOP_CONNECTING";
        case ConnectionState::LOOP_TIMEOUT:
            return out << "LOOP_TIMEOUT";
        case ConnectionState::CONNECTED:
            return out << "CONNECTED";
        case ConnectionState::AUTORISED:
            return out << "AUTORISED";
    }
    // Reached only by a number cast to the enum that matches no enumerator.
    return out;
}
