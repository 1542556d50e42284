#include "relay/Link.h"

#include "relay/TcpNetwork.h"

namespace relay {

Network* Network::replacement = nullptr;

Network& Network::current() {
    static TcpNetwork& tcp = *new TcpNetwork;  // clients may use it until the process ends
    return replacement ? *replacement : tcp;
}

}  // namespace relay
