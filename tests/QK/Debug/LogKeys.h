#pragma once

#include <string>
#include <vector>

// A key pair of the test's own, and what the holder of its private key does with a log file.
class LogKeys {
public:
    LogKeys();
    ~LogKeys();
    LogKeys(const LogKeys&) = delete;

    const std::string& publicPem() const { return pem; }
    std::string sessionKey(const std::vector<unsigned char>& enciphered) const;  // "" when it is not for this key
    std::string read(const std::string& file) const;  // the text of a whole log file; "" when it can't be read

private:
    void* key;  // EVP_PKEY
    std::string pem;
};
