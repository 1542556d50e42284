#pragma once

#include <memory>
#include <string>

#include "Network/Authorization/AuthAnswer.h"
#include "Network/Authorization/AuthParams.h"
#include "QK/AMF/Amf.h"
#include "QK/QKCallManager/QKFunctor.h"

class Task;

enum class AuthAction { LOGIN = 0, REGISTER = 1 };

// "host" or "host:port" of the login: GRAVETIDE_AUTH_HOST in the environment, else the build setting of that name.
std::string getDefaultDomain();

// Logs this device in over HTTP, registering it first when the server asks for that, and applies what the answer sets
// for the whole client. The launcher owns it, always through a shared pointer: a request under way keeps it alive, a
// retry that waits does not. Main thread only.
class Authorization : public QKCallableProtocol, public std::enable_shared_from_this<Authorization> {
public:
    // Set by the application; null: nobody is there.
    static void (*setUserId)(int uid);                        // an error answer names the user
    static void (*openWrongVersion)(const std::string& url);  // the server wants a newer client, which is there

    // One of the two is called, once; neither for an outdated client or an unknown "action". They may drop the object.
    Authorization(QKFunctorT<void, AuthParams> onSuccess, QKFunctorT<void, AuthError, Amf> onError);
    ~Authorization() override;

    void sendAuth(AuthAction action);  // ends the session with the game server, if there is one
    bool isRequestInFlight() const { return requestInFlight; }

    static Amf getAuthParams();  // who this device is
    static std::string getAuthPHPUrl();

    // Reads the answer of one request.
    void sendAuthStage2(std::shared_ptr<Authorization> self, bool transferred, std::string body);

private:
    struct AuthAsynkParams {
        std::string url;
        std::string body;
        std::shared_ptr<Authorization> self;
    };

    void offlineDisconnect();
    void performAsynkSendAuth(const Amf& request);
    void sendAuthInThread(Task* task, AuthAsynkParams params);  // on a thread of its own

    void onErrorAnswer(const Amf& answer);
    void onSessionAnswer(const Amf& answer);
    void sendAgainSoon(AuthAction action);

    const QKFunctorT<void, AuthParams> onSuccess;
    const QKFunctorT<void, AuthError, Amf> onError;  // with the answer, or undefined
    bool requestInFlight = false;
};
