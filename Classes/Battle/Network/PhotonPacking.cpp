/*
 * Turns battle commands into tables of numbers under byte keys and back again. Keys 0 to 2 hold a
 * command's header and its own values start at 3, while START has no header and uses 0 and 1 for
 * itself. Writing and reading must agree on the key and the exact type, because a mismatch is not
 * reported but reads as 0.
 */
#include "Battle/Network/PhotonPacking.h"

#include <ostream>

namespace PhotonPacking {

namespace {

// Every step rounds to single precision: the devices must get the same raw number from the same float.
Fix16 readFix16(const Table& table, uint8_t key) {
    const float scaled = read<float>(table, key) * 65536.0f;
    // The cast below cuts towards zero, so the half is added away from zero: a scaled -2.6 becomes
    // -3.1 and then -3.
    const float rounded = scaled >= 0 ? scaled + 0.5f : scaled - 0.5f;
    // Only NaN differs from itself. It must be caught before the cast, which is undefined for it.
    if (rounded != rounded) return 0;
    // 2^31 is already one too many for an int32_t, but -2^31 still fits, hence >= here and a
    // strict < below.
    if (rounded >= 2147483648.0f) return Fix16::fromRaw(INT32_MAX);
    if (rounded < -2147483648.0f) return Fix16::fromRaw(INT32_MIN);
    return Fix16::fromRaw(int32_t(rounded));
}

void unpackHeader(BattleCommandHeader& header, const Table& table) {
    header.playerId = read<int32_t>(table, 0);
    header.sendTime = read<int32_t>(table, 1);
    header.applyTime = read<int32_t>(table, 2);
}

}  // namespace

std::ostream& operator<<(std::ostream& out, Packet packet) {
    switch (packet) {
        case START:
            return out << "START";
        case ATTACK:
            return out << "ATTACK";
        case ABIL:
            return out << "ABIL";
        case RISE:
            return out << "RISE";
        default:
            return out << "UNKNOWN";
    }
}

Table packHeader(const BattleCommandHeader& header) {
    Table table;
    table.put(0, header.playerId);
    table.put(1, header.sendTime);
    table.put(2, header.applyTime);
    return table;
}

Table pack(const BattlePlayerAttackCommand& attack) {
    Table table = packHeader(attack);
    table.put(3, attack.position.toFloat());
    table.put(4, attack.aimStart.x.toFloat());
    table.put(5, attack.aimStart.y.toFloat());
    table.put(6, attack.aimDir.x.toFloat());
    table.put(7, attack.aimDir.y.toFloat());
    return table;
}

Table pack(const BattlePlayerAbilCommand& abil) {
    Table table = packHeader(abil);
    // Stored as one byte, so unpack() has to ask for uint8_t as well.
    table.put(3, uint8_t(abil.slot));
    return table;
}

void unpack(BattlePlayerAttackCommand& attack, const Table& table) {
    unpackHeader(attack, table);
    attack.position = readFix16(table, 3);
    attack.aimStart = {readFix16(table, 4), readFix16(table, 5)};
    attack.aimDir = {readFix16(table, 6), readFix16(table, 7)};
}

void unpack(BattlePlayerAbilCommand& abil, const Table& table) {
    unpackHeader(abil, table);
    abil.slot = AbilSlot(read<uint8_t>(table, 3));
}

void unpack(BattlePlayerRiseCommand& rise, const Table& table) { unpackHeader(rise, table); }

void unpack(Start& start, const Table& table) {
    start.startTime = read<int32_t>(table, 0);
    start.senderId = read<int32_t>(table, 1);
}

}  // namespace PhotonPacking
