/*
 * Deciphers admin data with a key hashed from a passphrase, and patches a tree of Amf values at
 * the place a list of keys leads to. The two jobs share no state. A patch walks down from the
 * target one key at a time, then replaces, sets or removes what it reached.
 */
#define OPENSSL_SUPPRESS_DEPRECATED  // the plain AES and SHA calls do all we need

#include "QK/AMF/AmfUtils.h"

#include <openssl/aes.h>
#include <openssl/sha.h>

#include <cstdlib>
#include <cstring>

unsigned char* AmfUtils::decryptAmf(const void* bytes, int size, int& outSize) {
    outSize = 0;
    if (size < 0) return nullptr;

    const char passphrase[] = GRAVETIDE_ADMIN_DATA_PASSPHRASE;
    unsigned char digest[SHA256_DIGEST_LENGTH];
    SHA256_CTX hash;  // our own: what the one-shot SHA256() uses is freed at exit, under a thread that still deciphers
    SHA256_Init(&hash);
    SHA256_Update(&hash, passphrase, sizeof(passphrase) - 1);
    SHA256_Final(digest, &hash);
    AES_KEY key;
    AES_set_decrypt_key(digest, 256, &key);

    const size_t full = size / AES_BLOCK_SIZE * AES_BLOCK_SIZE;
    const size_t rest = size - full;
    // One block of room beyond the full ones, as AES writes 16 bytes even for a shorter rest: size
    // 35 gives full 32, rest 3 and 48 bytes here. Size 0 still gets a buffer.
    auto* out = static_cast<unsigned char*>(malloc(full + AES_BLOCK_SIZE));
    if (!out) return nullptr;
    const auto* in = static_cast<const unsigned char*>(bytes);
    for (size_t at = 0; at < full; at += AES_BLOCK_SIZE) AES_ecb_encrypt(in + at, out + at, &key, AES_DECRYPT);
    if (rest > 0) {
        unsigned char last[AES_BLOCK_SIZE] = {};
        memcpy(last, in + full, rest);
        AES_ecb_encrypt(last, out + full, &key, AES_DECRYPT);
    }
    outSize = size;
    return out;
}

bool AmfUtils::applyPatchToAmf(Amf& target, const std::vector<std::string>& path, const Amf& patch,
                               PatchApplyingWay way, bool create) {
    if (way == SetKey && path.empty()) return false;
    const Amf value(patch);  // it may come from inside the target
    // For the path a, b SetKey stops at a and writes b there, so a missing b is added even with
    // create off. The other ways walk on to b.
    const size_t steps = way == SetKey ? path.size() - 1 : path.size();
    Amf* parent = nullptr;
    Amf* node = &target;
    for (size_t i = 0; i < steps; ++i) {
        if (!create && !node->isSet(path[i])) return false;
        parent = node;
        node = &(*node)[path[i]];
    }
    switch (way) {
        case ReplaceValue:
            *node = value;
            return true;
        case SetKey:
            (*node)[path.back()] = value;
            return true;
        case RemoveKey:
            // Only an empty path leaves no parent: the target itself has no container to be
            // removed from.
            if (!parent) return false;
            parent->unset(path.back());
            return true;
    }
    return false;
}
