/*
 * Reads a configuration file line by line, cuts each line into words and lets the first word
 * decide: search directories, further files, the default instrument, a bank, or a patch for a
 * program. A faulty line gets its message from Place::fail, and the error code goes up through
 * parseLine and parse_config, ending every file on the way. Nested files share the path list, the
 * banks and the depth, but each has its own selected bank.
 */
#include "Mixer/Midi/SynthConfig.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "Mixer/Midi/SynthMessages.h"

namespace {

constexpr int maxDepth = 50;
constexpr size_t maxWords = 10;
constexpr int maxAmplification = 800;

// Cuts the line in place, as strtok_r writes into it. A "#" starts a comment only at the beginning
// of a word, so "a#b" stays whole, and words after the tenth are dropped.
std::vector<std::string> splitIntoWords(char* line) {
    const char* blanks = " \t\r\n\xA0";
    std::vector<std::string> words;
    char* rest = nullptr;
    for (char* word = strtok_r(line, blanks, &rest); word && *word != '#' && words.size() < maxWords;
         word = strtok_r(nullptr, blanks, &rest)) {
        words.emplace_back(word);
    }
    return words;
}

// An empty word is refused too, since word[0] is then the terminating null; the value of "amp=" is
// such a word.
bool beginsWithDigit(const std::string& word) { return word[0] >= '0' && word[0] <= '9'; }

// The number that the word begins with; one that is far out of any range is brought nearer, but not into it.
int leadingNumber(const std::string& word) {
    return static_cast<int>(std::clamp(std::strtol(word.c_str(), nullptr, 10), -9999L, 9999L));
}

// Leaves number as it was when it refuses the word. A minus sign is not a digit, so nothing
// negative gets through.
bool readNumber(const std::string& word, int most, int& number) {
    if (!beginsWithDigit(word) || leadingNumber(word) > most) return false;
    number = leadingNumber(word);
    return true;
}

bool readPan(const std::string& word, int& pan) {
    if (word == "left" || word == "center" || word == "right") {
        pan = word == "left" ? 0 : word == "center" ? 64 : 127;
        return true;
    }
    if ((word[0] != '-' && !beginsWithDigit(word)) || std::abs(leadingNumber(word)) > 100) return false;
    // Maps -100..100 onto 0..127: -100 gives 0, 100 gives 20000 / 157 = 127, and 0 gives 63, one
    // below "center".
    pan = (leadingNumber(word) + 100) * 100 / 157;
    return true;
}

// Gives what is wrong with it, or nothing.
std::string readOption(const std::string& option, PatchOptions& options) {
    const size_t equals = option.find('=');
    if (equals == option.npos) return "bad patch option " + option;
    const std::string name = option.substr(0, equals), value = option.substr(equals + 1);

    if (name == "amp") {
        if (readNumber(value, maxAmplification, options.amp)) return "";
        return "amplification must be between 0 and " + std::to_string(maxAmplification);
    }
    if (name == "note") return readNumber(value, 127, options.note) ? "" : "note must be between 0 and 127";
    if (name == "pan") {
        return readPan(value, options.pan) ? "" : "panning must be left, right, center, or between -100 and 100";
    }
    if (name != "keep" && name != "strip") return "bad patch option " + name;

    // From here the name is "keep" or "strip", which write opposite values to the same option.
    // Only "strip" knows a tail.
    const bool strip = name == "strip";
    if (value == "env") {
        options.stripEnvelope = strip;
    } else if (value == "loop") {
        options.stripLoop = strip;
    } else if (value == "tail" && strip) {
        options.stripTail = 1;
    } else {
        return strip ? "strip must be env, loop, or tail" : "keep must be env or loop";
    }
    return "";
}

}  // namespace

// Returns the code as well, so that a caller can report and leave in one statement.
int SynthConfig::Place::fail(const std::string& error) const {
    synthMessage("%s: line %d: %s\n", file.c_str(), line, error.c_str());
    return faulty;
}

int SynthConfig::parse_config(const std::string& name) {
    // Files that read each other in a circle would recurse without end; the first file has depth
    // 0, so a depth of 51 is refused.
    if (depth > maxDepth) {
        synthMessage("Probable source loop in configuration files");
        return notOpened;
    }
    const PathList::File file = paths.open_file(name, true);
    if (!file) return notOpened;

    // Starts without a bank, so a file must select one before its first assignment, even if the
    // file that reads it has done so.
    Place place{name};
    std::vector<char> line(4096);
    while (std::fgets(line.data(), static_cast<int>(line.size()), file.get())) {
        ++place.line;
        const Words words = splitIntoWords(line.data());
        if (words.empty()) continue;
        if (const int error = parseLine(words[0], {words.begin() + 1, words.end()}, place)) return error;
    }
    // fgets gives null both at the end and on a read error; only ferror tells them apart.
    if (!std::ferror(file.get())) return 0;
    synthMessage("Can't read from %s\n", name.c_str());
    return faulty;
}

int SynthConfig::parseLine(const std::string& command, const Words& arguments, Place& place) {
    if (command == "map") return 0;
    if (command == "dir") {
        if (arguments.empty()) return place.fail("No directory given");
        for (const std::string& directory : arguments) paths.add_to_pathlist(directory);
        return 0;
    }
    if (command == "source") {
        if (arguments.empty()) return place.fail("No file name given");
        int error = 0;
        // Counted down again even after an error, so that the next file starts from the right
        // depth. The first file that fails keeps the rest from being read.
        ++depth;
        for (auto name = arguments.begin(); name != arguments.end() && !error; ++name) error = parse_config(*name);
        --depth;
        return error;
    }
    if (command == "default") {
        if (arguments.size() != 1) return place.fail("Must specify exactly one patch name");
        defaultInstrumentName = arguments[0].substr(0, 255);
        return 0;
    }
    if (command == "drumset" || command == "bank") return selectBank(command == "drumset", arguments, place);
    // Any other command must be a program number. As it begins with a digit it can't be negative,
    // so assignPatch checks only the upper end.
    if (!beginsWithDigit(command) || arguments.empty()) return place.fail("syntax error");
    return assignPatch(leadingNumber(command), arguments, place);
}

int SynthConfig::selectBank(bool drums, const Words& arguments, Place& place) {
    if (arguments.empty()) return place.fail(drums ? "No drum set number given" : "No bank number given");
    const int number = leadingNumber(arguments[0]);
    if (number < 0 || number >= midiValues) {
        return place.fail(drums ? "Drum set must be between 0 and 127" : "Tone bank must be between 0 and 127");
    }
    std::unique_ptr<InstrumentBank>& bank = (drums ? banks.drumset : banks.tonebank)[number];
    // Made at the first mention only; selecting a bank again adds to what it already holds.
    if (!bank) bank = std::make_unique<InstrumentBank>();
    place.bank = bank.get();
    return 0;
}

int SynthConfig::assignPatch(int program, const Words& arguments, const Place& place) {
    if (program >= midiValues) return place.fail("Program must be between 0 and 127");
    if (!place.bank) return place.fail("Must specify tone bank or drum set before assignment");
    BankEntry& entry = (*place.bank)[program];
    entry.name = arguments[0];
    // Clears what an earlier assignment to this program has set, so that its options don't mix
    // with the new ones.
    entry.options = {};
    for (size_t i = 1; i < arguments.size(); ++i) {
        const std::string error = readOption(arguments[i], entry.options);
        if (!error.empty()) return place.fail(error);
    }
    return 0;
}
