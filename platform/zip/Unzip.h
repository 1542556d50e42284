#pragma once

#include <cstdint>
#include <string>

namespace zip {

// Reads a zip archive that lies in memory: files stored or deflated, not enciphered. The archive may come from
// anywhere; what is broken in it fails the call that needs it.
struct Archive;

Archive* unzOpenBuffer(const void* bytes, uint64_t size);  // null: no archive. The bytes must outlive the handle
void unzClose(Archive*);

struct FileInfo {
    uint32_t uncompressedSize;  // as the archive says, but never more than what is stored could become
    uint32_t crc;               // of the content, as the archive says; reading does not check it
};

// 0 on success. The file that was located last is the current one.
int unzLocateFile(Archive*, const char* name);     // by its full name; case counts
int unzGoToNextFile(Archive*, std::string* name);  // to the first while none is current; fails after the last
int unzGetCurrentFileInfo(Archive*, FileInfo*);
int unzOpenCurrentFile(Archive*);
int unzReadCurrentFile(Archive*, void* buffer, unsigned size);  // bytes read; 0 at the end, negative for broken data
int unzCloseCurrentFile(Archive*);

}  // namespace zip
