/*
 * Feeds fuzzed bytes to the login as a server's answer and compares what the caller hears with a
 * small model of the rules. Each input is used twice: as it is, and as the recipe for an answer
 * made of known keys and words. The body goes straight into the second stage of Authorization,
 * then two ticks let a retry run, and expectedOutcome() says which text must have come of it. The
 * process is set up once, before the first input, and stays offline.
 */
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "Network/Authorization/Authorization.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKCallManager/QKCallManager.h"
#include "QK/UniqData/QKUniqData.h"
#include "engine/Files.h"
#include "java/Answers.h"
#include "java/Machine.h"

namespace {

// Unlike assert(), this also stops a build with NDEBUG. The trap ends the process, which the
// fuzzer reports together with the input.
void require(bool holds) {
    if (!holds) __builtin_trap();
}

struct Launcher : QKCallableProtocol {
    void onSuccess(AuthParams params) {
        // 0 is the timeout of a record left as it was made, as with an answer without an action;
        // otherwise the lower limit holds.
        require(params.connectParams.socketTimeout == 0 || params.connectParams.socketTimeout >= 4.8);
        // Added, not assigned: a second callback would give "successsuccess", which matches no
        // expected outcome.
        outcome += "success";
    }
    void onError(AuthError error, Amf) {
        outcome += error == AuthError::ERROR_ANSWER_IS_UNDEF ? "unreadable" : "refused";
    }

    std::string outcome;
};

// Offline, so that a retry shows as an error instead of reaching out.
void setUp() {
    // mkdtemp() writes the name into the array, so it can't be a constant. Being static, it is
    // still there at exit, and the lambda needs no capture for it.
    static char folder[] = "/tmp/gravetide-XXXXXX";
    require(mkdtemp(folder));
    std::atexit([] { std::filesystem::remove_all(folder); });
    engine::FileUtils::getInstance()->setWritablePath(folder + std::string("/"));
    java::installAnswers();
    java::Machine::get().on("xy/lynx/korvservice/KorvServiceCpp", "getReachability", "()I", {});
    QKLog::assertListener = [](const QKLog::AssertReport&) { require(false); };
}

// Bytes alone seldom spell a key. So they also choose keys and words, and fill in values of any kind.
std::string spelledAnswer(const uint8_t* bytes, size_t length) {
    // The order counts: the last three words are picked from the end to make the other kinds of
    // answer, so new words belong before them.
    static const std::vector<const char*> words{"action",
                                                "error",
                                                "uid",
                                                "lang",
                                                "settings",
                                                "appStoreURL",
                                                "stime_offset",
                                                "port",
                                                "http",
                                                "cid",
                                                "key",
                                                "connectionSettings",
                                                "socketTimeout",
                                                "uploadMD5ErrorsSettings",
                                                "enable",
                                                "ABTestIsARestrictionId",
                                                "ABTestIsBRestrictionId",
                                                "loginRestrictions",
                                                "config_url",
                                                "logEnabled",
                                                "logChannels",
                                                "clientLogSettings",
                                                "sendClientLogEnabled",
                                                "connect_esrv",
                                                "register",
                                                "ERROR_ALREADY_REGISTERED",
                                                "ERROR_BAD_CLIENT_VERSION"};
    Amf answer(Amf::Array);
    answer["action"] = "connect_esrv";
    // One answer in four is of another kind, by one of the last words.
    if (length > 0 && bytes[0] < 64) answer[bytes[0] % 2 ? "action" : "error"] = words.rbegin()[bytes[0] / 2 % 3];
    // Each round takes two bytes for its choices, and the condition leaves at least one more to
    // decode.
    for (size_t at = 1; at + 2 < length;) {
        Amf* value = &answer[words[bytes[at++] % words.size()]];
        const uint8_t choice = bytes[at++];
        const char* word = words[choice / 3 % words.size()];
        if (choice % 3 == 0) {
            *value = word;
            continue;
        }
        // The remainder of choice picks the shape: 0 sets a word, 1 a value one level deeper, 2 a
        // value in place. So 4 gives remainder 1 and word 4 / 3 = 1, and the value goes under
        // "error" inside the chosen key.
        if (choice % 3 == 1) value = &(*value)[word];
        Amf decoded;
        const int used = decoded.decode(bytes + at, static_cast<int>(length - at), false);
        *value = used > 0 ? decoded : Amf();
        // Moves on by at least one byte, or bytes that can't be decoded would keep the loop here
        // for ever.
        at += used > 0 ? used : 1;
    }
    return answer.serializeAmf();
}

// The order of the checks is the rule: an unreadable body comes first, then an error, whatever the
// action, and last the action, which counts as "connect_esrv" if missing. An empty text means that
// no callback may come, as for an outdated client or an unknown action.
std::string expectedOutcome(const std::string& body) {
    Amf answer;
    if (answer.decode(body.data(), static_cast<int>(body.size()), false) < 0 || answer.isUndef()) return "unreadable";
    if (answer.isSet("error")) {
        const std::string code = answer.getString("error", "");
        if (code == "ERROR_ALREADY_REGISTERED") return ", later refused";
        return code == "ERROR_BAD_CLIENT_VERSION" ? "" : "refused";
    }
    const std::string action = answer.getString("action", "connect_esrv");
    if (action == "register") return ", later refused";
    return action == "connect_esrv" ? "success" : "";
}

}  // namespace

// Whatever the login's server answers, the run ends in one way only, and no path can come of the language.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t length) {
    // The static's initialiser runs with the first input and never again; the comma turns the void
    // call into a value.
    [[maybe_unused]] static const bool once = (setUp(), true);
    using namespace std::placeholders;
    for (const std::string& body : {std::string(bytes, bytes + length), spelledAnswer(bytes, length)}) {
        Launcher launcher;
        const auto login =
            std::make_shared<Authorization>(QKFuncCreate<void, AuthParams>(&launcher, &Launcher::onSuccess, _1),
                                            QKFuncCreate<void, AuthError, Amf>(&launcher, &Launcher::onError, _1, _2));
        QKLog::enableLogging = true;  // the lines are built, too
        login->sendAuthStage2(login, true, body);

        // Splits what came within the call from what came in later frames. For "register" the
        // first part is empty and the ticks bring "refused", which makes ", later refused".
        std::string outcome = std::exchange(launcher.outcome, "");
        // The retry is due after one second and its offline error comes a frame later, so one tick
        // would not be enough.
        for (int frame = 0; frame < 2; ++frame) QKSingleton<QKCallManager>::instance()->tick(1);
        if (!launcher.outcome.empty()) outcome += ", later " + launcher.outcome;
        require(outcome == expectedOutcome(body));
        require(QKUniqData::instance()->getLanguage().find_first_of("/.") == std::string::npos);
    }
    return 0;
}
