#pragma once

#include <ctime>
#include <string>

// One moment in UTC that moves in steps of the calendar and writes itself by a pattern. A plain value.
struct TimeHelper {
    static TimeHelper create(int time, int extra);
    static TimeHelper create(tm utc, int extra);

    void mid();  // to the start of its day
    void offset(int hours, int minutes, int seconds, int days, int months, int years);
    void offsetHHMM(const std::string& text);  // "01:30"; a number that is missing counts as 0

    // %h %i %s: hours, minutes, seconds; %d %m %y: day, month, year. Two digits each; the rest of the pattern stays.
    std::string format(std::string pattern) const;
    int getWeekday() const;  // 0 is Sunday

    static std::string prepare_row(int value, int width);  // with zeros in front
    static void format_row(std::string& text, const std::string& searched, const std::string& replacement);

    int time = 0;        // seconds since 1970; -1 when a step leaves 32 bits
    tm brokenDown = {};  // the same in UTC, since the first step
    int extra = 0;       // the owner's
};
