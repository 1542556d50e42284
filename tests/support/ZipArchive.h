/*
 * Builds an archive in memory. Each add() appends a local header with its data to one string and
 * an entry to the directory in another; bytes() joins the two and closes them with the end
 * records. The zip64 flag is read by both, so set it before the first add() and leave it.
 */
#pragma once

#include <zlib.h>

#include <cstdint>
#include <string>

// Writes zip archives, also broken ones.
class ZipArchive {
public:
    // The stated size and the stored bytes may lie.
    void add(const std::string& name, const std::string& content, bool deflated = false, int64_t statedSize = -1,
             const std::string& storedBytes = "") {
        std::string stored = storedBytes;
        if (stored.empty()) stored = deflated ? deflate(content) : content;
        const uint32_t size = statedSize < 0 ? content.size() : statedSize;
        // The checksum is that of the content, even when other bytes are stored in its place.
        const std::string check = number(crc32(0, reinterpret_cast<const Bytef*>(content.data()), content.size()));
        // The name's length is written in four bytes, which fill two fields: the length itself and
        // a zero length for the extra field.
        const std::string sizes = check + number(stored.size()) + number(size) + number(name.size());
        const std::string head = number(20, 2) + number(0, 2) + number(deflated ? 8 : 0, 2) + number(0);
        // The directory entry comes first because files.size() is still the offset of this file's
        // local header. After a first file "a" with 3 stored bytes, the second starts at 30 + 1 +
        // 3 = 34.
        directory += "PK\1\2" + number(20, 2) + head;
        if (zip64) {
            // Sizes and offset are all ones here, which sends the reader to the extra field. Its
            // 33 bytes are a 5-byte "UT" record, to be skipped, then 4 bytes of header and three
            // 8-byte values.
            directory += check + number(~0u) + number(~0u) + number(name.size(), 2) + number(33, 2) +
                         std::string(10, '\0') + number(~0u) + name + "UT" + number(1, 2) + "?" + number(1, 2) +
                         number(24, 2) + number(size, 8) + number(stored.size(), 8) + number(files.size(), 8);
        } else {
            directory += sizes + std::string(10, '\0') + number(files.size()) + name;
        }
        files += "PK\3\4" + head + sizes + name + stored;
        ++count;
    }

    std::string bytes(const std::string& comment = "") const {
        // 44 counts the bytes of this record that follow the length field itself.
        const std::string end64 = "PK\6\6" + number(44, 8) + number(45, 2) + number(45, 2) + number(0, 8) +
                                  number(count, 8) + number(count, 8) + number(directory.size(), 8) +
                                  number(files.size(), 8) + "PK\6\7" + number(0) +
                                  number(files.size() + directory.size(), 8) + number(1);
        return files + directory + (zip64 ? end64 : "") + "PK\5\6" + number(0) + number(count, 2) + number(count, 2) +
               number(directory.size()) + number(zip64 ? ~0u : files.size()) + number(comment.size(), 2) + comment;
    }

    bool zip64 = false;  // the directory gives sizes and places in its long form

private:
    static std::string number(uint64_t value, int size = 4) {
        std::string bytes;
        // Lowest byte first: number(300, 2) gives the bytes 44 and 1. Higher bytes that don't fit
        // are dropped.
        for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * i);
        return bytes;
    }

    static std::string deflate(const std::string& content) {
        z_stream stream = {};
        // Negative window bits give raw deflate data without zlib's header and trailer, as zip
        // entries hold it.
        deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
        // Room for the worst case lets a single call with Z_FINISH complete the stream.
        std::string result(deflateBound(&stream, content.size()), '\0');
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(content.data()));
        stream.avail_in = content.size();
        stream.next_out = reinterpret_cast<Bytef*>(&result[0]);
        stream.avail_out = result.size();
        ::deflate(&stream, Z_FINISH);
        result.resize(stream.total_out);
        deflateEnd(&stream);
        return result;
    }

    std::string files, directory;
    int count = 0;
};
