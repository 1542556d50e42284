#include "relay/Link.h"

#include "relay/TcpNetwork.h"

namespace relay {

Network* Network::replacement = nullptr;

Network& Network::current() {
    static TcpNetwork tcp;
    return replacement ? *replacement : tcp;
}

}  // namespace relay
