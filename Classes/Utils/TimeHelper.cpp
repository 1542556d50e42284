/*
 * Holds a moment as UTC seconds, shifts it and writes it by a pattern. The seconds in time are
 * what counts: each change works on a fresh breakdown of them and then stores both the seconds and
 * brokenDown. Reading does not use brokenDown but breaks time down again.
 */
#include "Utils/TimeHelper.h"

#include <cstdio>

#include "Common/Numbers.h"
#include "QK/QKString.h"
#include "Utils/TimeUtils.h"

TimeHelper TimeHelper::create(int time, int extra) {
    TimeHelper helper;
    helper.time = time;
    helper.extra = extra;
    return helper;
}

// Takes a copy, because timegm writes the normalized date back into its argument.
TimeHelper TimeHelper::create(tm utc, int extra) { return create(static_cast<int>(timegm(&utc)), extra); }

void TimeHelper::mid() {
    time = TimeUtils::getMidnight(time);
    brokenDown = toUtc(time);
}

void TimeHelper::offset(int hours, int minutes, int seconds, int days, int months, int years) {
    tm utc = toUtc(time);
    utc.tm_hour = wrappingSum(utc.tm_hour, hours);
    utc.tm_min = wrappingSum(utc.tm_min, minutes);
    utc.tm_sec = wrappingSum(utc.tm_sec, seconds);
    utc.tm_mday = wrappingSum(utc.tm_mday, days);
    utc.tm_mon = wrappingSum(utc.tm_mon, months);
    utc.tm_year = wrappingSum(utc.tm_year, years);
    // timegm carries fields that left their range: one month after 31 January is 31 February,
    // which becomes 3 March, or 2 March in a leap year.
    time = static_cast<int>(timegm(&utc));
    brokenDown = toUtc(time);
}

void TimeHelper::offsetHHMM(const std::string& text) {
    int hours = 0, minutes = 0;
    // What cannot be read stays 0, so a text without numbers shifts nothing.
    std::sscanf(text.c_str(), "%2d:%2d", &hours, &minutes);
    offset(hours, minutes, 0, 0, 0, 0);
}

std::string TimeHelper::format(std::string pattern) const {
    const tm utc = toUtc(time);
    // tm counts months from 0 and years from 1900, so a tm_year of 124 is written as 24.
    const std::pair<const char*, int> fields[] = {{"%h", utc.tm_hour},    {"%i", utc.tm_min},
                                                  {"%s", utc.tm_sec},     {"%d", utc.tm_mday},
                                                  {"%m", utc.tm_mon + 1}, {"%y", utc.tm_year % 100}};
    // The inserted values are digits, so they bring in no new placeholder for the later turns.
    for (const auto& [placeholder, value] : fields) format_row(pattern, placeholder, prepare_row(value, 2));
    return pattern;
}

int TimeHelper::getWeekday() const { return toUtc(time).tm_wday; }

std::string TimeHelper::prepare_row(int value, int width) {
    const std::string digits = std::to_string(value);
    // 7 becomes "07", while a number wider than asked stays whole.
    const int zeros = width - static_cast<int>(digits.size());
    return zeros > 0 ? std::string(zeros, '0') + digits : digits;
}

void TimeHelper::format_row(std::string& text, const std::string& searched, const std::string& replacement) {
    text = stringReplace(text, searched, replacement);
}
