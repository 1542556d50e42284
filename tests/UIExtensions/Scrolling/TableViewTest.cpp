/*
 * Checks which cells a table keeps alive while it is scrolled, focused, reloaded and disturbed.
 * The table asks the source for cells and tells it of additions and removals; the source enters
 * these in its book, and the fixture compares the size of that book with the table's items.
 * Scrolling is given as a way down from the start, which the fixture turns into a negative offset.
 * The last tests let the source call back into the table, or free it, in the middle of such a
 * call.
 */
#include "UIExtensions/TableView/TableView.h"

#include <random>
#include <set>

#include "ScrollingTest.h"

using namespace engine;

namespace {

using Indexes = std::vector<int>;

// Cells of 70 x 50. It keeps its own book of those that exist.
struct Source : TableViewDataSource {
    int count = 100;
    Size size{70, 50};
    int missing = -1;
    int made = 0;
    std::map<TableViewCell*, bool> hiddenByCell;
    // Runs after the source's own checks and bookkeeping, so that a callback which changes the
    // count or frees the cell disturbs the table and not the source.
    std::function<void()> onCall = [] {};

    int numberOfCells(TableView*) override { return count; }
    Size cellSizeForIndex(TableView*, int index) override {
        EXPECT_TRUE(index >= 0 && index < count) << index;
        return size;
    }
    TableViewCell* cellAtIndex(TableView*, int index) override {
        EXPECT_TRUE(index >= 0 && index < count) << index;
        ++made;
        onCall();
        return index == missing ? nullptr : TableViewCell::create();
    }
    void cellAdded(TableView*, TableViewCell* cell) override {
        EXPECT_TRUE(hiddenByCell.emplace(cell, false).second);
        onCall();
    }
    void cellWillRemove(TableView*, TableViewCell* cell) override {
        EXPECT_GE(cell->index, 0);
        EXPECT_EQ(hiddenByCell.erase(cell), 1u);
        onCall();
    }
    void setCellHidden(TableViewCell* cell, bool hidden) override {
        hiddenByCell.at(cell) = hidden;
        onCall();
    }
};

class Table : public ScrollingTest {
protected:
    Table() { makeTable(); }

    void makeTable(ScrollingDirection direction = ScrollingDirection::VERTICAL) {
        if (table) table->removeFromParent();
        table = show(TableView::create(nullptr, {300, 200}, direction));
        table->setDataSource(source);
        table->reloadData();
        step();
    }
    void scrollDownTo(float way) { table->setContentOffset({0, way - table->getContentSize().height}); }
    Indexes cells() const {
        // Items need not lie in index order, so they are sorted. A multiset keeps an index that
        // two cells share, which a set would hide.
        std::multiset<int> indexes;
        for (Node* item : table->getItems()) indexes.insert(static_cast<TableViewCell*>(item)->index);
        EXPECT_EQ(indexes.size(), source->hiddenByCell.size());
        return {indexes.begin(), indexes.end()};
    }

    const RefPtr<Source> source = RefPtr<Source>::adopt(new Source);
    TableView* table = nullptr;
};

TEST_F(Table, OnlyTheCellsInSightExist) {
    EXPECT_EQ(table->getContentSize(), Size(300, 5000));
    // The view is 200 high and a cell 50, so a way of 60 shows 60 to 260, that is cells 1 to 5.
    // Cells 1 to 3 are kept from the row before, 4 and 5 are made, hence 2. A cell that just
    // touches the edge is out: at way 0 cell 4 begins at 200.
    const struct {
        float way;
        Indexes cells;
        int made;
    } cases[] = {
        {0, {0, 1, 2, 3}, 0},
        {60, {1, 2, 3, 4, 5}, 2},
        {-10, {0, 1, 2, 3}, 1},
        {2510, {50, 51, 52, 53, 54}, 5},
        {2460, {49, 50, 51, 52, 53}, 1},
        {4810, {96, 97, 98, 99}, 4},
    };
    for (const auto& c : cases) {
        source->made = 0;
        scrollDownTo(c.way);
        EXPECT_EQ(cells(), c.cells) << c.way;
        EXPECT_EQ(source->made, c.made) << c.way;
    }
    EXPECT_EQ(table->getCellByIndex(97)->getBoundingBox(), Rect(0, -4900, 70, 50));
    EXPECT_FALSE(table->getCellByIndex(95));
}

TEST_F(Table, FocusCentresACellAlongEitherAxis) {
    table->focusToCell(50);
    EXPECT_EQ(table->getCellByIndex(50)->convertToWorldSpace({0, 25}).y, 200);
    // Cell 99 cannot reach the middle, so the table stops at the end of the content, offset -200.
    // Indexes 100 and -1 do not exist and change nothing.
    for (int index : {99, 100, -1}) table->focusToCell(index);
    EXPECT_EQ(table->getContentOffset().y, -200);

    makeTable(ScrollingDirection::HORIZONTAL);
    EXPECT_EQ(cells(), (Indexes{0, 1, 2, 3, 4}));
    table->focusToCell(50);
    EXPECT_EQ(cells(), (Indexes{48, 49, 50, 51, 52}));
    EXPECT_EQ(table->getCellByIndex(50)->convertToWorldSpace({35, 50}), Vec2(250, 300));
}

TEST_F(Table, AReloadKeepsThePlaceOnlyWhileTheContentKeepsItsSize) {
    scrollDownTo(510);
    table->reloadData();
    EXPECT_EQ(cells(), (Indexes{10, 11, 12, 13, 14}));
    for (const auto& [count, expected] : {std::pair{2, Indexes{0, 1}}, {0, {}}, {100, {0, 1, 2, 3}}}) {
        source->count = count;
        table->reloadData();
        EXPECT_EQ(cells(), expected) << count;
    }
}

TEST_F(Table, VisibleCellsAreMadeAnewAsFarAsTheSourceStillHasThem) {
    scrollDownTo(510);
    source->count = 12;
    source->size.height = 40;
    // The cells are made again by index, not by place: of 10 to 14 those below the new count of 12
    // remain, and cell 11 ends at 12 * 40 = 480.
    table->updateVisibleCells();
    EXPECT_EQ(cells(), (Indexes{10, 11}));
    EXPECT_EQ(table->getCellByIndex(11)->getBoundingBox(), Rect(0, -480, 70, 40));
    source->count = 3;
    table->updateVisibleCells();
    EXPECT_EQ(cells(), Indexes{});
    scrollDownTo(0);
    EXPECT_EQ(cells(), (Indexes{0, 1, 2}));
}

TEST_F(Table, TheSourceIsToldWhichCellsAreHidden) {
    // Cell 5 does not exist yet; the table has to remember the wish until the scroll makes it.
    table->hideCell(5, true);
    scrollDownTo(60);
    for (const auto& [cell, hidden] : source->hiddenByCell) EXPECT_EQ(hidden, cell->index == 5);
    table->hideCell(5, false);
    EXPECT_FALSE(source->hiddenByCell.at(table->getCellByIndex(5)));
}

TEST_F(Table, WhatIsWrongIsReportedAndLeftOut) {
    ExpectedAsserts asserts;
    EXPECT_FALSE(TableView::create(source, {300, 200}, ScrollingDirection::BOTH));
    source->missing = 1;
    table->reloadData();
    EXPECT_EQ(cells(), (Indexes{0, 2, 3}));
    EXPECT_EQ(asserts.take(),
              (Texts{"Scrolling direction type ScrollingDirection::BOTH is not supported for TableView!",
                     "The data source has no cell at index 1"}));
}

TEST_F(Table, ItLetsGoOfItsCellsAndItsSource) {
    table->removeFromParent();
    EXPECT_TRUE(source->hiddenByCell.empty());
    EXPECT_EQ(source->getReferenceCount(), 1u);
}

TEST_F(Table, TheSourceMayChangeAnythingInAnyOfItsCalls) {
    std::minstd_rand random(1);
    const auto disturb = [&] {
        switch (random() % 5) {
            case 0:
                source->count = static_cast<int>(random() % 30);
                return table->reloadData();
            case 1:
                return table->updateVisibleCells();
            case 2:
                return table->focusToCell(static_cast<int>(random() % 30));
            default:
                // The float matters: taking an integer from the unsigned remainder would wrap
                // below zero. The step lies between -120 and 120.
                return table->setContentOffset(table->getContentOffset() + Vec2(0, random() % 241 - 120.f));
        }
    };
    int disturbancesLeft = 0;
    source->onCall = [&] {
        // A disturbance calls the source again and may be disturbed in turn; the budget of three
        // per round ends this recursion.
        if (random() % 4 == 0 && disturbancesLeft-- > 0) disturb();
    };
    for (int round = 0; round < 2000 && !HasFailure(); ++round) {
        disturbancesLeft = 3;
        disturb();
        const auto [first, last] = table->getVisibleIndexesRange();
        Indexes expected;
        for (int index = std::max(first, 0); index <= last; ++index) expected.push_back(index);
        EXPECT_EQ(cells(), expected) << round;
        AutoreleasePool::drain();
    }
    // The table calls the source for its cells when it goes, and by then the locals captured above
    // are gone.
    source->onCall = [] {};
}

TEST_F(Table, TheSourceMayFreeTheTableInAnyOfItsCalls) {
    // Scrolling from 0 to 1000 swaps cells 0 to 3 for 20 to 23: four removals, four requests and
    // four additions make at least 12 calls, so the scroll reaches calls 0 to 11.
    for (int call = 0; call < 12; ++call) {
        makeTable();
        int callsLeft = call;
        source->onCall = [&] {
            // The pointer is emptied first because the removal itself calls the source, which
            // comes back here; callsLeft is below zero by then.
            if (callsLeft-- == 0) std::exchange(table, nullptr)->removeFromParent();
        };
        call % 2 ? table->reloadData() : scrollDownTo(1000);
        source->onCall = [] {};
        EXPECT_FALSE(table);
        EXPECT_TRUE(source->hiddenByCell.empty());
    }
}

}  // namespace
