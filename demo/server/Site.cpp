/*
 * Answers the HTTP side: login, client reports, downloads and the long-poll channel. A login leads
 * to a channel URL and a key; what is posted to that URL goes to Sessions through the user's
 * PollLink, and the answers come back in the body of a later poll. The map of links has a mutex of
 * its own, apart from that of Sessions, because a poll waits on its own thread while posts arrive
 * on others.
 */
#include "server/Site.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "QK/QKMD5.h"
#include "server/Sessions.h"

namespace demo {
namespace {

const std::string channelPath = "/es";
const std::string defaultLanguage = "en";
constexpr size_t maxIdentityLength = 256;

const Site::Page notFound{404, ""};
const Site::Page unavailable{503, ""};

// The client joins URLs and paths without looking.
std::string withSingleSlashes(std::string path) {
    // Drops each slash that follows another: "//proj///auth.php" becomes "/proj/auth.php".
    path.erase(std::unique(path.begin(), path.end(), [](char a, char b) { return a == '/' && b == '/'; }), path.end());
    return path;
}

std::string configPath(const std::string& language) { return "/shr/ae/config_" + language + "_etc1.amf"; }

Amf record(const std::string& key, const Amf& value) {
    Amf result;
    result[key] = value;
    return result;
}

}  // namespace

Site::Site(const ServerOptions& options, Sessions& sessions)
    : options(options), sessions(sessions), wire{options.compressed} {}

Site::Page Site::get(const std::string& path) const {
    // The added slash catches ".." at the end as well: "/a/.." becomes "/a/../", while "/a..b"
    // passes. A zero byte is refused because the system would take the path to end there.
    const bool staysInside = (path + '/').find("/../") == path.npos && path.find('\0') == path.npos;
    if (options.www.empty() || path.empty() || path[0] != '/' || !staysInside) return notFound;

    std::error_code error;
    const auto size = std::filesystem::file_size(options.www + path, error);
    if (error) return notFound;
    Page page{200, std::string(size, '\0')};
    // The file was there a moment ago, so a read that falls short of its size is a failure of the
    // server and not a missing page.
    if (!std::ifstream(options.www + path, std::ios::binary).read(page.body.data(), size)) return unavailable;
    return page;
}

Site::Page Site::post(const std::string& rawPath, const std::string& channelName, const std::string& body) {
    const std::string path = withSingleSlashes(rawPath);
    if (path == "/proj/auth.php") return {200, logIn(Wire().readPosted(body).value_or(Amf())).serializeAmf()};
    if (path == "/proj/pub/client_api.php") return clientApi(body);
    if (path == channelPath) return channel(channelName, body);
    return notFound;
}

// With the flag set, linkOf() gives no more links, so no poll can begin to wait after the open
// ones have been woken.
void Site::close() {
    const std::lock_guard lock(mutex);
    closed = true;
    for (const auto& [userId, link] : links) link->close();
}

Amf Site::logIn(const Amf& request) {
    // Comes before the request is looked at, so that a client gets this answer whatever it has
    // sent.
    if (!options.wrongVersionUrl.empty()) {
        Amf answer = record("error", "ERROR_BAD_CLIENT_VERSION");
        answer["settings"]["appStoreURL"] = options.wrongVersionUrl;
        return answer;
    }

    const std::string action = request.getString("action", "");
    const std::string identity = request.at("auth").at("mob").getString("unique_user_key", "");
    if ((action != "login" && action != "register") || identity.empty() || identity.size() > maxIdentityLength) {
        return record("error", "ERROR_BAD_INPUT");
    }
    const auto login = action == "login" ? sessions.logIn(identity) : sessions.registerUser(identity);
    // An unknown identity is no error at login: the client is told to register. Registering a
    // known one is.
    if (!login) return action == "login" ? record("action", "register") : record("error", "ERROR_ALREADY_REGISTERED");

    const std::string url = "http://127.0.0.1:" + std::to_string(options.publicHttpPort);
    Amf answer = record("action", "connect_esrv");
    answer["host"] = "127.0.0.1";
    answer["port"] = options.publicGamePort;
    answer["http"] = url + channelPath + "?channel=" + login->session.channel;  // clients log what is before the "?"
    answer["zipDisabled"] = options.compressed ? 0 : 1;
    answer["server_url"] = url + "/";
    answer["content_url"] = url + "/";
    answer["cid"] = std::to_string(login->userId);
    answer["eid"] = "demo";
    answer["key"] = login->session.key;

    Page config = get(configPath(request.getString("lang", "")));
    // The client is told of the other language only when that file is there; without either, the
    // login still goes through.
    if (config.status != 200) {  // we have no data in his language
        config = get(configPath(defaultLanguage));
        if (config.status == 200) answer["lang"] = defaultLanguage;
    }
    // So this value changes whenever a listed file does.
    answer["build_timestamp"] = md5(config.body);  // it lists the MD5 of every file
    return answer;
}

Site::Page Site::clientApi(const std::string& body) const {
    // Read with a default Wire, as the login is: options.compressed counts only for the channel.
    const std::optional<Amf> report = Wire().readPosted(body);
    if (report && options.onClientReport) options.onClientReport(*report);
    return {200, record("status", report ? 1 : 0).serializeAmf()};
}

// Three kinds of post share this URL: an empty body is a long poll, a null message is a probe, and
// anything else is a request for Sessions.
Site::Page Site::channel(const std::string& name, const std::string& body) {
    const std::optional<int> userId = sessions.userOfChannel(name);
    if (!userId) return unavailable;

    const std::optional<Amf> message = wire.readPosted(body);
    const bool isProbe = message && message->isNull();  // with which every connection begins
    const std::shared_ptr<PollLink> link = linkOf(*userId, isProbe);
    if (!link) return unavailable;
    // Waits without the site's mutex, which linkOf() has released, so the posts that fill this
    // link can get through.
    if (body.empty()) return {200, link->poll(options.pollTime)};
    // The empty page says only that the request was taken; its answer waits in the link for a
    // poll.
    if (isProbe || (message && sessions.receive(link, *message))) return {};
    return unavailable;
}

// Gives the user's one link, made anew for a probe or after the old one has closed. A new link
// isn't authorised yet, even if the old one was. Sessions takes its mutex while this one is held,
// so code inside a turn must not call in here, or the two could deadlock.
std::shared_ptr<PollLink> Site::linkOf(int userId, bool anew) {
    const std::lock_guard lock(mutex);
    if (closed) return nullptr;
    // A reference into the map, so that reset() and the assignment below change the entry itself.
    std::shared_ptr<PollLink>& link = links[userId];
    if (link && (anew || link->isClosed())) {
        link->close();
        sessions.linkClosed(*link);
        link.reset();
    }
    if (!link) link = std::make_shared<PollLink>(wire);
    return link;
}

}  // namespace demo
