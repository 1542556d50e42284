/*
 * Keeps a record of each sound by id and forwards playback to a single back end, which is started
 * by the first play2d or preload whose file is found. Calls on one sound look it up with find
 * first, so an id without a record, or any id while there is no back end, gets a default result
 * and reaches nothing. Pausing and resuming go through setState, which compares the recorded state
 * before it acts.
 */
#include "engine/Audio.h"

#include <algorithm>
#include <vector>

#include "engine/Files.h"

namespace engine {

namespace {

// Sounds that the back end could not load stay here until they are stopped, so there may be any number of them.
std::unordered_map<int, AudioInfo>& sounds() {
    // Allocated once and never deleted, so code that runs during static destruction can still use
    // the table.
    static auto& table = *new std::unordered_map<int, AudioInfo>;
    return table;
}

RefPtr<AudioBackendInterface>& backend() {
    static auto& pointer = *new RefPtr<AudioBackendInterface>;
    return pointer;
}

AudioBackendInterface* startedBackend() {
    if (!backend()) {
        const RefPtr<AudioBackendInterface> created(hooks().createAudioBackend());
        // Stored only once init succeeds, so after a failure the next play2d or preload asks the
        // hook again.
        if (created && created->init()) backend() = created;
    }
    return backend();
}

AudioInfo* find(int id) {  // also null while there is no back end to forward to
    const auto found = sounds().find(id);
    return found == sounds().end() || !backend() ? nullptr : &found->second;
}

void setState(int id, AudioInfo::State from, AudioInfo::State to) {
    AudioInfo* sound = find(id);
    // Pausing twice therefore reaches the back end once, and a sound that is still initializing is
    // neither paused nor resumed.
    if (!sound || sound->state != from) return;
    // Written before the call below, because the back end may remove the entry and leave this
    // pointer dangling.
    sound->state = to;
    to == AudioInfo::paused ? backend()->pause(id) : backend()->resume(id);
}

void setAllStates(AudioInfo::State from, AudioInfo::State to) {
    std::vector<int> ids;  // the back end may remove some
    for (const auto& sound : sounds()) ids.push_back(sound.first);
    // The hash table has no dependable order; sorted, the calls go out by ascending id.
    std::sort(ids.begin(), ids.end());
    for (const int id : ids) setState(id, from, to);
}

}  // namespace

int AudioEngine::play2d(const std::string& file, bool loop, float volume) {
    const std::string path = FileUtils::getInstance()->fullPathForFilename(file);
    if (path.empty() || !startedBackend()) return -1;
    const int id = backend()->play2d(path, loop, volume);
    if (id == -1) return -1;
    // Makes the entry unless the back end already did. The state is left alone, so a new entry
    // stays initializing until something else changes it.
    AudioInfo& sound = info(id);
    sound.path = path;
    sound.loop = loop;
    sound.volume = volume;
    return id;
}

void AudioEngine::setVolume(int id, float volume) {
    AudioInfo* sound = find(id);
    if (!sound) return;
    sound->volume = volume;
    backend()->setVolume(id, volume);
}

float AudioEngine::getVolume(int id) {
    const AudioInfo* sound = find(id);
    return sound ? sound->volume : 0;
}

void AudioEngine::setLoop(int id, bool loop) {
    AudioInfo* sound = find(id);
    if (!sound) return;
    sound->loop = loop;
    backend()->setLoop(id, loop);
}

void AudioEngine::pause(int id) { setState(id, AudioInfo::playing, AudioInfo::paused); }
void AudioEngine::resume(int id) { setState(id, AudioInfo::paused, AudioInfo::playing); }
void AudioEngine::pauseAll() { setAllStates(AudioInfo::playing, AudioInfo::paused); }
void AudioEngine::resumeAll() { setAllStates(AudioInfo::paused, AudioInfo::playing); }

void AudioEngine::stop(int id) {
    if (!find(id)) return;
    backend()->stop(id);
    // Erasing an absent id does nothing, so the back end may already have removed the entry.
    remove(id);
}

void AudioEngine::stopAll() {
    if (!backend()) return;
    backend()->stopAll();
    sounds().clear();
}

float AudioEngine::getDuration(int id) {
    AudioInfo* sound = find(id);
    if (!sound) return -1;
    // Below 0 means not known yet: the back end is asked on each call until it gives 0 or more,
    // and that value is kept.
    if (sound->duration < 0) sound->duration = backend()->getDuration(id);
    return sound->duration;
}

float AudioEngine::getCurrentTime(int id) { return find(id) ? backend()->getCurrentTime(id) : 0; }

bool AudioEngine::setCurrentTime(int id, float seconds) { return find(id) && backend()->setCurrentTime(id, seconds); }

void AudioEngine::setFinishCallback(int id, const std::function<void(int, const std::string&)>& callback) {
    if (find(id)) backend()->setFinishCallback(id, callback);
}

void AudioEngine::resetFinishCallback(int id) {
    if (find(id)) backend()->resetFinishCallback(id);
}

void AudioEngine::preload(const std::string& file, std::function<void(bool)> callback) {
    const std::string path = FileUtils::getInstance()->fullPathForFilename(file);
    if (!path.empty() && startedBackend()) return backend()->preload(path, std::move(callback));
    if (callback) callback(false);
}

AudioInfo& AudioEngine::info(int id) { return sounds()[id]; }
void AudioEngine::remove(int id) { sounds().erase(id); }

}  // namespace engine
