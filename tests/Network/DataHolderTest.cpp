/*
 * Delivers sections under various names and checks which of them the DataHolder takes up and what
 * its getters then return.
 */
#include "Network/AdminDataLoader/DataHolder.h"

#include <gtest/gtest.h>

#include "support/Sections.h"

TEST(DataHolder, KeepsItsThreeSectionsInAnyLetterCase) {
    const DataHolder& holder = *DataHolder::instance();
    // Neither name may match: one has a space at its end, the other only contains a known name.
    deliver("settings ", 9);
    deliver("battleSettings", 9);
    for (const auto& section : {holder.getSettings(), holder.getMoneyTypes(), holder.getGameSettings()}) {
        ASSERT_TRUE(section);
        EXPECT_TRUE(section->isUndef());
    }

    deliver("settings", 1);
    deliver("moneyTypes", 2);
    deliver("GAMESETTINGS", 3);
    // A new delivery replaces the section and does not overwrite it, so a holder of the old one
    // keeps reading 1.
    const DataHolder::Section kept = holder.getSettings();
    deliver("Settings", 4);
    EXPECT_EQ(kept->intValue(), 1);
    EXPECT_EQ(holder.getSettings()->intValue(), 4);
    EXPECT_EQ(holder.getMoneyTypes()->intValue(), 2);
    EXPECT_EQ(holder.getGameSettings()->intValue(), 3);
}
