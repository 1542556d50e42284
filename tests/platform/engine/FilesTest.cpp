/*
 * Checks how file names are turned into files, using real files in a temporary folder. Each test
 * writes files below its root, sets search paths or opens an archive, and asks the shared file
 * object what it finds. That object and the working directory belong to the whole process, so the
 * fixture switches both before a test and puts the directory and the writable path back
 * afterwards.
 */
#include "engine/Files.h"

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "EngineTest.h"
#include "support/ZipArchive.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

// A folder of its own with a working directory "run", a writable path "save/" and files beside them.
class Files : public testing::Test {
protected:
    void SetUp() override {
        // mkdtemp writes the generated name into this array, so it cannot be a constant.
        char name[] = "/tmp/filestestXXXXXX";
        // Resolves links in the temporary path, so that full paths can be compared as text.
        root = fs::canonical(mkdtemp(name)).string() + "/";
        old = fs::current_path();
        fs::create_directories(root + "run");
        fs::current_path(root + "run");
        files.setWritablePath(root + "save");
        files.setSearchPaths({});
    }
    void TearDown() override {
        files.setWritablePath(oldWritable);
        // Leaves the folder before it is deleted.
        fs::current_path(old);
        fs::remove_all(root);
    }
    // The name counts from the root, not from the working directory, and missing folders are made
    // on the way.
    void write(const std::string& name, const std::string& text = "x") {
        fs::create_directories(fs::path(root + name).parent_path());
        std::ofstream(root + name, std::ios::binary) << text;
    }

    FileUtils& files = *FileUtils::getInstance();
    // Read when the fixture is built, before SetUp changes the path.
    const std::string oldWritable = files.getWritablePath();
    std::string root;
    fs::path old;
};

}  // namespace

TEST_F(Files, TriesTheSearchPathsInOrder) {
    write("save/sml/a.png", "saved small");
    write("save/b.png", "saved");
    write("run/assets/a.png", "packed");
    write("run/assets/b.png", "packed");
    write("run/assets/sml/b.png", "packed small");
    write("run/assets/audio/SFX/UI/b.ogg");
    EXPECT_EQ(files.getStringFromFile("assets/a.png"), "packed");  // before any path is set
    EXPECT_FALSE(files.isFileExist("a.png"));

    // Relative paths count from the working directory "run". "b.png" exists in three of these
    // folders, and the earliest in the list, "save/", wins. "assets/a.png" is found through the
    // empty path at the end. A path that leads nowhere does no harm.
    const std::vector<std::string> paths = {root + "save/sml/", root + "save/", "assets/sml/", "assets/", "/sml/", ""};
    files.setSearchPaths(paths);
    EXPECT_EQ(files.getSearchPaths(), paths);
    EXPECT_EQ(files.getStringFromFile("a.png"), "saved small");
    EXPECT_EQ(files.getStringFromFile("b.png"), "saved");
    EXPECT_EQ(files.getStringFromFile("assets/a.png"), "packed");
    EXPECT_TRUE(files.isFileExist("audio/SFX//UI/b.ogg"));
    EXPECT_FALSE(files.isFileExist("audio/SFX"));
    EXPECT_TRUE(files.isDirectoryExist("audio/SFX"));
    for (const char* name : {"a.png", "b.png", "audio/SFX//UI/b.ogg"}) {
        const std::string full = files.fullPathForFilename(name);
        // A full path must stand for itself, or a name resolved twice would go wrong.
        EXPECT_EQ(files.fullPathForFilename(full), full);
    }
}

// Neither a hit nor a miss may be remembered: a file that appears in an earlier search path takes
// over at once, and the one behind it returns when that is removed. A missing file reads as empty.
TEST_F(Files, SeesFilesComeAndGo) {
    files.setSearchPaths({root + "save/", "assets/"});
    EXPECT_FALSE(files.isFileExist("late.amf"));
    write("run/assets/late.amf", "packed");
    EXPECT_EQ(files.getStringFromFile("late.amf"), "packed");
    write("save/late.amf", "loaded");
    EXPECT_EQ(files.getStringFromFile("late.amf"), "loaded");
    EXPECT_TRUE(files.removeFile(files.getWritablePath() + "late.amf"));
    EXPECT_EQ(files.getStringFromFile("late.amf"), "packed");
    fs::remove(root + "run/assets/late.amf");
    EXPECT_EQ(files.getStringFromFile("late.amf"), "");
    EXPECT_TRUE(files.getDataFromFile("late.amf").bytes.empty());
}

TEST_F(Files, NamesFromDataStayInTheirFolders) {
    // These files exist on purpose: the names below would reach one of them if dots, or a zero
    // byte, were simply passed on to the system.
    write("x.png");
    write("run/x.png");
    write("save/x.png");
    files.setSearchPaths({root + "save/", "assets/", ""});
    // The folders must exist for the system to follow the dots behind them.
    files.createDirectory(root + "save/a");
    files.createDirectory("assets");
    for (const std::string& name :
         {std::string("a/../../x.png"), std::string("../x.png"), std::string("assets/../../x.png"), root + "x.png",
          root + "save/../x.png", std::string("x.png\0.amf", 10), std::string("/etc/passwd"), std::string()}) {
        EXPECT_FALSE(files.isFileExist(name)) << name;
        EXPECT_FALSE(files.removeFile(name)) << name;
    }
    // Dots are allowed as long as the path stays within its folder.
    EXPECT_TRUE(files.isFileExist("a/../x.png"));
    EXPECT_TRUE(files.isFileExist(root + "save/a/../x.png"));
    // The working directory and the writable folder itself cannot be removed, just what lies
    // inside the latter.
    EXPECT_FALSE(files.removeDirectory(root + "run"));
    EXPECT_FALSE(files.removeDirectory(files.getWritablePath()));
    EXPECT_TRUE(fs::exists(root + "x.png"));
}

// Making a folder that exists counts as success, with or without a slash at the end, but a file in
// its place does not. Removing takes the contents along and fails when nothing is there.
TEST_F(Files, MakesAndRemovesFolders) {
    EXPECT_EQ(files.getWritablePath(), root + "save/");
    const std::string folder = files.getWritablePath() + "adminData/deep/er";
    EXPECT_TRUE(files.createDirectory(folder));
    EXPECT_TRUE(files.createDirectory(folder + "/"));
    EXPECT_TRUE(files.isDirectoryExist(folder));
    write("save/adminData/file");
    EXPECT_FALSE(files.createDirectory(files.getWritablePath() + "adminData/file"));
    EXPECT_TRUE(files.removeDirectory(files.getWritablePath() + "adminData/"));
    EXPECT_FALSE(files.isDirectoryExist(folder));
    EXPECT_FALSE(files.removeDirectory(folder));
}

// Works on the text alone, as none of these files exists.
TEST_F(Files, JoinsANameToTheFolderOfAnotherFile) {
    EXPECT_EQ(files.fullPathFromRelativeFile("p0.png", "assets/fonts/big.fnt"), "assets/fonts/p0.png");
    EXPECT_EQ(files.fullPathFromRelativeFile("p0.png", "big.fnt"), "p0.png");
}

// Files on disk win over the archive through every search path: "a.png" is the packed one although
// the archive has it too. Within the archive the search paths keep their order, so "b.png" comes
// from "assets/sml/". Entries outside "assets/" are not offered.
TEST_F(Files, FindsTheAssetsOfAnArchiveAfterAllOthers) {
    const std::string large(100000, 'z');
    ZipArchive archive;
    archive.add("assets/", "");
    archive.add("assets/a.png", "archived");
    archive.add("assets/b.png", "archived");
    archive.add("assets/sml/b.png", "archived small");
    archive.add("assets/audio/large.ogg", large, true);
    archive.add("assets/empty", "");
    archive.add("other.txt", "no resource");
    write("main.obb", archive.bytes());
    write("run/assets/a.png", "packed");
    files.setSearchPaths({root + "save/", "assets/sml/", "assets/", ""});

    EXPECT_TRUE(files.openArchive(root + "main.obb"));
    EXPECT_EQ(files.getStringFromFile("a.png"), "packed");
    EXPECT_EQ(files.getStringFromFile("b.png"), "archived small");
    EXPECT_EQ(files.getStringFromFile("assets/b.png"), "archived");
    EXPECT_TRUE(files.getStringFromFile(files.fullPathForFilename("audio/large.ogg")) == large);
    EXPECT_TRUE(files.isFileExist("empty"));
    EXPECT_TRUE(files.isDirectoryExist("audio"));
    EXPECT_FALSE(files.isFileExist("other.txt"));
    EXPECT_FALSE(files.isFileExist("assets/../stamp"));

    EXPECT_FALSE(files.openArchive(""));
    // After an open that failed, the files of the earlier archive are no longer found.
    EXPECT_FALSE(files.isFileExist("b.png"));
}

TEST_F(Files, UnpacksAnArchiveAgainOnlyWhenItHasChanged) {
    ZipArchive first, second;
    first.add("assets/old.txt", "old");
    second.add("assets/newer.txt", "newer");
    write("main.obb", first.bytes());
    files.openArchive(root + "main.obb");
    // Alters the unpacked copy. If the mark survives the next opening, the archive was not
    // unpacked again.
    std::ofstream(files.fullPathForFilename("assets/old.txt")) << "marked";
    EXPECT_TRUE(files.openArchive(root + "main.obb"));
    EXPECT_EQ(files.getStringFromFile("assets/old.txt"), "marked");

    write("main.obb", second.bytes());
    EXPECT_TRUE(files.openArchive(root + "main.obb"));
    // Files of the former archive must not linger beside those of the new one.
    EXPECT_FALSE(files.isFileExist("assets/old.txt"));
    EXPECT_EQ(files.getStringFromFile("assets/newer.txt"), "newer");

    write("main.obb", "no archive at all, though long enough for one");
    EXPECT_FALSE(files.openArchive(root + "main.obb"));
    EXPECT_FALSE(files.isFileExist("assets/newer.txt"));
}

// Bad entries are left out and make the opening fail, while the good one is still unpacked. Two
// dots are refused as a whole step of a path, not as part of a name like "..good..".
TEST_F(Files, WritesNoEntryThatClimbsOutOrIsDamaged) {
    ZipArchive archive;
    for (const char* name : {"assets/../bad", "assets/../../bad", "assets/x/../../../../bad", "../bad", "/bad"}) {
        archive.add(name, "x");
    }
    // The 15 characters include the zero byte; cut off there, the file would be called "bad" and
    // be found below.
    archive.add(std::string("assets/bad\0.png", 15), "x");
    // Both texts have five letters, so the size cannot give the change away.
    archive.add("assets/changed/bad", "right", false, -1, "wrong");
    archive.add("assets/longer/bad", std::string(100000, 'z'), true, 10);
    archive.add("assets/shorter/bad", "x", false, 2);
    archive.add("assets/..good..", "good");
    write("main.obb", archive.bytes());

    // The second opening must fail as well: a failed unpacking may not pass for a finished one.
    for (int start = 0; start < 2; ++start) EXPECT_FALSE(files.openArchive(root + "main.obb"));
    EXPECT_EQ(files.getStringFromFile("assets/..good.."), "good");
    for (const auto& entry : fs::recursive_directory_iterator(root)) EXPECT_NE(entry.path().filename(), "bad") << entry;
}
