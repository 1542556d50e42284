// Texts that servers and players write: no function may hang, throw or read outside of them.

#include <cstdint>
#include <cstdlib>
#include <iterator>

#include "QK/QKBase64.h"
#include "QK/QKMD5.h"
#include "QK/QKString.h"
#include "Utils/StrUtils.h"
#include "Utils/TimeHelper.h"
#include "Utils/TimeUtils.h"
#include "Utils/UnicodeUtils.h"
#include "java/Utf16.h"

namespace {

// Unlike assert, this also works in builds with NDEBUG, and the fuzzer takes the abort for a crash
// and keeps the input.
void require(bool holds) {
    if (!holds) std::abort();
}

// Has the text and size calls of a label without needing fonts: each byte is one unit wide.
struct Label {
    std::string text;
    std::string getString() const { return text; }
    void setString(const std::string& value) { text = value; }
    engine::Size getContentSize() const { return {static_cast<float>(text.size()), 0}; }
};

void readEverywhere(const std::string& text, int number) {
    const std::string bare = StrUtils::removeHtmlTags(text, 0);
    // Either nothing was changed, or no angle bracket may be left.
    require(bare == text || bare.find_first_of("<>") == bare.npos);
    // A negative number turns into a huge size_t here, far behind the end of the text.
    StrUtils::removeHtmlTags(text, static_cast<size_t>(number));
    std::string changed = text;
    StrUtils::removeHtmlTag(changed, "font", 0, number);
    // Ends only if each call that returns true has made progress; otherwise the fuzzer reports a
    // hang.
    while (StrUtils::removeLastHtmlTag(changed, 0)) {
    }
    StrUtils::splitLinesByImages(text, "");
    StrUtils::getImpactDescription(text, number, true);
    StrUtils::shadowString(text, false);
    StrUtils::shrinkTextForLabel("", text, 0, "", number, number);
    Label label{text};
    StrUtils::stripLabelContent(&label, 3);
    StrUtils::colorFromString(text);
    StrUtils::colorFromSharpAtBeginString("#" + text);

    StrUtils::getParamsMap("{" + text + "}");
    StrUtils::formatPrice(text);
    StrUtils::trim(StrUtils::removeNbsp(text));
    const std::string typed = StrUtils::processTypedText(text, number);
    std::u32string characters;
    require(UnicodeUtils::UTF8ToUTF32(typed, characters));
    // The limit counts characters, not bytes, so the text is measured after its conversion. A
    // negative number sets no limit to check.
    require(number < 0 || characters.size() <= static_cast<size_t>(number));
    UnicodeUtils::processUnicodeNotaiton(text);
    UnicodeNotationsHelper::processSequence(text);

    TimeUtils::timeStrToSeconds(text);
    TimeUtils::timeStrToUTC(text);
    TimeHelper time = TimeHelper::create(number, 0);
    time.offsetHHMM(text);
    time.format(text);

    // Typed texts come from Java, and what goes there must be well-formed.
    const std::vector<jchar> javaText = java::toUtf16(text);
    require(UnicodeUtils::UTF8ToUTF32(java::toUtf8(javaText.data(), javaText.size()), characters));

    changed = text;
    replaceAllOccurrences(changed, "\t", std::string("    "));
    changed = text.substr(0, 100);
    // An empty text gives an empty string to search for, which must not loop forever. Half the
    // size is never past the end, so substr doesn't throw.
    replaceAllOccurrences(changed, text.substr(0, 2), text.substr(text.size() / 2, 4));
    replaceAllUnprintableCharacters(changed, '?');
    QKMD5().str(text.substr(0, 32));
    unsigned decodedSize = 0;
    free(QKBase64::decode(text.data(), static_cast<unsigned>(text.size()), &decodedSize));
}

// What the functions look for. Chance alone would hardly write it.
const char* const words[] = {"<unicode>", "</unicode>", "U+",  "\\x", "{#", "#}", ";", "<font", "</font",
                             ">",         "<img=",      "\\n", "<",   ":",  "-",  "0", "%h"};

}  // namespace

// The first byte is used twice: as part of the text, and as a number from -100 to 155.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const int number = size > 0 ? data[0] - 100 : 0;
    std::string text, marked;
    for (size_t i = 0; i < size; ++i) {
        text += static_cast<char>(data[i]);
        // Bytes from 0 to 16 pick a word, the others stand for themselves: 0, 2, '4', '1', 1
        // becomes "<unicode>U+41</unicode>".
        marked += data[i] < std::size(words) ? words[data[i]] : std::string(1, static_cast<char>(data[i]));
    }
    readEverywhere(text, number);
    readEverywhere(marked, number);
    return 0;
}
