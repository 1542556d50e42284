// A program of its own, since it replaces the allocator.

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <new>

#include "Mixer/MidiFiles.h"
#include "support/Folder.h"

namespace {

// Counts only on the thread that sets it: allocations of other threads neither fail nor use it up.
thread_local int allocationsLeft = -1;  // until one fails; -1: none does

}  // namespace

// Not inlined, or the compiler takes malloc and delete for a mismatch.
[[gnu::noinline]] void* operator new(size_t size, const std::nothrow_t&) noexcept { return std::malloc(size); }
[[gnu::noinline]] void* operator new(size_t size) {
    // At 0 this allocation fails and the decrement leaves -1, so the handling of the error can
    // allocate again. With 2, two succeed and the third fails.
    if (allocationsLeft >= 0 && allocationsLeft-- == 0) throw std::bad_alloc();
    return std::malloc(size);
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

// A source that is closed twice or never is for the sanitizers to find.
TEST(MixerMemory, WhicheverAllocationFailsTheCallFailsWithItsText) {
    // Made before the device, so the configuration is there when the mixer opens and until it has
    // closed.
    Folder folder;
    setenv("MIDISYNTH_CFG", folder.write("main.cfg", "bank 0").c_str(), 1);
    const MixerByHand device;
    const std::string ogg = toneFile("8000-1-8.ogg"), wav = toneFile("8000-1-8.wav"), voc = toneFile("8000-1-8.voc");
    // The system exclusive event carries 5 bytes, which is the number in the text expected below.
    const std::string midi = midiFile({{0, 0xF0, 5, 0x7E, 0x7F, 9, 1, 0xF7, 0, 0x90, 69, 127}});
    // Too long for the buffer inside a std::string, so a copy of it has to allocate.
    const char* longText = "a text that no string holds within itself";
    const auto loadMusic = [](const std::string& file) { return !!Music(Mix_LoadMUS_RW(sourceOf(file), true)); };
    uint8_t frame[4] = {};

    const std::pair<std::function<bool()>, std::string> cases[] = {
        {[&] { return loadMusic(ogg); }, "Out of memory"},
        {[&] { return loadMusic(wav); }, "Out of memory"},
        {[&] { return loadMusic(midi); }, "Out of memory or Sorry. Couldn't malloc 5 bytes."},
        {[&] { return !!Sample(Mix_LoadWAV_RW(sourceOf(voc), true)); }, "Out of memory"},
        {[&] { return !!Sample(Mix_QuickLoad_RAW(frame, 4)); }, "Out of memory"},
        {[] {
             return Mix_RegisterEffect(
                 0, [](int, void*, int, void*) {}, nullptr, nullptr);
         },
         "Out of memory"},
        {[&] { return Mix_SetMusicCMD(longText) == 0; }, "Out of memory"},
        {[&] { return Mix_SetSoundFonts(longText); }, "Insufficient memory to set SoundFonts"},
        {[] { return Mix_EachSoundFont([](const char*, void*) { return 1; }, nullptr); },
         "Insufficient memory to iterate over SoundFonts"},
    };
    for (const auto& [call, expected] : cases) {
        std::string errors;
        // Each round lets one more allocation through: a call that needs three fails with 0, 1 and
        // 2 granted and succeeds with 3. The 100 only stops a call that never succeeds.
        for (int granted = 0; granted < 100; ++granted) {
            // Otherwise the text of the round before could pass for this one's.
            SDL_ClearError();
            allocationsLeft = granted;
            const bool succeeded = call();
            // Before anything else, as the checks and strings below allocate too.
            allocationsLeft = -1;
            if (succeeded) break;
            ASSERT_STRNE(SDL_GetError(), "") << expected;
            if (errors.find(SDL_GetError()) == errors.npos)
                errors.append(errors.empty() ? "" : " or ") += SDL_GetError();
        }
        EXPECT_EQ(errors, expected);
        // The failures must not have left anything behind that keeps the same call from working.
        EXPECT_TRUE(call()) << SDL_GetError();
    }
}
