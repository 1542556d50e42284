#include <benchmark/benchmark.h>

#include "UIExtensions/TableView/TableView.h"
#include "support/Scene.h"

// A frame in which a table of 100,000 rows scrolls may cost 1.5 times as much as one of a table of 100.

using namespace engine;

namespace {

constexpr Size rowSize{400, 50};

struct Rows : TableViewDataSource {
    explicit Rows(int count) : count(count) {}

    int numberOfCells(TableView*) override { return count; }
    Size cellSizeForIndex(TableView*, int) override { return rowSize; }
    TableViewCell* cellAtIndex(TableView*, int) override {
        TableViewCell* cell = TableViewCell::create();
        cell->addChild(ColorLayer::create({40, 80, 120, 255}, rowSize.width, rowSize.height));
        return cell;
    }

    const int count;
};

// Nine rows a second, to and fro in the middle of the list; without a graphics card.
void scrollTable(benchmark::State& state) {
    Director* director = Director::getInstance();
    director->setGLView(GLView::create("benchmark"));
    const auto rows = RefPtr<Rows>::adopt(new Rows(static_cast<int>(state.range(0))));
    TableView* table = TableView::create(rows, {rowSize.width, 600}, ScrollingDirection::VERTICAL);
    runNewScene()->addChild(table);
    table->reloadData();

    const float middle = table->getContentSize().height / -2;
    int frame = 0;
    for (auto _ : state) {
        const int way = std::abs(frame++ % 1000 - 500) - 250;
        table->setContentOffset({0, middle + 7.5f * static_cast<float>(way)});
        director->mainLoop(1.f / 60);
    }
}
BENCHMARK(scrollTable)->Arg(100)->Arg(100'000)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
