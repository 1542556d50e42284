#pragma once

#include <cstdint>
#include <string>

// An MD5 digest of memory, texts or files: for checksums and identifiers, never for secrets.
// A copy takes the finished digest alone; hashing in pieces begins with init() or RESET.
class QKMD5 {
public:
    enum Manipulator { RESET = 0, FINISH = 1 };

    QKMD5() = default;  // 16 zero bytes
    QKMD5(const char* data, int length);
    explicit QKMD5(const std::string& text);
    explicit QKMD5(const char* text);
    QKMD5(const QKMD5& other);

    // Each gives the digest of the whole argument.
    QKMD5& operator=(const QKMD5& other);
    QKMD5& operator=(const std::string& text);
    QKMD5& operator=(const char* text);
    QKMD5& data(const char* data, int length);
    bool file(const std::string& path);  // false: it can't be opened, the digest stays
    QKMD5& unique();                     // of the time and a random number

    void init();
    void update(const char* input, int length);
    void final();
    QKMD5& operator<<(const std::string& text);
    QKMD5& operator<<(const char* text);
    QKMD5& operator<<(Manipulator step);

    const unsigned char* digest() const { return finished; }  // 16 bytes
    std::string str() const;                                  // 32 upper-case hexadecimal digits
    bool str(const std::string& hex);                         // false: not 32 characters, the digest stays

    bool operator==(const QKMD5& other) const;
    bool operator!=(const QKMD5& other) const { return !(*this == other); }

private:
    static const char PADDING[64];
    static void transform(uint32_t* state, const uint32_t* block);

    uint32_t count[2];  // message bits, the low word first
    uint32_t state[4];
    unsigned char buffer[64];  // the block that isn't full yet
    unsigned char finished[16] = {};
};

// 32 lower-case hexadecimal digits
std::string md5(const std::string& text);
std::string md5(const char* data, int length);

// Wall-clock time in microseconds since 1970.
int64_t getmtime();
int64_t getmtime(int seconds, int microseconds);
