#pragma once

#include <memory>
#include <string>

#include "Mixer/Midi/PatchInstrument.h"
#include "Mixer/Midi/PathList.h"
#include "Mixer/Midi/SynthOutput.h"

// What the configuration says about a patch; -1 where it says nothing.
struct PatchOptions {
    int note = -1;
    int amp = -1;  // percent
    int pan = -1;
    int stripLoop = -1, stripEnvelope = -1, stripTail = -1;  // 0: keep, 1: strip
};

// Reads a GF1 patch, with or without ".pat" after its name. Null with a message.
std::unique_ptr<PatchInstrument> load_patch(const std::string& name, const PatchOptions& options, PathList& paths,
                                            const SynthOutput& output);
