#pragma once

#include <deque>
#include <memory>
#include <string>
#include <utility>

// One file to download, as the remote configuration describes it.
struct FileParams {
    static constexpr int noGroup = -1;

    FileParams(std::string url, std::string md5, std::string name, int size, int restrictionGroupId1,
               int restrictionGroupId2)
        : url(std::move(url)),
          md5(std::move(md5)),
          name(std::move(name)),
          size(size),
          restrictionGroupId1(restrictionGroupId1),
          restrictionGroupId2(restrictionGroupId2) {}
    FileParams(std::string url, std::string md5, int size)
        : FileParams(std::move(url), std::move(md5), "", size, noGroup, noGroup) {}

    std::string url;          // its path on the server, by which observers and reports know it
    std::string md5;          // in small letters, or it never matches
    std::string name;         // its path below the writable folder
    int size;                 // bytes; only told, never checked
    int restrictionGroupId1;  // who is in this group gets it in the background,
    int restrictionGroupId2;  // who is in this one in the foreground
};

using FileQueue = std::deque<std::shared_ptr<FileParams>>;
