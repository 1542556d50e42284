#pragma once

#include <functional>
#include <map>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Audio.h"

class Task;
struct _Mix_Music;

// Plays the engine's sounds, each as a stream on a mixer channel of its own. The main thread never loads, decodes or
// waits: every operation is a task for the background thread, and they run in the order in which they were asked for.
// The end of a sound travels back, from the device's thread over the background thread to the main one.
//
// The engine makes it for the first sound and keeps it for good, as it must: one of its tasks never ends.
//     engine::hooks().createAudioBackend = AudioBackend::create;
class AudioBackend : public engine::AudioBackendInterface, public QKCallableProtocol {
public:
    using FinishCallback = std::function<void(int audioId, const std::string& filePath)>;

    static AudioBackend* create();  // autoreleased
    AudioBackend();
    ~AudioBackend() override;

    bool init() override;
    // Gives an id at once. If the sound then can't be played, that is an assertion, and the id never finishes; but a
    // sound that finds no free channel has finished.
    int play2d(const std::string& filePath, bool loop, float volume) override;
    void setVolume(int audioId, float volume) override;
    void pause(int audioId) override;
    void resume(int audioId) override;
    void stop(int audioId) override;
    void stopAll() override;
    void setFinishCallback(int audioId, const FinishCallback& callback) override;
    void resetFinishCallback(int audioId) override;
    void preload(const std::string& filePath, std::function<void(bool)> callback) override;  // loads nothing

    // Not supported: each is an assertion.
    void setLoop(int audioId, bool loop) override;
    float getDuration(int audioId) override;
    float getCurrentTime(int audioId) override;
    bool setCurrentTime(int audioId, float seconds) override;

private:
    struct AudioChannel {
        int audioId = 0;
        _Mix_Music* stream = nullptr;  // ours; null while the channel is free
        std::string filePath;
        FinishCallback finishCallback;
    };
    struct P2ds {
        std::string filePath;
        bool loop;
        float volume;
        int audioId;
    };
    struct Fcthread {
        int audioId;
        FinishCallback callback;
    };
    struct VoidStruct {};

    template <class Parameter>
    void queue(void (AudioBackend::*work)(Task*, Parameter), Parameter parameter);

    // The background thread's part. It alone touches the members below.
    void initThread(Task*, VoidStruct);
    void play2dThread(Task* task, P2ds request);
    void setVolumeThread(Task*, std::pair<int, float> idAndVolume);
    void pauseThread(Task*, int audioId);
    void resumeThread(Task*, int audioId);
    void stopThread(Task* task, int audioId);
    void stopAllThread(Task* task, float);
    void setFinishCallbackThread(Task*, Fcthread request);
    void resetFinishCallbackThread(Task*, int audioId);
    void updateChannelsThread(Task* task, float);
    void freeChannelThread(Task*, std::pair<int, bool> channelAndStopped);
    void reportEnd(const AudioChannel& sound);
    int channelOf(int audioId) const;    // -1 when it does not play
    AudioChannel* soundOf(int audioId);  // null when it neither plays nor waits for its end to be reported

    std::vector<AudioChannel> channels;        // as the mixer numbers them; none when the set-up has failed
    std::unordered_map<int, int> channelById;  // of the sounds that play
    // By id: those that found no free channel. They end with the next update, when they have their finish callbacks.
    // Without a device there is none, or music would begin again in every frame.
    std::map<int, AudioChannel> unplacedSounds;
};
