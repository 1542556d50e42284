#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>

#include "engine/Texture.h"

namespace {

engine::RefPtr<engine::Image> load(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    engine::Data data;
    data.bytes.assign(std::istreambuf_iterator<char>(stream), {});
    const auto image = engine::RefPtr<engine::Image>::adopt(new engine::Image);
    EXPECT_TRUE(image->initWithData(data)) << file;
    return image;
}

}  // namespace

TEST(Gallery, LooksAsItDid) {
    const std::string stored = "tests/demo/gallery.png", drawn = testing::TempDir() + "gallery.png";
    const std::string command =
        "SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy '" GALLERY "' --frames 80 --dt 0.0166667 --shot 80:" + drawn;
    ASSERT_EQ(std::system(command.c_str()), 0);
    const auto expected = load(stored), now = load(drawn);
    ASSERT_EQ(now->width, expected->width);
    ASSERT_EQ(now->height, expected->height);
    // Edges may fall a little differently with another driver or font library; things must not.
    int different = 0;
    for (size_t i = 0; i < now->pixels.size(); i += 4) {
        int most = 0;
        for (size_t k = i; k < i + 3; ++k) most = std::max(most, std::abs(now->pixels[k] - expected->pixels[k]));
        different += most > 40;
    }
    EXPECT_LT(different, 200) << "compare " << drawn << " with " << stored
                              << ", and replace that if the change is meant";
}
