#pragma once

// Base64 with the standard alphabet, "=" padding and no line breaks. The results come from malloc without a terminating
// zero; the caller frees them. Null: the text's length is no multiple of 4, or there is no room.
class QKBase64 {
public:
    static char* encode(const unsigned char* data, unsigned length, unsigned* outSize);
    static unsigned char* decode(const char* text, unsigned length, unsigned* outSize);

    QKBase64() = delete;
};
