/*
 * Prepares what the client reports to the server: the enciphered log of a session, cut to length,
 * and a single warning about memory. Sending goes through clientApiRequest, which has to be set
 * from outside first. Two small helpers choose the language of error texts and name the server by
 * its address.
 */
#include "QK/AMF/Amf.h"
#include "QK/Debug/QKCrypto.h"
#include "QK/Debug/QKLog.h"
#include "QK/QKSettings.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "engine/Files.h"

bool GameUtils::memoryWarningWasSend = false;
std::function<void(const std::string&, const Amf&, const std::string&, bool)> GameUtils::clientApiRequest;
int (*GameUtils::currentUserId)() = nullptr;

std::string GameUtils::getEncryptedCuttedPrevSessionLog(const std::string& setting) {
    const std::shared_ptr<QKCrypto> crypto = QKLog::getCrypto();
    if (!crypto) return "";
    const std::string path = QKSettings::instance()->stringForKey(setting);
    const std::vector<uint8_t> file = engine::FileUtils::getInstance()->getDataFromFile(path).bytes;

    // The file begins with its enciphered key and the key's size.
    const int64_t header = 2 + (crypto->getEncryptedSessionKey().size() & 0xFFFF);
    // Zero or less for an empty file or one that holds nothing but the header.
    const int64_t size = static_cast<int64_t>(file.size()) - header;
    if (size < 1) return "";
    constexpr int64_t longest = 100000;
    int64_t skipped = 0;
    // With a key of 16 bytes and 100050 bytes of log, 50 / 16 = 3 lengths or 48 bytes go, and
    // 100002 stay.
    if (size > longest) {
        // Only whole lengths of the key may go, or the rest could not be deciphered.
        skipped = (size - longest) / QKCrypto::sessionKeySize * QKCrypto::sessionKeySize;
        if (skipped == 0) return "";
    }
    // The header stays in front, since the rest can't be deciphered without the key in it.
    return std::string(file.begin(), file.begin() + header) + std::string(file.begin() + header + skipped, file.end());
}

void GameUtils::sendMemoryWarningToServer(const std::string& deviceModel) {
    // Without a request function the flag stays false, so a later warning can still go out.
    if (memoryWarningWasSend || !clientApiRequest) return;
    Amf params(Amf::Array);
    params["data"]["uid"] = currentUserId ? currentUserId() : 0;
    params["data"]["device_model"] = deviceModel;
    // Set before the call, so a warning raised during the request isn't sent again.
    memoryWarningWasSend = true;
    clientApiRequest("Service:uploadOutOfSync", params, "memory_warning", true);
}

std::string GameUtils::getErrorPhrasesLanguage() {
    const auto engineCode = QKUniqData::engineLanguageCode;
    return engineCode && engineCode() == std::string("ru") ? "ru" : "en";
}

std::string GameUtils::serverNameFromServerUrl(const std::string& url) {
    // Checked first, so an address with both marks counts as "pre".
    if (url.find("-pre") != url.npos) return "pre";
    return url.find("-test") != url.npos ? "test" : "release";
}
