// Fonts and texts are downloaded: whatever they hold, a label is laid out and drawn, and the program goes on.

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>
#include <random>

#include "QK/Screen/EnginePlug.h"
#include "UIExtensions/UiHtmlLabel/UiHtmlLabel.h"
#include "support/BitmapFont.h"
#include "support/Scene.h"

namespace {

// Chance alone would hardly ever spell these.
const std::vector<std::string> markupWords = {"<font color=#12AB34>",
                                              "<font color=\"#12AB34\">",
                                              "<font color=",
                                              "</font>",
                                              "<img=icon.png",
                                              "<img",
                                              " scale=",
                                              " rotation=",
                                              " width=",
                                              " height=",
                                              " opacity=",
                                              " shader=",
                                              " folder=",
                                              "<line_spacing=",
                                              "</line_spacing>",
                                              "<nobr>",
                                              "</nobr>",
                                              "<center>",
                                              "</center>",
                                              "<right>",
                                              "</right>",
                                              "<br>",
                                              "<item",
                                              ">",
                                              " ",
                                              "AV",
                                              "é",
                                              "2147483647",
                                              "-2147483648",
                                              "1e38",
                                              "nan",
                                              "2"};
// Many of these words break off at an equals sign, so that the next word picked becomes the value:
// the kerning word followed by "-2147483648" gives a whole line with an extreme amount. A word
// that opens with a line break starts a new line of the font.
const std::vector<std::string> fontWords = {
    "\ninfo face padding=0,",
    "\ncommon lineHeight=",
    "\npage id=",
    " file=\"m.png\"",
    "\nchar id=32 x=0 y=0 width=0 height=0 xoffset=0 yoffset=0 page=0 xadvance=",
    "\nchar id=65 x=0 y=0 width=9 xoffset=1 yoffset=2 xadvance=-32768 page=0 height=",
    "\nchar id=10 x=0 y=0 width=9 height=9 xoffset=1 yoffset=2 xadvance=9 page=",
    "\nchar id=",
    " x=0 y=0 width=0 height=0",
    " x=1 y=1 width=",
    " height=",
    " xoffset=0 yoffset=0",
    " xoffset=1 yoffset=1 xadvance=",
    " xadvance=5 page=0",
    " page=",
    "\nkerning first=65 second=86 amount=",
    "2147483647",
    "-2147483648",
    "1e38",
    "nan",
    "32767",
    "1"};

// A byte with its top bit set picks a word; any other is followed by a byte to take as it is.
std::string spell(const std::string& bytes, const std::vector<std::string>& words) {
    // With the 32 markup words, byte 128 picks the first and byte 133 the sixth, since 133 % 32 is
    // 5. The list must not be empty, or the remainder would divide by zero. Adding or moving a
    // word changes what stored inputs spell.
    std::string text;
    for (size_t i = 0; i < bytes.size(); ++i) {
        const auto byte = static_cast<unsigned char>(bytes[i]);
        // When a low byte is the last one, substr starts exactly at the end of the string, which
        // is allowed and gives an empty string.
        text += byte >= 128 ? words[byte % words.size()] : bytes.substr(++i, 1);
    }
    return text;
}

}  // namespace

// Left alone, the fuzzer would spend a short run on inputs of a few bytes.
extern "C" size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);
// Short inputs are first filled up with numbers drawn from the given seed, so the same seed gives
// the same filling, and then go through libFuzzer's own mutation.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
    // Never more than maxSize, because the filling is written in place into a buffer of that size.
    // Two strings of 30 plain bytes leave 20 of the 80 for the switches and numbers read after
    // them.
    const size_t wanted = std::min<size_t>(maxSize, 80);
    std::minstd_rand random(seed);
    while (size < wanted) data[size++] = static_cast<uint8_t>(random() >> 8);
    return LLVMFuzzerMutate(data, size, maxSize);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Folder and scene are made on the first input and shared by all later ones. The folder has to
    // come first, because the function that makes the scene writes into it.
    static const Folder folder;
    static engine::Scene* const scene = [] {
        plugIntoEngine();
        writeBitmapFont(folder);
        folder.write("icon.png", picture(8, 30));
        return runNewScene();
    }();

    // The order of the Consume calls is the format of an input: swapping two of them gives stored
    // inputs another meaning. Once the bytes run out, integers come as the lowest value of their
    // type and booleans as false.
    FuzzedDataProvider input(data, size);
    const std::string text = spell(input.ConsumeRandomLengthString(30), markupWords);
    // 32 of the 256 byte values, one in eight, leave out the ready font, so that the spelled lines
    // must make up the font alone. Otherwise they follow after it.
    const std::string ownLines = input.ConsumeIntegral<uint8_t>() < 32 ? "" : bitmapFont();
    std::filesystem::remove(folder.path + "fonts/m.fnt");  // overwriting waits for the disk
    folder.write("fonts/m.fnt", ownLines + spell(input.ConsumeRandomLengthString(30), fontWords));
    // The font file has the same name for each input, so a font remembered from the input before
    // would stand in for the one just written.
    resetFonstCache();

    if (UiHtmlLabel* label = UiHtmlLabel::create(text, "m.fnt")) {
        scene->addChild(label);
        const std::string unwrapped = label->getLaidOutText();
        label->setLabelContentWidth(input.ConsumeIntegral<uint8_t>());
        if (label->getLaidOutText().size() > unwrapped.size()) std::abort();  // wrapping moves no position
        if (input.ConsumeBool()) label->setMaxLinesCount(input.ConsumeIntegral<int8_t>());
        if (input.ConsumeBool()) label->setBeginningShift(input.ConsumeFloatingPoint<float>());
        if (input.ConsumeBool()) label->setNewLineYShift(input.ConsumeFloatingPoint<float>());
        // Half the size is never past the end, so substr cannot throw, even for an empty text. The
        // cut counts bytes and may fall inside a tag or a letter: "é" alone has two bytes and is
        // cut to its second.
        label->setString(text.substr(text.size() / 2, 40));
        label->setStrokeEnabled(input.ConsumeBool(), 1, StrokeDirection::Outline);
    }
    engine::Director::getInstance()->mainLoop(0);
    scene->removeAllChildren();
    return 0;
}
