/*
 * Writes commands as lines of text and reads them back. Fixed-point numbers travel as their raw
 * integers, so they return exactly, without decimal rounding. A command doesn't name its kind: the
 * writer finds it by the part whose playerId is set, and the reader sets it again by copying the
 * header into that part. The send time isn't written, so it is lost on the way.
 */
#include "world/CommandLog.h"

#include <fstream>
#include <sstream>

bool writeCommands(const std::string& path, const std::vector<BattlePlayerCommand>& commands) {
    std::ofstream file(path);
    for (const BattlePlayerCommand& command : commands) {
        file << command.applyTime << ' ' << command.playerId;
        // Attack is tested first, then abil; whatever has neither is written as a rise.
        if (command.attack.playerId) {
            const BattlePlayerAttackCommand& attack = command.attack;
            // The raw value of 1.5, for example, is 98304.
            file << " attack " << attack.position.raw() << ' ' << attack.aimStart.x.raw() << ' '
                 << attack.aimStart.y.raw() << ' ' << attack.aimDir.x.raw() << ' ' << attack.aimDir.y.raw() << '\n';
        } else if (command.abil.playerId) {
            file << " cast " << static_cast<int>(command.abil.slot) << '\n';
        } else {
            file << " rise\n";
        }
    }
    // The flush brings out errors that would otherwise stay in the buffer. A file that couldn't be
    // opened gives false here, too.
    return static_cast<bool>(file.flush());
}

// Appends to the vector without clearing it. On false, the commands of the lines before the bad
// one are already in it.
bool readCommands(const std::string& path, std::vector<BattlePlayerCommand>& commands) {
    std::ifstream file(path);
    if (!file) return false;
    std::string line;
    while (std::getline(file, line)) {
        std::istringstream words(line);
        BattlePlayerCommand command;
        std::string action;
        words >> command.applyTime >> command.playerId >> action;
        // Must come after the time and the player have been read, as it is a copy.
        const BattleCommandHeader header = command;
        if (action == "attack") {
            int32_t raw[5] = {};
            for (int32_t& number : raw) words >> number;
            static_cast<BattleCommandHeader&>(command.attack) = header;
            command.attack.position = Fix16::fromRaw(raw[0]);
            command.attack.aimStart = {Fix16::fromRaw(raw[1]), Fix16::fromRaw(raw[2])};
            command.attack.aimDir = {Fix16::fromRaw(raw[3]), Fix16::fromRaw(raw[4])};
        } else if (action == "cast") {
            int slot = 0;
            words >> slot;
            static_cast<BattleCommandHeader&>(command.abil) = header;
            command.abil.slot = static_cast<AbilSlot>(slot);
        } else if (action == "rise") {
            static_cast<BattleCommandHeader&>(command.rise) = header;
        } else {
            // An empty line ends up here as well, since its action is empty.
            return false;
        }
        // One check for all the numbers of the line: once a read has failed, the stream stays
        // failed. Surplus words at the end go unnoticed.
        if (!words) return false;
        commands.push_back(command);
    }
    return true;
}
