#pragma once

#include <filesystem>
#include <string>

// Everything in this program throws a std::runtime_error that says what is wrong with the sources.
namespace demo {

using Path = std::filesystem::path;

std::string readFile(const Path& file);
void writeFile(const Path& file, const std::string& bytes);  // with the folders that lead to it

// The name with more at its end: "a/b" and ".txt.atlas" give "a/b.txt.atlas".
inline Path withEnding(Path stem, const char* ending) { return stem += ending; }

}  // namespace demo
