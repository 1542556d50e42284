#pragma once

#include "engine/Node.h"

// One row or column of a TableView. The data source makes it; the table holds it while it is in sight.
class TableViewCell : public engine::Node {
public:
    static TableViewCell* create() {
        return engine::createAutoreleased<TableViewCell>([](TableViewCell* cell) { return cell->init(); });
    }

    int index = -1;  // in the table, which sets it; -1 outside one
};
