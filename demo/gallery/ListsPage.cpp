/*
 * Fills three lists: a scroll view whose rows are all built at once, a table of 100000 rows and a
 * sideways table of icons, whose cells are made on request. Cells stands between a table and a
 * fill function, so both tables share one data source class. Scroll view and long table get their
 * rows from the same addRow.
 */
#include "UI/CommonWidgets/QKButton/QKButtonFactory.h"
#include "UIExtensions/GameButtons/InterfaceSprite.h"
#include "UIExtensions/TableView/TableView.h"
#include "gallery/Page.h"

using namespace engine;

namespace {

constexpr Size rowSize(364, 83);
constexpr Size iconSize(100, 130);
constexpr int scrollRows = 12, tableRows = 100000;

// Cells of one size that a function fills.
class Cells : public TableViewDataSource {
public:
    using Fill = std::function<void(Node* cell, int index)>;

    // adopt() takes over the reference from "new". The reload comes after the source is set, since
    // the table asks it for number, size and cells.
    static void give(TableView* table, int count, const Size& size, Fill fill) {
        table->setDataSource(RefPtr<Cells>::adopt(new Cells(count, size, std::move(fill))));
        table->reloadData();
    }

    int numberOfCells(TableView*) override { return count; }
    Size cellSizeForIndex(TableView*, int) override { return size; }
    // Builds a new cell for each request and reuses none, so the fill function must get everything
    // from the index.
    TableViewCell* cellAtIndex(TableView*, int index) override {
        TableViewCell* cell = TableViewCell::create();
        fill(cell, index);
        return cell;
    }

private:
    Cells(int count, const Size& size, Fill fill) : count(count), size(size), fill(std::move(fill)) {}

    const int count;
    const Size size;
    const Fill fill;
};

class ListsPage : public Page {
public:
    bool init() override {
        if (!load("lists", "Drag or fling a list.")) return false;
        auto* scroll = find<UiScrollView2>("scroll");
        scroll->setContentSize({rowSize.width, rowSize.height * scrollRows});
        scroll->setShadowType(UiScrollView2::ROUND);
        // Rows go down from 0: row 3 has its top at -249.
        for (int i = 0; i < scrollRows; ++i) addRow(scroll, i, -rowSize.height * static_cast<float>(i));

        auto* table = find<TableView>("table");
        // In a cell, y counts from the bottom, so the top of a row is at its full height of 83.
        Cells::give(table, tableRows, rowSize, [this](Node* cell, int index) { addRow(cell, index, rowSize.height); });
        // Index 49999, which reads "Grave 50000" because addRow counts from one.
        onClick("middle", [table] { table->focusToCell(tableRows / 2 - 1); });

        // Starts without a source; give() sets it once the table is in its place.
        TableView* sideways = TableView::create(nullptr, {350, iconSize.height}, ScrollingDirection::HORIZONTAL);
        addButtonStateObserver(put(sideways, "sideways")->buttons);
        Cells::give(sideways, 30, iconSize, addIcon);
        return true;
    }

private:
    void addRow(Node* parent, int index, float top) {
        const std::string text = "Grave " + std::to_string(index + 1);
        const auto row =
            NodesFactory::instance()->createNodeFromFile("layout/gallery_row.amf", parent, nullptr, 0, true);
        row.root->setPositionY(top);
        row.getNode<Label>("text")->setString(text);
        QKButtonFactory::createForExistingSprite(saying(text + " is empty."), row.getNode<Sprite>("button"));
    }

    static void addIcon(Node* cell, int index) {
        const std::string abilities[] = {"flood", "ebb", "harpoon", "floe", "breakwater"};
        // Five pictures in turn: index 7 leaves 2 and shows the harpoon.
        Sprite* icon = interfaceSprite("ability_" + abilities[index % 5] + ".png");
        icon->setPosition(iconSize.width / 2, iconSize.height / 2);
        cell->addChild(icon);
    }
};

}  // namespace

void showListsPage() { Window::show<ListsPage>(); }
