// Two players in two processes, over a room server of their own. Shows the battle as each of them sees it, and checks
// that both have computed the same one.

#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cstdlib>
#include <iostream>
#include <map>
#include <memory>
#include <sstream>
#include <utility>

#include "coop/Program.h"

namespace {

const char* const USAGE = R"(duet [options]: two players, each in a process of his own, play one battle
  --seed N     another battle
  --waves N    only so many of it
  --data DIR   other game data
)";

// The step from one field to the next: they start at columns 1 and 66.
const int PICTURE_WIDTH = 65;  // characters

// One process and what it has told so far. listen() sorts its lines by their first word into the
// fields, from which Screen and Comparison read; main sets isDone once listen() gives false.
struct Player {
    Player(const std::string& title, const std::vector<std::string>& command) : title(title), program(command) {}

    // False: it prints nothing any more.
    bool listen() {
        const std::vector<std::string> lines = program.read();
        for (const std::string& line : lines) {
            std::istringstream words(line);
            std::string kind, text;
            words >> kind;
            std::getline(words >> std::ws, text);
            if (kind == "state") {
                const size_t space = text.find(' ');
                // "400 1f3a" is stored as 1f3a at 400, since atoi stops at the space. A second
                // line for the same time replaces the first, which is how a client corrects itself
                // after a late command.
                states[std::atoi(text.c_str())] = text.substr(space + 1);
            } else if (kind == "picture") {
                // Looks at the whole line, because an empty row comes as "picture" with a space
                // behind it and must not end the picture.
                if (line == "picture") {
                    // Only a complete picture is handed over, so the screen never gets half of
                    // one.
                    picture = std::exchange(rows, {});
                } else {
                    // Cut from the line and not taken from text, which has lost the blanks that a
                    // row may begin with.
                    rows.push_back(line.substr(kind.size() + 1));
                }
            } else if (kind == "result") {
                result = text;
            } else if (kind == "note") {
                note = text;
            }
        }
        return !lines.empty();
    }

    const std::string title;
    Program program;
    bool isDone = false;
    std::map<int, std::string> states;  // hashes by model time in ms
    std::vector<std::string> rows;      // of the next picture
    std::vector<std::string> picture;
    std::string result, note;
};

// Compares only the times that both have told, so a player who is merely ahead doesn't count as
// different: 400, 800 and 1200 against 400 and 800 makes two. It is built afresh for each look,
// and a difference vanishes once a correction has mended it.
struct Comparison {
    Comparison(const Player& one, const Player& two) {
        for (const auto& [time, state] : one.states) {
            const auto other = two.states.find(time);
            if (other == two.states.end()) continue;
            ++count;
            if (state == other->second) continue;
            // The map is sorted by time, so the first difference found is the earliest.
            if (partedAt < 0) partedAt = time;
        }
    }
    int count = 0;
    int partedAt = -1;  // ms of model time
};

std::string summary(const Comparison& states) {
    std::ostringstream text;
    text << states.count << " states compared, ";
    if (states.partedAt < 0) {
        text << "all alike";
    } else {
        text << "PARTED at " << states.partedAt << " ms";
    }
    return text.str();
}

// In a terminal both fields, if they fit side by side; otherwise a line now and then.
class Screen {
public:
    Screen() {
        winsize size{};
        terminal = isatty(STDOUT_FILENO) && ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) == 0;
        // Two fields need 129 columns: 65 for the first with its gap, and 64 for the second.
        if (terminal) fields = size.ws_col >= 2 * PICTURE_WIDTH - 1 ? 2 : 1;
    }

    bool hasPictures() const { return terminal; }

    void show(const Player (&players)[2]) {
        const Comparison states(players[0], players[1]);
        if (!terminal) {
            // At a state every 400 ms, 25 more of them are 10 seconds of the battle.
            if (states.count < shown + 25) return;
            shown = states.count;
            std::cout << "  " << summary(states) << std::endl;
            return;
        }
        std::ostringstream text;
        // Cleared once; after that each picture is drawn over the last, which flickers less. In a
        // terminal, shown does nothing but remember this.
        if (shown == 0) text << "\033[2J";
        size_t height = 0;
        // From left to right, because \033[K erases up to the edge of the terminal: the left field
        // wipes the right one, which is then drawn again.
        for (int i = 0; i < fields; ++i) {
            const int column = 1 + i * PICTURE_WIDTH;
            text << "\033[1;" << column << "H " << players[i].title << "\033[K";
            size_t row = 2;
            for (const std::string& line : players[i].picture) {
                text << "\033[" << row++ << ';' << column << 'H' << line << "\033[K";
            }
            // The summary goes below the taller of the fields.
            height = std::max(height, row);
        }
        text << "\033[" << height << ";1H\033[K\n " << summary(states) << "\033[K\n";
        std::cout << text.str() << std::flush;
        shown = 1;
    }

private:
    bool terminal;
    int fields = 1;
    int shown = 0;  // states at the last line
};

}  // namespace

int main(int argc, char** argv) {
    const std::string self = argv[0];
    // "demo/duet" gives "demo/". Without a slash rfind gives npos, which becomes 0 by adding one,
    // and the folder is empty: the programs are then looked for in the current directory.
    const std::string folder = self.substr(0, self.rfind('/') + 1);
    std::vector<std::string> common;
    for (int i = 1; i < argc; i += 2) {
        const std::string name = argv[i];
        // Options come in pairs, so a name at the very end has no value.
        if (i + 1 == argc || (name != "--seed" && name != "--waves" && name != "--data")) {
            std::cerr << USAGE;
            return 2;
        }
        common.insert(common.end(), {name, argv[i + 1]});
    }

    Program server({folder + "roomd", "--port", "0"});
    // Blocks until the server has printed a line, the first of which is used as its port. No line
    // means that it has ended.
    const std::vector<std::string> port = server.read();
    if (port.empty()) return 1;
    // Must be set before the players are started, as they inherit the environment at that moment.
    setenv("GRAVETIDE_RELAY", ("127.0.0.1:" + port[0]).c_str(), 1);
    Screen screen;
    if (screen.hasPictures()) common.push_back("--pictures");
    const auto command = [&](const char* number) {
        std::vector<std::string> words{folder + "battle_client", "--player", number};
        words.insert(words.end(), common.begin(), common.end());
        return words;
    };
    // Built in place, since a Program can't be copied.
    Player players[] = {{"Process 1", command("1")}, {"Process 2", command("2")}};

    while (!players[0].isDone || !players[1].isDone) {
        pollfd outputs[2];
        for (int i = 0; i < 2; ++i) {
            // poll() passes over a negative descriptor. The closed pipe of a finished player would
            // wake it again and again.
            outputs[i] = {players[i].isDone ? -1 : players[i].program.getOutput(), POLLIN, 0};
        }
        poll(outputs, 2, -1);
        for (int i = 0; i < 2; ++i) {
            // Any event will do, not just POLLIN: the end of a pipe can come as POLLHUP alone, and
            // listen() has to run to notice it.
            if (outputs[i].revents != 0) players[i].isDone = !players[i].listen();
        }
        screen.show(players);
    }

    const Comparison states(players[0], players[1]);
    // Without a single common state there would be no difference either, hence the count.
    bool agreed = states.count > 0 && states.partedAt < 0 && players[0].result == players[1].result;
    for (Player& player : players) {
        // Runs for both players even if they already disagree, so that each gets his line below.
        const int exitCode = player.program.wait();
        agreed &= exitCode == 0 && !player.result.empty();
        // Stands in for the note of a player who ended before he could print one.
        if (player.note.empty()) player.note = "It ended with code " + std::to_string(exitCode);
        std::cout << player.title << ": " << player.result << (player.result.empty() ? "" : ". ") << player.note
                  << ".\n";
    }
    std::cout << summary(states) << ". " << (agreed ? "Both played the same battle." : "THEY DID NOT AGREE.") << "\n";
    return agreed ? 0 : 1;
}
