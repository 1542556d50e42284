#pragma once

#include <vector>

class Money;

// Shops and packs for the user between battles, in a program that nobody sits at. The game must have started.
namespace HeadlessUser {

int buyUpgrades();                    // the cheapest first, while the caps last; gives what he has spent
bool findEnergy(const Money& price);  // buys what he lacks of it; false: his caps have run out
std::vector<int> pickBoosters();      // one of each kind that he has

}  // namespace HeadlessUser
