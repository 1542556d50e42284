/*
 * Walks the directory of a zip archive in memory and reads the files it lists. The end record is
 * searched from the back and leads to the directory, whose entries follow one another. The handle
 * keeps one current entry and at most one open file; moving on closes that file. So a file is
 * first made current, then opened, then read until nothing more comes. Offsets found in the
 * archive are compared with its size before they are followed.
 */
#include "zip/Unzip.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace zip {

namespace {

// The records of the format: how they begin, and their sizes without names and comments.
constexpr uint32_t END_OF_DIRECTORY = 0x06054b50, DIRECTORY_ENTRY = 0x02014b50, FILE_HEADER = 0x04034b50;
constexpr uint64_t END_SIZE = 22, ENTRY_SIZE = 46, HEADER_SIZE = 30;
// The long form: a number that is all ones stands elsewhere, in 64 bits.
constexpr uint32_t END_LOCATOR = 0x07064b50, LONG_END = 0x06064b50, LONG_NUMBERS = 1, ELSEWHERE = 0xFFFFFFFF;
constexpr uint64_t LOCATOR_SIZE = 20, LONG_END_SIZE = 56;
constexpr int STORED = 0, DEFLATED = 8;
constexpr uint64_t BEST_RATIO = 1032;  // what deflating can save at most

}  // namespace

// The state of inflate refers back to its stream, so an Archive may be copied only while nothing
// is inflating, as unzOpenBuffer does.
struct Archive {
    const uint8_t* bytes;
    uint64_t size;
    uint64_t directory;                                 // where its first entry lies
    uint64_t entry = 0;                                 // of the current file; 0: none
    uint64_t header = 0, storedSize = 0, fullSize = 0;  // as that entry gives them
    const uint8_t* data = nullptr;                      // of the current file while it is open
    uint64_t left = 0;                                  // of a stored file
    bool inflating = false;
    z_stream stream = {};

    // Written with a subtraction because at + count could overflow: 30 bytes at the largest offset
    // would wrap round to 29 and seem to fit.
    bool has(uint64_t at, uint64_t count) const { return at <= size && count <= size - at; }
    // Numbers are little-endian and may lie at odd addresses, so they are put together from bytes:
    // 0x50, 0x4b gives 0x4b50.
    uint32_t u16(uint64_t at) const { return bytes[at] | bytes[at + 1] << 8; }
    uint32_t u32(uint64_t at) const { return u16(at) | u16(at + 2) << 16; }
    uint64_t u64(uint64_t at) const { return u32(at) | uint64_t{u32(at + 4)} << 32; }
    bool isRecord(uint64_t at, uint32_t signature, uint64_t length) const {
        return has(at, length) && u32(at) == signature;
    }

    uint32_t method() const { return u16(entry + 10); }
    void select(uint64_t newEntry);
};

// The caller has checked that the entry's fixed part and its name lie within the archive.
void Archive::select(uint64_t newEntry) {
    entry = newEntry;
    storedSize = u32(entry + 20);
    fullSize = u32(entry + 24);
    header = u32(entry + 42);

    // After the name come extra fields, each with a kind and a length of 2 bytes before its
    // content. Their end is capped at the archive's, as their length is not checked before.
    uint64_t field = entry + ENTRY_SIZE + u16(entry + 28);
    const uint64_t end = std::min(field + u16(entry + 30), size);
    while (field + 4 <= end && u16(field) != LONG_NUMBERS) field += 4 + u16(field + 2);
    // If the field was not found, this lies behind the end and the loop below changes nothing.
    uint64_t next = field + 4;
    // The order matters: the field holds only those numbers that are all ones, one after the
    // other. If only the header's offset is, its 8 bytes come first.
    for (uint64_t* number : {&fullSize, &storedSize, &header}) {
        if (*number != ELSEWHERE || next + 8 > end) continue;
        *number = u64(next);
        next += 8;
    }
}

Archive* unzOpenBuffer(const void* bytes, uint64_t size) {
    Archive archive{static_cast<const uint8_t*>(bytes), size, 0};
    if (!bytes || size < END_SIZE) return nullptr;
    // Only a comment of up to 64 kB can follow the end of the directory.
    const uint64_t last = size - END_SIZE;
    // Going backwards finds the record nearest to the end. The limit keeps the position from
    // falling below 0 in a short archive.
    for (uint64_t back = 0; back <= std::min<uint64_t>(last, 0xFFFF); ++back) {
        const uint64_t end = last - back;
        if (archive.u32(end) != END_OF_DIRECTORY) continue;
        archive.directory = archive.u32(end + 16);
        if (end >= LOCATOR_SIZE && archive.u32(end - LOCATOR_SIZE) == END_LOCATOR) {
            const uint64_t longEnd = archive.u64(end - LOCATOR_SIZE + 8);
            // If the long record is not where the locator says, the 32-bit offset stays in use.
            if (archive.isRecord(longEnd, LONG_END, LONG_END_SIZE)) archive.directory = archive.u64(longEnd + 48);
        }
        return new Archive(archive);
    }
    return nullptr;
}

void unzClose(Archive* archive) {
    unzCloseCurrentFile(archive);
    delete archive;
}

int unzLocateFile(Archive* archive, const char* name) {
    // Starts from the first file, whichever was current. After a failure none is.
    archive->entry = 0;
    for (std::string found; unzGoToNextFile(archive, &found) == 0;) {
        if (found == name) return 0;
    }
    return -1;
}

int unzGoToNextFile(Archive* archive, std::string* name) {
    unzCloseCurrentFile(archive);
    // The entry is set again only on success, so after the last file the next call begins anew.
    const uint64_t last = std::exchange(archive->entry, 0);
    const uint64_t at =
        last ? last + ENTRY_SIZE + archive->u16(last + 28) + archive->u16(last + 30) + archive->u16(last + 32)
             : archive->directory;
    // A directory at the very beginning has no files before it.
    if (at == 0 || !archive->isRecord(at, DIRECTORY_ENTRY, ENTRY_SIZE)) return -1;
    const uint32_t nameLength = archive->u16(at + 28);
    if (!archive->has(at + ENTRY_SIZE, nameLength)) return -1;
    name->assign(reinterpret_cast<const char*>(archive->bytes + at + ENTRY_SIZE), nameLength);
    archive->select(at);
    return 0;
}

int unzGetCurrentFileInfo(Archive* archive, FileInfo* info) {
    // FileInfo holds 32 bits, so larger sizes are refused. This also keeps the product below from
    // overflowing.
    if (!archive->entry || std::max(archive->fullSize, archive->storedSize) > UINT32_MAX) return -1;
    // 100 stored bytes can become 103200 at most; an entry that promises more is refused before
    // anyone relies on its size.
    if (archive->fullSize > archive->storedSize * BEST_RATIO) return -1;
    info->uncompressedSize = archive->fullSize;
    info->crc = archive->u32(archive->entry + 16);
    return 0;
}

int unzOpenCurrentFile(Archive* archive) {
    unzCloseCurrentFile(archive);
    if (!archive->entry || archive->u16(archive->entry + 8) & 1) return -1;  // enciphered
    const uint64_t header = archive->header;
    if (!archive->isRecord(header, FILE_HEADER, HEADER_SIZE)) return -1;
    // The lengths of the name and extra field are taken from the file's own header, as they may
    // differ from those in the directory.
    const uint64_t data = header + HEADER_SIZE + archive->u16(header + 26) + archive->u16(header + 28);
    if (!archive->has(data, archive->storedSize)) return -1;
    if (archive->method() == DEFLATED) {
        archive->stream = {};
        archive->stream.next_in = const_cast<Bytef*>(archive->bytes + data);
        archive->stream.avail_in = archive->storedSize;
        // Negative bits mean a bare deflate stream: zip stores it without zlib's header and
        // checksum.
        if (inflateInit2(&archive->stream, -MAX_WBITS) != Z_OK) return -1;
        archive->inflating = true;
    } else if (archive->method() != STORED) {
        return -1;
    }
    // Set last, as this marks the file as open: after a failure above, reading returns -1.
    archive->data = archive->bytes + data;
    archive->left = archive->storedSize;
    return 0;
}

int unzReadCurrentFile(Archive* archive, void* buffer, unsigned size) {
    if (!archive->data) return -1;
    if (!archive->inflating) {
        const uint64_t count = std::min<uint64_t>(size, archive->left);
        std::memcpy(buffer, archive->data, count);
        archive->data += count;
        archive->left -= count;
        return static_cast<int>(count);
    }
    archive->stream.next_out = static_cast<Bytef*>(buffer);
    archive->stream.avail_out = size;
    const int result = size > 0 ? inflate(&archive->stream, Z_SYNC_FLUSH) : Z_OK;
    // After the end inflate repeats Z_STREAM_END without giving bytes, so 0 is returned.
    // Z_BUF_ERROR says only that no progress was possible and gives 0 too; whoever needs the whole
    // content compares length and checksum, as unpack does.
    if (result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR) return -1;
    return static_cast<int>(size - archive->stream.avail_out);
}

int unzCloseCurrentFile(Archive* archive) {
    // The flag keeps inflateEnd from running twice, so closing is allowed at any time, also with
    // nothing open.
    if (archive->inflating) inflateEnd(&archive->stream);
    archive->inflating = false;
    archive->data = nullptr;
    return 0;
}

}  // namespace zip
