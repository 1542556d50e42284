/*
 * Supplies server time, shifts it into the player's time and finds the days and dates that either
 * falls on. Client time is an ordinary number of seconds with the offset already added, so toUtc()
 * and timegm() serve for both and the device's time zone stays out of it. Only timeStrToUTC() goes
 * by the device's zone, through mktime(). The clocks are function pointers that may be null, and
 * the offsets are shared by all callers.
 */
#include "Utils/TimeUtils.h"

#include <fmt/core.h>

#include "Common/Numbers.h"
#include "QK/QKMD5.h"
#include "QK/UniqData/QKUniqData.h"
#include "Utils/StrUtils.h"

double (*TimeUtils::serverClock)() = nullptr;
double (*TimeUtils::wallClock)() = nullptr;
int TimeUtils::serverTimeOffset = 0;
int TimeUtils::clientTimeOffset = 0;

tm toUtc(int time) {
    const time_t seconds = time;
    tm fields;
    gmtime_r(&seconds, &fields);
    return fields;
}

// Hidden, so that the other libraries of the process keep the system's.
__attribute__((visibility("hidden"))) time_t timegm(tm* time) noexcept {
    // Division in C++ rounds towards zero, but months before March need it downwards: floored(-2,
    // 12) is -1, where -2 / 12 is 0.
    const auto floored = [](int64_t a, int64_t b) { return a / b - (a % b < 0); };
    // Years that begin in March end in the leap day, and their months follow one pattern.
    const int64_t months = time->tm_mon - int64_t{2};
    // January 1970 becomes month 10 of 1969. A month beyond the range carries over: a tm_mon of 12
    // is January of the next year.
    const int64_t year = time->tm_year + int64_t{1900} + floored(months, 12);
    const int64_t month = months - floored(months, 12) * 12;
    // For 1 January 1970 the sum is 718685 + 492 - 19 + 4 + 306 + 1 = 719469, so taking that
    // number off makes it day 0. (153 * month + 2) / 5 counts the days before a month: 0, 31, 61,
    // 92 from March on.
    const int64_t days = 365 * year + floored(year, 4) - floored(year, 100) + floored(year, 400) +
                         (153 * month + 2) / 5 + time->tm_mday - 719469;
    const int64_t seconds = ((days * 24 + time->tm_hour) * 60 + time->tm_min) * 60 + time->tm_sec;
    return seconds == static_cast<int32_t>(seconds) ? static_cast<time_t>(seconds) : -1;
}

int TimeUtils::serverTime() { return serverClock ? toInt(serverClock()) : 0; }

int TimeUtils::getClientTime() { return serverTimeToClientTime(serverTime()); }

// getmtime() counts microseconds, here and in getTimerMS().
double TimeUtils::getTime() { return wallClock ? wallClock() : static_cast<double>(getmtime()) / 1000000; }

int64_t TimeUtils::getTimerMS() { return getmtime() / 1000; }

float TimeUtils::getDeviceTimezone() { return QKUniqData::instance()->getLocalTimeZone(); }

int TimeUtils::getClientServerTimeDiff() { return wrappingDifference(clientTimeOffset, serverTimeOffset); }

int TimeUtils::serverTimeToClientTime(int time) { return wrappingSum(time, clientTimeOffset); }

int TimeUtils::clientTimeToServerTime(int time) { return wrappingDifference(time, clientTimeOffset); }

// 100000 gives 86400. A midnight that lies before the 32-bit range gives -1, from timegm().
int TimeUtils::getMidnight(int time) {
    tm fields = toUtc(time);
    fields.tm_hour = fields.tm_min = fields.tm_sec = 0;
    return static_cast<int>(timegm(&fields));
}

std::string TimeUtils::getDate(int time) {
    const tm fields = toUtc(time);
    return fmt::format("{:02}{:02}{:02}", fields.tm_mday, fields.tm_mon + 1, fields.tm_year - 100);
}

std::string TimeUtils::getClientDate(int time) { return getDate(serverTimeToClientTime(time)); }

std::string TimeUtils::getClientDate(int time, int offset, int minusOffset) {
    return getDate(wrappingSum(time, wrappingDifference(offset, minusOffset)));
}

std::string TimeUtils::getCurrentClientDate() { return getDate(getClientTime()); }

// The start of a client day, shifted by the client offset, is midnight of that day, so its UTC
// date is the day's own.
std::string TimeUtils::getClientDateFromServerTimeOfClientDayStart(int time) { return getClientDate(time); }

int TimeUtils::getServerTimeOfClientDayStart(int time, bool flag) {
    return getServerTimeOfClientDayStart(time, clientTimeOffset, 0, flag);
}

int TimeUtils::getServerTimeOfClientDayStart(int time, int offset, int minusOffset, bool) {
    // The shift that is added to find the day must come off again. With 7200, server time 82800 is
    // 90000 for the player, whose midnight is 86400, and that is 79200 in server time.
    const int shift = wrappingDifference(offset, minusOffset);
    return wrappingDifference(getMidnight(wrappingSum(time, shift)), shift);
}

int TimeUtils::getServerTimeOfCurrentClientDayStart(bool flag) {
    return getServerTimeOfClientDayStart(serverTime(), flag);
}

int TimeUtils::timeStrToSeconds(const std::string& text) {
    const std::vector<std::string> parts = StrUtils::split(text, ":");
    if (parts.size() != 2) return -1;
    return static_cast<int>(readInt(parts[0]) * int64_t{3600} + readInt(parts[1]) * int64_t{60});
}

int TimeUtils::timeStrToUTC(const std::string& text) {
    if (text.empty()) return 0;
    // The zeros also set tm_isdst to 0, which makes mktime() read the text as standard time.
    tm fields = {};
    // Sets as many of the fields as there are numbers.
    const auto read = [](const std::string& part, const char* separator, int* first, int* second, int* third) {
        const std::vector<std::string> numbers = StrUtils::split(part, separator);
        *first = readInt(numbers[0]);
        if (numbers.size() > 1) *second = readInt(numbers[1]);
        if (numbers.size() > 2) *third = readInt(numbers[2]);
        return numbers.size();
    };
    for (const std::string& part : StrUtils::split(text, " ")) {
        if (part.find(':') != part.npos) read(part, ":", &fields.tm_hour, &fields.tm_min, &fields.tm_sec);
        if (part.find('-') != part.npos) {
            const size_t numbers = read(part, "-", &fields.tm_year, &fields.tm_mon, &fields.tm_mday);
            // 2017 becomes 117. A text without a date never gets here and keeps year 0, which is
            // 1900: "10:00" alone lies before the 32-bit range and gives -1.
            fields.tm_year = wrappingDifference(fields.tm_year, 1900);
            // A month that was not given is already 0, January, and must not be lowered.
            if (numbers > 1) fields.tm_mon = wrappingDifference(fields.tm_mon, 1);
        }
    }
    const int64_t time = mktime(&fields);
    return time == static_cast<int32_t>(time) ? static_cast<int>(time) : -1;
}
