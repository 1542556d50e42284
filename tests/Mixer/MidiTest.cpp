/*
 * Plays small MIDI songs through the mixer and measures the sound that comes out, and also tests
 * the reader, the configuration, the instrument banks and a single voice on their own. The fixture
 * writes a patch and a configuration, names the latter in the environment and then opens the
 * device, in this order, since the device has to find them. A song is read into events, the banks
 * load the instruments it needs, and the player turns the events into samples. Expected positions
 * are in frames: a tick is about 46 of them, and a buffer holds 512.
 */
#include <gtest/gtest.h>

#include "Mixer/Midi/MidiFileReader.h"
#include "Mixer/Midi/MidiSynth.h"
#include "Mixer/Midi/SynthConfig.h"
#include "Mixer/Midi/SynthPlayer.h"
#include "Mixer/MidiFiles.h"
#include "support/Folder.h"

namespace {

class MidiTest : public testing::Test {
protected:
    MidiTest() {
        folder.write("sine.pat", SinePatch().file());
        const std::string config =
            "dir " + folder.path +
            "\nbank 0\n0 sine amp=100 pan=center # A\nbank 5\ndrumset 0\n81 sine amp=100 pan=center";
        setenv("MIDISYNTH_CFG", folder.write("main.cfg", config).c_str(), 1);
        device.emplace();
    }

    // The song must hold enough ticks for the buffers asked for, as it ends with its last event;
    // hence the late controller event at the end of many tracks here.
    Recording play(const std::vector<int>& track, int buffers) {
        const std::string file = midiFile({track});
        const Music music(Mix_LoadMUS_RW(sourceOf(file), true));
        EXPECT_EQ(Mix_PlayMusicCh(music.get(), 1, 0), 0);
        return device->mix(buffers);
    }
    static std::string eventsOf(const std::string& file) {  // time:type:a, or the error
        // The false below leaves the source open, so it is closed here.
        const HeldSource source(sourceOf(file), SDL_RWclose);
        const std::unique_ptr<SynthSong> song(MidiSynth_LoadSong_RW(source.get(), false));
        if (!song) return MidiSynth_Error();
        std::string text;
        for (const SynthEvent& event : song->events) {
            text += std::to_string(event.time) + ":" + std::to_string(event.type) + ":" + std::to_string(event.a) + " ";
        }
        return text;
    }

    using HeldSource = std::unique_ptr<SDL_RWops, int (*)(SDL_RWops*)>;
    static constexpr double fullLevel = 1524;  // velocity 127 at the default volume, in the centre
    Folder folder;
    std::optional<MixerByHand> device;
};

}  // namespace

TEST_F(MidiTest, AScaleSoundsAtItsPitchesAndTimes) {
    const std::pair<int, double> scale[] = {{72, 523.25}, {74, 587.33}, {76, 659.26}, {77, 698.46},
                                            {79, 783.99}, {81, 880},    {83, 987.77}, {84, 1046.5}};
    std::vector<int> track{0, 0xB0, 0, 5};  // a bank without patches: bank 0 steps in
    // The note goes on for 96 ticks, 4410 frames, and off through a velocity of zero, without
    // repeating the status byte. With the 48 ticks before the next note that makes 6615 frames.
    for (const auto& [note, hertz] : scale) track.insert(track.end(), {48, 0x90, note, 127, 96, note, 0});
    const Recording out = play(track, 105);
    // The first note comes 48 ticks into the track but sounds at once, as the reader drops the
    // silence before it.
    int start = 0;
    for (const auto& [note, hertz] : scale) {
        if (note == 84) break;  // the song ends with it, in the middle of a buffer
        EXPECT_NEAR(out.part(start + 200, 4200).level(hertz), fullLevel, 15) << note;
        EXPECT_EQ(out.part(start + 4410 + 500, 1705).length(), 0) << note;
        EXPECT_NE(out.at(start), 0) << note;
        start += 6615;
    }
    EXPECT_NEAR(out.part(start + 200, 3600).level(1046.5), fullLevel, 15);
    EXPECT_EQ(Mix_Playing(0), 0);
}

TEST_F(MidiTest, ControllersShapeTheNote) {
    // Bending fully up raises the A by the usual two semitones, 440 to 493.9 Hz; with the range
    // set to 12, fully down gives 220. A new position in the stereo field needs a new note. In the
    // last case 76 is 12 above the middle value of 64, an octave, and key 127 would be pushed out
    // of range.
    const struct {
        std::vector<int> events;  // after an A has begun
        double hertz, left, right;
    } cases[] = {
        {{0, 0xE0, 127, 127}, 493.8, 1, 1},
        {{0, 0xB0, 101, 0, 0, 100, 0, 0, 6, 12, 0, 0xE0, 0, 0}, 220, 1, 1},
        {{0, 0xB0, 7, 69}, 440, 0.5, 0.5},
        {{0, 0xB0, 10, 0, 0, 0x90, 69, 127}, 440, 2, 0},  // the second note cuts the first
        {{0, 0xB0, 10, 96, 0, 0x90, 69, 127}, 440, 0.5, 1.5},
        {{0, 0xB0, 64, 127, 0, 0x80, 69, 0}, 440, 1, 1},
        {{0, 0xB0, 64, 127, 0, 0x80, 69, 0, 0, 0xB0, 64, 0}, 440, 0, 0},
        {{0, 0xB0, 120, 0}, 440, 0, 0},
        {{0, 0xF0, 8, 0x43, 0x10, 0x4C, 8, 0, 8, 76, 0xF7, 0, 0x90, 127, 127},
         880,
         1,
         1},  // transposed; one off the keys
    };
    for (auto [events, hertz, left, right] : cases) {
        SCOPED_TRACE(testing::PrintToString(events));
        events.insert(events.begin(), {0, 0x90, 69, 127});
        // Keeps the song going for another 127 ticks, about 5,800 frames, beyond the 5,000 that
        // are measured.
        events.insert(events.end(), {127, 0xB0, 91, 0});
        const Recording out = play(events, 10).part(1000, 4000);
        EXPECT_NEAR(out.level(hertz, 0) / fullLevel, left, 0.02);
        EXPECT_NEAR(out.level(hertz, 1) / fullLevel, right, 0.02);
    }
}

TEST_F(MidiTest, ADrumPlaysOnceAtItsOwnNote) {
    const Recording out = play({0, 0x99, 81, 127, 127, 0xB0, 91, 0}, 2);
    // The patch has 200 samples at 22,000 Hz for 440 Hz. At 880 Hz and 44,100 frames a second each
    // frame moves on by almost one sample, so 200 frames use it up: a drum does not loop.
    EXPECT_NEAR(out.length(), 200, 1);
    EXPECT_NEAR(out.part(0, 200).level(880), fullLevel, 30);
}

TEST_F(MidiTest, LosesTheNoteForWhichThereIsNoVoice) {
    std::vector<int> track;
    // Spread over three channels, so that no note repeats another and takes over its voice. There
    // are 256 voices, and the last note gets none.
    for (int i = 0; i < 257; ++i) track.insert(track.end(), {0, 0x90 + i / 128, i % 128, 127});
    track.insert(track.end(), {24, 0xB0, 91, 0});
    // Four buffers go past the end of the song at 24 ticks, about 1,100 frames.
    play(track, 4);
    EXPECT_STREQ(MidiSynth_Error(), "Notes lost totally: 1");
}

TEST_F(MidiTest, ReadsFiles) {
    // The first delay, 960 ticks, is dropped as leading silence. The second, 0x83 0x60, is 3 * 128
    // + 96 = 480 ticks, half a second or 22,050 frames.
    const std::string plain = midiFile({{0x87, 0x40, 0x90, 60, 127, 0x83, 0x60, 0x80, 60, 0}});
    const std::vector<int> first{0, 0x90, 1, 1, 0, 2, 1, 48, 3, 1}, second{0, 0x90, 4, 1};
    // In format 1 the tracks sound together, in format 2 one after the other, which moves note 4
    // to 2205. Further down, a tempo of 1,000,000 microseconds doubles 2205 to 4410, and a
    // repeated program yields one event. The last case claims a message of 2 * 128 * 128 * 128
    // bytes, which must be refused before memory is taken.
    const std::pair<std::string, std::string> cases[] = {
        {plain, "0:0:0 0:1:60 22050:2:60 22050:99:0 "},
        {"RIFF....RMIDdata...." + plain, "0:0:0 0:1:60 22050:2:60 22050:99:0 "},
        {midiFile({first, second}), "0:0:0 0:1:4 0:1:1 0:1:2 2205:1:3 2205:99:0 "},
        {midiFile({first, second}, 2), "0:0:0 0:1:1 0:1:2 2205:1:3 2205:1:4 2205:99:0 "},
        {midiFile({{0, 0xFF, 0x51, 3, 0x0F, 0x42, 0x40, 0, 0x90, 0xC1, 1, 48, 2, 1}}),
         "0:0:0 0:1:65 4410:1:2 4410:99:0 "},
        {midiFile({{0, 0xC0, 0, 0, 3, 0, 3, 0, 0xB0, 0, 9}}), "0:0:0 0:9:3 0:99:0 "},
        {midiFile({}, 3), "SDLrwops source: Unknown MIDI file format 3"},
        {std::string(plain).replace(12, 2, 2, '\0'), "SDLrwops source: Not a MIDI file!"},
        {std::string(plain).replace(14, 1, "X"), "SDLrwops source: Corrupt MIDI file."},
        {plain.substr(0, 26), "SDLrwops source: read_midi_event: Unexpected end of file"},
        {midiFile({{0, 0xF0, 0x82, 0x80, 0x80, 0}}),
         "Strange, I feel like allocating 4194304 bytes. This must be a bug."},
    };
    for (const auto& [file, events] : cases) EXPECT_EQ(eventsOf(file), events);
}

TEST_F(MidiTest, ReadsConfigurations) {
    PathList paths;
    paths.add_to_pathlist(folder.path);
    // A plain file stands where a folder is expected, so the search has to go on to the next
    // entry.
    paths.add_to_pathlist(folder.write("no folder", ""));  // searched first
    InstrumentBanks banks;
    const std::pair<std::string, std::string> cases[] = {
        {"bank 3\n1 a pan=-100\n2 a pan=0\n3 a pan=100\nbank 128", "a: line 5: Tone bank must be between 0 and 127\n"},
        {"1 a", "a: line 1: Must specify tone bank or drum set before assignment\n"},
        {"bank 0\n1 a amp=801", "a: line 2: amplification must be between 0 and 800\n"},
        {"bank 0\n1 a keep=tail", "a: line 2: keep must be env or loop\n"},
        {"source a a", "Probable source loop in configuration files"},
        {"source /dev/zero", "/dev/zero: Invalid argument"},
    };
    for (const auto& [text, error] : cases) {
        folder.write("a", text);
        EXPECT_LT(SynthConfig(paths, banks).parse_config("a"), 0);
        EXPECT_EQ(MidiSynth_Error(), error);
    }
    // The first case failed at its fifth line, yet the lines before it have taken effect: -100 to
    // 100 became 0 to 127.
    for (const auto& [program, pan] : {std::pair(1, 0), {2, 63}, {3, 127}}) {
        EXPECT_EQ(banks.tonebank[3]->at(program).options.pan, pan);
    }
}

TEST_F(MidiTest, ABrokenPatchIsSilentAndOldOnesMakeRoom) {
    SinePatch rootless;
    rootless.root = 0;
    folder.write("rootless", rootless.file());
    PathList paths;
    SynthOutput output;
    output.open(44100, AUDIO_S16LSB, 2, 512);
    InstrumentBanks banks;
    banks.max_patch_memory = 1000;  // one of ours
    // Asks for a program and tells whether it is there afterwards. The request marks it as needed,
    // which decides what may be thrown out when memory is short.
    const auto load = [&](int program, const char* name) {
        banks.tonebank[0]->at(program).name = folder.path + name;
        banks.request(false, 0, program);
        return banks.load_missing_instruments(paths, output) == 0 && banks.find(false, 0, program);
    };
    EXPECT_FALSE(load(0, "rootless"));
    EXPECT_TRUE(load(1, "sine"));
    EXPECT_TRUE(load(2, "sine"));
    EXPECT_FALSE(banks.find(false, 0, 1));
    // With program 2 asked for again, both it and 3 are needed, and there is room for one: nothing
    // can be thrown out for the newcomer.
    banks.request(false, 0, 2);
    EXPECT_FALSE(load(3, "sine"));
}

TEST_F(MidiTest, APatchWithoutSamplesPlaysNothing) {
    std::string patch = SinePatch().file();
    patch[198] = 0;  // how many it has
    folder.write("sine.pat", patch);
    EXPECT_EQ(play({0, 0x90, 69, 127, 127, 0xB0, 91, 0}, 2).length(), 0);
}

TEST_F(MidiTest, PatchesLoopBothWaysAndWobble) {
    const auto playWith = [&](const SinePatch& patch) {
        folder.write("sine.pat", patch.file());
        // Opens the device afresh, so that the patch just written is played and not one loaded
        // earlier.
        device.emplace();
        return play({0, 0x90, 69, 127, 0x87, 0x40, 0xB0, 91, 0}, 44);
    };
    const Recording bouncing = playWith({1 | 4 | 8}).part(1000, 20000);
    EXPECT_NEAR(bouncing.level(440), fullLevel, 15);
    // A sine of this level and pitch moves by at most 2 * pi * 440 / 44,100 * 1524, about 96 a
    // frame. A larger step would be a click where the loop turns.
    EXPECT_LT(bouncing.largestStep(), 105);

    // Both at 2 Hz: the crest is an eighth of a second in, the trough three eighths.
    const Recording tremolo = playWith({1 | 4, 440'000, {0, 76, 255}});
    // The window is centred on frame 5,512, an eighth of a second; the next one lies around three
    // eighths.
    EXPECT_NEAR(tremolo.part(5000, 1024).level(440) / fullLevel, 0.5, 0.02);
    EXPECT_NEAR(tremolo.part(16000, 1024).level(440) / fullLevel, 1, 0.02);
    const Recording vibrato = playWith({1 | 4, 440'000, {0, 0, 0}, {0, 76, 64}});  // by a semitone
    EXPECT_NEAR(vibrato.part(4000, 2600).level(465) / fullLevel, 1, 0.05);
    EXPECT_NEAR(vibrato.part(15000, 2600).level(416) / fullLevel, 1, 0.05);
}

TEST(SynthVoice, ANoteReleasedAsItBouncesOffTheStartOfItsDataStaysInside) {
    SynthOutput output;
    output.open(44100, AUDIO_S16LSB, 1, 512);
    PatchSample sample;
    // Five values for a length of four, so position 4 can still be read.
    sample.data.assign(5, 1);
    sample.length = sample.loopEnd = 4 * oneSample;
    sample.modes = PatchSample::looping | PatchSample::bidirectional;
    sample.sampleRate = 44100;
    sample.rootFrequency = 1000;

    SynthVoice voice;
    // Three times the root frequency at an equal rate: the voice moves three samples a frame.
    voice.start(sample, 3000, output);
    voice.setPitchBend(0);
    voice.setLevel(512);  // an amplitude of 1
    std::vector<int32_t> mix(7);
    int16_t values[4];
    voice.mixInto(mix.data(), 3, values);  // at 0, 3 and 2; the next step leads to -1, which is 1
    voice.finish();
    voice.mixInto(mix.data() + 3, 4, values);
    // After the release the voice goes on at 1 and 4, leaves the data and is free; the rest of the
    // buffer stays untouched.
    EXPECT_EQ(mix, (std::vector<int32_t>{1, 1, 1, 1, 1, 0, 0}));
    EXPECT_EQ(voice.state, SynthVoice::free);
}

TEST_F(MidiTest, ReadingAFileLeavesTheControllersOfThePlayingSong) {
    // The A starts 24 ticks in, about 1,100 frames, so the next file is read, after 512, before it
    // begins. Had the reading reset the volume, the A would come out at full level, not half.
    const std::string playing = midiFile({{0, 0xB0, 7, 69, 0, 0x90, 1, 0, 24, 0x90, 69, 127, 127, 0xB0, 91, 0}});
    const Music music(Mix_LoadMUS_RW(sourceOf(playing), true));
    Mix_PlayMusicCh(music.get(), 1, 0);
    device->mix(1);
    const std::string next = midiFile({{0, 0x90, 60, 127}});
    ASSERT_TRUE(Music(Mix_LoadMUS_RW(sourceOf(next), true)));
    EXPECT_NEAR(device->mix(10).part(1000, 4000).level(440) / fullLevel, 0.5, 0.02);
}

TEST_F(MidiTest, OnlyAnXgSongFollowsTheDrumMap) {
    for (const bool xg : {false, true}) {
        PathList paths;
        SynthOutput output;
        output.open(44100, AUDIO_S16LSB, 2, 512);
        InstrumentBanks banks;
        banks.drumset[8] = std::make_unique<InstrumentBank>();
        banks.drumset[0]->at(69).name = banks.drumset[8]->at(81).name = folder.path + "sine";
        // Both entries match note 69, but the one for the effects kit must not be taken for a drum
        // kit.
        banks.xmap = {{XgDrumMapping::ofEffectsKit, {0, 69}, {0, 1}}, {XgDrumMapping::ofDrumKit, {0, 69}, {8, 81}}};

        std::vector<int> track{0, 0x99, 69, 127, 127, 0xB0, 91, 0};
        // The message that switches XG on; its length of 8 counts the bytes after it, the closing
        // 0xF7 included.
        if (xg) track.insert(track.begin(), {0, 0xF0, 8, 0x43, 0x10, 0x4C, 0, 0, 0x7E, 0, 0xF7});
        const std::string file = midiFile({track});
        SynthSetup setup;
        // Reading comes first because it tells the banks which instruments to load; the source is
        // closed at the end of this statement, so the song may not need it later.
        const auto song = read_midi_file(HeldSource(sourceOf(file), SDL_RWclose).get(), 44100, setup, banks);
        ASSERT_TRUE(song);
        EXPECT_EQ(banks.load_missing_instruments(paths, output), 0);

        SynthPlayer player(output, banks, setup);
        player.start(*song);
        // Room for 512 stereo frames, more than the 400 of the longer case.
        Recording out{std::vector<int16_t>(1024)};
        player.play(reinterpret_cast<uint8_t*>(out.samples.data()), 512);
        EXPECT_NEAR(out.length(), xg ? 200 : 400, 1);  // an octave higher, it is over in half the time
    }
}
