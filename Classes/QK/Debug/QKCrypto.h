#pragma once

#include <string>
#include <vector>

// Enciphers the log of one process, so that only the holder of the private key can read it: a random session key,
// itself enciphered with the public key, is combined with the text byte by byte. QKLog owns the one in use and calls it
// under its mutex.
//
// Readers of uploaded log files know the layout: the size of the enciphered session key (2 bytes, low byte first), that
// key, then the text, whose byte number j was combined with byte j mod 245 of the session key.
class QKCrypto {
public:
    static constexpr int sessionKeySize = 245;  // all that RSA takes under a key of 2048 bits

    // Ready to encipher, and the caller's; null when the public key (PEM) is no good.
    static QKCrypto* create(const std::string& pem);
    virtual ~QKCrypto() = default;

    bool init(const std::string& pem);
    std::vector<unsigned char> encrypt(const std::string& text);  // goes on in the key where the last call stopped
    void seek(size_t position) { keyPos = position % sessionKeySize; }  // where the next text will lie, after the key
    std::vector<unsigned char> getEncryptedSessionKey() const { return encryptedSessionKey; }
    std::string getLastErrorString() const;  // the oldest error that OpenSSL still keeps for this thread

private:
    std::vector<unsigned char> sessionKey;
    std::vector<unsigned char> encryptedSessionKey;
    std::string publicKeyPem;
    int keyPos = 0;  // the byte of sessionKey that the next byte of text takes
};
