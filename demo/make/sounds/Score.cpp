/*
 * Reads sounds from a text score, one line at a time. readScores cuts off comments and gives each
 * line to readLine, whose first word decides what the line is. Voices are kept by name and must be
 * defined above the lines that play them. Notes go to the latest sound, so the order of lines
 * matters throughout.
 */
#include "Score.h"

#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

namespace {

std::vector<std::string> split(const std::string& text, char between) {
    // A separator at the end adds no empty piece: "decay=" gives only "decay", which readFields
    // then refuses for want of a value.
    std::vector<std::string> pieces;
    std::istringstream stream(text);
    for (std::string piece; std::getline(stream, piece, between);) pieces.push_back(piece);
    return pieces;
}

// The rest of a line: name=1 or name=1,2,3
void readFields(std::istream& words, const std::map<std::string, double*>& numbers,
                const std::map<std::string, std::vector<double>*>& lists = {}) {
    for (std::string word; words >> word;) {
        const std::vector<std::string> field = split(word, '=');
        if (field.size() == 2 && numbers.count(field[0])) {
            *numbers.at(field[0]) = std::stod(field[1]);
        } else if (field.size() == 2 && lists.count(field[0])) {
            std::vector<double>& list = *lists.at(field[0]);
            // The written list replaces what was there instead of adding to it.
            list.clear();
            for (const std::string& number : split(field[1], ',')) list.push_back(std::stod(number));
        } else {
            throw std::runtime_error("no such field: " + word);
        }
    }
}

int keyOf(const std::string& name) {
    // The position in this string is the semitone above C, with spaces for the black keys: D is 2,
    // F is 5, A is 9. "A4" gives (4 + 1) * 12 + 9 = 69, its MIDI number, and "Bb3" gives 48 + 11 -
    // 1 = 58.
    const size_t semitone = name.size() < 2 ? name.npos : std::string("C D EF G A B").find(name[0]);
    if (semitone == name.npos || name.back() < '0' || name.back() > '9') throw std::runtime_error("no note: " + name);
    return (name.back() - '0' + 1) * 12 + static_cast<int>(semitone) + (name[1] == '#') - (name[1] == 'b');
}

void readNotes(std::istream& words, Line& line) {
    for (std::string word; words >> word;) {
        if (word == "|") continue;
        if (word == "-") {
            // The comparison adds 1 to notes that end just here. A note from step 4 of length 1
            // grows at a "-" on step 5, since 4 + 1 == 5, but not at one on step 6 after a rest.
            for (Note& note : line.notes) note.steps += note.step + note.steps == line.steps;
        } else if (word != ".") {
            for (const std::string& name : split(word, '+')) line.notes.push_back({line.steps, 1, keyOf(name)});
        }
        // A note, a chord, "-" and "." each take one step. The bar line has skipped this, so it is
        // only there for the eye.
        ++line.steps;
    }
}

void readLine(std::istream& words, std::map<std::string, Voice>& voices, std::vector<Sound>& sounds) {
    std::string first, name;
    if (!(words >> first)) return;
    if (first == "voice" && words >> name) {
        // A second line for the same voice changes just the fields that it names.
        Voice& voice = voices[name];
        readFields(words,
                   {{"attack", &voice.attack},
                    {"decay", &voice.decay},
                    {"release", &voice.release},
                    {"glide", &voice.glide},
                    {"vibrato", &voice.vibrato},
                    {"noise", &voice.noise}},
                   {{"partials", &voice.partials}, {"ratios", &voice.ratios}});
    } else if (first == "sound" && words >> name) {
        Sound& sound = sounds.emplace_back();
        sound.name = name;
        readFields(words, {{"step", &sound.step}, {"peak", &sound.peak}, {"echo", &sound.echo}});
    } else if (voices.count(first) && !sounds.empty()) {
        Line& line = sounds.back().lines.emplace_back();
        line.voice = voices[first];
        if (!(words >> line.gain)) throw std::runtime_error("a gain must follow " + first);
        readNotes(words, line);
    } else if (first == "|" && !sounds.empty() && !sounds.back().lines.empty()) {
        // A line that begins with a bar goes on with the latest notes, counting from the step they
        // reached.
        readNotes(words, sounds.back().lines.back());
    } else {
        throw std::runtime_error("can't understand " + first);
    }
}

}  // namespace

std::vector<Sound> readScores(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("can't read " + path);
    std::map<std::string, Voice> voices;
    std::vector<Sound> sounds;
    std::string text;
    for (int number = 1; std::getline(file, text); ++number) {
        std::istringstream words(text.substr(0, text.find("//")));
        try {
            readLine(words, voices, sounds);
        } catch (const std::exception& error) {
            // Adds the place to whatever went wrong in the line, including numbers that std::stod
            // can't read.
            throw std::runtime_error(path + ":" + std::to_string(number) + ": " + error.what());
        }
    }
    return sounds;
}
