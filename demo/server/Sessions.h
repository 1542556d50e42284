#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "server/Link.h"
#include "server/Rules.h"
#include "server/ServerOptions.h"
#include "server/Store.h"

namespace demo {

// Between the links and the rules: who is who, who is online, and that each request is applied once. It knows no
// socket. Any thread may call it; calls run one at a time.
class Sessions {
public:
    struct Login {
        int userId;
        Store::Session session;
    };

    Sessions(const ServerOptions& options, Rules rules);

    // Both begin a new session, which ends the user's last one. Nothing: the identity is unknown, or known already.
    std::optional<Login> logIn(const std::string& identity);
    std::optional<Login> registerUser(const std::string& identity);
    std::optional<int> userOfChannel(const std::string& channel);

    // Answers a request, or each of a bundle. False: the client broke the protocol, or its request could not be
    // stored; the link is to be closed, and the client will ask again.
    bool receive(const std::shared_ptr<Link>& link, const Amf& message);
    void linkClosed(const Link& link);

    void play(const std::function<void(Turn&)>& action);  // a turn outside any request
    void tick();

private:
    Login startSession(int userId);
    bool receiveRequest(const std::shared_ptr<Link>& link, const Amf& request);
    void authorise(const std::shared_ptr<Link>& link, const Amf& request);
    void answer(int userId, const Amf& request);
    Amf userInfo(Turn& turn, int userId) const;  // an answer with that event

    void runTurn(const std::function<void(Turn&)>& action, const std::function<void()>& sendAnswer = {});
    void reply(Link& link, const Amf& request, Amf answer);
    void drop(int userId);
    std::optional<int> userOfLink(const Link& link) const;
    double now();

    const ServerOptions& options;
    const Rules rules;

    std::mutex mutex;  // for all below
    Store store;
    std::map<int, std::shared_ptr<Link>> links;  // the authorised ones, by user
    double lastTime = 0;
};

}  // namespace demo
