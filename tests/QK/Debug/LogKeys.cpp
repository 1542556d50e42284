/*
 * Makes an RSA key pair for the tests and reads log files with its private half. A file starts
 * with the length of the enciphered session key and that key itself; the rest is text XORed with
 * the session key. read takes these parts in order and leaves the RSA step to sessionKey.
 */
#include "QK/Debug/LogKeys.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include <memory>

LogKeys::LogKeys() : key(EVP_RSA_gen(2048)) {
    BIO* bio = BIO_new(BIO_s_mem());
    PEM_write_bio_PUBKEY(bio, static_cast<EVP_PKEY*>(key));
    char* text;
    const long size = BIO_get_mem_data(bio, &text);
    pem.assign(text, size - 1);  // without the last line break
    BIO_free(bio);
}

LogKeys::~LogKeys() { EVP_PKEY_free(static_cast<EVP_PKEY*>(key)); }

std::string LogKeys::sessionKey(const std::vector<unsigned char>& enciphered) const {
    const std::unique_ptr<EVP_PKEY_CTX, void (*)(EVP_PKEY_CTX*)> context(
        EVP_PKEY_CTX_new(static_cast<EVP_PKEY*>(key), nullptr), EVP_PKEY_CTX_free);
    EVP_PKEY_decrypt_init(context.get());
    EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING);
    std::string result(256, '\0');
    size_t size = result.size();
    if (EVP_PKEY_decrypt(context.get(), reinterpret_cast<unsigned char*>(&result[0]), &size, enciphered.data(),
                         enciphered.size()) != 1) {
        return "";
    }
    result.resize(size);
    return result;
}

std::string LogKeys::read(const std::string& file) const {
    if (file.size() < 2) return "";
    // The length stands low byte first: the bytes 0 and 1 mean 0 + 256 * 1 = 256, so the text
    // starts at offset 258.
    const size_t keySize = static_cast<unsigned char>(file[0]) + 256u * static_cast<unsigned char>(file[1]);
    if (file.size() < 2 + keySize) return "";
    const std::string key = sessionKey({file.begin() + 2, file.begin() + 2 + keySize});
    if (key.empty()) return "";
    std::string text = file.substr(2 + keySize);
    // The key repeats from the start of the text: with 245 key bytes, text byte 245 meets key[0]
    // again.
    for (size_t i = 0; i < text.size(); ++i) text[i] ^= key[i % key.size()];
    return text;
}
