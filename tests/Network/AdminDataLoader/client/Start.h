/*
 * Gives tests a login and a load of the admin data as two plain calls that return when the work is
 * done. Both start an asynchronous object whose callbacks set outcome, while waitForOutcome() runs
 * the main thread's queue until that has happened. The loaded sections take another way: they come
 * one by one through the observer call and gather in sections. The login comes first, as it stores
 * the parameters in DataHolder.
 */
#pragma once

#include <cstdlib>
#include <map>
#include <optional>
#include <string>

#include "Network/AdminDataLoader/AdminDataLoader.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/Authorization/Authorization.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/Observer/Observer.h"
#include "QK/UniqData/QKUniqData.h"
#include "java/Answers.h"
#include "support/Threads.h"

// The first two steps of a game without a screen, against a server on this machine.
class Start : public QKCallableProtocol, UpdateStaticAmfProtocol {
public:
    Start(const std::string& folder, int httpPort) {
        // Keeps requests to this machine from going through a proxy that the environment may name.
        setenv("no_proxy", "127.0.0.1", 1);
        setenv("GRAVETIDE_AUTH_HOST", ("127.0.0.1:" + std::to_string(httpPort)).c_str(), 1);
        engine::FileUtils::getInstance()->setWritablePath(folder);
        engine::FileUtils::getInstance()->setSearchPaths({folder});
        java::installAnswers({"", "DEVICE", {}});
        ThreadManager::instance();
        QKStringsFromAmf::instance();
        Observer<UpdateStaticAmfProtocol>::add(this);
    }

    // Both give "", or what went wrong.
    std::string logIn(AuthAction action) {
        // The local pointer holds the object until the wait is over, as its callbacks may come at
        // any time during it.
        const auto authorization = std::make_shared<Authorization>(
            QKFuncCreate<void, AuthParams>(this, &Start::loggedIn, std::placeholders::_1),
            QKFuncCreate<void, AuthError, Amf>(this, &Start::refused, std::placeholders::_1, std::placeholders::_2));
        authorization->sendAuth(action);
        return waitForOutcome();
    }
    std::string load(const std::function<void()>& betweenFrames = std::this_thread::yield) {
        // Without this, a section from an earlier load could pass for one of this load.
        sections.clear();
        const auto loader = std::make_shared<AdminDataLoader>(
            nullptr, nullptr, [this] { outcome = ""; }, [this](const std::string& error) { outcome = error; });
        loader->run();
        return waitForOutcome(betweenFrames);
    }

    std::map<std::string, Amf> sections;  // of the last load

private:
    void loggedIn(AuthParams params) {
        DataHolder::instance()->authParams = params;
        outcome = "";
    }
    void refused(AuthError error, Amf) { outcome = "login error " + std::to_string(int(error)); }
    void updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>& section) override {
        sections[name] = *section;
    }
    std::string waitForOutcome(const std::function<void()>& betweenFrames = std::this_thread::yield) {
        while (!outcome) {
            betweenFrames();
            ThreadManager::instance()->mainThreadRunloop(0);
        }
        // Emptied for the next step, which would otherwise return at once with this result. An
        // empty text is a result too, hence the optional.
        return *std::exchange(outcome, std::nullopt);
    }

    std::optional<std::string> outcome;
};
