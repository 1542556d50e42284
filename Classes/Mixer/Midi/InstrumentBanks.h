#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "Mixer/Midi/PatchLoader.h"
#include "Mixer/Midi/SynthTables.h"

struct BankEntry {
    std::string name;  // of the patch; may be empty
    PatchOptions options;
    std::unique_ptr<PatchInstrument> instrument;
    bool loadRequested = false;  // a song needs it; it is silent until the next start
    int lastUsedTune = 0;
};

using InstrumentBank = std::array<BankEntry, midiValues>;  // by program; a drum set by note

struct Drum {
    int set, note;
};

// Where the patches have a drum that XG places elsewhere.
struct XgDrumMapping {
    enum Kind { ofDrumKit = 1, ofEffectsKit = 128, ofEffectsBank = 129 } kind;
    Drum from, to;
};

// Which patch plays which program or drum, and those that are loaded. They stay from song to song, as far as the memory
// allows.
class InstrumentBanks {
public:
    static constexpr int bankCount = 130;  // the last two are for the sound effects of XG
    static constexpr int defaultInstrumentProgram = -1;
    using Banks = std::array<std::unique_ptr<InstrumentBank>, bankCount>;  // the first is always there

    InstrumentBanks();

    void set_default_instrument(const std::string& name, PathList& paths, const SynthOutput& output);
    int getDefaultProgram() const { return defaultInstrument ? defaultInstrumentProgram : 0; }

    void request(bool drums, int bank, int index);
    int load_missing_instruments(PathList& paths, const SynthOutput& output);  // gives how many failed
    const PatchInstrument* find(bool drums, int bank, int index) const;        // in bank 0 if need be; or null
    Drum mapXgDrum(int kit, Drum drum) const;  // the drum itself, unless it is mapped to a set that is there

    Banks tonebank, drumset;
    std::vector<XgDrumMapping> xmap;        // it belongs to a collection of patches, and we ship none
    int64_t max_patch_memory = 60'000'000;  // bytes; 0: no limit

private:
    int load_bank_patches(bool drums, int bank, PathList& paths, const SynthOutput& output);
    bool makeRoom();
    void unload(BankEntry& entry);

    std::unique_ptr<PatchInstrument> defaultInstrument;  // where there is one, it plays every melodic channel
    int64_t patchMemory = 0;
    int currentTune = 0;  // counts the starts
    int lastTunePurged = -1;
};
