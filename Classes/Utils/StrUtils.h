#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/Geometry.h"

// Everything the game does with texts. They are UTF-8, and positions and lengths count bytes, unless characters are
// named. Every input gives a result; what is wrong with it is an assertion at most.
class StrUtils {
public:
    // --- splitting, joining, replacing

    // Drops empty pieces, but always ends in the rest behind the last delimiter: "a,,b," gives "a", "b", "".
    static std::vector<std::string> split(const std::string& text, const std::string& delimiter);
    static std::string glue(const std::vector<std::string>& parts, const std::string& separator);
    static std::u32string glue(const std::vector<std::u32string>& parts, const std::string& separator);
    static std::string replace(const std::string& text, const std::string& searched, const std::string& replacement);
    static std::map<std::string, std::string> getParamsMap(const std::string& text);  // of {"key":"value","k":"v"}
    static int getLinesCount(const std::string& text);

    // --- cleaning

    static std::string removeNbsp(const std::string& text);  // makes them ordinary spaces
    static std::string ltrim(std::string text);
    static std::string rtrim(std::string text);
    static std::string trim(std::string text);
    // At most so many characters (negative: all), and then each run of spaces as one. "" for ill-formed text.
    static std::string processTypedText(std::string text, int maxLength);
    static bool checkTypedTextLanguageMix(const std::string&) { return true; }  // no mix of alphabets is refused
    static bool checkTypedTextLanguageMix(const std::u32string&) { return true; }
    static std::string toUpper(const std::string& text);  // asks Java, which knows all alphabets

    // --- numbers

    static std::string formatPrice(const std::string& text);     // only the number, with at most two decimals
    static std::string getShortedNumber(int number);             // 1999 as "1.9K": never rounded up
    static std::string getShortedPrice(int price);               // 10050 as "10.1K": rounded
    static std::string getValRounded(int value, int precision);  // 12345 as "12.3K" with one decimal
    static std::string numberToRoman(unsigned number);

    // --- colours: "rrggbb", or "aarrggbb" with the alpha first

    static std::string coloredString(const std::string& text, const std::string& color);
    // For a text inside a span of another colour, which goes on behind it.
    static std::string coloredSubString(const std::string& surroundingColor, const std::string& text,
                                        const std::string& color);
    static std::string stringFromColor(const engine::Color3& color);
    static std::string colorToString(const engine::Color3& color) { return stringFromColor(color); }
    static engine::Color3 colorFromString(const std::string& text);
    static engine::Color4 color4bFromString(const std::string& text);            // six digits: alpha 0
    static engine::Color4 colorFromSharpAtBeginString(const std::string& text);  // "#rrggbb"; white when it is not

    // --- markup

    // Takes out tags whose names begin so, the opening ones first; a count of 0 or less takes all.
    static void removeHtmlTag(std::string& text, const std::string& name, size_t start, int count);
    static bool removeLastHtmlTag(std::string& text, size_t lowestEnd);  // false: it ends before that, or there is none
    static std::string removeHtmlTags(const std::string& text, size_t start);    // unchanged when a bracket has no pair
    static std::string shadowString(const std::string& text, bool fixedLength);  // question marks instead of the text
    // The lines that show this picture, as (picture tag, the rest of the line). Lines are separated by a written "\n".
    static std::vector<std::pair<std::string, std::string>> splitLinesByImages(const std::string& text,
                                                                               const std::string& image);
    // An ability's description at a level: "{#1;0.5#}" in it stands for 1 + 0.5 * level, a third number for the square.
    // With the increase flag, how much each number grows from the level before.
    static std::string getImpactDescription(const std::string& text, int level, bool increase);

    // --- fitting texts into rich-text labels

    // Shortens the label's own text. The label has getString(), setString() and getContentSize().
    template <class Label>
    static void stripLabelContent(Label* label, float maxWidth) {
        std::string text = label->getString();
        for (int pass = 0; pass < 30 && !text.empty() && label->getContentSize().width > maxWidth; ++pass) {
            text = shortenedOnce(text);
            label->setString(text);
        }
    }
    // The text, cut and ended by "..." so that behind the prefix it fills at most so many lines.
    static std::string shrinkTextForLabel(const std::string& prefix, const std::string& text, float lineWidth,
                                          const char* font, unsigned lastLineLimit, unsigned linesLimit);
    // How a rich-text label of that width shows a text: without tags, a line feed at each line break. The labels set
    // it; until then lines are as long as they are.
    static std::string (*layOutLabelText)(const std::string& text, float lineWidth, const char* font);

    StrUtils() = delete;

private:
    static std::string shortenedOnce(const std::string& text);
};

// The markup that rich-text labels read.
namespace HTML {
std::string colorBeginTag(const std::string& color);
std::string color(const std::string& text, const std::string& color, const std::string& surroundingColor);
}  // namespace HTML
