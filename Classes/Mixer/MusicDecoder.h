#pragma once

#include <cstdint>
#include <memory>

#include "Mixer/Mixer.h"

// What the mixer asks of a stream, whatever its kind. Used with the device locked.
class MusicDecoder {
public:
    // Null with the error set; the source is then still the caller's, whatever freeSource says.
    static std::unique_ptr<MusicDecoder> create(MixMusicType type, SDL_RWops* source, bool freeSource);
    virtual ~MusicDecoder() = default;

    virtual int getDurationMs() const = 0;
    virtual void start() = 0;
    virtual void stop() = 0;
    virtual bool isActive() const = 0;
    virtual void setVolume(int volume) = 0;
    virtual int fill(uint8_t* silence, int length) = 0;  // gives the bytes that stayed unfilled

    virtual bool seek(double /*seconds*/) { return false; }  // false: this kind can't
    virtual double getPosition() { return -1; }
};
