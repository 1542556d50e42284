#pragma once

#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

int QKTime();  // seconds since 1970

// The form of a word after a number, in the language of the device: "1 coin, 2 coins" or, in Russian, three forms.
std::string declension(int n, std::string one, std::string few, std::string many);
std::string formatHugeNumber(int n);  // 1234567 as "1 234 567"

// Appends the pieces between the delimiters, empty ones too.
void explode(const std::string& text, const std::string& delimiter, std::vector<std::string>* parts);
void implode(std::string& result, const std::string& glue, std::vector<std::string>& parts);

// What has been inserted is not searched again.
std::string stringReplace(std::string text, const std::string& pattern, const std::string& replacement);

// Both return whether anything was replaced. After the first one no pattern is left, not even one that a replacement
// forms with its neighbours; only a replacement that would bring it back for ever is not searched again.
bool replaceAllOccurrences(std::string& text, const std::string& pattern, const std::string& replacement);
bool replaceAllOccurrences(std::string& text, const std::string& pattern, char replacement);

bool contains(std::string_view text, std::string_view part);
bool startsWith(std::string_view text, std::string_view prefix);
bool endswith(const std::string& text, const std::string& suffix);

std::string lowerCase(std::string text);  // of the ASCII letters, whatever the locale

// Leaves printable ASCII, tabs, line breaks and zero bytes.
void replaceAllUnprintableCharacters(std::string& text, char replacement);

std::string className(const std::type_info& type);  // as it is written in the source

// The name of the object's dynamic class, for logs and reports.
template <class T>
std::string classNameOf(const T* object) {
    return object ? className(typeid(*object)) : "nullptr object";
}
