#pragma once

#include <functional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "UIExtensions/TableView/TableViewCell.h"
#include "UIExtensions/TableView/TableViewDataSource.h"
#include "UIExtensions/UiScrollView2/UiScrollView2.h"

// A scroll view for long lists: only the cells in sight exist, so scrolling costs the same however many there are. The
// table does not notice when its data source changes; reloadData() tells it, also for the first time.
//
// When it is asked for a cell or told of one, the source may scroll the table, reload it, leave it or free it.
class TableView : public UiScrollView2, private UiScrollView2Protocol {
public:
    // The source may be null. A table scrolls one way only: with BOTH there is none.
    static TableView* create(TableViewDataSource* source, const engine::Size& viewSize, ScrollingDirection direction);
    ~TableView() override;
    using Node::init;
    bool init(TableViewDataSource* source, const engine::Size& viewSize, ScrollingDirection direction);

    void setDataSource(TableViewDataSource* source) { dataSource = source; }
    void reloadData();          // scrolls to the start, if the size of the content changes
    void updateVisibleCells();  // makes them anew at their new places; the content keeps its size
    virtual void updateCellPositions();
    virtual void updateContentSize();

    // Positions run along the axis from the start of the content: to the right, or downwards and below 0.
    int getNumberOfCells();
    float getCellPosition(int index) const;  // of its leading edge; 0 when there is no such cell
    engine::Size getCellSizeByIndex(int index);
    TableViewCell* getCellByIndex(int index) const;  // null when it is out of sight
    int indexFromOffset(float position);             // the nearest one
    engine::Vec2 getVisibleOffsetsRange() const;     // from x to y
    std::pair<int, int> getVisibleIndexesRange();    // both -1 when there are no cells

    // Both ends of a range belong to it.
    void addCells(int first, int last);
    void removeCells(int first, int last);

    // The table only remembers what is hidden, and tells the source.
    void hideCell(int index, bool hidden);
    void applyHiddenCells();

    void focusToCell(int index);

    void scrollViewDidScroll(UiScrollView2*, engine::Vec2) override;  // brings the cells in line with the offset
    void scrollViewDidEndDecelerating() override {}

private:
    using IndexTest = std::function<bool(int index)>;

    bool isHorizontal() const { return direction == ScrollingDirection::HORIZONTAL; }
    float extentOfCell(int index);  // from its position to the next
    bool isInSight(int index) const { return firstVisibleIndex <= index && index <= lastVisibleIndex; }
    void addCellsInSight(int first, int last);
    void addCellsIf(int first, int last, const IndexTest& wanted);
    void removeCellsIf(const IndexTest& unwanted);

    engine::RefPtr<TableViewDataSource> dataSource;
    std::vector<float> cellPositions;  // of each cell, and the end of the last
    int firstVisibleIndex = -1;        // the cells that exist or are about to
    int lastVisibleIndex = -1;
    engine::RefVector<TableViewCell> cells;  // in order of creation
    std::unordered_set<int> hiddenCells;
};
