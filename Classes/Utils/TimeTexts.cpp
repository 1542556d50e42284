/*
 * Writes durations and server times as texts for the player. Durations are cut into days, hours,
 * minutes and seconds by countOf(), and unitText() puts the phrase for the unit behind each
 * number; only the compact form does without phrases. Server times go through toClient() first, so
 * that date and clock come out in the player's own time.
 */
#include <fmt/core.h>

#include "QK/Localization/QKStringsFromAmf.h"
#include "Utils/TimeUtils.h"

namespace {

constexpr int unitCount = 4;
// From the largest to the smallest, and each a multiple of the next: countOf() takes the entry
// before a unit as the larger one.
constexpr struct {
    int seconds;  // in one
    const char* code;
    const char* shortCode;
} units[unitCount] = {
    {86400, "day", "day_very_short"}, {3600, "hour", "hour_short"}, {60, "min", "min_short"}, {1, "sec", "sec_short"}};

// How often a unit fits into what the larger ones leave.
int countOf(int unit, int seconds) {
    // For 93784 seconds the hours are 93784 % 86400 = 7384, and 7384 / 3600 = 2. Days have no
    // larger unit, so they take the whole number.
    return (unit == 0 ? seconds : seconds % units[unit - 1].seconds) / units[unit].seconds;
}

std::string unitText(int unit, int seconds, bool shortUnits) {
    const char* const code = shortUnits ? units[unit].shortCode : units[unit].code;
    return std::to_string(countOf(unit, seconds)) + QKStringsFromAmf::instance()->getString(code).c_str();
}

std::string dateOf(const tm& time) {
    // tm_mon counts from 0 and tm_year from 1900: a tm_year of 126 is written as 26.
    return fmt::format("{:02}.{:02}.{:02}", time.tm_mday, time.tm_mon + 1, time.tm_year - 100);
}

std::string clockOf(const tm& time, bool withSeconds) {
    const std::string clock = fmt::format("{:02}:{:02}", time.tm_hour, time.tm_min);
    return withSeconds ? clock + fmt::format(":{:02}", time.tm_sec) : clock;
}

tm toClient(int time) { return toUtc(TimeUtils::serverTimeToClientTime(time)); }

}  // namespace

std::string TimeUtils::getTimeStrCompact(int seconds, bool zeroHours, bool forceMinutes) {
    std::string text;
    if (seconds >= 3600) {
        text = std::to_string(seconds / 3600) + ":";
    } else if (zeroHours) {
        text = "00:";
    }
    const int rest = seconds % 3600;
    // 3725 leaves a rest of 125: "0", "2:", "0" and "5" complete "1:02:05". 45 without the flags
    // is just "45".
    if (rest >= 60 || forceMinutes) {
        if (rest < 600) text += "0";
        text += std::to_string(rest / 60) + ":";
        if (rest % 60 < 10) text += "0";
    }
    return text + std::to_string(rest % 60);
}

std::string TimeUtils::getTimeStr(int seconds, bool shortUnits) {
    int unit = 0;
    while (unit < unitCount - 1 && countOf(unit, seconds) <= 0) ++unit;
    const std::string text = unitText(unit, seconds, shortUnits);
    // Only the neighbouring unit can follow: 86460 is one day, no hours and one minute, and shows
    // the day alone.
    const int next = unit + 1;
    return next < unitCount && countOf(next, seconds) > 0 ? text + " " + unitText(next, seconds, shortUnits) : text;
}

std::string TimeUtils::getTimeStrDHM(int seconds) {
    return (seconds >= 86400 ? unitText(0, seconds, true) + " " : "") + unitText(1, seconds, true) + " " +
           unitText(2, seconds, true);
}

std::string TimeUtils::shortenedTime(int seconds, int maxParts) {
    if (seconds == 0) return unitText(unitCount - 1, 0, true);
    int left = maxParts == 0 ? unitCount : maxParts;
    std::string text;
    for (int unit = 0; unit < unitCount && left > 0; ++unit) {
        // A unit of 0 uses up no part: 3605 with two parts gives one hour and five seconds.
        if (countOf(unit, seconds) == 0) continue;
        if (!text.empty()) text += " ";
        text += unitText(unit, seconds, true);
        --left;
    }
    return text;
}

std::string TimeUtils::getTimestampStr(int time, bool withSeconds) {
    return getDateFromTime(time) + " " + getTimeFromTimestamp(time, withSeconds);
}

std::string TimeUtils::getDateFromTime(int time) { return dateOf(toClient(time)); }

std::string TimeUtils::getTimeFromTimestamp(int time, bool withSeconds) { return clockOf(toClient(time), withSeconds); }
