#pragma once

#include "QK/QKCallManager/QKCallableProtocol.h"
#include "engine/Base.h"
#include "engine/Geometry.h"

class TableView;
class TableViewCell;

// Tells a TableView what it shows. The table holds a reference to it, and keeps no cells for later: a source that wants
// to use them again keeps them itself.
class TableViewDataSource : public QKCallableProtocol, public engine::RefCounted {
public:
    virtual engine::Size cellSizeForIndex(TableView* table, int index) = 0;
    virtual void cellAdded(TableView*, TableViewCell*) {}       // it has its place and its index
    virtual void cellWillRemove(TableView*, TableViewCell*) {}  // it still has both
    virtual TableViewCell* cellAtIndex(TableView* table, int index) = 0;
    virtual int numberOfCells(TableView* table) = 0;
    virtual void setCellHidden(TableViewCell*, bool /*hidden*/) {}  // what hidden looks like is up to the source
};
