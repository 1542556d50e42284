#pragma once

#include <functional>
#include <string>
#include <unordered_map>

#include "engine/Base.h"

namespace engine {

struct AudioInfo {
    enum State { initializing, playing, paused } state = initializing;
    std::string path;
    bool loop = false;
    float volume = 1;
    float duration = -1;  // seconds; -1: not available
};

// What plays the sounds: the game's own, made by hooks().createAudioBackend for the first sound and kept for good. The
// operations mean what they mean in AudioEngine; ids are chosen here.
class AudioBackendInterface : public RefCounted {
public:
    virtual bool init() = 0;
    virtual int play2d(const std::string& path, bool loop, float volume) = 0;
    virtual void setVolume(int id, float volume) = 0;
    virtual void setLoop(int id, bool loop) = 0;
    virtual void pause(int id) = 0;
    virtual void resume(int id) = 0;
    virtual void stop(int id) = 0;
    virtual void stopAll() = 0;
    virtual float getDuration(int id) = 0;
    virtual float getCurrentTime(int id) = 0;
    virtual bool setCurrentTime(int id, float seconds) = 0;
    virtual void setFinishCallback(int id, const std::function<void(int, const std::string&)>& callback) = 0;
    virtual void resetFinishCallback(int id) = 0;
    virtual void preload(const std::string& path, std::function<void(bool)> callback) = 0;
};

// The sounds that play, by id. Calls with an unknown id do nothing.
class AudioEngine {
public:
    static int play2d(const std::string& file, bool loop = false, float volume = 1);  // -1: missing, or no back end
    static void setVolume(int id, float volume);
    static float getVolume(int id);  // the last one set
    static void setLoop(int id, bool loop);
    static void pause(int id);
    static void resume(int id);
    static void pauseAll();
    static void resumeAll();
    static void stop(int id);  // without a finish callback
    static void stopAll();
    static float getDuration(int id);
    static float getCurrentTime(int id);
    static bool setCurrentTime(int id, float seconds);
    static void setFinishCallback(int id, const std::function<void(int, const std::string&)>& callback);
    static void resetFinishCallback(int id);
    static void preload(const std::string& file, std::function<void(bool)> callback);

    // For the back end: the entry of a sound, made when missing, and its end.
    static AudioInfo& info(int id);
    static void remove(int id);

    AudioEngine() = delete;
};

}  // namespace engine
