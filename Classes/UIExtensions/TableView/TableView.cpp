/*
 * Creates cells as they scroll into view and removes them as they leave it. cellPositions holds
 * the running sum of the cell extents; a binary search in it turns the content offset into the
 * first and last visible index, and scrollViewDidScroll() compares these with the previous pair to
 * see which cells to add or remove. Positions must be up to date before the content size is set or
 * an offset is looked up. While cells are added, removed or hidden, a local reference keeps the
 * table alive through the calls to the source.
 */
#include "UIExtensions/TableView/TableView.h"

#include <algorithm>

#include "QK/Debug/QKLog.h"
#include "QK/QKProfiler.h"

using namespace engine;

namespace {

void checkpoint(const char* name) { QKProfiler::instance()->logTimer(name); }

}  // namespace

TableView* TableView::create(TableViewDataSource* source, const Size& viewSize, ScrollingDirection direction) {
    return createAutoreleased<TableView>([&](TableView* table) { return table->init(source, viewSize, direction); });
}

bool TableView::init(TableViewDataSource* source, const Size& size, ScrollingDirection newDirection) {
    if (newDirection == ScrollingDirection::BOTH) {
        qkAssertFailed(__FILE__, __func__, 15,
                       "Scrolling direction type ScrollingDirection::BOTH is not supported for TableView!");
        return false;
    }
    initWithViewSize(size, newDirection);
    delegate = this;
    dataSource = source;
    // Positions come first, for updateContentSize() takes the end of the last cell from them.
    updateCellPositions();
    updateContentSize();
    return true;
}

TableView::~TableView() {
    // The source hears of its cells' end, but finds a table that can make no new ones.
    const RefPtr<TableViewDataSource> source = std::move(dataSource);
    for (TableViewCell* cell : RefVector<TableViewCell>(std::move(cells))) {
        if (source) source->cellWillRemove(this, cell);
        cell->index = -1;
    }
    delegate = nullptr;
}

// Places and sizes.

int TableView::getNumberOfCells() { return dataSource ? std::max(dataSource->numberOfCells(this), 0) : 0; }

Size TableView::getCellSizeByIndex(int index) {
    return dataSource ? dataSource->cellSizeForIndex(this, index) : Size();
}

// Negative for a vertical table, so that adding extents moves down the content.
float TableView::extentOfCell(int index) {
    const Size size = getCellSizeByIndex(index);
    return isHorizontal() ? size.width : -size.height;
}

float TableView::getCellPosition(int index) const {
    // The cast turns a negative index into a huge number, so one comparison covers both ends.
    return static_cast<size_t>(index) < cellPositions.size() ? cellPositions[index] : 0;
}

void TableView::updateCellPositions() {
    const int count = getNumberOfCells();
    // The extra entry is the end of the last cell: vertical cells 40 and 60 high give 0, -40,
    // -100.
    cellPositions.assign(static_cast<size_t>(count) + 1, 0);
    for (int index = 0; index < count; ++index) cellPositions[index + 1] = cellPositions[index] + extentOfCell(index);
}

void TableView::updateContentSize() {
    const RefPtr<Node> self(this);
    Size size;
    if (const int count = getNumberOfCells()) {
        const float end = getCellPosition(count);
        size = isHorizontal() ? Size(end, getViewSize().height) : Size(getViewSize().width, -end);
    }
    // Leaving here keeps the scroll position when a reload doesn't change the size.
    if (size == getContentSize()) return;
    setContentSize(size);
    setContentOffset(getBeginingContainerPosition());  // ends a fling through the old content
}

// Horizontally, an offset of -100 in a view 300 wide gives 100 to 400. Vertically, an offset of
// -900 with content 1000 high and a view of 300 gives -100 to -400.
Vec2 TableView::getVisibleOffsetsRange() const {
    const Vec2 offset = getContentOffset();
    if (isHorizontal()) return {-offset.x, getViewSize().width - offset.x};
    const float top = -(offset.y + getContentSize().height);
    return {top, top - getViewSize().height};
}

// A position between two cells belongs to the one that the search meets first.
int TableView::indexFromOffset(float position) {
    // Vertical positions fall as the index grows; multiplying by -1 lets one ascending search
    // serve both directions. With three vertical cells 50 high, position -120 is past cell 1,
    // which ends at -100, and so lands in cell 2.
    const float forward = isHorizontal() ? 1 : -1;
    int low = 0, high = getNumberOfCells() - 1;
    while (low <= high) {
        const int middle = low + (high - low) / 2;
        if (static_cast<size_t>(middle) >= cellPositions.size()) return 0;  // the source has grown, and nobody said so
        const float start = cellPositions[middle];
        if (position * forward < start * forward) {
            high = middle - 1;
        } else if (position * forward <= (start + extentOfCell(middle)) * forward) {
            return middle;
        } else {
            low = middle + 1;
        }
    }
    // Before the first cell high ends at -1 and is raised to 0; past the last cell it still is the
    // last index.
    return std::max(high, 0);
}

std::pair<int, int> TableView::getVisibleIndexesRange() {
    if (getNumberOfCells() == 0) return {-1, -1};
    const Vec2 span = getVisibleOffsetsRange();
    return {indexFromOffset(span.x), indexFromOffset(span.y)};
}

// Cells. Each call of the source may change everything, so each step looks anew at what exists and what is wanted.

TableViewCell* TableView::getCellByIndex(int index) const {
    const auto found = std::find_if(cells.begin(), cells.end(), [&](auto* cell) { return cell->index == index; });
    return found == cells.end() ? nullptr : *found;
}

void TableView::addCells(int first, int last) {
    addCellsIf(first, last, [](int) { return true; });
}

void TableView::addCellsInSight(int first, int last) {
    addCellsIf(first, last, [this](int index) { return isInSight(index); });
}

void TableView::addCellsIf(int first, int last, const IndexTest& wanted) {
    const RefPtr<Node> self(this);
    const auto isMissing = [&](int index) { return wanted(index) && !getCellByIndex(index); };
    for (int index = std::max(first, 0); index <= last && index < getNumberOfCells(); ++index) {
        if (!isMissing(index)) continue;
        // Not null here, as without a source there are no cells to loop over. The local reference
        // makes cellAdded() go to the source that made the cell, even if the table gets another
        // one meanwhile.
        const RefPtr<TableViewDataSource> source = dataSource;
        const RefPtr<TableViewCell> cell = source->cellAtIndex(this, index);
        QK_ASSERT(cell, "The data source has no cell at index " << index);
        // A nested scroll or reload inside cellAtIndex() may have shortened the list, moved this
        // index out of sight or filled it already; then the new cell is dropped.
        if (!cell || index >= getNumberOfCells() || !isMissing(index)) continue;

        const float position = getCellPosition(index);
        cell->setPosition(isHorizontal() ? Vec2(position, 0) : Vec2(0, position));
        cell->setContentSize(getCellSizeByIndex(index));
        // The anchor is the top left corner, so a vertical cell 60 high at -40 reaches down to
        // -100.
        cell->setAnchorPoint({0, 1});
        cell->index = index;
        cells.pushBack(cell);
        addChild(cell);
        source->cellAdded(this, cell);
    }
    // New cells don't know yet whether their index is hidden.
    applyHiddenCells();
}

void TableView::removeCells(int first, int last) {
    removeCellsIf([&](int index) { return first <= index && index <= last; });
}

void TableView::removeCellsIf(const IndexTest& unwanted) {
    const RefPtr<Node> self(this);
    // Iterates over a copy, because the source may change the list, and the copy keeps each cell
    // alive until it is detached. A cell that a nested call has already removed is skipped by the
    // membership check.
    for (TableViewCell* cell : RefVector<TableViewCell>(cells)) {
        if (!unwanted(cell->index) || cells.getIndex(cell) < 0) continue;
        // Taken off the list before the source is told, so a nested call can't remove it a second
        // time.
        cells.eraseObject(cell);
        if (const RefPtr<TableViewDataSource> source = dataSource) source->cellWillRemove(this, cell);
        cell->index = -1;
        removeChild(cell);
    }
}

void TableView::hideCell(int index, bool hidden) {
    if (hidden) {
        // Indexes are remembered, not cells: the mark outlives scrolling and reloadData(), and
        // then applies to whatever the index shows.
        hiddenCells.insert(index);
    } else {
        hiddenCells.erase(index);
    }
    applyHiddenCells();
}

void TableView::applyHiddenCells() {
    const RefPtr<Node> self(this);
    for (TableViewCell* cell : RefVector<TableViewCell>(cells)) {
        const RefPtr<TableViewDataSource> source = dataSource;
        // The source hears of visible cells too, and repeatedly. Cells removed during this loop
        // have index -1 and are passed over.
        if (source && cell->index >= 0) source->setCellHidden(cell, hiddenCells.count(cell->index) != 0);
    }
}

// Following the offset and the source.

void TableView::scrollViewDidScroll(UiScrollView2*, Vec2) {
    const RefPtr<Node> self(this);
    checkpoint("scroll : 1s");
    if (getNumberOfCells() == 0) return;

    const auto [first, last] = getVisibleIndexesRange();
    // Both members change before the source is called, so isInSight() tells a nested or
    // interrupted pass what is wanted now, not what was wanted when it began.
    const int oldFirst = std::exchange(firstVisibleIndex, first);
    const int oldLast = std::exchange(lastVisibleIndex, last);
    // The ranges don't overlap, as after a long jump or a reload, where the old range is -1 to -1.
    // Otherwise only the edges change: from 3..7 to 5..9, cells 3 and 4 go and 8 and 9 come.
    if (first > oldLast || last < oldFirst) {
        checkpoint("scroll : 2s");
        removeCellsIf([this](int index) { return !isInSight(index); });
        checkpoint("scroll : 2.1");
        addCellsInSight(first, last);
        checkpoint("scroll : 2.2");
    } else {
        checkpoint("scroll : 3s");
        if (first < oldFirst) {
            addCellsInSight(first, oldFirst - 1);
            checkpoint("scroll : 3.1");
        } else if (first > oldFirst) {
            removeCellsIf([this](int index) { return index < firstVisibleIndex; });
            checkpoint("scroll : 3.2");
        }
        checkpoint("scroll : 4s");
        if (last > oldLast) {
            addCellsInSight(oldLast + 1, last);
            checkpoint("scroll : 4.1");
        } else if (last < oldLast) {
            removeCellsIf([this](int index) { return index > lastVisibleIndex; });
            checkpoint("scroll : 4.2");
        }
    }
    checkpoint("scroll : done");
}

void TableView::reloadData() {
    const RefPtr<Node> self(this);
    removeCellsIf([](int) { return true; });
    updateCellPositions();
    firstVisibleIndex = lastVisibleIndex = -1;  // every cell in sight is new
    updateContentSize();
    // Called directly, since updateContentSize() doesn't touch the offset when the size is the
    // same.
    scrollViewDidScroll(this, {});
}

void TableView::updateVisibleCells() {
    const RefPtr<Node> self(this);
    if (getNumberOfCells() == 0) return reloadData();
    updateCellPositions();
    removeCells(firstVisibleIndex, lastVisibleIndex);
    // If the list shrank to 8 cells, a range of 4..9 becomes 4..7. Before the first reload both
    // ends are -1 and nothing is made.
    lastVisibleIndex = std::min(lastVisibleIndex, getNumberOfCells() - 1);
    addCellsInSight(firstVisibleIndex, lastVisibleIndex);
}

void TableView::focusToCell(int index) {
    if (index < 0 || index >= getNumberOfCells()) return;
    const RefPtr<Node> self(this);
    // The extent is signed, so a vertical cell at -100 that is 50 high has its center at -125.
    const float center = getCellPosition(index) + extentOfCell(index) / 2;
    focusToPoint(isHorizontal() ? Vec2(center, 0) : Vec2(0, center));
    scrollViewDidScroll(this, {});
}
