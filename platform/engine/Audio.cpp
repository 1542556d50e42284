#include "engine/Audio.h"

namespace engine {

int AudioEngine::play2d(const std::string&, bool, float) { return -1; }
void AudioEngine::setVolume(int, float) {}
float AudioEngine::getVolume(int) { return 0; }
void AudioEngine::setLoop(int, bool) {}
void AudioEngine::pause(int) {}
void AudioEngine::resume(int) {}
void AudioEngine::pauseAll() {}
void AudioEngine::resumeAll() {}
void AudioEngine::stop(int) {}
void AudioEngine::stopAll() {}
float AudioEngine::getDuration(int) { return -1; }
float AudioEngine::getCurrentTime(int) { return 0; }
bool AudioEngine::setCurrentTime(int, float) { return false; }
void AudioEngine::setFinishCallback(int, const std::function<void(int, const std::string&)>&) {}
void AudioEngine::resetFinishCallback(int) {}
void AudioEngine::preload(const std::string&, std::function<void(bool)>) {}
AudioInfo& AudioEngine::info(int) {
    static AudioInfo none;
    return none;
}
void AudioEngine::remove(int) {}

}  // namespace engine
