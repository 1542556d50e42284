#pragma once

#include "server/Rules.h"

namespace demo {

enum class NewUsers {
    Beginners,  // start with the tutorial
    Veterans,   // have it behind them, and caps to spend: they can play together at once
};

// Every command of the game, for these sections of admin data. Throws when the data is no good.
Rules gameRules(const Amf& sections, NewUsers newUsers = NewUsers::Beginners);

}  // namespace demo
