// Callbacks that change the sound of a channel, or of the whole mix.

#include <algorithm>
#include <cstring>
#include <utility>

#include "Mixer/Decoders/AddSound.h"
#include "Mixer/MixerState.h"
#include "Mixer/OutOfMemory.h"

bool _Mix_effects_max_speed = false;

namespace {

std::vector<uint8_t> volumeTable;

// Gives null for a number that has no channel. The pointer into a channel holds only as long as
// the channels are not resized.
std::vector<MixEffect>* effectsOf(int number) {
    if (number == MIX_CHANNEL_POST) return &mixer.postEffects;
    MixChannel* channel = mixer.channel(number);
    return channel ? &channel->effects : nullptr;
}

int fail(const char* error) {
    SDL_SetError("%s", error);
    return 0;
}

const uint8_t* buildVolumeTable(int silence) {
    if (volumeTable.empty()) {
        // Reserving everything first means the push_backs below need no more memory, so the table
        // is either whole or still empty.
        if (!hasMemoryFor([] { volumeTable.reserve(256 * 256); })) return nullptr;
        for (int volume = 0; volume < 256; ++volume) {
            for (int sample = -128; sample < 128; ++sample) {
                // Each volume has a row of 256 entries from the lowest sample to the highest. With
                // silence 128, volume 128 and sample 64 give 8192 / 255 + 128 = 160, at index 128
                // * 256 + 192.
                volumeTable.push_back(static_cast<uint8_t>(volume * sample / 255 + silence));
            }
        }
    }
    return volumeTable.data();
}

}  // namespace

// Only the variable's presence counts, not its value.
void _Mix_InitEffects() { _Mix_effects_max_speed = SDL_getenv("MIX_EFFECTSMAXSPEED") != nullptr; }
// Assigning a new vector gives the memory back, which clear() would not, and makes the next
// request build the table anew.
void _Mix_DeinitEffects() { volumeTable = std::vector<uint8_t>(); }

const uint8_t* _Eff_build_volume_table_u8() { return _Mix_effects_max_speed ? buildVolumeTable(128) : nullptr; }
const uint8_t* _Eff_build_volume_table_s8() { return buildVolumeTable(0); }

// The forms that end in _locked expect the caller to hold the device lock; the plain ones below
// take it for them. All give 1 for success, or 0 with an error set.
int _Mix_RegisterEffect_locked(int channel, MixEffectProcess process, MixEffectDone done, void* userData) {
    std::vector<MixEffect>* effects = effectsOf(channel);
    if (!effects) return fail("Invalid channel number");
    if (!process) return fail("NULL effect callback");
    return hasMemoryFor([&] { effects->push_back({process, done, userData}); });
}

int _Mix_UnregisterEffect_locked(int channel, MixEffectProcess process) {
    std::vector<MixEffect>* effects = effectsOf(channel);
    if (!effects) return fail("Invalid channel number");
    const auto found = std::find_if(effects->begin(), effects->end(),
                                    [&](const MixEffect& effect) { return effect.process == process; });
    if (found == effects->end()) return fail("No such effect registered");
    // Copied and erased before the done callback runs, as that may itself change the list and
    // would leave the iterator dangling. If a callback is registered twice, only the first entry
    // goes.
    const MixEffect effect = *found;
    effects->erase(found);
    if (effect.done) effect.done(channel, effect.userData);
    return 1;
}

int _Mix_UnregisterAllEffects_locked(int channel) {
    std::vector<MixEffect>* effects = effectsOf(channel);
    if (!effects) return fail("Invalid channel number");
    // The list is emptied before the first callback, so effects registered by a done callback land
    // in the new list and stay.
    for (const MixEffect& effect : std::exchange(*effects, {})) {
        if (effect.done) effect.done(channel, effect.userData);
    }
    return 1;
}

int Mix_RegisterEffect(int channel, MixEffectProcess process, MixEffectDone done, void* userData) {
    const DeviceLock lock;
    return _Mix_RegisterEffect_locked(channel, process, done, userData);
}

int Mix_UnregisterEffect(int channel, MixEffectProcess process) {
    const DeviceLock lock;
    return _Mix_UnregisterEffect_locked(channel, process);
}

int Mix_UnregisterAllEffects(int channel) {
    const DeviceLock lock;
    return _Mix_UnregisterAllEffects_locked(channel);
}

void* Mix_DoEffects(int channel, void* buffer, int length) {
    // Classic music borrows the effects of the whole mix, but they are still told the classic
    // channel's number.
    const int list = channel == MIX_CHANNEL_CLASSIC ? MIX_CHANNEL_POST : channel;
    if (!effectsOf(list) || effectsOf(list)->empty()) return buffer;

    void* changed = buffer;
    // A channel's sound is changed in a copy, so the original samples survive for the next time
    // they play. If there is no memory for it, the sound goes on without effects.
    if (channel != MIX_CHANNEL_POST) {
        changed = SDL_malloc(length);
        if (!changed) return buffer;
        std::memcpy(changed, buffer, length);
    }
    for (size_t i = 0; effectsOf(list) && i < effectsOf(list)->size(); ++i) {  // an effect may change the list
        // Taken by value, since the callback may make the vector move its entries.
        const MixEffect effect = (*effectsOf(list))[i];
        effect.process(channel, changed, length, effect.userData);
    }
    return changed;
}

void mixThroughEffects(int channel, uint8_t* buffer, uint8_t* sound, int length, int volume) {
    void* changed = Mix_DoEffects(channel, sound, length);
    addSound(buffer, static_cast<uint8_t*>(changed), mixer.device.format, length, volume);
    // A different pointer means that Mix_DoEffects made a copy, which is ours to free.
    if (changed != sound) SDL_free(changed);
}
