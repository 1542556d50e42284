// Works each page of the gallery with a script, and compares what it shows in the end with a stored picture.

#include <SDL_image.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <memory>

#include "support/Folder.h"

namespace {

struct Visit {
    const char* name;
    // Also the number of the frame that is compared, so it must leave time after the last input.
    // The buttons get their last tap at 28 of 36, which leaves 8 frames, or 0.4 seconds, for
    // things to settle.
    int frames;          // of 50 ms
    const char* script;  // the gallery opens with its buttons
};

const Visit visits[] = {
    {"buttons", 36,
     "1 drag 560 208 560 208 14\n"  // held for some repeats
     "18 tap 760 160\n 20 tap 704 258\n 22 tap 794 258\n"
     "24 tap 700 435\n 26 tap 794 435\n"  // two coins
     "28 tap 480 450"},
    {"skins", 52,
     "1 tap 185 33\n"
     "2 tap 166 207\n"  // a message, as at the end
     "4 tap 166 147\n 14 back\n"
     "24 tap 166 147\n 34 tap 20 600\n"  // beside the popup
     "46 tap 166 207"},
    {"popups", 24, "1 tap 185 33\n 4 tap 166 147\n 14 tap 480 388"},
    {"wait", 16, "1 tap 185 33\n 4 tap 166 267\n 8 tap 303 33"},
    {"bars", 18, "1 tap 303 33\n 4 tap 794 447\n 6 tap 794 511\n 8 tap 794 447\n 10 tap 794 447"},
    {"texts", 26,
     "1 tap 421 33\n 3 drag 166 540 166 460 4\n"
     "10 tap 480 519\n 11 type a text that is too long for it\n 12 backspace\n"
     "13 tap 794 445\n 14 type 12\n 15 type x\n 16 type 3\n 17 enter\n"
     "18 tap 480 445\n 19 type Ahoy"},
    {"lists", 30,
     "1 tap 539 33\n 4 drag 120 500 120 400 5\n 12 tap 480 558\n 14 drag 880 210 760 210 4\n 22 tap 584 300"},
    {"curves", 12, "1 tap 657 33\n 4 drag 276 352 280 160 4"},
    {"motion", 22, "1 tap 775 33\n 18 tap 166 210"},
    {"engine", 26, "1 tap 893 33"},
};

using Picture = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;  // three bytes a pixel

// Gives an empty picture when the file is missing or can't be read; callers must test for that
// before they touch a pixel.
Picture load(const std::string& file) {
    const Picture read(IMG_Load(file.c_str()), SDL_FreeSurface);
    return {read ? SDL_ConvertSurfaceFormat(read.get(), SDL_PIXELFORMAT_RGB24, 0) : nullptr, SDL_FreeSurface};
}

uint8_t* pixel(const Picture& picture, int x, int y) {
    // Rows can be padded, so the step from one to the next is the pitch and not three times the
    // width.
    return static_cast<uint8_t*>(picture->pixels) + y * picture->pitch + 3 * x;
}

// At half the size and in coarse colours the files are small, and it matters less where exactly an edge falls.
Picture reduce(const Picture& full) {
    Picture half(SDL_CreateRGBSurfaceWithFormat(0, full->w / 2, full->h / 2, 24, SDL_PIXELFORMAT_RGB24),
                 SDL_FreeSurface);
    // Each pixel stands for a square of four. An odd last row or column of the full picture is
    // dropped.
    for (int y = 0; y < half->h; ++y) {
        for (int x = 0; x < half->w; ++x) {
            const uint8_t *upper = pixel(full, 2 * x, 2 * y), *lower = pixel(full, 2 * x, 2 * y + 1);
            for (int c = 0; c < 3; ++c) {
                // The mean is cut down to a multiple of 16: 200, 210, 190 and 201 add up to 801,
                // which gives 200 and then 192.
                pixel(half, x, y)[c] =
                    static_cast<uint8_t>((upper[c] + upper[c + 3] + lower[c] + lower[c + 3]) / 4 & 0xF0);
            }
        }
    }
    return half;
}

// Both must have the same size, which the caller checks.
int differentPixels(const Picture& a, const Picture& b) {
    // After reduce() the values are multiples of 16, so three steps apart still pass and four
    // don't. One channel beyond that makes the whole pixel differ.
    const auto alike = [](int one, int other) { return std::abs(one - other) <= 48; };
    int count = 0;
    for (int y = 0; y < a->h; ++y) {
        for (int x = 0; x < a->w; ++x) count += !std::equal(pixel(a, x, y), pixel(a, x, y) + 3, pixel(b, x, y), alike);
    }
    return count;
}

// The test's name is made from this too, so the names of the visits must be unique and consist of
// letters, digits and underscores.
void PrintTo(const Visit& visit, std::ostream* out) { *out << visit.name; }

class Gallery : public testing::TestWithParam<Visit> {};

TEST_P(Gallery, LooksAsItDid) {
    const Visit& visit = GetParam();
    const Folder folder;
    folder.write("script", visit.script);
    const std::string frames = std::to_string(visit.frames);
    // The change of folder holds for the shell alone. The gallery finds and leaves its files in
    // the temporary folder, while the stored pictures are still found from where the test runs.
    const std::string command = "cd " + folder.path +
                                " && SDL_VIDEODRIVER=offscreen SDL_AUDIODRIVER=dummy '" GALLERY
                                "' --home home --script script --dt 0.05 --frames " +
                                frames + " --shot " + frames + ":shot.png >output 2>&1";
    const int status = std::system(command.c_str());
    std::ifstream stream(folder.path + "output");
    const std::string output(std::istreambuf_iterator<char>(stream), {});
    ASSERT_EQ(status, 0) << output;
    // An assertion may be reported without changing the exit status, so the output is searched as
    // well.
    EXPECT_EQ(output.find("Assertion"), std::string::npos) << output;

    const Picture shot = load(folder.path + "shot.png");
    ASSERT_TRUE(shot);
    const std::string file = std::string(visit.name) + ".png", stored = "tests/demo/gallery/" + file;
    const Picture now = reduce(shot), expected = load(stored);
    // The order matters: there must be a stored picture, then equal sizes, before pixels are
    // compared. Up to 29 different ones pass.
    if (expected && expected->w == now->w && expected->h == now->h && differentPixels(now, expected) < 30) return;
    const std::string drawn = testing::TempDir() + "gallery_" + file;
    // Saved in its reduced form, the same as the stored ones, so it can take their place as it is.
    // A new page gets its first picture this way.
    IMG_SavePNG(now.get(), drawn.c_str());
    FAIL() << "compare " << drawn << " with " << stored << ", and replace that if the change is meant";
}

INSTANTIATE_TEST_SUITE_P(Pages, Gallery, testing::ValuesIn(visits), testing::PrintToStringParamName());

}  // namespace
