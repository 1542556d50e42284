/*
 * Applies 60000 random inserts and erases to the table and to a std::map, compares both answers at
 * each step, and looks up all ids every thousandth step.
 */
#include "QK/LiveObjects.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

// Any mix of births and deaths leaves exactly the living findable, however their ids collide in the table.
TEST(LiveObjects, KnowsExactlyTheLiving) {
    static thread_local LiveObjects<int> live;
    std::mt19937 random(1);
    std::map<int, int*> expected;
    std::vector<int> objects(3000);
    for (int step = 0; step < 60000; ++step) {
        const int id = 1 + int(random() % objects.size());
        // Steps 0 to 9999 insert three times out of four, the next 10000 erase as often, and so
        // on.
        const bool growing = step / 10000 % 2 == 0;
        if (random() % 4 == 0 ? !growing : growing) {
            EXPECT_EQ(live.insert(id, &objects[id - 1]), expected.emplace(id, &objects[id - 1]).second);
        } else {
            EXPECT_EQ(live.erase(id), expected.erase(id) == 1);
        }
        if (step % 1000 != 0) continue;
        // Id 0 is never inserted, so it must never be found.
        for (int i = 0; i <= int(objects.size()); ++i) {
            const auto found = expected.find(i);
            ASSERT_EQ(live.find(i), found == expected.end() ? nullptr : found->second)
                << "id " << i << " step " << step;
        }
    }
}
