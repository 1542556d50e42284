/*
 * Makes a fresh folder under /tmp, names it to the engine as the writable path, and deletes it
 * with all its contents on destruction.
 */
#pragma once

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "engine/Files.h"

// A folder of the test's own that the game may write in. It goes with the test.
class WritableFolder {
public:
    WritableFolder() {
        // An array, not a pointer to a literal, since mkdtemp writes the final name over the X's.
        char name[] = "/tmp/gravetide-XXXXXX";
        EXPECT_TRUE(mkdtemp(name));
        path = name + std::string("/");
        engine::FileUtils::getInstance()->setWritablePath(path);
    }
    ~WritableFolder() { std::filesystem::remove_all(path); }
    // A copy would delete the folder while the other still uses it.
    WritableFolder(const WritableFolder&) = delete;

    std::string path;  // ends in "/"

    void write(const std::string& name, const std::string& content = "") const {
        std::filesystem::create_directories(std::filesystem::path(path + name).parent_path());
        std::ofstream(path + name, std::ios::binary) << content;
    }
    std::string read(const std::string& name) const { return readFile(path + name); }

    static std::string readFile(const std::string& fullPath) {
        // A file that can't be opened reads as an empty string.
        std::ifstream file(fullPath, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};
