#pragma once

#include "GameLogic/Money/Money.h"
#include "UI/UIEditor/NodesFactory.h"

// What all buttons that cost something do alike.
namespace Price {

bool isCovered(const Money& price);  // by the user's wallet, as it is now
void tellNotEnoughCaps();

// The names of a row's nodes in the layout, from left to right.
struct Row {
    const char* caption;
    const char* icon;
    const char* cost;
};

// A price is written twice, the upper row over its shadow. The currency is shown once: the upper row either shares the
// icon of the lower one, or has a hidden one that keeps the room.
struct Rows {
    Row lower;
    Row upper;
    double height;  // of their middle above the button's lower edge, on the small device
};

// Writes the price into both rows and centres them on the button, whose children they are.
void show(const Money& price, const NodesFactory::ResultStruct& layout, const engine::Node& button, const Rows& rows);

}  // namespace Price
