// Makes what the admin-data loader reads:
//   make_sections downloads SOURCES WWW   an enciphered section of each JSON file, and their configuration
//   make_sections manifest PACKAGE        the list of the files that come with the game

#include <cstdio>
#include <exception>
#include <string>
#include <vector>

#include "make/sections/Publisher.h"
#include "sources/Sources.h"

int main(int argc, char** argv) {
    const std::vector<std::string> words(argv + 1, argv + argc);
    try {
        if (words.size() == 3 && words[0] == "downloads") {
            demo::Publisher publisher(words[2]);
            for (const auto& section : demo::readJsonFolder(words[1]))
                publisher.addSection(section.first, section.second);
            publisher.publish();
        } else if (words.size() == 2 && words[0] == "manifest") {
            demo::writeManifest(words[1]);
        } else {
            std::fputs("usage: make_sections downloads SOURCES WWW | manifest PACKAGE\n", stderr);
            return 2;
        }
    } catch (const std::exception& error) {
        std::fprintf(stderr, "make_sections: %s\n", error.what());
        return 1;
    }
    return 0;
}
