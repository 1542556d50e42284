/*
 * Writes downloads with the configuration that lists them, and the manifest of a package. A
 * Publisher stores each file under its server path and keeps its MD5 and size in templates;
 * publish writes these out, so it comes after the last addition or change to a record.
 * writeManifest works on its own, from a folder that is already filled.
 */
#include "make/sections/Publisher.h"

#include <openssl/evp.h>
#include <openssl/sha.h>
#include <rapidjson/prettywriter.h>
#include <rapidjson/stringbuffer.h>

#include <fstream>
#include <memory>
#include <set>
#include <stdexcept>

#include "QK/QKMD5.h"

namespace demo {
namespace {

namespace fs = std::filesystem;

const char* const manifestName = "description.js";

void writeFile(const fs::path& path, const std::string& bytes) {
    fs::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    file << bytes;
    // Closing flushes the buffer, so the check after it also notices a write that fails only at
    // the end.
    file.close();
    if (!file) throw std::runtime_error(path.string() + ": can't be written");
}

std::string readFile(const fs::path& path) {
    std::string bytes(fs::file_size(path), '\0');
    if (!std::ifstream(path, std::ios::binary).read(bytes.data(), bytes.size())) {
        throw std::runtime_error(path.string() + ": can't be read");
    }
    return bytes;
}

}  // namespace

std::string encipheredSection(const Amf& section) {
    const char passphrase[] = GRAVETIDE_ADMIN_DATA_PASSPHRASE;
    unsigned char key[SHA256_DIGEST_LENGTH];
    // The digest's 32 bytes are just the length of an AES-256 key. The passphrase goes in without
    // its terminating zero.
    SHA256(reinterpret_cast<const unsigned char*>(passphrase), sizeof passphrase - 1, key);

    constexpr size_t block = 16;
    std::string bytes = section.serializeAmf();
    // Fills up with zeros to whole blocks: 33 bytes become 48, while 32 stay 32. EVP_EncryptUpdate
    // then gives out everything, and with no final call no padding block is added.
    bytes.resize((bytes.size() + block - 1) / block * block);

    const std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    auto* data = reinterpret_cast<unsigned char*>(bytes.data());
    int size = 0;
    if (!cipher || !EVP_EncryptInit(cipher.get(), EVP_aes_256_ecb(), key, nullptr) ||
        !EVP_EncryptUpdate(cipher.get(), data, &size, data, int(bytes.size()))) {
        throw std::runtime_error("a section can't be enciphered");
    }
    return bytes;
}

Publisher::Publisher(fs::path www, std::string language) : www(std::move(www)), language(std::move(language)) {}

Amf& Publisher::addSection(const std::string& name, const Amf& section) {
    return add("shr/ae/" + language + "/" + name + ".amf", encipheredSection(section));
}

Amf& Publisher::addContent(const std::string& name, const std::string& bytes) {
    return add("shr/g/data-etc1/" + name, bytes);
}

Amf& Publisher::add(const std::string& serverPath, const std::string& bytes) {
    // Written first, so a file that fails leaves no record. The MD5 and size are of the bytes as
    // stored, for a section the enciphered ones.
    writeFile(www / serverPath, bytes);
    Amf& record = templates[serverPath];
    record["md5"] = md5(bytes);
    record["size"] = int(bytes.size());
    return record;
}

void Publisher::publish() const {
    Amf config;
    config["templates"] = templates;
    writeFile(www / ("shr/ae/config_" + language + "_etc1.amf"), config.serializeAmf());
}

void writeManifest(const fs::path& package) {
    fs::create_directories(package);
    // The set sorts the names, so the manifest doesn't depend on the order in which the folder is
    // listed.
    std::set<std::string> names;
    for (const auto& entry : fs::recursive_directory_iterator(package)) {
        if (entry.is_regular_file()) names.insert(entry.path().lexically_relative(package).string());
    }
    // A manifest from an earlier run must not list itself, as it is about to be replaced.
    names.erase(manifestName);

    rapidjson::StringBuffer text;
    rapidjson::PrettyWriter json(text);
    json.StartObject();
    for (const std::string& name : names) {
        const std::string bytes = readFile(package / name);
        json.Key(name.c_str());
        json.StartObject();
        json.Key("md5");
        json.String(md5(bytes).c_str());
        json.Key("size");
        json.Uint64(bytes.size());
        json.EndObject();
    }
    json.EndObject();
    writeFile(package / manifestName, text.GetString());
}

}  // namespace demo
