/*
 * Plays sounds of known content through the mixer and checks the samples that come out and the
 * hooks that were called on the way. The fixture opens a device that stands still, replaces the
 * mixer's clock by clockMs and lets the hooks add their lines to heard. A test then starts a
 * channel, moves the clock where time matters, asks mix for buffers of 512 frames and compares.
 * Many sounds are flat at 16,384, half of full scale, so that a volume or a gap shows in a single
 * value.
 */
#include <gtest/gtest.h>

#include <random>

#include "Mixer/Decoders/AddSound.h"
#include "Mixer/Decoders/SampleLoaders.h"
#include "Mixer/MixerByHand.h"

namespace {

// The clock and the list are at namespace scope because the lambdas that use them capture nothing.
uint32_t clockMs = 0;
std::vector<std::string> heard;  // by the hooks
using Heard = std::vector<std::string>;

class MixerTest : public testing::Test, protected MixerByHand {
protected:
    MixerTest() {
        mixer.now = [] { return clockMs; };
        Mix_ChannelFinished(nullptr, [](void*, int channel) { heard.push_back("sample " + std::to_string(channel)); });
        Mix_HookMusicFinishedCh(nullptr,
                                [](void*, _Mix_Music*, int at) { heard.push_back("end " + std::to_string(at)); });
        Mix_HookMusicLoopingCh([](_Mix_Music*, int) { heard.push_back("again"); });
        Mix_HookMusicFinished([] { heard.push_back("classic"); });
    }

    // So many frames of the value 16,384.
    const std::string& flatWav(int frames) {
        std::string data;
        for (int i = 0; i < 2 * frames; ++i) data += little(16384, 2);
        // Bytes 8 to 39 of the tone's header, from "WAVE" to "data", are borrowed; only the two
        // sizes around them depend on the frames. The sound starts at byte 44, and the first size
        // leaves out the 8 bytes before "WAVE", hence 36.
        return wav = "RIFF" + little(36 + 4 * frames, 4) + toneFile("44100-2-16.wav").substr(8, 32) +
                     little(4 * frames, 4) + data;
    }
    // The stream goes on reading from wav, so the next call of flatWav changes the bytes under it.
    // A sample is read whole while it loads and does not mind.
    Music flatMusic(int frames) { return Music(Mix_LoadMUS_RW(sourceOf(flatWav(frames)), true)); }
    Sample flatSample(int frames) { return Sample(Mix_LoadWAV_RW(sourceOf(flatWav(frames)), true)); }

    std::string wav;
};

// An Ogg page with the checksum that belongs to its bytes.
std::string sealed(std::string page) {
    // The checksum is taken with its own four bytes at zero.
    page.replace(22, 4, little(0, 4));
    uint32_t sum = 0;
    for (const char byte : page) {
        // By way of uint8_t, as a negative char would spread its sign over the upper bits. The
        // byte enters at the top, and each 1 that leaves there mixes in the polynomial.
        sum ^= uint32_t{static_cast<uint8_t>(byte)} << 24;
        for (int bit = 0; bit < 8; ++bit) sum = sum << 1 ^ (sum >> 31 ? 0x04C11DB7 : 0);
    }
    return page.replace(22, 4, little(sum, 4));
}

}  // namespace

TEST(AddSound, RoundsAndClipsLikeTheLibrary) {
    std::minstd_rand random;
    for (const int volume : {0, 1, 77, 128}) {
        // 501 values, an odd number, so a loop that takes several at once has a remainder to
        // handle as well.
        std::vector<uint8_t> sound(1002), ours(1002);
        // std::ref lets both calls draw on one generator; copies of it would make the two sounds
        // equal. The seed is fixed, so a failure repeats itself.
        std::generate(sound.begin(), sound.end(), std::ref(random));
        std::generate(ours.begin(), ours.end(), std::ref(random));
        std::vector<uint8_t> theirs = ours;
        addSound(ours.data(), sound.data(), AUDIO_S16SYS, 1002, volume);
        SDL_MixAudioFormat(theirs.data(), sound.data(), AUDIO_S16SYS, 1002, volume);
        EXPECT_EQ(ours, theirs) << volume;
    }
}

TEST_F(MixerTest, CountsOpensOfTheSameFormat) {
    // Only the rate and the buffer size differ, so the device stays at 44,100 and counts a second
    // open. The mono open further down differs in its channels: it takes effect, and the count is
    // back at 1.
    EXPECT_EQ(Mix_OpenAudio(22050, AUDIO_S16LSB, 2, 64), 0);
    int rate = 0, channels = 0;
    EXPECT_EQ(Mix_QuerySpec(&rate, nullptr, nullptr), 2);
    EXPECT_EQ(rate, 44100);
    EXPECT_EQ(Mix_OpenAudio(22050, AUDIO_S16LSB, 1, 64), 0);
    EXPECT_EQ(Mix_QuerySpec(&rate, nullptr, &channels), 1);
    EXPECT_EQ(channels, 1);
    EXPECT_EQ(Mix_CloseAudio(), 0);
    EXPECT_EQ(Mix_PlayMusic(nullptr, 1), -1);
    EXPECT_STREQ(SDL_GetError(), "Audio device hasn't been opened");
}

TEST_F(MixerTest, LoopsASampleFromWhereItStartedAndReportsOneEnd) {
    const Sample sample = flatSample(541);
    // 10 ms are 441 frames, which leaves 100 of the 541. Two loops make three passes, each from
    // frame 441 and not from 0, hence 300.
    EXPECT_EQ(Mix_PlayChannelTimed(-1, sample.get(), 2, 0, 10), 0);  // 441 frames in
    EXPECT_EQ(mix(2).length(), 300);
    EXPECT_EQ(heard, Heard{"sample 0"});

    Mix_ReserveChannels(3);
    // Channels 0 to 2 are reserved, so -1 finds 3. 13 ms are 573 frames, more than the 541, and
    // the sample plays from its beginning.
    EXPECT_EQ(Mix_PlayChannelTimed(-1, sample.get(), 0, 0, 13), 3);  // beyond its end
    EXPECT_EQ(mix(2).length(), 541);

    uint8_t three[3] = {};
    // A frame has 4 bytes, so these 3 hold none.
    EXPECT_EQ(Mix_PlayChannelTimed(0, Sample(Mix_QuickLoad_RAW(three, 3)).get(), 0, 0, 0), -1);
    EXPECT_STREQ(SDL_GetError(), "Tried to play a chunk with a bad frame");
}

TEST_F(MixerTest, MovesAboutInASample) {
    Sample sample = flatSample(22150);
    Mix_PlayChannelTimed(1, sample.get(), 0, 0, 0);
    // Both calls return the position before them. 500 ms are 22,050 frames and leave 100 of the
    // 22,150; 600 ms would be 26,460, so the second call changes nothing.
    EXPECT_EQ(Mix_SetPlayPosition(1, 500), 0);
    EXPECT_EQ(Mix_SetPlayPosition(1, 600), 500);
    EXPECT_STREQ(SDL_GetError(), "Position out of range!");
    EXPECT_EQ(mix(1).length(), 100);
    // The sample has ended, so there are no loops to set. Its channel must still forget it once it
    // is freed.
    EXPECT_EQ(Mix_SetLoops(1, 1), -1);
    sample.reset();
    EXPECT_EQ(Mix_GetChunk(1), nullptr);
}

TEST_F(MixerTest, FadesAndExpiresSamplesByTheClock) {
    const Sample sample = flatSample(100);
    Mix_Volume(0, 64);
    Mix_FadeInChannelTimed(0, sample.get(), -1, 100, 0, 0);
    clockMs = 50;
    // 16,384 * 64 / 128 for the volume, then * 50 / 100 for the fade.
    EXPECT_EQ(mix(1).at(0), 4096);
    Mix_PlayChannelTimed(0, sample.get(), -1, 0, 0);  // does not keep the faded volume
    EXPECT_EQ(mix(1).at(0), 8192);
    EXPECT_EQ(Mix_FadeOutChannel(-1, 100), 1);
    clockMs = 125;
    // The fade runs from 50 to 150, so a quarter of 8,192 is left.
    EXPECT_EQ(mix(1).at(0), 2048);
    clockMs = 150;
    EXPECT_EQ(mix(1).length(), 0);
    EXPECT_EQ(Mix_Volume(0, -1), 64);

    // Due to expire at 160. The pause from 150 to 1000 moves that to 1010, so it plays at 1000 and
    // is gone at 1011.
    Mix_PlayChannelTimed(0, sample.get(), -1, 10, 0);
    Mix_Pause(0);
    clockMs = 1000;
    EXPECT_EQ(mix(1).length(), 0);
    Mix_Resume(-1);
    EXPECT_EQ(mix(1).length(), 512);
    clockMs = 1011;
    EXPECT_EQ(mix(1).length(), 0);
    // One for the sample that was replaced, one for the fade-out and one for the expiry.
    EXPECT_EQ(heard, Heard(3, "sample 0"));
}

TEST_F(MixerTest, GroupsAndEffectsKeepToTheirChannels) {
    const Sample sample = flatSample(2000);
    // Of the channels 5 to 20 only 5, 6 and 7 exist, as the mixer opens with 8.
    EXPECT_EQ(Mix_GroupChannels(5, 20, 7), 3);
    for (const int channel : {0, 5, 6}) Mix_PlayChannelTimed(channel, sample.get(), 0, 0, 0);
    // Both started at the same clockMs, and the tie goes to the higher channel.
    EXPECT_EQ(Mix_GroupOldest(7), 6);
    EXPECT_EQ(Mix_GroupAvailable(7), 7);
    const auto mute = [](int, void* buffer, int length, void*) { SDL_memset(buffer, 0, length); };
    for (const int channel : {5, 6})
        Mix_RegisterEffect(
            channel, mute, [](int, void*) { heard.push_back("done"); }, nullptr);
    EXPECT_EQ(mix(1).at(0), 16384);
    Mix_HaltGroup(7);
    EXPECT_EQ(heard, (Heard{"sample 5", "done", "sample 6", "done"}));
    EXPECT_EQ(Mix_Playing(-1), 1);
    // The high byte of 16,384, or 0x4000: the effect silenced a copy and not the sample, which
    // channel 0 shares.
    EXPECT_EQ(sample->data[1], 0x40);
}

TEST_F(MixerTest, LoopsAStreamWithoutAGap) {
    // Shorter than a buffer of 512 frames, just as long, and longer. In a flat sound a single lost
    // frame at a seam shows as a step.
    for (const int frames : {100, 512, 700}) {
        const Music music = flatMusic(frames);
        Mix_PlayMusicCh(music.get(), 3, 2);
        const Recording out = mix(6);
        EXPECT_EQ(out.length(), 3 * frames);
        EXPECT_EQ(out.part(0, 3 * frames).largestStep(), 0);
        EXPECT_EQ(std::exchange(heard, {}), (Heard{"again", "again", "end 2"}));
    }
    const Music tone(Mix_LoadMUS(TONES "22050-1-16.ogg"));
    Mix_PlayMusicCh(tone.get(), -1, 0);
    // 51,200 frames cross the seam of the 22,050-frame tone twice. The tone holds 220 whole cycles
    // of 440 Hz, so its end meets its beginning, and a larger step would be a click.
    EXPECT_LT(mix(100).largestStep(), 1600);

    // Endless loops over nothing have to end too, or mix would never return.
    const Music empty = flatMusic(0);
    Mix_PlayMusicCh(empty.get(), -1, 0);
    EXPECT_EQ(mix(2).length(), 0);
}

TEST_F(MixerTest, VolumeAndFadesOfAStream) {
    const Music music = flatMusic(3000);
    Mix_PlayMusicCh(music.get(), -1, 0);
    EXPECT_EQ(Mix_VolumeMusicCh(64, 0), 128);
    // A quarter: volume 64 halves a sample, but it halves a stream twice.
    EXPECT_EQ(mix(1).at(0), 4096);
    EXPECT_EQ(Mix_VolumeMusicCh(-1, 1), -1);

    Mix_FadeInMusicCh(music.get(), -1, 5, 1);  // it was playing, so it does not fade
    Mix_HaltMusicCh(music.get());
    Mix_FadeInMusicCh(music.get(), -1, 5, 1);  // shorter than a buffer
    EXPECT_EQ(mix(1).at(0), 16384);
    Mix_HaltMusicCh(music.get());

    const Music longer = flatMusic(50'000);
    Mix_FadeInMusicCh(longer.get(), 1, 5, 3);
    Mix_FadeOutMusicCh(1000, 3);
    heard.clear();
    // The fade runs out and not the stream: 90 buffers are 46,080 of its 50,000 frames. That is
    // also 1000 / 11, with the 11.6 ms of a buffer counted as 11. The hook comes after the silence
    // has begun, in the 93rd buffer.
    const Recording out = mix(92);
    EXPECT_EQ(out.at(45 * 512), 8064);
    EXPECT_EQ(out.length(), 90 * 512);
    EXPECT_EQ(heard, Heard{});
    mix(1);
    EXPECT_EQ(heard, Heard{"end 3"});
}

TEST_F(MixerTest, AStreamsFadeLeavesItsChannelAsItWas) {
    const Sample sample = flatSample(100);
    const Music music = flatMusic(3000);
    Mix_Volume(0, 64);
    Mix_FadeInMusicCh(music.get(), 1, 20, 0);
    mix(7);
    ASSERT_EQ(heard, Heard{"end 0"});
    Mix_PlayChannelTimed(0, sample.get(), 0, 0, 0);
    // 16,384 * 64 / 128: the stream's fade on this channel has left the sample's volume alone.
    EXPECT_EQ(mix(1).at(0), 8192);

    // Made from the same wav, as flatMusic would rewrite the string that the other stream is about
    // to read.
    const Music next(Mix_LoadMUS_RW(sourceOf(wav), true));
    Mix_PlayMusicCh(music.get(), 1, 0);
    Mix_FadeOutMusicCh(1000, 0);
    Mix_Pause(0);
    Mix_PlayMusicCh(next.get(), 1, 0);  // does not wait for a fade that stands still
    EXPECT_EQ(mix(7).length(), 3000);
}

TEST_F(MixerTest, AStreamSurvivesWhatHappensAroundIt) {
    _Mix_Music* music = flatMusic(600).release();
    EXPECT_EQ(Mix_FadeInMusicPos(music, -1, 0, 0.001), -1);
    EXPECT_EQ(mix(1).length(), 0);
    EXPECT_EQ(heard, Heard{"classic"});

    Mix_PlayMusicCh(music, 1, 7);
    // The stream on channel 7 has to survive the growth of the channels. It was to play once, and
    // the loop added below makes that 2 * 600 frames.
    Mix_AllocateChannels(500);
    Mix_SetMusicLoops(music, 1);
    EXPECT_EQ(Mix_SetPlayPosition(7, 1), -1);
    EXPECT_EQ(mix(4).length(), 1200);

    Mix_PlayMusicCh(music, 1, 0);
    Mix_FadeOutMusicCh(1000, 0);
    Mix_Pause(0);
    Mix_FreeMusic(music);  // that fade would never end
    EXPECT_EQ(Mix_Playing(-1), 0);
}

TEST_F(MixerTest, PlaysTheTonesThatOtherProgramsWrote) {
    for (const std::string name :
         {"44100-2-16.wav", "44100-2-16.aiff", "44100-2-16.voc", "44100-2-16.ogg", "44100-1-16.ogg",
          "48000-2-16.wav", "48000-2-16.aiff", "48000-2-16.ogg", "22050-1-16.wav", "22050-1-16.aiff",
          "22050-1-16.voc", "22050-1-16.ogg",  "11025-2-8.wav",  "11025-2-8.aiff", "11025-2-8.voc",
          "8000-1-8.wav",   "8000-1-8.aiff",   "8000-1-8.voc",   "8000-1-8.8svx",  "8000-1-8.ogg"}) {
        SCOPED_TRACE(name);
        const auto has = [&](const char* text) { return name.find(text) != name.npos; };
        const auto expectTone = [&](const Recording& out) {
            // Each file holds half a second, which is 22,050 frames at the device's rate whatever
            // its own; 45 buffers have room for 23,040.
            EXPECT_NEAR(out.length(), 22050, 10);
            EXPECT_NEAR(out.part(100, 8000).level(440, 0), 16384, 500);
            EXPECT_NEAR(out.part(100, 8000).level(has("-2-") ? 660 : 440, 1), 16384, 500);
            EXPECT_LT(out.part(500, 21000).largestStep(), 1150);  // the tone's own is 1,027
        };
        const std::string file = toneFile(name);
        const Sample sample(Mix_LoadWAV_RW(sourceOf(file), true));
        ASSERT_TRUE(sample) << SDL_GetError();
        Mix_PlayChannelTimed(0, sample.get(), 0, 0, 0);
        expectTone(mix(45));
        if (has("voc") || has("8svx")) continue;

        const Music music(Mix_LoadMUS((TONES + name).c_str()));
        ASSERT_TRUE(music) << SDL_GetError();
        EXPECT_NEAR(Mix_GetMusicDuration(music.get()), 500, 1);
        Mix_PlayMusicCh(music.get(), 1, 0);
        expectTone(mix(45));
    }
}

TEST_F(MixerTest, RefusesBadFilesAndEndsShortOnes) {
    const std::string good = flatWav(1000);
    const std::string voc = "Creative Voice File\x1A" + little(22, 2);
    // Overwrites in place, so the offsets hold: 12 is the name of the format chunk, 16 its size,
    // 22 the channels, 24 the rate and 36 the name of the data chunk.
    const auto changed = [&](size_t at, const std::string& text) {
        return std::string(good).replace(at, text.size(), text);
    };
    const struct {
        bool asStream;
        std::string file, error;
    } cases[] = {
        {true, "short", "Couldn't read from RWops"},
        {true, "ID3 and so forth", "Unrecognized music format"},
        {true, "OggS and so forth", "Not an Ogg Vorbis audio stream"},
        {true, changed(12, "cue "), "Complex WAVE files not supported"},
        {true, changed(16, little(8, 4)), "Couldn't read chunk"},
        {true, changed(22, little(0, 2)), "Unsupported rate or number of channels"},
        {true, changed(24, little(0, 4)), "Unsupported rate or number of channels"},
        {true, changed(36, "LIST"), "Couldn't read chunk"},
        {false, toneFile("8000-1-8.aiff").substr(0, 500), "Unable to read audio data"},
        {false, voc + "\1" + little(1, 3) + little(131, 2), "VOC block is shorter than its header"},
        {false, voc + "\x09" + little(11, 3) + little(8000, 4) + "\x08\1" + std::string(8, '\0'),
         "VOC block is shorter than its header"},
        {false, voc + "\x09" + little(14, 3) + little(8000, 4) + "\x08" + std::string(9, '\0'),
         "VOC with unknown data size"},  // no channels
        {false, voc + "\1" + little(2, 3) + little(131, 2) + "\1" + little(2, 3) + little(5, 2),
         "VOC sample rate codes differ"},
    };
    for (const auto& [asStream, file, error] : cases) {
        EXPECT_FALSE(asStream ? !!Mix_LoadMUS_RW(sourceOf(file), true) : !!Mix_LoadWAV_RW(sourceOf(file), true));
        EXPECT_EQ(SDL_GetError(), error);
    }

    // One frame at a megahertz is converted to one at most.
    const std::string instant = voc + "\1" + little(3, 3) + little(255, 3);
    EXPECT_LE(Sample(Mix_LoadWAV_RW(sourceOf(instant), true))->length, 4);

    // 100 whole frames and 3 bytes of another, while the header still promises 1,000.
    const std::string cut = good.substr(0, 44 + 403);
    const Music music(Mix_LoadMUS_RW(sourceOf(cut), true));
    Mix_PlayMusicCh(music.get(), 1, 0);
    EXPECT_EQ(mix(2).length(), 100);
    EXPECT_EQ(heard, Heard{"end 0"});
}

TEST_F(MixerTest, AnOggThatCannotSeekIsAStreamButNoSample) {
    const std::string file = toneFile("44100-2-16.ogg");
    const auto forwardOnly = [&] {
        SDL_RWops* source = sourceOf(file);
        source->seek = [](SDL_RWops*, Sint64, int) -> Sint64 { return -1; };
        return source;
    };
    EXPECT_FALSE(Mix_LoadOGG_RW(forwardOnly(), true));  // its length is not known
    EXPECT_STREQ(SDL_GetError(), "OGG bitstream is not valid Vorbis stream!");

    const Music music(Mix_LoadMUSType_RW(forwardOnly(), MUS_OGG, true));
    ASSERT_TRUE(music);
    EXPECT_EQ(Mix_GetMusicDuration(music.get()), -1);
    Mix_PlayMusicCh(music.get(), -1, 0);  // nor can it go back to its beginning
    // 50 buffers have room for 25,600 frames, so the start of a second pass would show.
    EXPECT_NEAR(mix(50).length(), 22050, 10);
}

TEST_F(MixerTest, AnOggWithBrokenCodebooksEndsAtOnce) {
    const std::string file = toneFile("44100-2-16.ogg");
    // The first page starts at 0, so a search from 4 finds the second.
    const size_t at = file.find("OggS", 4), size = file.find("OggS", at + 4) - at;  // the page of the codebooks
    int broken = 0;
    for (size_t place = 200; place < size; place += 50) {
        std::string page = file.substr(at, size);
        // One bit is flipped and the page sealed again; with a wrong checksum the page would be
        // dropped before the codebooks are read.
        page[place] ^= 1;
        const std::string damaged = std::string(file).replace(at, size, sealed(page));
        const Music music(Mix_LoadMUS_RW(sourceOf(damaged), true));
        if (!music) continue;
        Mix_PlayMusicCh(music.get(), -1, 0);
        Mix_RewindMusicCh(0);
        // Endless loops were asked for, so a stream that yields nothing has to end by itself, even
        // after a rewind.
        broken += mix(2).length() == 0;
    }
    EXPECT_GT(broken, 10);
}
