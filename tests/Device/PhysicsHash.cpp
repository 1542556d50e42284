/*
 * Prints a number that sums up the results of fixed-point functions and the events and bullet
 * paths of a simulated battle. One generator with a fixed seed feeds both parts, the numbers
 * first. Each draw therefore shifts all later ones: another call of random(), or another order,
 * changes the result even if the arithmetic stays the same. The standard fixes the sequence of
 * std::mt19937, so it is the same on each platform.
 */
#include <cinttypes>
#include <cstdio>
#include <random>

#include "Battle/Physics/TestBattle.h"

// Many random fixed-point operations, and the paths of many bullets through a changing arena.

namespace {

class Hash {
public:
    void add(int64_t number) {
        // A product carries a change only to higher bits. The shift in the next line brings it
        // down to the lower ones, so that it reaches the whole value with the numbers that follow.
        value = (value ^ static_cast<uint64_t>(number)) * 1099511628211u;
        value ^= value >> 29;
    }
    uint64_t value = 14695981039346656037u;
};

void hashNumbers(Hash& hash, std::mt19937& random) {
    for (int i = 0; i < 200000; ++i) {
        // The shift by 0 to 23 mixes large and small operands: after 23 only -256 to 255 is left.
        // Since C++17 the left side of >> is evaluated first, so the two draws have a fixed order.
        const int32_t a = static_cast<int32_t>(random()) >> random() % 24;
        const int32_t b = static_cast<int32_t>(random()) >> random() % 24;
        const uint32_t fraction = random();
        // Operands may be 0 and sums may overflow, and what the functions make of that is hashed
        // too. Only the last division puts 1 in place of a zero divisor.
        for (int32_t result : {fix16_add(a, b),
                               fix16_sub(a, b),
                               fix16_sadd(a, b),
                               fix16_ssub(a, b),
                               fix16_mul(a, b),
                               fix16_smul(a, b),
                               fix16_div(a, b),
                               fix16_sdiv(a, b),
                               fix16_sqrt(a),
                               fix16_exp(a),
                               fix16_sin(a),
                               fix16_cos(a),
                               fix16_tan(a),
                               fix16_sin_parabola(a),
                               fix16_asin(a),
                               fix16_acos(a),
                               fix16_atan(a),
                               fix16_atan2(a, b),
                               fix16_lerp8(a, b, fraction),
                               fix16_lerp16(a, b, fraction),
                               fix16_lerp32(a, b, fraction),
                               fract32_smul(a, fraction),
                               Fix16::fromRaw(a).toInt(),
                               (Fix16::fromRaw(a) / (b ? b : 1)).raw()}) {
            hash.add(result);
        }
        // Unsigned results can't stand in the list above, whose elements must all have one type.
        hash.add(fract32_create(a, b));
        hash.add(fract32_usmul(a, fraction));
    }
}

void hashBattle(Hash& hash, std::mt19937& random) {
    TestBattle battle;
    for (int y = 2; y < 12; ++y) {
        for (int x = 0; x < 9; ++x) {
            // Of ten values, 0 to 5 give a mob, 6 an activator, and 7 to 9 leave the cell empty.
            const uint32_t chance = random() % 10;
            if (chance < 6) battle.addMob({x, y});
            if (chance == 6) battle.addActivator({x, y});
        }
    }
    for (int step = 0; step < 20000; ++step) {
        if (step % 8 == 0) {
            // 65536 raw is 1, so x lies between -1 and 1. As y is 0.5, the vector is never zero
            // and can be normalized.
            QKVec2<Fix16> dir{Fix16::fromRaw(static_cast<int32_t>(random() % 131073) - 65536), Fix16(0.5)};
            dir.normalize();
            BattleBulletBody* bullet = battle.addBullet();
            // From 0 to just under 1.5, which is 98304 / 65536.
            bullet->setGravity(Fix16::fromRaw(random() % 98304));
            bullet->launch({4.5, 0.5}, dir, Fix16::fromRaw(983));
        }
        if (step % 50 == 0) {
            // Draws one value for each body, so the order of the bodies is part of the result.
            // About one in eight gets false.
            for (const auto& [id, body] : battle.bodies) body->setMaterial(random() % 8 != 0);
        }
        battle.step();
        for (const std::string& event : battle.events) {
            for (char letter : event) hash.add(letter);
        }
        // Otherwise the next step would hash the same events again.
        battle.events.clear();
        for (const auto& [id, bullet] : battle.bulletBodies) {
            const QKVec2<Fix16> position = bullet->getPosition();
            hash.add(position.x.raw());
            hash.add(position.y.raw());
        }
        // A step launches at most one bullet, so ending one is enough to hold the number down.
        if (battle.bulletBodies.size() > 40) battle.endBullet(battle.bulletBodies.begin()->first);
    }
}

}  // namespace

int main() {
    Hash hash;
    std::mt19937 random(1);
    hashNumbers(hash, random);
    hashBattle(hash, random);
    std::printf("%016" PRIx64 "\n", hash.value);
}
