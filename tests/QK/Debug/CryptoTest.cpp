/*
 * Checks the cipher for log files: a random session key is enciphered with an RSA public key, and
 * records are XORed with that key, repeated without end. LogKeys plays the holder of the private
 * key and recovers the session key for comparison. The last two tests make creation fail, which
 * must give a null pointer. The macro has to stand before the OpenSSL headers, since RAND_METHOD
 * is deprecated there.
 */
#define OPENSSL_SUPPRESS_DEPRECATED
#include <gtest/gtest.h>
#include <openssl/rand.h>

#include <cstring>
#include <memory>

#include "QK/Debug/LogKeys.h"
#include "QK/Debug/QKCrypto.h"

namespace {

std::string text(const std::vector<unsigned char>& bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace

TEST(QKCrypto, OnlyThePrivateKeyOpensTheSessionKey) {
    const LogKeys keys;
    const LogKeys others;
    const std::unique_ptr<QKCrypto> crypto(QKCrypto::create(keys.publicPem()));
    ASSERT_TRUE(crypto);
    // A 2048-bit key gives blocks of 256 bytes. PKCS#1 v1.5 padding takes at least 11 of them,
    // which leaves the 245 bytes of the session key.
    ASSERT_EQ(crypto->getEncryptedSessionKey().size(), 256u);
    const std::string key = keys.sessionKey(crypto->getEncryptedSessionKey());
    EXPECT_EQ(key.size(), 245u);
    EXPECT_NE(others.sessionKey(crypto->getEncryptedSessionKey()), key);

    const std::unique_ptr<QKCrypto> next(QKCrypto::create(keys.publicPem()));
    EXPECT_NE(keys.sessionKey(next->getEncryptedSessionKey()), key);
}

TEST(QKCrypto, RecordsShareOneRunningKey) {
    const LogKeys keys;
    const std::unique_ptr<QKCrypto> crypto(QKCrypto::create(keys.publicPem()));
    ASSERT_TRUE(crypto);
    const std::string key = keys.sessionKey(crypto->getEncryptedSessionKey());

    // Zeros show the key itself.
    const std::string zeros(200, '\0');
    EXPECT_EQ(text(crypto->encrypt(zeros)), key.substr(0, 200));
    EXPECT_TRUE(crypto->encrypt("").empty());
    // The first record used 200 of the 245 key bytes and the empty one used none. So this one gets
    // the last 45 and then 155 from the start again.
    EXPECT_EQ(text(crypto->encrypt(zeros)), key.substr(200) + key.substr(0, 155));
    // 490 is twice 245, so the position falls on the first key byte. The next 245 bytes end on
    // such a border too, and "a" meets key[0] again.
    crypto->seek(490);
    EXPECT_EQ(text(crypto->encrypt(std::string(245, '\0'))), key);
    EXPECT_EQ(text(crypto->encrypt("a")), std::string(1, static_cast<char>('a' ^ key[0])));
}

TEST(QKCrypto, AnUnusablePublicKeyGivesNoCipher) {
    const char* smallKey =  // 1024 bits can't take the session key
        "-----BEGIN PUBLIC KEY-----\n"
        "MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQCk2pcOT/FDlA/JUi+zK8Lih3JH\n"
        "ddzgQ4CRcqYN1rkZUdT2EyoNDiEp9AEMYBITX36PHxyCiC/gvXd400eW8Gd8qCUY\n"
        "fCy3S1HwtKmLEXMMVGt593t5M7FUoy/+Er8YR5l0mqKzfNJJF6NuMLSWRhpCyzp+\n"
        "va9wTBgNZSFhqvpcMQIDAQAB\n"
        "-----END PUBLIC KEY-----";
    for (const char* pem : {"", "no key", smallKey}) EXPECT_EQ(QKCrypto::create(pem), nullptr) << pem;
}

TEST(QKCrypto, WithoutRandomBytesThereIsNoCipher) {
    const LogKeys keys;
    // OpenSSL takes a plain function pointer, so the lambda below can't capture anything and its
    // counter has to be static.
    static int calls = 0;
    static RAND_METHOD broken = *RAND_get_rand_method();
    broken.bytes = [](unsigned char* bytes, int size) {  // fails for the session key alone, not for the padding
        memset(bytes, 1, size);
        return calls++ == 0 ? 0 : 1;
    };
    RAND_set_rand_method(&broken);
    const std::unique_ptr<QKCrypto> crypto(QKCrypto::create(keys.publicPem()));
    // Puts the default generator back before anything is checked, so that later tests don't get
    // the constant bytes.
    RAND_set_rand_method(nullptr);
    EXPECT_EQ(crypto, nullptr);
}
