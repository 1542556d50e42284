#define OPENSSL_SUPPRESS_DEPRECATED  // the plain RSA calls do all we need

#include "QK/Debug/QKCrypto.h"

#include <openssl/bio.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>

#include <ctime>
#include <memory>
#include <new>

#include "QK/Debug/QKLog.h"

namespace {

// Reports are told apart by file and line, and those of the cipher have always stood under the log's.
constexpr const char* reportedFile = "Classes/QK/Debug/QKLog.cpp";

}  // namespace

QKCrypto* QKCrypto::create(const std::string& pem) {
    std::unique_ptr<QKCrypto> crypto(new (std::nothrow) QKCrypto);
    return crypto && crypto->init(pem) ? crypto.release() : nullptr;
}

bool QKCrypto::init(const std::string& pem) {
    const auto failed = [this](int line, const char* what) {
        QKLog::logError(reportedFile, "init", line, what + getLastErrorString());
        return false;
    };

    publicKeyPem = pem;
    const std::unique_ptr<BIO, int (*)(BIO*)> bio(BIO_new_mem_buf(publicKeyPem.c_str(), -1), BIO_free);
    if (!bio) return failed(731, "BIO from public key not created, error: ");
    const std::unique_ptr<RSA, void (*)(RSA*)> key(PEM_read_bio_RSA_PUBKEY(bio.get(), nullptr, nullptr, nullptr),
                                                   RSA_free);
    if (!key) return failed(738, "Public key reading failed, error: ");

    const time_t now = time(nullptr);
    RAND_seed(&now, 4);
    sessionKey.resize(sessionKeySize);
    // A key of zeros would leave the log in plain text.
    if (RAND_bytes(sessionKey.data(), sessionKeySize) != 1) return failed(748, "Session key not created, error: ");

    encryptedSessionKey.resize(RSA_size(key.get()));
    if (RSA_public_encrypt(sessionKeySize, sessionKey.data(), encryptedSessionKey.data(), key.get(),
                           RSA_PKCS1_PADDING) < 0) {
        return failed(755, "Session key encrypting failed, error: ");
    }
    return true;
}

std::vector<unsigned char> QKCrypto::encrypt(const std::string& text) {
    std::vector<unsigned char> result;
    result.reserve(text.size());
    for (const char c : text) {
        result.push_back(static_cast<unsigned char>(c) ^ sessionKey[keyPos]);
        keyPos = (keyPos + 1) % sessionKeySize;
    }
    return result;
}

std::string QKCrypto::getLastErrorString() const {
    OPENSSL_init_crypto(OPENSSL_INIT_LOAD_CRYPTO_STRINGS, nullptr);
    char text[256];  // as much as ERR_error_string may write
    ERR_error_string(ERR_get_error(), text);
    return text;
}
