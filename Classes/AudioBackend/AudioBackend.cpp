/*
 * Operations that reach the mixer have two halves: a public method checks that it is on the main
 * thread and queues a task, and its counterpart ending in Thread does the work on the background
 * thread. The tables of channels and sounds belong to that thread alone and so need no lock. The
 * device's thread shares just finishedChannels, under a mutex: its callback notes a channel
 * number, and the repeating updateChannelsThread collects it. Stopped sounds and ended ones both
 * leave through freeChannelThread, which tells them apart by a flag. initThread has to be the
 * first task, since it makes the channels that the others search.
 */
#include "AudioBackend/AudioBackend.h"

#include <SDL.h>

#include <algorithm>
#include <set>

#include "Mixer/Mixer.h"
#include "QK/Debug/QKLog.h"
#include "QK/ThreadManager/Mutex.h"
#include "QK/ThreadManager/ThreadManager.h"

// A macro and not a function, so that __func__ names the method that makes the check. The argument
// is the name of a ThreadManager method without its brackets.
#define CHECK_THREAD(check) \
    QK_ASSERT(ThreadManager::instance()->check(), "executing '" << __func__ << "' at wrong thread")

namespace {

constexpr int deviceRate = 44100;
constexpr int deviceChannels = 2;
// At 44100 frames a second, 512 frames are about 11.6 ms of sound for each buffer.
constexpr int deviceBufferFrames = 512;
constexpr int mixerChannels = 24;

// Raised before use, so the first sound gets 1 and 0 is left to the empty AudioChannel.
int lastAudioId = 0;  // the main thread's

// Channels whose stream has ended by itself. The device's thread adds to them with the device locked, so never call the
// mixer while holding this mutex. Neither is ever destroyed: the device plays until the process is gone.
Mutex& finishedChannelsMutex = *new Mutex(false);
std::set<int>& finishedChannels = *new std::set<int>;

// Runs inside the mixer's callback, so it does no more than note the number. Freeing the stream
// and telling the main thread wait for updateChannelsThread.
void queueChannelFinish(int channel) {
    QKScopedMutexLock lock(finishedChannelsMutex);
    finishedChannels.insert(channel);
}

void soundFinishCallback(void*, _Mix_Music*, int channel) { queueChannelFinish(channel); }

// An end that is still queued would otherwise be taken for that of the channel's next sound.
void freeStream(_Mix_Music* stream, int channel) {
    // The stream goes before the mutex is taken, as the mixer may not be called under it. Erasing
    // comes last, so that an end reported up to then is dropped too.
    Mix_FreeMusic(stream);
    QKScopedMutexLock lock(finishedChannelsMutex);
    finishedChannels.erase(channel);
}

// Maps 1 to 128 and 0.5 to 64; a volume of 2 is clamped to 128 first. The cast cuts off the
// fraction, so 0.3 gives 38.
int toMixerVolume(float volume) { return static_cast<int>(std::clamp(volume, -1.f, 1.f) * 128.0); }

}  // namespace

AudioBackend* AudioBackend::create() {
    return engine::createAutoreleased<AudioBackend>([](AudioBackend*) { return true; });  // the engine calls init()
}

AudioBackend::AudioBackend() { QK_LOG("UNKNOWN", "INIT AUDIO ENGINE!"); }

AudioBackend::~AudioBackend() { Mix_CloseAudio(); }

// --- the main thread

template <class Parameter>
void AudioBackend::queue(void (AudioBackend::*work)(Task*, Parameter), Parameter parameter) {
    // The parameter is taken by value and moved on, so the task has its own strings and callbacks
    // and doesn't depend on what the caller does with his afterwards.
    ThreadManager::instance()->addTask(TaskCreate::create(this, work, nullptr, std::move(parameter)));
}

// True means only that the set-up was queued. A failure shows up later, in initThread, and can't
// be told to the caller.
bool AudioBackend::init() {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::initThread, VoidStruct());
    return true;
}

int AudioBackend::play2d(const std::string& filePath, bool loop, float volume) {
    if (const char* driver = SDL_GetCurrentAudioDriver()) {
        QK_LOG("SFX", "Audio subsystem initialized; driver = " << driver);
    } else {
        QK_LOG("SFX", "Audio subsystem not initialized.");
    }
    CHECK_THREAD(checkIsMainThread);
    // The id is given here and not by the task, so the caller can use it at once: a setVolume or
    // stop that follows is queued behind the play task and finds the sound.
    const int audioId = ++lastAudioId;
    queue(&AudioBackend::play2dThread, P2ds{filePath, loop, volume, audioId});
    engine::AudioEngine::info(audioId).state = engine::AudioInfo::playing;
    return audioId;
}

void AudioBackend::setVolume(int audioId, float volume) {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::setVolumeThread, std::pair(audioId, volume));
}

void AudioBackend::pause(int audioId) {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::pauseThread, audioId);
}

void AudioBackend::resume(int audioId) {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::resumeThread, audioId);
}

void AudioBackend::stop(int audioId) {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::stopThread, audioId);
}

void AudioBackend::stopAll() {
    CHECK_THREAD(checkIsMainThread);
    // The task ignores the value. It must be a float all the same: queue() deduces Parameter from
    // the method and from the argument, and an int would not match.
    queue(&AudioBackend::stopAllThread, 0.f);
}

void AudioBackend::setFinishCallback(int audioId, const FinishCallback& callback) {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::setFinishCallbackThread, Fcthread{audioId, callback});
}

void AudioBackend::resetFinishCallback(int audioId) {
    CHECK_THREAD(checkIsMainThread);
    queue(&AudioBackend::resetFinishCallbackThread, audioId);
}

void AudioBackend::preload(const std::string&, std::function<void(bool)> callback) {
    CHECK_THREAD(checkIsMainThread);
    // Answers false before it returns, so the caller must be ready for his callback inside this
    // call.
    if (callback) callback(false);
}

void AudioBackend::setLoop(int, bool) {
    CHECK_THREAD(checkIsMainThread);
    QK_ASSERT(false, "AudioBackend::setLoop not implemented!");
}

float AudioBackend::getDuration(int) {
    CHECK_THREAD(checkIsMainThread);
    QK_ASSERT(false, "AudioBackend::getDuration not implemented!");
    return 0;
}

float AudioBackend::getCurrentTime(int) {
    CHECK_THREAD(checkIsMainThread);
    QK_ASSERT(false, "AudioBackend::getCurrentTime not implemented!");
    return 0;
}

bool AudioBackend::setCurrentTime(int, float) {
    CHECK_THREAD(checkIsMainThread);
    QK_ASSERT(false, "AudioBackend::setCurrentTime not implemented!");
    return false;
}

// --- the background thread

void AudioBackend::initThread(Task*, VoidStruct) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::init");
    SDL_SetMainReady();
    const bool initialised = SDL_Init(SDL_INIT_AUDIO) == 0;
    QK_ASSERT(initialised, "SDL_Init failed: " << SDL_GetError());
    // After an early return channels stays empty and no update task exists. Each later play
    // request then finds no free channel, is put into unplacedSounds and has no end reported.
    if (!initialised) return;

    const bool opened = Mix_OpenAudio(deviceRate, AUDIO_S16LSB, deviceChannels, deviceBufferFrames) == 0;
    QK_ASSERT(opened, "Mix_OpenAudio failed: " << SDL_GetError());
    if (!opened) return;

    const int count = Mix_AllocateChannels(mixerChannels);
    QK_ASSERT(count > 0, "Mix_AllocateChannels failed: " << SDL_GetError());
    if (count <= 0) return;
    QK_LOG("SFX", "Allocated " << count << " audio channels.");
    // Sized by what the mixer granted, not by what was asked for, so that each index here is a
    // valid channel number there.
    channels.resize(count);

    // Set before the first sound can start, since play tasks run after this one. Without the hook,
    // channels of ended sounds would never become free again.
    Mix_HookMusicFinishedCh(nullptr, soundFinishCallback);
    Task* update = TaskCreate::create(this, &AudioBackend::updateChannelsThread, nullptr, 0.f);
    // Makes the task repeat, so that finished channels are collected for as long as the process
    // runs.
    update->setInfinitTask(true);
    ThreadManager::instance()->addTask(update);
}

void AudioBackend::play2dThread(Task* task, P2ds request) {
    CHECK_THREAD(checkIsBackgroundThread);
    // A channel counts as free while its stream is null. The lowest free number wins: with 0 and 2
    // taken, the sound goes to 1.
    const auto free =
        std::find_if(channels.begin(), channels.end(), [](const AudioChannel& channel) { return !channel.stream; });
    QK_ASSERT(free != channels.end(), "No free audio channels");
    if (free == channels.end()) {
        // Kept with its id and path, so that a finish callback set later still finds it through
        // soundOf() and the next update can report its end.
        unplacedSounds[request.audioId] = {request.audioId, nullptr, request.filePath, nullptr};
        return;
    }
    const int channel = static_cast<int>(free - channels.begin());

    _Mix_Music* stream = Mix_LoadMUS(request.filePath.c_str());
    QK_ASSERT(stream, "Mix_LoadMUS failed: " << SDL_GetError());

    // A stream starts at full volume. Not one buffer may be mixed before it has its own, or a fade-in clicks.
    SDL_LockAudio();
    // A looping sound asks for -1 repeats, any other for 0.
    const bool started = Mix_PlayMusicCh(stream, request.loop ? -1 : 0, channel) >= 0;
    if (started) Mix_VolumeMusicCh(toMixerVolume(request.volume), channel);
    SDL_UnlockAudio();
    QK_ASSERT(started, "Mix_PlayMusicCh failed audioId: " << request.audioId << ", channelId: " << channel
                                                          << ", error: " << SDL_GetError());
    // The entry in channels has not been written yet, so the channel stays free. The id is in
    // neither table, and later calls with it find no sound.
    if (!started) return freeStream(stream, channel);

    // Must come before the call of setVolumeThread below, which looks the channel up by this id.
    channelById[request.audioId] = channel;
    QK_LOG("SFX", "AudioBackend::play2d audioId: " << request.audioId << ", channelId: " << channel
                                                   << ", loop: " << (request.loop ? "true" : "false")
                                                   << ", filePath: " << request.filePath);
    *free = {request.audioId, stream, request.filePath, nullptr};
    setVolumeThread(task, {request.audioId, request.volume});
}

void AudioBackend::setVolumeThread(Task*, std::pair<int, float> idAndVolume) {
    CHECK_THREAD(checkIsBackgroundThread);
    const auto [audioId, volume] = idAndVolume;
    QK_LOG("SFX", "AudioBackend::setVolume audioId: " << audioId << ", volume: " << volume);
    // A sound that has ended or waits in unplacedSounds has no channel, and the call then does
    // nothing. The same goes for pausing.
    if (const int channel = channelOf(audioId); channel >= 0) Mix_VolumeMusicCh(toMixerVolume(volume), channel);
}

void AudioBackend::pauseThread(Task*, int audioId) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::pause audioId: " << audioId);
    if (const int channel = channelOf(audioId); channel >= 0) Mix_Pause(channel);
}

void AudioBackend::resumeThread(Task*, int audioId) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::resume audioId: " << audioId);
    // Unlike pausing, resuming an unknown id is an assertion. A sound in unplacedSounds is known
    // but has no channel, so nothing is resumed.
    QK_ASSERT(soundOf(audioId), "Invalid audioId: " << audioId);
    if (const int channel = channelOf(audioId); channel >= 0) Mix_Resume(channel);
}

void AudioBackend::stopThread(Task* task, int audioId) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::stop audioId: " << audioId);
    // A sound stopped before the next update must not be reported as ended, so it is forgotten
    // here.
    unplacedSounds.erase(audioId);
    const int channel = channelOf(audioId);
    if (channel < 0) return;
    Mix_HaltMusicCh(channels[channel].stream);
    // The flag true means stopped by request: the channel is freed, but neither the finish
    // callback nor the engine's remove() is called.
    freeChannelThread(task, {channel, true});
}

void AudioBackend::stopAllThread(Task* task, float) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::stopAll");
    // As in stopThread, the waiting sounds go without a report.
    unplacedSounds.clear();
    for (int channel = 0; channel < static_cast<int>(channels.size()); ++channel) {
        Mix_HaltMusicCh(channels[channel].stream);
        freeChannelThread(task, {channel, true});
    }
}

void AudioBackend::setFinishCallbackThread(Task*, Fcthread request) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::setFinishCallback " << request.audioId);
    // Finds waiting sounds as well as playing ones. For a sound that has already been freed it
    // gives null, and the callback is dropped after the assertion.
    AudioChannel* sound = soundOf(request.audioId);
    QK_ASSERT(sound, "Invalid audioId: " << request.audioId);
    if (sound) sound->finishCallback = std::move(request.callback);
}

void AudioBackend::resetFinishCallbackThread(Task*, int audioId) {
    CHECK_THREAD(checkIsBackgroundThread);
    QK_LOG("SFX", "AudioBackend::resetFinishCallback " << audioId);
    AudioChannel* sound = soundOf(audioId);
    QK_ASSERT(sound, "Invalid audioId: " << audioId);
    if (sound) sound->finishCallback = nullptr;
}

void AudioBackend::updateChannelsThread(Task* task, float) {
    CHECK_THREAD(checkIsBackgroundThread);
    std::set<int> finished;
    {
        QKScopedMutexLock lock(finishedChannelsMutex);
        // Takes the whole set and leaves an empty one, so the mutex is held only for a moment. It
        // has to be released before the loop, as freeChannelThread calls the mixer and takes the
        // same mutex in freeStream.
        finished.swap(finishedChannels);
    }
    for (const int channel : finished) freeChannelThread(task, {channel, false});
    // The table is emptied before the reports go out, so each waiting sound is reported once. The
    // map is ordered by id, so they go out in the order in which they were asked for.
    for (const auto& unplaced : std::exchange(unplacedSounds, {})) reportEnd(unplaced.second);
}

void AudioBackend::freeChannelThread(Task*, std::pair<int, bool> channelAndStopped) {
    CHECK_THREAD(checkIsBackgroundThread);
    const auto [number, stopped] = channelAndStopped;
    // stopAllThread passes every channel, also the free ones, and those end here.
    if (!channels[number].stream) return;
    // Moves the sound out and leaves a free entry in one step. The local copy still has the id,
    // path, callback and stream that the steps below need.
    const AudioChannel channel = std::exchange(channels[number], {});
    QK_LOG("SFX", "Free channel audioId: " << channel.audioId << ", channelId: " << number
                                           << ", filePath: " << channel.filePath);
    // Only a sound that ended by itself is reported. Take channel 3 with id 7: its end arrives
    // with false and is reported, while stop(7) arrives with true and stays silent.
    if (!stopped) reportEnd(channel);
    channelById.erase(channel.audioId);
    freeStream(channel.stream, number);
}

void AudioBackend::reportEnd(const AudioChannel& sound) {
    // The callback comes first: it may still ask the engine about the sound.
    ThreadManager::instance()->performInMainThread([sound] {
        // Works on a copy of the sound, as its channel may have a new one by now. The copied
        // stream pointer must not be used here: the background thread frees the stream without
        // waiting for this call.
        if (sound.finishCallback) sound.finishCallback(sound.audioId, sound.filePath);
        // Done without a finish callback too, so the engine forgets each sound that is reported.
        engine::AudioEngine::remove(sound.audioId);
    });
}

int AudioBackend::channelOf(int audioId) const {
    // Searched with find(), since operator[] would add an unknown id with channel 0.
    const auto found = channelById.find(audioId);
    return found == channelById.end() ? -1 : found->second;
}

// The pointer leads into channels or unplacedSounds, so it must not be kept beyond the running
// task: the entry may be emptied or erased by the next one.
AudioBackend::AudioChannel* AudioBackend::soundOf(int audioId) {
    if (const int channel = channelOf(audioId); channel >= 0) return &channels[channel];
    const auto unplaced = unplacedSounds.find(audioId);
    return unplaced == unplacedSounds.end() ? nullptr : &unplaced->second;
}
