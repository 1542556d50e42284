/*
 * Runs an AdminDataLoader against two local HTTP listeners and checks what it requests, stores,
 * delivers and reports. A test adds files, calls publish() and then load(), which creates a
 * loader, steps until it is gone and returns its one outcome. Meanwhile the fixture, itself an
 * observer of the loader's protocols, writes down what it is told. create() clears the lists of
 * callbacks and outcomes, but the game folder, the given answers and the listeners' requests last
 * for the whole test, so a second load() meets what the first one left.
 */
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <mutex>

#include "GameLogic/Catalogue/ContentRestrictionsHolder.h"
#include "Network/AdminDataLoader/AdminDataCaches.h"
#include "Network/AdminDataLoader/AdminDataLoader.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/AdminDataLoader/GameLoadingProtocol.h"
#include "Network/ServerConnection/ServerProtocol.h"
#include "Network/UrlLoader/UrlLoadObject.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "QK/QKMD5.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "java/Answers.h"
#include "make/sections/Publisher.h"
#include "support/Asserts.h"
#include "support/ConsoleLog.h"
#include "support/HttpListener.h"
#include "support/Sections.h"
#include "support/Threads.h"

namespace {

namespace fs = std::filesystem;
using Texts = std::vector<std::string>;
using Answer = HttpListener::Answer;

// Paths have no leading slash, as pathOf() returns them; the keys of answers must have the same
// form.
const std::string config = "shr/ae/config_en_etc1.amf";
const std::string content = "shr/g/data-etc1/";
// In the order in which they are delivered, ahead of the other sections.
const Texts firstSections{"phrases", "settings", "moneyTypes", "battleSettings"};

// The folder holds the server's files in www/, the package in package/ and the game's own folder in game/.
class Loading : public testing::Test, public UpdateStaticAmfProtocol, public GameLoadingProtocol {
protected:
    Loading() {
        engine::FileUtils::getInstance()->setWritablePath(folder.path + "game/");
        // The game folder comes first, so a downloaded file hides the packaged one of the same
        // name.
        engine::FileUtils::getInstance()->setSearchPaths({folder.path + "game/", folder.path + "package/"});
        java::installAnswers({"", "DEVICE", {}});
        QKUniqData::instance()->setLanguage("en");
        Amf phrases;
        // The text for a full disk. The loader fills in the braces and leaves "%s" as it is, which
        // AFullDiskIsToldAndLeavesNoPartOfAFile relies on.
        phrases["error_nomemory"]["title"] = "%s needs {} MB";
        QKStringsFromAmf::instance()->init(std::make_shared<const Amf>(phrases));
        Observer<UpdateStaticAmfProtocol>::add(this);
        Observer<GameLoadingProtocol>::add(this);

        // Content and configuration come from one listener, while the last try after a wrong md5
        // and the reports go to the other. That lets a test spoil a file on the first and still
        // have it whole on the second.
        login.contentUrl = server.url("/");
        login.serverUrl = fallback.host();
        login.configUrl = server.url("/" + config);
        login.cid = "7";
        for (const std::string& name : firstSections) www.addSection(name, name == "phrases" ? phrases : Amf(name));
    }

    void publish() {
        www.publish();
        // The stamp is the md5 of the configuration, so it changes when the configuration does. A
        // load() with the same stamp can do without the request; a test that replaces the
        // configuration by answerWith() has to change the stamp itself.
        login.buildTimestamp = md5(folder.read("www/" + config));
    }
    // The record is a reference into the configuration to be published, so the groups must be set
    // before publish().
    void addRestricted(const std::string& name, int group1, int group2) {
        Amf& record = www.addContent(name, name);
        record["restriction_group_id_1"] = group1;
        record["restriction_group_id_2"] = group2;
    }
    // The user is in group 10, and not in 20.
    static void giveRole(ContentRestrictionsHolder::TestRole role) {
        ContentRestrictionsHolder& holder = *ContentRestrictionsHolder::instance();
        holder.setABTestIsARestrictionId(1);
        holder.setABTestIsBRestrictionId(2);
        // The role is passed like any other restriction, by its number as text, with 1 for "is in"
        // and 0 for "is not".
        holder.loginRestrictionReceived(std::map<std::string, Amf>{{std::to_string(role), 1}, {"10", 1}, {"20", 0}});
    }
    // The listener's handler reads the answers under the same mutex. An answer stays in force over
    // later loads until answerWell(), and it applies to the main listener, not to the fallback.
    void answerWith(const std::string& path, Answer answer) {
        const std::lock_guard lock(mutex);
        answers[path] = answer;
    }
    void answerWell() {
        const std::lock_guard lock(mutex);
        answers.clear();
    }

    // As the launcher does, it drops the loader from within the last callback.
    void create() {
        delivered.clear();
        heard.clear();
        outcomes.clear();
        requestsBefore = server.requests().size();
        const auto end = [this](const std::string& outcome) {
            loader.reset();
            outcomes.push_back(outcome);
        };
        // The callbacks are, in order: the foreground is done, the sections are delivered,
        // everything is loaded, and the load failed. The last one gets the error text, which
        // becomes the outcome as it is.
        loader =
            std::make_shared<AdminDataLoader>([this] { heard.push_back("foreground"); },
                                              [this] { heard.push_back("delivered"); }, [end] { end("loaded"); }, end);
    }
    std::string load() {
        create();
        // The callback drops the fixture's pointer, but others may still hold the loader. Waiting
        // for the object itself to go keeps its work from running on into the checks or the next
        // load.
        const std::weak_ptr<AdminDataLoader> watched = loader;
        loader->run();
        stepUntil([&] { return watched.expired(); });
        EXPECT_EQ(outcomes.size(), 1u);
        return outcomes.at(0);
    }

    Texts requested() const {  // by the last loader, sorted
        Texts paths;
        const auto requests = server.requests();
        // The listener's list grows over the whole test, so the requests before this loader are
        // skipped. Those to the fallback aren't counted here.
        for (size_t i = requestsBefore; i < requests.size(); ++i) paths.push_back(pathOf(requests[i]));
        std::sort(paths.begin(), paths.end());
        return paths;
    }
    long timesRequested(const std::string& path) const {
        const Texts paths = requested();
        return std::count(paths.begin(), paths.end(), path);
    }
    std::vector<Amf> reports(const std::string& action) const {  // their parameters
        const BackgroundAtRest reportsAreSent;
        std::vector<Amf> found;
        for (const auto& request : fallback.requests()) {
            // A body that is no map becomes an empty record, whose action is "" and matches none
            // that the tests ask for. Unlike requested(), this covers all loads of the test so
            // far.
            const Amf report = AdminDataCaches::decodeMap(request.body).value_or(Amf());
            if (report.getString("action", "") == action) found.push_back(report.at("data"));
        }
        return found;
    }
    bool has(const std::string& name) const { return fs::exists(folder.path + "game/" + name); }
    void cutInHalf(const std::string& name) const {
        fs::resize_file(folder.path + "game/" + name, fs::file_size(folder.path + "game/" + name) / 2);
    }

    static std::string pathOf(const HttpListener::Request& request) {
        // For "/a?v=1" the question mark is at 2, so one character from 1 on is taken: "a".
        // Without one, npos - 1 is still longer than any target, and the rest is taken.
        return request.target.substr(1, request.target.find('?') - 1);
    }
    Answer fileFor(const HttpListener::Request& request) const { return {200, folder.read("www/" + pathOf(request))}; }

    void updateAdminAmf(const std::string& name, const std::shared_ptr<const Amf>&) override {
        delivered.push_back(name);
    }
    void configDownloaded(const std::unordered_map<std::string, int>& sizes) override { foregroundSizes = sizes; }
    void fileProgress(const std::string& url, float fraction) override { progress[url] = fraction; }
    // Told once per retry, so ten tries give nine of these.
    void fileAddedToForegroundDownload(const std::string& url, int) override { heard.push_back("again " + url); }
    void fileDownloaded(const std::string& url, int) override {
        // Sections lie outside the content path, so they go unheard; content is noted without its
        // prefix.
        if (url.rfind(content, 0) == 0) heard.push_back(url.substr(content.size()));
        if (loader) inFlight.push_back(downloadsInFlight());
    }
    int downloadsInFlight() const {
        // A slot of loadObjects may be empty, so the full ones are counted and not the size.
        return std::count_if(loader->loadObjects.begin(), loader->loadObjects.end(), [](auto& load) { return !!load; });
    }

    // Declared first because it owns the folder that the members below refer to.
    ConsoleLog log;
    const WritableFolder& folder = log.folder;
    ThreadsEnd threadsEnd;
    demo::Publisher www{folder.path + "www"};
    AuthParams& login = DataHolder::instance()->authParams;

    std::mutex mutex;
    std::map<std::string, Answer> answers;  // in place of the files
    // Declared after the folder, the mutex and the answers that its handler uses, so that it is
    // destroyed before them.
    HttpListener server{[this](const HttpListener::Request& request) {
        const std::lock_guard lock(mutex);
        const auto given = answers.find(pathOf(request));
        return given != answers.end() ? given->second : fileFor(request);
    }};
    HttpListener fallback{
        [this](const HttpListener::Request& request) { return fileFor(request); }};  // client API, too
    size_t requestsBefore = 0;

    std::shared_ptr<AdminDataLoader> loader;
    Texts outcomes, delivered, heard;
    std::vector<int> inFlight;  // whenever a file was stored, with that one
    std::unordered_map<std::string, int> foregroundSizes;
    std::map<std::string, float> progress;
};

TEST_F(Loading, AFirstStartFetchesEverythingAndTheSecondNothing) {
    for (const char* name : {"heroes", "abilities", "Zones"}) www.addSection(name, name);
    for (int i = 0; i < 18; ++i) www.addContent("ui/" + std::to_string(i), std::string(i, 'x'));
    publish();
    // After the four fixed ones the order is by bytes, which puts the capital Z before the small
    // letters.
    const Texts order{"phrases", "settings", "moneyTypes", "battleSettings", "Zones", "abilities", "heroes"};

    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(delivered, order);
    EXPECT_EQ(DataHolder::instance()->getSettings()->toStr(), "settings");
    EXPECT_EQ(folder.read("game/ui/17"), std::string(17, 'x'));
    // This file has no bytes, so its existence is checked and not its content.
    EXPECT_TRUE(has("ui/0"));
    // The configuration, 7 sections and 18 files. The sizes below leave out the configuration,
    // hence 25.
    EXPECT_EQ(requested().size(), 26u);
    EXPECT_EQ(foregroundSizes.size(), 25u);
    EXPECT_EQ(foregroundSizes[content + "ui/17"], 17);
    // Each entry counts the file just stored. With 25 files, the 20th still has five others beside
    // it; from then on nothing is left to start, and the count falls from 5 to 1.
    std::vector<int> sixAtATime(20, 6);
    sixAtATime.insert(sixAtATime.end(), {5, 4, 3, 2, 1});
    EXPECT_EQ(inFlight, sixAtATime);

    // Marks where the second load begins in the log. Each search below starts where the line
    // before was found, so the order of the lines is checked as well.
    const size_t logged = log.text().size();
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(delivered, order);
    EXPECT_EQ(heard, (Texts{"foreground", "delivered"}));
    EXPECT_EQ(requested(), Texts{});
    size_t at = logged;
    for (const char* line :
         {"RED: 0 YELLOW: 0 WAITING: 0", "Send log info files form red queue", "RED QUEUE DOWNLOAD FINISHED.",
          "Yellow queue empty, wait finish 1 active task(s).", "NOTIFY ADMIN AMF.", "YELLOW QUEUE DOWNLOAD FINISHED.",
          "Log info files form yellows queue", "ALL FILES LOADED. AdminDataLoaded die..."}) {
        ASSERT_NE(at = log.text().find(line, at), std::string::npos) << line;
    }
}

TEST_F(Loading, AnUpdateReplacesWhatChangedAndDropsWhatWasMadeOfIt) {
    // The hooks are static members and stay set after this test, so what they write to must
    // outlive it. A static can also be used without a capture.
    static Texts dropped;
    AdminDataLoader::clearAllCaches = [] { dropped.push_back("sprites"); };
    AdminDataLoader::clearCacheForAtlas = [](const std::string& atlas) { dropped.push_back(atlas); };
    AdminDataLoader::resetFonstCache = [] { dropped.push_back("fonts"); };
    for (const char* name : {"kept", "withdrawn", "gui/a10.xml"}) www.addContent(name, "old");
    www.addSection("withdrawn", 1);
    publish();
    load();

    for (const char* name : {"particles3d/a.ptc", "particles3d/.ptc", "b.ptc"})
        folder.write("game/" + std::string(name));
    // The atlas has to be dropped from the cache even if its old file is already gone from the
    // disk.
    fs::remove(folder.path + "game/gui/a10.xml");
    // The new configuration is the published one edited by hand, with two entries removed and
    // three put in. It is handed out by answerWith(), as publish() isn't called again.
    Amf changed = *AdminDataCaches::decodeMap(folder.read("www/" + config));
    changed["templates"].unset(content + "withdrawn");
    changed["templates"].unset("shr/ae/en/withdrawn.amf");
    for (const char* name : {"gui/a10.xml", "fonts/a.fnt", "b.ptc.zip"}) {
        changed["templates"][content + name] = www.addContent(name, "new");
    }
    answerWith(config, {200, changed.serializeAmf()});
    login.buildTimestamp = "newer";
    dropped.clear();

    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(requested(), (Texts{config, content + "b.ptc.zip", content + "fonts/a.fnt", content + "gui/a10.xml"}));
    EXPECT_EQ(delivered, firstSections);
    // An atlas is dropped both under its own name and under the name without its number: "gui/a10"
    // and "gui/a".
    EXPECT_EQ(dropped, (Texts{"gui/a10", "gui/a", "sprites", "fonts"}));
    for (const char* name : {"withdrawn", "particles3d/a.ptc", "b.ptc"}) EXPECT_FALSE(has(name)) << name;
    // A name that is nothing but the extension is left alone.
    EXPECT_TRUE(has("particles3d/.ptc"));
}

TEST_F(Loading, ThePackageSparesDownloadsAndNoLeftoverHidesIt) {
    folder.write("package/adminData/AMF_en_mobs.amf", demo::encipheredSection(1));
    for (const char* name : {"same", "patched"}) folder.write("package/" + std::string(name), "packaged");
    demo::writeManifest(folder.path + "package");
    // Left in place, this file would hide the packaged one, as the game folder is searched first.
    // Reading "packaged" below shows that the loader removed it.
    folder.write("game/same", "a download that no cache knows of");
    www.addContent("same", "packaged");
    www.addContent("patched", "patched");
    publish();

    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(heard, (Texts{"patched", "foreground", "delivered"}));
    // This section is in the package and was never published, yet it is delivered like the others.
    EXPECT_EQ(delivered.back(), "mobs");
    EXPECT_EQ(engine::FileUtils::getInstance()->getStringFromFile("same"), "packaged");
    EXPECT_EQ(engine::FileUtils::getInstance()->getStringFromFile("patched"), "patched");

    load();
    EXPECT_EQ(AdminDataLoader::getFileLocationStr("patched", true), "Downloaded, was update bundle file.");
    EXPECT_EQ(AdminDataLoader::getFileLocation("adminData/AMF_en_phrases.amf", false), 3);
    EXPECT_EQ(AdminDataLoader::getFileLocation("other", true), 4);
    EXPECT_EQ(AdminDataLoader::getFileLocation("other", false), 0);
}

TEST_F(Loading, ABadConfigurationCostsNoFile) {
    www.addContent("a", "a");
    publish();
    load();
    const std::string whole = folder.read("www/" + config);
    const std::string remoteCache = folder.read("game/RemoteCache.amf");
    // Another stamp makes the loader ask for the configuration again.
    login.buildTimestamp = "newer";

    // Well formed as a whole, but with a number where the map of files belongs.
    const Amf noMap = std::map<std::string, Amf>{{"templates", 1}};
    for (const std::string& body : {std::string("<html>"), std::string(), whole.substr(0, whole.size() - 9),
                                    noMap.serializeAmf(), Amf(Amf::Array).serializeAmf()}) {
        // A body that comes with 404 is still judged by its content, and so turns up in the error
        // text. With 500, below, it isn't looked at.
        answerWith(config, {404, body});
        EXPECT_EQ(load(), "Check your Internet!Raw data: " + body);
    }
    answerWith(config, {500});
    EXPECT_EQ(load(), "ERROR_NOCONFIG");
    EXPECT_EQ(requested(), Texts{config});
    EXPECT_TRUE(has("a"));
    // The old cache has to survive, so that a later good answer finds the stored files still
    // known.
    EXPECT_EQ(folder.read("game/RemoteCache.amf"), remoteCache);
}

TEST_F(Loading, DamagedCachesAndSectionsHeal) {
    www.addSection("mobs", std::string(100, 'm'));
    www.addSection("heroes", 1);
    publish();
    load();

    cutInHalf("RemoteCache.amf");
    EXPECT_EQ(load(), "loaded");
    // The local cache still knows the stored files, so losing the remote one costs just the
    // configuration.
    EXPECT_EQ(requested(), Texts{config});

    cutInHalf("LocalCache.amf");
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(delivered.size(), 6u);

    ExpectedAsserts asserts;
    // A section cut in half fails to parse, and an empty one counts as not found. Neither ends the
    // load: the other sections are still delivered.
    cutInHalf("adminData/AMF_en_mobs.amf");
    folder.write("game/adminData/AMF_en_heroes.amf", "");
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(asserts.take(), (Texts{"Amf at path " + folder.path + "game/adminData/AMF_en_heroes.amf not found!",
                                     "Fail to parse amf mobs!", "Amf with name heroes.amf not exist!",
                                     "Amf with name mobs.amf not exist!"}));
    // The damage was noticed while parsing. The next start fetches these two sections again and
    // nothing else, and delivers all six.
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(requested(), (Texts{"shr/ae/en/heroes.amf", "shr/ae/en/mobs.amf"}));
    EXPECT_EQ(delivered.size(), 6u);
}

TEST_F(Loading, ASectionThatTheServerMadeBadlyIsReportedButNotFetchedAgain) {
    // The md5 in the configuration is that of the shortened bytes, so the file arrives correctly
    // and only its parse fails. Another download would bring the same bytes, which is why the
    // second start requests nothing.
    www.add("shr/ae/en/settings.amf", demo::encipheredSection(std::string(100, 's')).substr(0, 32));
    publish();
    for (int start = 0; start < 2; ++start) {
        ExpectedAsserts asserts;
        EXPECT_EQ(load(), "loaded");
        EXPECT_EQ(delivered, (Texts{"phrases", "moneyTypes", "battleSettings"}));
        EXPECT_EQ(asserts.take(), (Texts{"Fail to parse amf settings!", "Amf with name settings.amf not exist!",
                                         "Amf with name settings.amf not exist!"}));
    }
    EXPECT_EQ(requested(), Texts{});
}

TEST_F(Loading, ALoadThatWasCutShortLeavesNoCacheForTheOldStamps) {
    publish();
    load();
    const std::string oldTimestamp = login.buildTimestamp, oldConfig = folder.read("www/" + config);

    // With an md5 that no download can match, this load fails after the new configuration has
    // come.
    www.addContent("a", "a")["md5"] = "wrong";
    publish();
    EXPECT_NE(load(), "loaded");

    // Both the stamp and the configuration are again those of the first load, and the failed one
    // in between must not get in the way.
    login.buildTimestamp = oldTimestamp;  // the server takes its update back
    answerWith(config, {200, oldConfig});
    EXPECT_EQ(load(), "loaded");
}

TEST_F(Loading, AWrongMd5IsReportedAndTriedTwiceMoreTheLastTimeElsewhere) {
    www.addContent("a", std::string(2048, 'a'));
    publish();
    // The main listener keeps giving wrong bytes, so the first two tries fail and the third gets
    // the right file from the fallback. timesRequested() doesn't see that one, hence 2.
    answerWith(content + "a", {404, std::string(2047, '?')});
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(timesRequested(content + "a"), 2);
    EXPECT_EQ(folder.read("game/a"), std::string(2048, 'a'));

    // Now the fallback's file doesn't match either, so all three tries fail.
    www.addContent("a", std::string(2048, 'b'))["md5"] = "wrong";
    publish();
    EXPECT_EQ(load(), "Content is being rebuilt");
    EXPECT_FALSE(has("a"));
    const std::vector<Amf> sent = reports("Service:uploadOutOfSync");
    // Two reports from the first load and three from the second; reports 3 and 4 are thus the
    // second and the third try of the second load.
    ASSERT_EQ(sent.size(), 5u);
    // 2,047 bytes are sent along in the report, while the 2,048 bytes of the last try are left
    // out.
    EXPECT_EQ(sent[3].at("data").getString("fileData", ""), std::string(2047, '?'));
    const Amf& last = sent[4].at("data");
    EXPECT_FALSE(last.isSet("fileData"));
    EXPECT_EQ(last.getString("md5Downloaded", ""), md5(std::string(2048, 'b')));
    // The main host is named, though this try went to the fallback.
    EXPECT_EQ(last.getString("hosturl", ""), login.contentUrl);
    EXPECT_EQ(last.getString("configMd5", ""), md5(folder.read("www/" + config)));
    EXPECT_EQ(log.count("DEVICE"), 0);
}

TEST_F(Loading, TheTenthFailureEndsTheForeground) {
    giveRole(ContentRestrictionsHolder::ROLE_A);
    // The user is in the second group, which makes the file red and so part of the foreground.
    addRestricted("red", -1, 10);
    publish();
    answerWith(content + "red", {500});
    EXPECT_EQ(load(), "error_bad_connection_internet");
    // Failed requests, unlike wrong md5s, are all repeated at the same host.
    EXPECT_EQ(timesRequested(content + "red"), 10);
    EXPECT_EQ(heard, Texts(9, "again " + content + "red"));
    EXPECT_EQ(delivered, Texts{});
}

TEST_F(Loading, AFullDiskIsToldAndLeavesNoPartOfAFile) {
    publish();
    load();
    // One that fails while it is written, and one that fails only when it is closed.
    for (const size_t size : {100'000, 2'000}) {
        // One byte less than 5 MB, told as 4 because the division rounds down. The real size
        // differs from this one, and the last load below succeeds all the same.
        www.addContent("big", std::string(size, 'x'))["size"] = 5'242'879;
        publish();

        rlimit roomy;
        getrlimit(RLIMIT_FSIZE, &roomy);
        // Just the soft limit is lowered, because an unprivileged process couldn't raise the hard
        // one again.
        const rlimit full{1'500, roomy.rlim_max};
        // By default this signal would end the process; when it is ignored, the write fails with
        // an error that the loader can report.
        std::signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &full);
        const std::string outcome = load();
        // The limit holds for the whole process, so it is lifted before anything is checked.
        setrlimit(RLIMIT_FSIZE, &roomy);

        EXPECT_EQ(outcome, "%s needs 4 MB");
        EXPECT_FALSE(has("big"));
        EXPECT_FALSE(has(AdminDataNames::partialDownload));
        EXPECT_EQ(load(), "loaded");
        EXPECT_EQ(folder.read("game/big").size(), size);
    }
}

TEST_F(Loading, AFolderThatCantBeMadeIsTold) {
    www.addContent("blocked/a", "a");
    publish();
    // A plain file takes the name of the folder that "blocked/a" needs.
    folder.write("game/blocked");
    EXPECT_EQ(load(), "Failed to create directory " + folder.path + "game/blocked");

    fs::remove_all(folder.path + "game/adminData");
    folder.write("game/adminData");
    // This failure is told from within run(), so the outcome is checked without a single step.
    create();
    loader->run();
    EXPECT_EQ(outcomes, Texts{"ERROR_NOAMFFOLDER"});
    EXPECT_TRUE(loader->loadObjects.empty());
}

TEST_F(Loading, NoNameFromTheServerOrACacheTouchesOtherFiles) {
    // Seen from the game folder, the first name leads out of it and the second hits a file that
    // isn't the server's to replace.
    www.addContent("../evil", "evil");
    www.addContent("device_id", "evil");
    publish();
    folder.write("victim", "precious");
    folder.write("game/device_id", "precious");
    Amf cache;
    // A cached file that the configuration doesn't list would be deleted as withdrawn, and from
    // game/ this name leads to the precious one.
    cache["../victim"] = AdminDataCaches::fileRecord("stale", 1);
    folder.write("game/LocalCache.amf", cache.serializeAmf());

    ExpectedAsserts asserts;
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(asserts.take(),
              (Texts{"Unsafe file name: ../victim", "Unsafe file name: ../evil", "Unsafe file name: device_id"}));

    cache = *AdminDataCaches::decodeMap(folder.read("game/RemoteCache.amf"));
    // The md5 and the size fit what the server sends for this url, so nothing but the name can
    // stop the download from overwriting the victim.
    cache["../victim"] = AdminDataCaches::fileRecord(md5("evil"), 4);
    cache["../victim"]["url"] = content + "device_id";
    folder.write("game/RemoteCache.amf", cache.serializeAmf());
    EXPECT_EQ(load(), "loaded");
    // The two names that the server sent were refused in the first load and aren't reported again.
    EXPECT_EQ(asserts.take(), Texts{"Unsafe file name: ../victim"});
    EXPECT_EQ(folder.read("victim") + folder.read("game/device_id"), "preciousprecious");
    EXPECT_FALSE(has("../evil"));
}

TEST_F(Loading, RoleAGetsYellowFilesOneByOneAfterTheSectionsAndNoGrayOnes) {
    giveRole(ContentRestrictionsHolder::ROLE_A);
    // The user is in group 10. A file whose second group is 10 is red; one with 10 just as its
    // first group is yellow; one with neither is gray and isn't fetched.
    addRestricted("red", 20, 10);
    addRestricted("yellow1", 10, 20);
    addRestricted("yellow2", 10, -1);
    addRestricted("gray", 20, 20);
    publish();
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(heard, (Texts{"red", "foreground", "delivered", "yellow1", "yellow2"}));
    // Four sections and the red file start together and count down from 5. Each yellow file then
    // loads alone.
    EXPECT_EQ(inFlight, (std::vector{5, 4, 3, 2, 1, 1, 1}));
    EXPECT_EQ(log.count("ALL FILES LOADED"), 0);
    EXPECT_EQ(reports("Service:fileQueueUpdate").size(), 0u);

    // The log of them waits for the game, and on the disk over a reset.
    Observer<ServerProtocol>::notify(this, &ServerProtocol::fullDisconnectWithFullReset, ReconnectReason::StartFailed,
                                     "", ServerErrorDesc{});
    // The two yellow files. Nothing has been sent at this point, and gameStarted below sets it
    // off.
    EXPECT_EQ(AdminDataCaches::decodeMap(folder.read("game/unsent_yq.amf")).value().size(), 2);
    EXPECT_EQ(reports("Service:downloadFilesDetail").size(), 0u);
    Observer<GameLoadingProtocol>::notify(this, &GameLoadingProtocol::gameStarted, nullptr);
    load();  // nothing is sent twice
    Texts records;
    for (const Amf& list : reports("Service:downloadFilesDetail")) {
        for (const Amf& file : list.vecValue()) {
            records.push_back(file.getString("filename", "").substr(content.size()) + " " +
                              file.getString("color", "") + " " + file.getString("restriction_id", "") + " " +
                              file.getString("buildNumber", ""));
        }
    }
    // Name, color, restriction and build number. Red has the color 2 and yellow 1, and the gray
    // file has no record.
    EXPECT_EQ(records, (Texts{"red 2 10 151", "yellow1 1 10 151", "yellow2 1 10 151"}));
    EXPECT_FALSE(has("unsent_yq.amf"));
}

TEST_F(Loading, RoleBGetsYellowFilesInTheForegroundAndGroupsAreMeasured) {
    giveRole(ContentRestrictionsHolder::ROLE_B);
    login.downloadQueueEnabled = true;
    addRestricted("a", -1, 10);
    addRestricted("b", 10, 10);
    addRestricted("yellow", 10, -1);
    addRestricted("zero", -1, 0);
    publish();
    EXPECT_EQ(load(), "loaded");
    // The first four are the files, yellow one included. Their order isn't fixed, so they are
    // skipped.
    EXPECT_EQ(Texts(heard.begin() + 4, heard.end()), (Texts{"foreground", "delivered"}));

    const std::vector<Amf> sent = reports("Service:fileQueueUpdate");
    // One pair of reports for group 10, although three files name it, and none for group 0. Status
    // 1 comes first, then 2.
    ASSERT_EQ(sent.size(), 2u);
    for (int status : {1, 2}) {
        const Amf expected = std::map<std::string, Amf>{
            {"uid", 7}, {"color", 2}, {"restriction_id", 10}, {"queue_status", status}, {"user_level", 0}};
        EXPECT_EQ(sent[status - 1].dump(), expected.dump());
    }
}

TEST_F(Loading, TheGameStartsWithoutABackgroundFileThatCantBeHad) {
    giveRole(ContentRestrictionsHolder::ROLE_A);
    addRestricted("yellow", 10, -1);
    publish();
    answerWith(content + "yellow", {503});
    // Ten failures in the foreground would end the load with an error; in the background the file
    // is given up and the load succeeds.
    EXPECT_EQ(load(), "loaded");
    EXPECT_EQ(timesRequested(content + "yellow"), 10);

    answerWell();
    EXPECT_EQ(load(), "loaded");
    // The file wasn't noted as stored, so the next start fetches it and nothing else.
    EXPECT_EQ(requested(), Texts{content + "yellow"});
}

TEST_F(Loading, MayBeDroppedWhileItDownloads) {
    publish();
    create();
    loader->run();
    // Four sections are published, so at four all of them are under way and none is stored yet.
    stepUntil([&] { return downloadsInFlight() == 4; });
    loader->loadObjects.back()->runProgress(0.25f);
    EXPECT_EQ(progress["shr/ae/en/settings.amf"], 0.25f);
    // Taken before the loader goes, as its own list goes with it. The downloads have to end too,
    // without calling anyone back.
    const std::vector<std::weak_ptr<UrlLoadObject>> loads(loader->loadObjects.begin(), loader->loadObjects.end());
    loader.reset();
    stepUntil([&] { return std::all_of(loads.begin(), loads.end(), [](auto& load) { return load.expired(); }); });
    EXPECT_EQ(heard, Texts{});
    EXPECT_FALSE(has("adminData/AMF_en_phrases.amf"));
}

TEST_F(Loading, DroppedWhileItParsesItDeliversAllOrNothing) {
    publish();
    load();
    // Where the drop falls within the parse differs from round to round, so it is tried many
    // times.
    for (int round = 0; round < 20; ++round) {
        create();
        const std::weak_ptr<AdminDataLoader> watched = loader;
        loader->run();  // nothing is to be fetched, so the parse begins at once
        loader.reset();
        stepUntil([&] { return watched.expired(); });
        // Without an outcome no section may have been delivered; with one, all four must have
        // been, in their order.
        EXPECT_EQ(delivered, outcomes.empty() ? Texts{} : firstSections);
    }
}

}  // namespace
