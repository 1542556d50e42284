/*
 * Loads each listed sound through the mixer as 16-bit samples and checks its peak level and that
 * it starts and stops near silence.
 */
#include <gtest/gtest.h>

#include "Mixer/MixerByHand.h"

TEST(DemoSounds, AllThatTheGameAsksForAreSoftAndBeginAndEndWithoutAClick) {
    const MixerByHand device;
    for (const std::string name :
         {"Music/zombie_music_lobby_loop", "Music/zombie_music_battle_loop", "SFX/UI/button", "SFX/UI/window_open",
          "SFX/UI/window_close", "SFX/UI/victory/xp_loop", "SFX/zombie_UI_tap1", "SFX/zombie_UI_tap2",
          "SFX/zombie_bonus_ice", "SFX/zombie_damage_v2_shorter_quieter", "SFX/zombie_death_v2", "SFX/zombie_shoot_v1",
          "SFX/zombie_special_fire_v2"}) {
        SCOPED_TRACE(name);
        const Sample sample(Mix_LoadWAV_RW(SDL_RWFromFile((AUDIO + name + ".ogg").c_str(), "rb"), true));
        ASSERT_TRUE(sample);
        const auto* begin = reinterpret_cast<const int16_t*>(sample->data);
        // The length counts bytes, and two bytes make one sample, so it is halved.
        const auto* end = begin + sample->length / 2;
        // Allows peaks from 2500 to 11500, of the 32767 possible.
        EXPECT_NEAR(*std::max_element(begin, end), 7000, 4500);
        EXPECT_NEAR(begin[0], 0, 200);
        EXPECT_NEAR(end[-1], 0, 200);
    }
}
