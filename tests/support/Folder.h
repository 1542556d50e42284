#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "engine/Files.h"

// An empty folder for one test: the writable path and the only search path. It goes with its files.
class Folder {
public:
    Folder() {
        char name[] = "/tmp/enginetestXXXXXX";
        path = std::string(mkdtemp(name)) + "/";
        engine::FileUtils::getInstance()->setWritablePath(path);
        engine::FileUtils::getInstance()->setSearchPaths({path});
    }
    ~Folder() {
        std::filesystem::remove_all(path);
        engine::FileUtils::getInstance()->setWritablePath(old);
        engine::FileUtils::getInstance()->setSearchPaths({});
    }

    std::string write(const std::string& name, const std::string& content) const {  // gives the full path
        std::filesystem::create_directories(std::filesystem::path(path + name).parent_path());
        std::ofstream(path + name, std::ios::binary) << content;
        return path + name;
    }

    std::string path;  // with a slash at its end

private:
    const std::string old = engine::FileUtils::getInstance()->getWritablePath();
};
