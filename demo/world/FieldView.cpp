/*
 * Paints a battle onto a grid of characters and adds lines of figures below it. The layers go on
 * in a fixed order, walls, mobs, activators, bullets and players, and a later one covers an
 * earlier one. The canvas drops whatever falls outside, so the painting code doesn't check its
 * coordinates. A cell of the arena is CELL characters wide and one line high, inside a border of
 * one character. The battle must have a campaign director, whose counters are shown.
 */
#include "world/FieldView.h"

#include <vector>

#include "Battle/Model/Activators/BattleActivatorsManager.h"
#include "Battle/Model/Bullets/BattleBullet.h"
#include "Battle/Model/Bullets/BattleBulletsManager.h"
#include "Battle/Model/Directors/BattleDirectorCampaign.h"
#include "Battle/Model/Mobs/BattleMobsManager.h"
#include "Battle/Model/Physics/BattleBody.h"
#include "Battle/Model/Players/BattlePlayer.h"
#include "QK/QKFormat/QKFmt.h"

namespace {

const int CELL = 5;  // characters

// Terminal colours
const char* const PLAIN = "0";
const char* const WALL = "90";
const char* const BULLET = "1;97";
const char* const PICK_UP = "1;33";
const char* const HERO = "1;36";
// Indexed by the mob's kind, so a new kind needs an entry here.
const char* const MOBS[] = {"37", "37", "32", "35", "34", "1;31", "1;31;7"};  // by kind

// One place on the screen. The text is a string because one visible character, such as the
// bullet's, can take several bytes in UTF-8.
struct Glyph {
    std::string text = " ";
    const char* colour = PLAIN;
};

class Canvas {
public:
    Canvas(int width, int height) : rows(height, std::vector<Glyph>(width)) {}

    // Gives every byte a place of its own, so the text must be ASCII; other characters go through
    // set.
    void put(int x, int y, const std::string& text, const char* colour) {
        for (size_t i = 0; i < text.size(); ++i) set(x + static_cast<int>(i), y, std::string(1, text[i]), colour);
    }
    void set(int x, int y, const std::string& glyph, const char* colour) {
        // Clips each glyph by itself, so a text that runs over the edge still shows its inner
        // part.
        if (y >= 0 && y < static_cast<int>(rows.size()) && x >= 0 && x < static_cast<int>(rows[y].size()))
            rows[y][x] = {glyph, colour};
    }

    std::string toString(bool colours) const {
        std::string text;
        const char* colour = PLAIN;
        // Writes an escape only where the colour changes. The leading 0 resets bold and inverse,
        // which would otherwise carry over from the last colour. Comparing pointers is enough:
        // equal codes at two addresses cost at most a needless escape.
        const auto change = [&](const char* next) {
            if (colours && colour != next) text += std::string("\033[0;") + next + "m";
            colour = next;
        };
        for (const std::vector<Glyph>& row : rows) {
            for (const Glyph& glyph : row) {
                change(glyph.colour);
                text += glyph.text;
            }
            // Each line ends plain, so no colour runs on past it and the next line starts from a
            // known state.
            change(PLAIN);
            text += '\n';
        }
        return text;
    }

private:
    std::vector<std::vector<Glyph>> rows;
};

// For 30 of 80 at length 20, 30 * 20 / 80 gives 7 '#' and 13 '.'. Values below 0 or above full are
// clamped, and a full of 0 draws an empty bar instead of dividing by it.
std::string bar(int value, int full, int length) {
    const int filled = full > 0 ? std::min(length, std::max(0, value) * length / full) : 0;
    return "[" + std::string(filled, '#') + std::string(length - filled, '.') + "]";
}

}  // namespace

std::string drawField(const BattleModel& battle, bool colours) {
    const QKVec2<int> size = battle.arenaCellsSize();
    // Skips the border: cell 0 starts at character 1, cell 2 at 11.
    const auto column = [](int x) { return 1 + x * CELL; };
    const auto row = [&](int y) { return size.y - y; };  // rows grow upwards
    Canvas canvas(size.x * CELL + 2, size.y + 2);
    for (int y = 0; y < size.y + 2; ++y) {
        canvas.put(0, y, "|", WALL);
        canvas.put(size.x * CELL + 1, y, "|", WALL);
    }
    // Drawn after the sides, so that the corners become '+'.
    canvas.put(0, 0, "+" + std::string(size.x * CELL, '-') + "+", WALL);
    canvas.put(0, size.y + 1, "+" + std::string(size.x * CELL, '-') + "+", WALL);

    for (const auto& [id, mob] : battle.mobsManager->getMobs()) {
        if (mob->hidden) continue;
        const char* colour = MOBS[static_cast<int>(mob->article.kind)];
        const QKRect2<int> cells = mob->body->getCellRect();
        // One character short of the cells, which leaves a gap between neighbours: 4 for one cell,
        // 9 for two.
        const int width = cells.width * CELL - 1;
        for (int y = 0; y < cells.height; ++y)
            canvas.put(column(cells.x), row(cells.y + y), std::string(width, cells.height > 1 ? ':' : ' '), colour);
        // A mob two cells wide has 9 characters: 4 for the name and 5 for the hit points. One cell
        // has room for a single letter and 3 digits.
        const std::string name = mob->article.name.substr(0, cells.width > 1 ? width - 5 : 1);
        // The label goes on the mob's highest row, as y grows upwards.
        canvas.put(column(cells.x), row(cells.y + cells.height - 1), name + std::to_string(mob->stats.hp), colour);
    }
    for (const auto& [id, activator] : battle.activatorsManager->getActivators()) {
        if (activator->hidden) continue;
        // Indexed by the activator's kind, in step with that enum.
        static const char* const signs[] = {"?", "+++", "POW", "psn", "aim", "ICE", "(*)"};
        const QKVec2<int> cell = activator->body->getAnchorCell();
        canvas.put(column(cell.x), row(cell.y), signs[static_cast<int>(activator->kind)], PICK_UP);
    }
    for (const auto& [id, bullet] : battle.bulletsManager->getBullets()) {
        const QKVec2<Fix16> at = bullet->getPosition();
        // Multiplying before the shift keeps the place within the cell: x = 1.5 gives 7, so
        // character 8. Uses set, because the sign is more than one byte.
        canvas.set(column(0) + (at.x.raw() * CELL >> 16), row(at.y.raw() >> 16), "•", BULLET);
    }
    for (const auto& [id, player] : battle.getPlayers()) {
        // The sign is three characters wide; the -1 puts its middle on the player's position.
        canvas.put(column(0) + (player->position.raw() * CELL >> 16) - 1, row(0), player->dead ? "_x_" : "/^\\", HERO);
    }

    std::string text = canvas.toString(colours);
    // The cast isn't checked, so a battle with another kind of director must not be passed in.
    const auto& director = static_cast<const BattleDirectorCampaign&>(*battle.director);
    text += QKFmt(" {:>3} s  turn {:<3} waves {}/{}  bullets {:<4}\n", battle.time / 1000, director.turnNum,
                  std::min(director.addedLinesNum, director.getNotEmptyWavesNum()), director.getNotEmptyWavesNum(),
                  battle.bulletsManager->getBullets().size());
    for (const auto& [id, player] : battle.getPlayers()) {
        text += QKFmt(" {:<8} health {:>4} {}  rage {:>3} {}\n", player->info.name, std::max(0, player->hp),
                      bar(player->hp, player->getMaxHealth(), 20), player->rage,
                      bar(player->rage, player->getRageToAbil(AbilSlot::Primary), 10));
    }
    return text;
}
