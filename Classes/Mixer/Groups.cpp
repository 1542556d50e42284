// Channels that share a tag.

#include <algorithm>
#include <functional>

#include "Mixer/MixerState.h"

namespace {

constexpr int anyTag = -1;

// The numbers are a snapshot in rising order. The lock ends with the call, so whoever needs them
// to stay valid must hold it too.
std::vector<int> membersOf(int tag) {
    const DeviceLock lock;
    std::vector<int> members;
    for (int number = 0; number < mixer.channelCount(); ++number) {
        if (tag == anyTag || mixer.channels[number].tag == tag) members.push_back(number);
    }
    return members;
}

// The playing sample whose start is at least as good as the limit and as all others.
template <class AtLeastAsGood>
int findByStartTime(int tag, uint32_t best, AtLeastAsGood atLeastAsGood) {
    const DeviceLock lock;
    int found = -1;
    for (const int number : membersOf(tag)) {
        const MixChannel& channel = mixer.channels[number];
        if (channel.holdsMusic || channel.playing <= 0 || !atLeastAsGood(channel.chunk.startTime, best)) continue;
        // The limit tightens with each hit. For the oldest, starts at 300, 100 and 200 with the
        // time at 500 lead to 300, then 100, and 200 is refused. On equal starts the higher
        // channel wins, as both comparisons admit equality.
        best = channel.chunk.startTime;
        found = number;
    }
    return found;
}

}  // namespace

int Mix_GroupChannel(int channel, int tag) { return Mix_GroupChannels(channel, channel, tag); }

int Mix_GroupChannels(int from, int to, int tag) {
    const DeviceLock lock;
    int tagged = 0;
    // The range is cut to existing channels and only those are counted: 6 to 20 with 8 channels
    // tags two.
    for (int number = std::max(from, 0); number <= to && number < mixer.channelCount(); ++number, ++tagged) {
        mixer.channels[number].tag = tag;
    }
    return tagged;
}

int Mix_GroupAvailable(int tag) {
    const DeviceLock lock;
    for (const int number : membersOf(tag)) {
        // The lowest free channel wins; -1 means that all are busy or that none has the tag.
        if (mixer.channels[number].playing <= 0) return number;
    }
    return -1;
}

int Mix_GroupCount(int tag) { return static_cast<int>(membersOf(tag).size()); }
int Mix_GroupOldest(int tag) { return findByStartTime(tag, mixer.now(), std::less_equal<>()); }
int Mix_GroupNewer(int tag) { return findByStartTime(tag, 0, std::greater_equal<>()); }

int Mix_HaltGroup(int tag) {
    // The lock has been let go by now, so each channel is halted under whatever lock that call
    // takes itself.
    for (const int number : membersOf(tag)) Mix_HaltChannel(number);
    return 0;
}

int Mix_FadeOutGroup(int tag, int ms) {
    int fading = 0;
    for (const int number : membersOf(tag)) fading += Mix_FadeOutChannel(number, ms);
    return fading;
}
