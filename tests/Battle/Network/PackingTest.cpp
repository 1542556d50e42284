// The numbers of a command as they leave one device and reach the other.

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <sstream>

#include "Battle/Network/PhotonPacking.h"

using namespace PhotonPacking;

namespace {

// Packs commands into a Table and unpacks them again, to pin down which raw Fix16 number arrives
// when it travels as a float. There are 65536 raw units to one, so 163840 goes out as 2.5.
// received() puts a bare float under key 3, the position of an attack, so that numbers which no
// Fix16 gives can be tried too.
int received(float sent) {  // the raw number that comes out of a float
    Table table;
    table.put(3, sent);
    BattlePlayerAttackCommand attack;
    unpack(attack, table);
    return attack.position.raw();
}

}  // namespace

TEST(PhotonPacking, CarriesFixedPointNumbersAsFloats) {
    struct {
        // A float has 24 significant bits, and adding a half to round takes one of them. From
        // 8388608 (2^23) on, the sum itself is rounded to even: 8388609 + 0.5 becomes 8388610,
        // while 8388610 + 0.5 stays. INT32_MAX goes out as 32768.0, one unit too far, and is
        // brought back to the limit.
        int sent, received;
    } const cases[] = {{163840, 163840},
                       {-1, -1},
                       {0, 0},
                       {8388608, 8388608},
                       {-8388608, -8388608},
                       {8388609, 8388610},
                       {8388610, 8388610},
                       {8388611, 8388612},
                       {-8388609, -8388610},
                       {16777217, 16777216},
                       {INT32_MAX, INT32_MAX},
                       {INT32_MIN, INT32_MIN}};
    for (const auto& c : cases) {
        BattlePlayerAttackCommand attack, arrived;
        attack.position = Fix16::fromRaw(c.sent);
        attack.aimDir.y = Fix16::fromRaw(c.sent);
        unpack(arrived, pack(attack));
        EXPECT_EQ(arrived.position.raw(), c.received) << c.sent;
        EXPECT_EQ(arrived.aimDir.y.raw(), c.received) << c.sent;
    }
    BattlePlayerAttackCommand attack;
    attack.position = Fix16::fromRaw(-1);
    EXPECT_EQ(*pack(attack).find(3)->get<float>(), -1.52587890625e-05f);
}

TEST(PhotonPacking, RoundsReceivedFloatsAlikeEverywhere) {
    const float unit = 1.0f / 65536;
    EXPECT_EQ(received(1.5f * unit), 2);
    EXPECT_EQ(received(-1.5f * unit), -2);
    EXPECT_EQ(received(2.5f * unit), 3);
    // Just below a half, adding 0.5 in single precision already gives 1.0.
    EXPECT_EQ(received(std::nextafter(0.5f, 0.0f) * unit), 1);  // in double precision it would be 0
    // From a peer that sends anything at all.
    EXPECT_EQ(received(1e30f), INT32_MAX);
    EXPECT_EQ(received(-1e30f), INT32_MIN);
    EXPECT_EQ(received(32768.0f), INT32_MAX);
    EXPECT_EQ(received(std::numeric_limits<float>::infinity()), INT32_MAX);
    EXPECT_EQ(received(std::numeric_limits<float>::quiet_NaN()), 0);
}

TEST(PhotonPacking, ReadsWhatIsMissingOrOfAnotherTypeAsZero) {
    Table table;
    table.put(0, 7);
    table.put(1, uint8_t(5));
    table.put(2, ExitGames::Common::Object::Array{300});
    table.put(3, 300);
    table.put(4, 1.5f);
    BattlePlayerAttackCommand attack;
    unpack(attack, table);
    EXPECT_EQ(attack.playerId, 7);
    // Types aren't converted into each other: a byte doesn't pass for an int here, nor the int
    // under key 3 for a float.
    EXPECT_EQ(attack.sendTime, 0);
    EXPECT_EQ(attack.applyTime, 0);
    EXPECT_EQ(attack.position.raw(), 0);
    EXPECT_EQ(attack.aimStart.x.raw(), 98304);
    // A missing key sets the field to 0 as well; it doesn't leave the value that the command had
    // before.
    EXPECT_EQ(attack.aimDir.y.raw(), 0);

    table.put(3, uint8_t(200));
    BattlePlayerAbilCommand abil;
    unpack(abil, table);
    EXPECT_EQ(int(abil.slot), 200);
}

TEST(PhotonPacking, NamesPackets) {
    std::ostringstream names;
    for (int code : {0, 99, 100, 101, 102, 103, 104, 105, 255}) names << PhotonPacking::Packet(code) << " ";
    EXPECT_EQ(names.str(), "UNKNOWN UNKNOWN START UNKNOWN ATTACK ABIL RISE UNKNOWN UNKNOWN ");
}
