#pragma once

#include <functional>
#include <string>

namespace java {

// What the desktop program tells the answers.
struct Desktop {
    std::string folder;    // ends in "/"; keeps between runs who this device is. Empty: nothing is kept
    std::string deviceId;  // the player's account; empty: made at the first run and kept in the folder
    std::function<void()> closeApplication;
};

// Registers everything the game asks of Java, answered as a phone would, and hands the machine to JniHelper.
// A single answer is changed by registering it again afterwards.
void installAnswers(const Desktop& = {});

}  // namespace java
