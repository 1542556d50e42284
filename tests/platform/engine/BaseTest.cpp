/*
 * Checks reference counting: when the pool releases objects, and how many references the list and
 * map hold.
 */
#include "engine/Base.h"

#include "EngineTest.h"

using namespace engine;

namespace {

struct Counted : RefCounted {
    explicit Counted(int* gone) : gone(gone) {}
    ~Counted() override {
        ++*gone;
        // Taking and dropping a reference here must not delete the object a second time.
        RefPtr<Counted> last(this);  // what a callback of a dying object does
    }
    int* gone;
};

// Adds one more object to the pool when it goes.
struct Chain : RefCounted {
    explicit Chain(int* left) : left(left) {}
    ~Chain() override {
        if (--*left > 0) (new Chain(left))->autorelease();
    }
    int* left;
};

}  // namespace

TEST(Base, PoolGivesUpOneReferenceAndDrainsWhatIsAddedMeanwhile) {
    int gone = 0, left = 5;
    auto* kept = new Counted(&gone);
    kept->retain();
    kept->autorelease();
    (new Chain(&left))->autorelease();
    // kept goes from two references to one. Each Chain adds the next while the pool is draining,
    // so draining must go on until all five are gone.
    AutoreleasePool::drain();
    EXPECT_EQ(kept->getReferenceCount(), 1u);
    EXPECT_EQ(gone, 0);
    EXPECT_EQ(left, 0);

    kept->autorelease();
    delete kept;  // the pool must forget it
    AutoreleasePool::drain();
    EXPECT_EQ(gone, 1);
}

TEST(Base, ContainersHoldOneReferenceToEachEntry) {
    int gone = 0;
    auto a = RefPtr<Counted>::adopt(new Counted(&gone)), b = RefPtr<Counted>::adopt(new Counted(&gone));
    RefVector<Counted> list;
    list.pushBack(a);
    list.insert(0, b);
    list.pushBack(a);
    list.pushBack(nullptr);
    EXPECT_EQ(takeAsserts().size(), 1u);
    EXPECT_EQ(list.size(), 3u);
    EXPECT_EQ(list.getIndex(a), 1);
    {
        RefVector<Counted> copy = list;
        // One reference from a, two from the list and two from its copy.
        EXPECT_EQ(a->getReferenceCount(), 5u);
    }
    // Erases the first match only: b, a, a becomes b, a.
    list.eraseObject(a);
    EXPECT_EQ(list.at(0), b);
    EXPECT_EQ(list.at(1), a);
    EXPECT_EQ(a->getReferenceCount(), 2u);

    RefMap<int, Counted> map;
    map.insert(7, a);
    // Replacing an entry must release the old one, a.
    map.insert(7, b);
    map.insert(8, nullptr);
    EXPECT_EQ(takeAsserts().size(), 1u);
    EXPECT_EQ(map.at(7), b);
    EXPECT_EQ(map.at(8), nullptr);
    map.erase(7);
    list.clear();
    EXPECT_EQ(a->getReferenceCount(), 1u);
    EXPECT_EQ(b->getReferenceCount(), 1u);
    a = b = nullptr;
    EXPECT_EQ(gone, 2);
}
