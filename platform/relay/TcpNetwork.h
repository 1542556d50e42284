#pragma once

#include "relay/Link.h"

namespace relay {

// Links over TCP, and this machine's steady clock.
class TcpNetwork : public Network {
public:
    // Address: "host:port", "[IPv6 address]:port".
    std::unique_ptr<Link> open(const std::string& address, const std::string& userName) override;
    int64_t now() const override;
};

}  // namespace relay
