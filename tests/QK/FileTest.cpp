#include "QK/QKFile/QKFile.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "support/WritableFolder.h"

TEST(QKFile, SplitsPaths) {
    const struct {
        const char *path, *name, *extension, *folder;
    } cases[] = {{"ui/icons/coin.png", "coin", "png", "ui/icons"},
                 {"atlas.pvr.ccz", "atlas", "pvr.ccz", ""},
                 {"fx/glow.old.png", "glow.old", "png", "fx"},
                 {"a/b.c/d.png", "d", "png", "a/b.c"},
                 {"a/readme", "readme", "", "a"}};
    for (const auto& c : cases) {
        std::string name, extension, folder;
        QKFile::extractComponentsFromFilePath(c.path, name, extension, folder);
        EXPECT_EQ(name, c.name) << c.path;
        EXPECT_EQ(extension, c.extension) << c.path;
        EXPECT_EQ(folder, c.folder) << c.path;
    }
    EXPECT_EQ(QKFile::getFileNameFromPath("a/b/c.png"), "c.png");
    EXPECT_EQ(QKFile::getFileNameFromPath("a/b/"), "");
    EXPECT_EQ(QKFile::getFileNameFromPath("c.png"), "c.png");
    EXPECT_EQ(QKFile::getFilePathWithoutFileName("a/b/c.png"), "a/b");
    EXPECT_EQ(QKFile::getFilePathWithoutFileName("c.png"), "");
    EXPECT_EQ(QKFile::removeFileExtension("a.b/c.png"), "a");
    EXPECT_EQ(QKFile::removeFileExtension("c"), "c");
}

TEST(QKFile, PrefersCompressedImages) {
    const WritableFolder folder;
    engine::FileUtils::getInstance()->setSearchPaths({folder.path});
    const char* names[] = {"gui/btn.png", "gui/btn.pvr.ccz", "gui/btn.pkm.zip",
                           "gui/btn.ccz", "gui/btn.jpg",     "gui/btn.webp"};
    for (const char* name : names) folder.write(name);
    for (const char* name : names) {
        EXPECT_EQ(QKFile::pathForImage("gui/btn.png"), name);
        EXPECT_TRUE(QKFile::removeFile(folder.path + name));
    }
    EXPECT_EQ(QKFile::pathForImage("gui/btn.jpg"), "gui/btn.png");
    EXPECT_EQ(QKFile::pathForImage("ui.new/a.png"), "ui.png");
    EXPECT_FALSE(QKFile::removeFile(folder.path + "gui/btn.png"));
}

TEST(QKFile, FindsFilesOfThePlayerAndOfThePackage) {
    const WritableFolder folder;
    const WritableFolder package;
    engine::FileUtils::getInstance()->setWritablePath(folder.path);
    engine::FileUtils::getInstance()->setSearchPaths({package.path});
    folder.write("a.txt");
    package.write("b.txt");
    for (const std::string& name : {std::string("a.txt"), folder.path + "a.txt", std::string("b.txt")}) {
        EXPECT_TRUE(QKFile::fileExists(name)) << name;
    }
    for (const std::string& name : {std::string("c.txt"), folder.path + "b.txt"}) {
        EXPECT_FALSE(QKFile::fileExists(name)) << name;
    }
    EXPECT_TRUE(QKFile::createDirectory(folder.path + "new/deep"));
    EXPECT_TRUE(std::filesystem::is_directory(folder.path + "new/deep"));
}

TEST(QKFile, ListsAndCleansFolders) {
    const WritableFolder folder;
    const std::string dir = folder.path + "files";
    const time_t now = time(nullptr);
    const std::pair<const char*, int> files[] = {{"old", 1000}, {"older", 90000}, {"young", 0}};
    for (const auto& file : files) {
        folder.write(std::string("files/") + file.first);
        const timespec times[2] = {{now - file.second, 0}, {now - file.second, 0}};
        utimensat(AT_FDCWD, (dir + "/" + file.first).c_str(), times, 0);
    }
    folder.write("files/sub/inner");
    ASSERT_EQ(symlink("old", (dir + "/link").c_str()), 0);

    const auto list = [&](bool directories) {
        std::vector<std::string> names = QKFile::getFilesListFromDir(dir, directories);
        std::sort(names.begin(), names.end());
        return names;
    };
    EXPECT_EQ(list(false), (std::vector<std::string>{"old", "older", "young"}));
    EXPECT_EQ(list(true), (std::vector<std::string>{"old", "older", "sub", "young"}));
    EXPECT_EQ(QKFile::getFileCreationTime(dir + "/old"), now - 1000);
    EXPECT_EQ(QKFile::getFileCreationTime(dir + "/none"), 0);

    QKFile::cleanupDirectory(dir, 86400);
    EXPECT_EQ(list(true), (std::vector<std::string>{"old", "sub", "young"}));
    QKFile::cleanupDirectory(dir, -1);
    EXPECT_EQ(list(true), std::vector<std::string>{"sub"});

    // Any other name is one of the package, whose files lie below the working directory.
    std::filesystem::current_path(folder.path);
    folder.write("assets/sounds/a.ogg");
    EXPECT_EQ(QKFile::getFilesListFromDir("sounds", false), std::vector<std::string>{"a.ogg"});
    EXPECT_TRUE(QKFile::getFilesListFromDir("none", false).empty());
}
