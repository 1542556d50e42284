/*
 * Puts Ogg, WAV and MIDI streams behind the one MusicDecoder interface, so that the mixer can play
 * a stream without knowing its kind. create() picks the class by the type, and load() builds it
 * and hands it out only if its stream or song was opened. Ogg and WAV decoders forward their calls
 * to a stream of their own. MIDI songs share a synthesiser, so their playback calls first look at
 * mixer.midiAvailable, and loading and freeing a song lock the device.
 */
#include "Mixer/MusicDecoder.h"

#include "Mixer/Decoders/OggStream.h"
#include "Mixer/Decoders/WavStream.h"
#include "Mixer/Midi/MidiSynth.h"
#include "Mixer/MixerState.h"

namespace {

class OggMusic : public MusicDecoder {
public:
    OggMusic(SDL_RWops* source, bool freeSource) : stream(OGG_new_RW(source, freeSource)) {}
    ~OggMusic() override { OGG_delete(stream); }
    bool isLoaded() const { return stream; }

    int getDurationMs() const override { return OGG_duration(stream); }
    void start() override { OGG_play(stream); }
    void stop() override { OGG_stop(stream); }
    bool isActive() const override { return OGG_playing(stream); }
    void setVolume(int volume) override { OGG_setvolume(stream, volume); }
    int fill(uint8_t* silence, int length) override { return OGG_playAudio(stream, silence, length); }
    // True says that this kind can seek; the outcome of the jump itself is not looked at.
    bool seek(double seconds) override {
        OGG_jump_to_time(stream, seconds);
        return true;
    }
    double getPosition() override { return OGG_get_time(stream); }

private:
    OggStream* const stream;
};

class WavMusic : public MusicDecoder {
public:
    WavMusic(SDL_RWops* source, bool freeSource) : stream(WAVStream_LoadSong_RW(source, freeSource)) {}
    ~WavMusic() override { WAVStream_FreeSong(stream); }
    bool isLoaded() const { return stream; }

    int getDurationMs() const override { return WAVStream_Duration(stream); }
    void start() override { WAVStream_Start(stream); }
    void stop() override { WAVStream_Stop(stream); }
    bool isActive() const override { return WAVStream_Active(stream); }
    void setVolume(int volume) override { WAVStream_SetVolume(volume); }
    int fill(uint8_t* silence, int length) override { return WAVStream_PlaySome(stream, silence, length); }

private:
    WavStream* const stream;
};

// Stands outside the class so that the lock can span the whole load, although it is called from a
// member initialiser. Without a synthesiser the source is not touched and the result is null, with
// the error set.
SynthSong* loadSong(SDL_RWops* source, bool freeSource) {
    const DeviceLock lock;  // reading sets up the channels of the synthesiser, which may be playing
    SynthSong* song = mixer.midiAvailable ? MidiSynth_LoadSong_RW(source, freeSource) : nullptr;
    if (!song) SDL_SetError("%s", MidiSynth_Error());
    return song;
}

// All songs share the one synthesiser, which may be gone when the mixer has been opened anew.
class MidiMusic : public MusicDecoder {
public:
    MidiMusic(SDL_RWops* source, bool freeSource) : song(loadSong(source, freeSource)) {}
    ~MidiMusic() override {
        const DeviceLock lock;
        MidiSynth_FreeSong(song);
    }
    bool isLoaded() const { return song; }

    int getDurationMs() const override { return song->durationMs; }
    void start() override {
        if (mixer.midiAvailable) MidiSynth_Start(song);
    }
    void stop() override {
        if (mixer.midiAvailable) MidiSynth_Stop();
    }
    // Without the synthesiser the song reports itself as active, so a lost device doesn't look
    // like the end of the song.
    bool isActive() const override { return !mixer.midiAvailable || MidiSynth_Active(); }
    void setVolume(int volume) override {
        if (mixer.midiAvailable) MidiSynth_SetVolume(volume);
    }
    int fill(uint8_t* silence, int length) override {
        // The synthesiser counts in frames, not bytes. With a device buffer of 16384 bytes for
        // 4096 samples a frame has 4 bytes, so a length of 8192 asks for 2048 frames. The result
        // is 0 even without the synthesiser: the buffer then keeps the silence it came with.
        const int frameSize = static_cast<int>(mixer.device.size / mixer.device.samples);
        if (mixer.midiAvailable) MidiSynth_PlaySome(silence, length / frameSize);
        return 0;
    }

private:
    SynthSong* const song;
};

// The decoder's own memory is taken first: once the stream has taken the source over, nothing may fail.
template <class Decoder>
std::unique_ptr<MusicDecoder> load(SDL_RWops* source, bool freeSource) {
    auto decoder = std::make_unique<Decoder>(source, freeSource);
    // A decoder that didn't load is destroyed on return, so its destructor hands a null stream or
    // song to the library.
    return decoder->isLoaded() ? std::move(decoder) : nullptr;
}

}  // namespace

std::unique_ptr<MusicDecoder> MusicDecoder::create(MixMusicType type, SDL_RWops* source, bool freeSource) {
    switch (type) {
        case MUS_OGG:
            return load<OggMusic>(source, freeSource);
        case MUS_WAV:
            return load<WavMusic>(source, freeSource);
        case MUS_MIDI:
            return load<MidiMusic>(source, freeSource);
        // FLAC, MP3 and module files, which the detection can name, end here too.
        default:
            SDL_SetError("Unrecognized music format");
            return nullptr;
    }
}
