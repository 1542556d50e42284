#pragma once

#include <filesystem>
#include <string>

#include "QK/AMF/Amf.h"

namespace demo {

std::string encipheredSection(const Amf& section);  // the bytes of its file

// Lays out downloads as the admin-data service does, for one language and the graphics folder data-etc1.
// Whatever can't be written throws a std::runtime_error.
class Publisher {
public:
    explicit Publisher(std::filesystem::path www, std::string language = "en");

    // Each writes a file and gives its record in the configuration, which may be changed until publish().
    Amf& addSection(const std::string& name, const Amf& section);
    Amf& addContent(const std::string& name, const std::string& bytes);  // by its name on the device
    Amf& add(const std::string& serverPath, const std::string& bytes);

    void publish() const;  // writes the configuration

private:
    const std::filesystem::path www;
    const std::string language;
    Amf templates{Amf::Array};
};

// Writes the manifest of a package: MD5 and size of every file in the folder.
void writeManifest(const std::filesystem::path& package);

}  // namespace demo
