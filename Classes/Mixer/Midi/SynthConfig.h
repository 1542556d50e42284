#pragma once

#include <string>
#include <vector>

#include "Mixer/Midi/InstrumentBanks.h"

// Reads configuration files into the path list and the banks:
//     dir /usr/share/patches
//     bank 0
//     0 piano amp=120 pan=left  # program, patch, options
class SynthConfig {
public:
    static constexpr int notOpened = -1, faulty = -2;

    SynthConfig(PathList& paths, InstrumentBanks& banks) : paths(paths), banks(banks) {}

    // 0, or one of the two above with a message. What the lines before a faulty one have set stays.
    int parse_config(const std::string& name);

    std::string defaultInstrumentName;

private:
    using Words = std::vector<std::string>;
    struct Place {
        int fail(const std::string& error) const;

        const std::string& file;
        int line = 0;
        InstrumentBank* bank = nullptr;  // that this file has selected
    };

    int parseLine(const std::string& command, const Words& arguments, Place& place);
    int selectBank(bool drums, const Words& arguments, Place& place);
    static int assignPatch(int program, const Words& arguments, const Place& place);

    PathList& paths;
    InstrumentBanks& banks;
    int depth = 0;  // of files that read files
};
