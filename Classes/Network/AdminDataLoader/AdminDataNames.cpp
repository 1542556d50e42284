/*
 * Translates the server's paths into names below the writable folder and judges paths and names. A
 * path first loses its "_md5" mark, then is matched as a section of one language or as content,
 * which sheds its graphics folder and sound format. An AdminDataNames value fixes language and
 * formats when current() makes it, so a change of language needs a new one. Translating doesn't
 * vet the result: isSafeLocalName has to be asked before a name is used for a file.
 */
#include "Network/AdminDataLoader/AdminDataNames.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "QK/QKFile/QKFile.h"
#include "QK/QKString.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/GameUtils/GameUtils.h"
#include "Utils/Screen/ScreenUtils.h"

namespace {

constexpr std::string_view soundMark = "/SFX-";

// "SFX-OGG/hit.ogg" is "SFX/hit.ogg".
std::string withoutSoundFormat(std::string name) { return name.erase(std::min<size_t>(3, name.size()), 4); }

// Apart from the ".new" forms whole names are compared: "Logs2" passes, while "device_id.new" and
// "device_id.new7" count as the game's own.
bool isOwnFile(const std::string& name) {
    for (const std::string own :
         {AdminDataNames::manifest, AdminDataNames::localCache, AdminDataNames::remoteCache, AdminDataNames::unsentRed,
          AdminDataNames::unsentYellow, AdminDataNames::partialDownload, "QKSettings.bin", "Logs", "device_id",
          "last_user"}) {
        if (name == own || startsWith(name, own + ".new")) return true;  // the second while it is being saved
    }
    return false;
}

}  // namespace

std::string getAdminAmfSign() { return "shr/ae/" + QKUniqData::instance()->getLanguage(); }

std::string removeAnticache(const std::string& path) {
    const size_t mark = path.rfind("_md5");
    const size_t extension = path.rfind('.');
    // With the last dot before the mark, as in "v1.2/icon_md5abc", the two parts would overlap and
    // repeat text, so the path stays as it is.
    if (mark == path.npos || extension == path.npos || extension < mark) return path;
    return path.substr(0, mark) + path.substr(extension);
}

bool isSafeLocalName(const std::string& name) {
    // The byte is taken as unsigned, or the bytes of UTF-8 letters could be negative and count as
    // control characters.
    const auto isOddByte = [](unsigned char byte) { return byte < ' ' || byte == 0x7f || byte == '\\'; };
    const auto isOddStep = [](const std::string& step) { return step.empty() || step == "." || step == ".."; };
    if (name.empty() || std::any_of(name.begin(), name.end(), isOddByte)) return false;
    std::vector<std::string> steps;
    explode(name, "/", &steps);
    // The game's own names count only as the first step: "Logs/a.txt" is refused, "ui/Logs" isn't.
    return std::none_of(steps.begin(), steps.end(), isOddStep) && !isOwnFile(steps.front());
}

AdminDataNames AdminDataNames::current() {
    return {getAdminAmfSign(), std::string(sectionFolder) + "/AMF_" + QKUniqData::instance()->getLanguage() + "_",
            GameUtils::getCompressedBinaryDirName(), GameUtils::getCompressedSFXDirName()};
}

bool AdminDataNames::suitsDevice(const std::string& serverPath) const {
    if (!contains(serverPath, graphicsFolder) && contains(serverPath, "data-")) return false;
    const size_t sound = serverPath.find(soundMark);
    // The three characters after the mark decide: with "OGG", "/SFX-OGG/hit.ogg" suits. A path
    // without the mark isn't judged by sound.
    return sound == serverPath.npos || serverPath.compare(sound + soundMark.size(), 3, soundFolder) == 0;
}

std::optional<std::string> AdminDataNames::localName(const std::string& serverPath) const {
    const std::optional<std::string> name = plainName(serverPath);
    if (!name || name->empty()) return std::nullopt;
    return contains(serverPath, soundMark) ? withoutSoundFormat(*name) : name;
}

std::optional<std::string> AdminDataNames::localNameOfOldKey(const std::string& serverPath) const {
    const std::optional<std::string> name = plainName(serverPath);
    return name && startsWith(*name, "SFX-") ? withoutSoundFormat(*name) : name;
}

std::optional<std::string> AdminDataNames::sectionOf(const std::string& localName) const {
    const std::string extension = ".amf";
    const size_t frame = adminAmfPrefix.size() + extension.size();
    // The size test comes first, so that the name between prefix and extension has at least one
    // character. "adminData/AMF_en_Settings.amf" has 29, the frame 17 + 4 = 21, which leaves the 8
    // of "Settings".
    if (localName.size() <= frame || !startsWith(localName, adminAmfPrefix) || !endswith(localName, extension)) {
        return std::nullopt;
    }
    return localName.substr(adminAmfPrefix.size(), localName.size() - frame);
}

std::optional<std::string> AdminDataNames::plainName(const std::string& serverPath) const {
    const std::string path = removeAnticache(serverPath);
    if (startsWith(path, adminAmfSign)) return adminAmfPrefix + QKFile::getFileNameFromPath(path);

    // The service keeps all content below a graphics folder, so only its length counts.
    const std::string& contentSign = GameUtils::getEditorSign();
    if (!startsWith(path, contentSign)) return std::nullopt;
    // For "data-etc1" the cut lies 9 + 1 characters behind the sign. A shorter path gives ""
    // instead of an exception from substr, and localName turns that into nothing.
    return path.substr(std::min(contentSign.size() + graphicsFolder.size() + 1, path.size()));
}
