/*
 * Checks how lists of files on a server become local files and downloads. Server paths are first
 * turned into local names, and names that would leave the folder or hit the game's own files are
 * refused. The packaged manifest and the local cache are then compared with the remote list, which
 * tells what is stale and what has to be fetched, and the section files are dealt into batches.
 * Lists are built by listOf and compared as key lists or as dumps, so a wrong field shows as well
 * as a wrong name.
 */
#include <gtest/gtest.h>

#include <set>

#include "Network/AdminDataLoader/AdminDataCaches.h"
#include "Network/AdminDataLoader/SectionFiles.h"
#include "support/Asserts.h"

namespace {

using namespace AdminDataCaches;
using Texts = std::vector<std::string>;

// The tests below rest on these values: sections come from the first path and get the second as
// their local prefix, while files of other texture or sound formats are left out without an
// assert.
const AdminDataNames names{"shr/ae/en", "adminData/AMF_en_", "data-etc1", "OGG"};

Texts keysOf(const Amf& map) {
    Texts keys;
    for (const AmfEntry& entry : map) keys.push_back(entry.first);
    return keys;
}

// Each record gets size 1, so the lists differ only in names and checksums. Made as an array from
// the start, so that an empty map gives an empty list.
Amf listOf(const std::map<std::string, std::string>& md5s) {
    Amf list(Amf::Array);
    for (const auto& [name, md5] : md5s) list[name] = fileRecord(md5, 1);
    return list;
}

// SFX-OGG/hit.ogg becomes SFX/hit.ogg by losing the four characters after its first three. The
// last two paths lose theirs in the same place, and a/.XXXX./ turns into a/../ by it, so a name
// has to be checked after the cut.
TEST(FileLists, ServerPathsBecomeLocalNames) {
    const std::string foreign = " no admin amf and not binary content file";
    const struct {
        std::string path;
        Texts name, asserts;
    } cases[] = {
        {"shr/g/data-etc1/ui/icon_md5abc.png", {"ui/icon.png"}, {}},
        {"shr/g/data-etc1/a.b/c_md5abc", {"a.b/c_md5abc"}, {}},
        {"shr/g/data-etc1/SFX-OGG/hit_md5ff.ogg", {"SFX/hit.ogg"}, {}},
        {"shr/ae/en/settings_md5aa.amf", {"adminData/AMF_en_settings.amf"}, {}},
        {"shr/g/data-etc1/Logs.png", {"Logs.png"}, {}},
        {"shr/g/data-pvrtc/a.png", {}, {}},
        {"shr/g/data-etc1/SFX-MP3/a.mp3", {}, {}},
        {"shr/g/data-etc1/SFX-OG", {}, {}},
        {"shr/ae/de/settings_md5aa.amf", {}, {"File : shr/ae/de/settings.amf" + foreign}},
        {"shr/g/data-etc1/", {}, {"File : shr/g/data-etc1/" + foreign}},
        {"shr/g/data-etc1/SFXabcd/../SFX-OGG/x", {}, {"Unsafe file name: SFX/../SFX-OGG/x"}},
        {"shr/g/data-etc1/a/.XXXX./SFX-OGG/x", {}, {"Unsafe file name: a/../SFX-OGG/x"}},  // only once it is cut
    };
    for (const auto& one : cases) {
        // Made anew for each path, so that an assert is counted for the path that raised it.
        ExpectedAsserts asserts;
        EXPECT_EQ(keysOf(remoteCacheOf(listOf({{one.path, "x"}}), names)), one.name) << one.path;
        EXPECT_EQ(asserts.take(), one.asserts) << one.path;
    }

    // The way back from a local name needs the right language, a section that is not empty and the
    // ending in small letters.
    EXPECT_EQ(names.sectionOf("adminData/AMF_en_settings.amf"), "settings");
    for (const char* other : {"adminData/AMF_en_.amf", "adminData/AMF_de_settings.amf", "adminData/AMF_en_a.AMF"}) {
        EXPECT_EQ(names.sectionOf(other), std::nullopt) << other;
    }
}

TEST(FileLists, NoNameLeavesTheFolderOrHitsTheGamesOwnFiles) {
    // The length is given for the name with a zero byte, which would otherwise end at "a". The
    // game's own names are refused as a first folder too, as in Logs/a.
    for (const std::string& name :
         Texts{"", "/a", "a/", "a//b", "./a", "..", "a/../b", "a\\b", "a\nb", std::string("a\0b", 3), "QKSettings.bin",
               "QKSettings.bin.new7", "LocalCache.amf", "unsent_rq.amf/a", "Logs/a", "description.js", "device_id"}) {
        EXPECT_FALSE(isSafeLocalName(name)) << name;
    }
    // Dots matter only as a whole part of the path, and the own names only at the top. The last
    // name is UTF-8, whose bytes are negative where char is signed and must not pass for control
    // characters.
    for (const char* name : {"a", "a..b/.c", "ui/device_id", "\xd0\xb0.png"})
        EXPECT_TRUE(isSafeLocalName(name)) << name;
}

TEST(FileLists, TheLastEntryOfANameWinsAndKeepsItsServerPath) {
    // Both paths become a.png once the checksum is cut from them, and the later key wins. The
    // first restriction group is not given and becomes -1.
    Amf templates = listOf({{"shr/g/data-etc1/a_md51.png", "first"}, {"shr/g/data-etc1/a_md52.png", "second"}});
    templates["shr/g/data-etc1/a_md52.png"]["restriction_group_id_2"] = 7;
    const Amf expected = std::map<std::string, Amf>{
        {"md5", "second"}, {"size", 1}, {"url", "shr/g/data-etc1/a_md52.png"}, {"r1", -1}, {"r2", 7}};
    EXPECT_EQ(remoteCacheOf(templates, names).at("a.png").dump(), expected.dump());
}

TEST(FileLists, AManifestIsReadAsFarAsItMakesSense) {
    Amf expected;
    expected["a"] = fileRecord("aa", 3);
    // Its checksum is a number and its size is absent, so both fall back to empty values. The
    // entry "c" is no object and is left out.
    expected["b"] = fileRecord("", 0);
    EXPECT_EQ(readManifest(R"({"a": {"md5": "aa", "size": 3}, "b": {"md5": 1}, "c": "text"})")->dump(),
              expected.dump());
    EXPECT_FALSE(readManifest("[]"));
    EXPECT_FALSE(readManifest(R"({"a": {)"));
}

TEST(FileLists, AnOldCacheIsKeyedAnew) {
    const Amf old = listOf({{"shr/ae/en/settings_md5a.amf", "1"},
                            {"shr/g/data-etc1/SFX-OGG/hit.ogg", "2"},
                            {"shr/g/data-etc1/ui/a.png", "3"},
                            {"shr/other", "4"}});
    EXPECT_TRUE(hasOldFormat(old));
    EXPECT_EQ(converted(old, names).dump(),
              listOf({{"adminData/AMF_en_settings.amf", "1"}, {"SFX/hit.ogg", "2"}, {"ui/a.png", "3"}}).dump());
    // One key that is no server path, a.png, is enough here for the new format; shrine.png merely
    // starts with the same letters.
    EXPECT_FALSE(hasOldFormat(listOf({{"a.png", "1"}, {"shr/g/data-etc1/b.png", "2"}})));
    EXPECT_FALSE(hasOldFormat(listOf({{"shrine.png", "1"}})));
}

TEST(FileLists, OnlyWhatIsMissingOrStaleIsDownloaded) {
    const Amf manifest = listOf({{"packaged", "1"}, {"patched", "0"}, {"outdated", "0"}, {"lost in package", "1"}});
    const Amf local = listOf({{"patched", "1"}, {"changed", "0"}, {"lost", "1"}, {"withdrawn", "1"}});
    Amf remote;
    for (const char* name : {"packaged", "patched", "outdated", "lost in package", "changed", "lost", "new"}) {
        remote[name] = fileRecord("1", 1);
    }
    // Names that begin with "lost" are listed but not on the disk.
    const auto exists = [](const std::string& name) { return name.rfind("lost", 0) != 0; };

    const Inventory inventory = takeInventory(manifest, local, remote, exists);
    // Stale entries come from the local cache: a wrong checksum, a missing file, and a name the
    // server no longer has. For "patched" the local record outweighs the outdated one in the
    // package.
    EXPECT_EQ(inventory.stale, (Texts{"changed", "lost", "withdrawn"}));
    Texts wanted;
    for (const auto& file : filesToDownload(inventory.present, remote, exists)) wanted.push_back(file->name);
    // Files of the package are fetched as well if they are outdated or missing, though they are
    // not among the stale.
    EXPECT_EQ(wanted, (Texts{"changed", "lost", "lost in package", "new", "outdated"}));
}

TEST(SectionFiles, AreDealtInTurnTheLargestFirst) {
    using Sizes = std::vector<std::set<size_t>>;
    const auto dealTo = [](long processors) {
        std::vector<SectionFiles::File> files;
        // The sizes are all different, as the sets below would merge equal ones.
        for (size_t size : {20, 50, 10, 30, 40}) files.push_back({std::to_string(size), {std::vector<uint8_t>(size)}});
        Sizes sizes;
        for (const auto& batch : SectionFiles::deal(files, processors)) {
            sizes.emplace_back();
            for (const auto& file : batch) sizes.back().insert(file.second.bytes.size());
        }
        return sizes;
    };
    // Sorted to 50, 40, 30, 20, 10 and dealt in turn to two batches. More processors than files
    // leave a batch empty, and a count of -1 still gives one batch.
    EXPECT_EQ(dealTo(2), (Sizes{{50, 30, 10}, {40, 20}}));
    EXPECT_EQ(dealTo(6), (Sizes{{50}, {40}, {30}, {20}, {10}, {}}));
    EXPECT_EQ(dealTo(-1), (Sizes{{50, 40, 30, 20, 10}}));
}

}  // namespace
