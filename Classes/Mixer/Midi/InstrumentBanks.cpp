/*
 * Keeps the patches for melodic programs and drums, loads those a song asks for and drops old ones
 * when memory runs short. A song first marks its needs with request(), then
 * load_missing_instruments() loads them all, and find() looks them up for playing. Every such
 * loading pass counts as a tune; the number stamped on each entry tells makeRoom() which have gone
 * unused longest.
 */
#include "Mixer/Midi/InstrumentBanks.h"

#include <utility>

#include "Mixer/Midi/SynthMessages.h"
#include "Mixer/Midi/SynthSetup.h"

namespace {

// In these options -1 means that nothing was chosen. A drum then plays at its own note, without
// loop and envelope; explicit choices stay.
PatchOptions forDrum(PatchOptions options, int note) {
    if (options.note == -1) options.note = note;
    if (options.stripLoop == -1) options.stripLoop = 1;
    if (options.stripEnvelope == -1) options.stripEnvelope = 1;
    return options;
}

}  // namespace

InstrumentBanks::InstrumentBanks() {
    // Bank 0 has to exist in both lists, because find() falls back on it without a check.
    tonebank[0] = std::make_unique<InstrumentBank>();
    drumset[0] = std::make_unique<InstrumentBank>();
}

void InstrumentBanks::set_default_instrument(const std::string& name, PathList& paths, const SynthOutput& output) {
    // If the patch cannot be loaded, the earlier default stays.
    if (auto loaded = load_patch(name, {}, paths, output)) defaultInstrument = std::move(loaded);
}

void InstrumentBanks::request(bool drums, int bank, int index) {
    const std::unique_ptr<InstrumentBank>& entries = (drums ? drumset : tonebank)[bank];
    if (!entries) {
        synthMessage("Huh. Tried to load instruments in non-existent %s %d", drums ? "drumset" : "tone bank", bank);
        return;
    }
    BankEntry& entry = (*entries)[index];
    // A loaded instrument is not loaded again, but its new stamp keeps it from being purged for
    // this tune.
    entry.loadRequested = !entry.instrument;
    entry.lastUsedTune = currentTune;
}

int InstrumentBanks::load_missing_instruments(PathList& paths, const SynthOutput& output) {
    int errors = 0;
    for (int bank = bankCount - 1; bank >= 0; --bank) {  // downwards: the others hand requests on to bank 0
        if (tonebank[bank]) errors += load_bank_patches(false, bank, paths, output);
        if (drumset[bank]) errors += load_bank_patches(true, bank, paths, output);
    }
    // Raised only after loading, so that everything just loaded carries this tune's number and
    // counts as old from the next one on.
    ++currentTune;
    return errors;
}

int InstrumentBanks::load_bank_patches(bool drums, int bank, PathList& paths, const SynthOutput& output) {
    const char* kind = drums ? "drum set" : "tone bank";
    int errors = 0;
    for (int index = 0; index < midiValues; ++index) {
        BankEntry& entry = (*(drums ? drumset : tonebank)[bank])[index];
        // The mark is cleared before trying, so a patch that fails is tried again only when
        // another request comes.
        if (!std::exchange(entry.loadRequested, false)) continue;

        if (entry.name.empty()) {
            synthMessage("No instrument mapped to %s %d, program %d%s", kind, bank, index,
                         bank == 0 ? " - this instrument will not be heard" : "");
            // Bank 0 comes last in the loop of load_missing_instruments(), so it still sees this
            // request. The miss counts as an error even if bank 0 can help.
            if (bank != 0) request(drums, 0, index);
            ++errors;
            continue;
        }
        entry.instrument = load_patch(entry.name, drums ? forDrum(entry.options, index) : entry.options, paths, output);
        if (!entry.instrument) {
            synthMessage("Couldn't load instrument %s (%s %d, program %d)", entry.name.c_str(), kind, bank, index);
            ++errors;
            continue;
        }
        entry.lastUsedTune = currentTune;
        // The new patch counts before room is sought. Its stamp is the current tune, so makeRoom()
        // cannot drop it; if the rest does not free enough, it is unloaded here.
        patchMemory += entry.instrument->size;
        if (!makeRoom()) {
            synthMessage("Not enough memory to load instrument %s (%s %d, program %d)", entry.name.c_str(), kind, bank,
                         index);
            unload(entry);
            ++errors;
        }
    }
    return errors;
}

// Unloads what earlier tunes have used, the oldest first, until the rest fits.
bool InstrumentBanks::makeRoom() {
    const auto fits = [&] { return max_patch_memory == 0 || patchMemory <= max_patch_memory; };
    // At tune 3 with nothing purged so far, this drops what was last used in tune 0, then 1, then
    // 2, checking the size after each. Instruments of the current tune are out of reach.
    while (!fits() && lastTunePurged + 1 < currentTune) {
        ++lastTunePurged;
        for (Banks* banks : {&tonebank, &drumset}) {
            for (const std::unique_ptr<InstrumentBank>& bank : *banks) {
                if (!bank) continue;
                for (BankEntry& entry : *bank) {
                    if (entry.instrument && entry.lastUsedTune <= lastTunePurged) unload(entry);
                }
            }
        }
    }
    return fits();
}

void InstrumentBanks::unload(BankEntry& entry) {
    patchMemory -= entry.instrument->size;
    entry.instrument.reset();
}

const PatchInstrument* InstrumentBanks::find(bool drums, int bank, int index) const {
    // This program is -1 and would lie outside the arrays, so it is answered first.
    if (index == defaultInstrumentProgram) return defaultInstrument.get();
    const Banks& banks = drums ? drumset : tonebank;
    const PatchInstrument* own = banks[bank] ? (*banks[bank])[index].instrument.get() : nullptr;
    return own ? own : (*banks[0])[index].instrument.get();
}

Drum InstrumentBanks::mapXgDrum(int kit, Drum drum) const {
    if (kit != drumKit && kit != effectsDrumKit) return drum;
    const auto wanted = kit == drumKit ? XgDrumMapping::ofDrumKit : XgDrumMapping::ofEffectsKit;
    for (const auto& [kind, from, to] : xmap) {
        // The first mapping that matches decides. If its target set does not exist, the drum stays
        // where it was.
        if (kind == wanted && from.set == drum.set && from.note == drum.note) return drumset[to.set] ? to : drum;
    }
    return drum;
}
