/*
 * Checks the calendar, time zone and duration helpers. Times are seconds since 1970, compared with
 * texts or with other times worked out by hand. Server clock and offsets are set through
 * TimeUtils, and TimeTest repeats its cases in four zones of the process to show that these don't
 * count, while dates read by timeStrToUTC do follow the device's zone.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <climits>

#include "QK/AMF/Amf.h"
#include "QK/Localization/QKStringsFromAmf.h"
#include "Utils/TimeHelper.h"
#include "Utils/TimeUtils.h"
#include "support/WritableFolder.h"

namespace {

constexpr int newYear2026 = 1767225600;  // 1 January 2026, 00:00 UTC
constexpr int march20 = 1774019045;      // 20 March 2026, 15:04:05 UTC
constexpr int hour = 3600, day = 24 * hour;
constexpr int moscow = 3 * hour;

// Takes months and days as people count them and checks no range, so that cases can ask for month
// 13 or day 0.
tm fieldsOf(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
    tm fields = {};
    fields.tm_year = year - 1900;
    fields.tm_mon = month - 1;
    fields.tm_mday = day;
    fields.tm_hour = hour;
    fields.tm_min = minute;
    fields.tm_sec = second;
    return fields;
}

// Wherever the process runs, the results are the same.
class TimeTest : public testing::TestWithParam<const char*> {
protected:
    void SetUp() override {
        setenv("TZ", GetParam(), 1);
        tzset();
    }
};

}  // namespace

// In these zone texts the sign counts westwards: EST5 is five hours behind UTC, IST-5:30 five and
// a half ahead.
INSTANTIATE_TEST_SUITE_P(Zones, TimeTest, testing::Values("UTC0", "EST5EDT,M3.2.0,M11.1.0", "IST-5:30", "<+14>-14"));

TEST_P(TimeTest, CountsSecondsOfTheCalendar) {
    struct {
        tm fields;
        // Fields out of range carry over: day 365 of January is 31 December, and its second 60 the
        // new year. A time that doesn't fit into 32 bits gives -1, which is also the second before
        // 1970; 31 December 1900, written as month 13 and day 0, is such a one.
        int64_t time;
    } const cases[] = {
        {fieldsOf(1970, 1, 1), 0},
        {fieldsOf(1969, 12, 31, 23, 59, 58), -2},
        {fieldsOf(2026, 3, 20, 15, 4, 5), march20},
        {fieldsOf(2024, 2, 30), 1709251200},  // 1 March
        {fieldsOf(2000, 2, 29), 951782400},
        {fieldsOf(1900, 13, 0), -1},
        {fieldsOf(2025, 13, 1), newYear2026},
        {fieldsOf(2026, -11, 1), 1735689600},  // January 2025
        {fieldsOf(2025, 1, 365, 23, 59, 60), newYear2026},
        {fieldsOf(2038, 1, 19, 3, 14, 7), INT_MAX},
        {fieldsOf(2038, 1, 19, 3, 14, 8), -1},
        {fieldsOf(1901, 12, 13, 20, 45, 52), INT_MIN},
        {fieldsOf(1901, 12, 13, 20, 45, 51), -1},
        {fieldsOf(INT_MAX, INT_MAX, INT_MAX), -1},
    };
    for (const auto& c : cases) {
        tm fields = c.fields;
        EXPECT_EQ(timegm(&fields), c.time) << fields.tm_year << " " << fields.tm_mon << " " << fields.tm_mday;
    }
    // The step of 11 days, 13:46:43 makes the time of day change too; the counter has 64 bits
    // because it passes INT_MAX at the end.
    for (int64_t time = INT_MIN; time <= INT_MAX; time += 1000003) {
        tm fields = toUtc(static_cast<int>(time));
        ASSERT_EQ(timegm(&fields), time);
    }
}

TEST(Time, LeavesTheCalendarOfOtherLibrariesAlone) {
    // RTLD_NEXT skips the program itself, so a timegm exported by it would make the two differ.
    EXPECT_EQ(dlsym(RTLD_DEFAULT, "timegm"), dlsym(RTLD_NEXT, "timegm"));  // none of ours comes before
}

TEST_P(TimeTest, ConvertsBetweenServerAndClientTime) {
    EXPECT_EQ(TimeUtils::serverTime(), 0) << "before the server told it";
    EXPECT_EQ(TimeUtils::getClientServerTimeDiff(), 0);
    TimeUtils::serverClock = [] { return 1000.9; };
    TimeUtils::setClientTimeOffset(moscow);
    TimeUtils::setServerTimeOffset(hour);
    EXPECT_EQ(TimeUtils::serverTime(), 1000);
    // The client's whole offset is added, 1000 + 10800, not the difference to the server's, which
    // is 10800 - 3600 = 7200.
    EXPECT_EQ(TimeUtils::getClientTime(), 11800);
    EXPECT_EQ(TimeUtils::getClientServerTimeDiff(), 7200);
    // The client time lies beyond INT_MAX here; clamping it would lose the way back.
    EXPECT_EQ(TimeUtils::clientTimeToServerTime(TimeUtils::serverTimeToClientTime(INT_MAX)), INT_MAX);
    TimeUtils::serverClock = [] { return 1e300; };
    EXPECT_EQ(TimeUtils::serverTime(), INT_MAX);
    TimeUtils::serverClock = [] { return std::stod("nan"); };
    EXPECT_EQ(TimeUtils::serverTime(), 0);
}

TEST_P(TimeTest, KnowsThePlayersDay) {
    const int lateEvening = newYear2026 - hour;  // already 2026 in Moscow
    EXPECT_EQ(TimeUtils::getDate(newYear2026), "010126");
    EXPECT_EQ(TimeUtils::getMidnight(newYear2026 + day / 2 - 1), newYear2026);
    // Days before 1970 round down as well, where a plain division would give 0.
    EXPECT_EQ(TimeUtils::getMidnight(-1), -day);
    EXPECT_EQ(TimeUtils::getClientDate(lateEvening), "311225");
    // Offsets of client and server: the three hours between them move 23:00 to 02:00 on 1 January.
    EXPECT_EQ(TimeUtils::getClientDate(lateEvening, 4 * hour, hour), "010126");
    TimeUtils::setClientTimeOffset(moscow);
    TimeUtils::serverClock = [] { return newYear2026 - 3600.0; };
    EXPECT_EQ(TimeUtils::getClientDate(lateEvening), "010126");
    EXPECT_EQ(TimeUtils::getCurrentClientDate(), "010126");
    EXPECT_EQ(TimeUtils::getClientDateFromServerTimeOfClientDayStart(newYear2026 - moscow), "010126");
    // The first second of Moscow's 1 January, one within it and the last; the day starts at 21:00
    // UTC.
    for (int time : {newYear2026 - moscow, lateEvening, newYear2026 + day - moscow - 1}) {
        EXPECT_EQ(TimeUtils::getServerTimeOfClientDayStart(time, true), newYear2026 - moscow) << time;
        EXPECT_EQ(TimeUtils::getServerTimeOfClientDayStart(time, 4 * hour, hour, false), newYear2026 - moscow);
    }
    EXPECT_EQ(TimeUtils::getServerTimeOfCurrentClientDayStart(false), newYear2026 - moscow);
}

TEST(Time, ReadsClockTexts) {
    // Exactly two parts are needed, or the result is -1. A part is read as far as it is a number,
    // else as 0, and the minutes are added even after negative hours: -3600 + 1800 = -1800.
    const std::pair<const char*, int> cases[] = {
        {"10:30", 37800}, {"0:5", 300},     {"", -1},    {"10", -1},   {"10:30:15", -1},
        {" 1: 1x", 3660}, {"-1:30", -1800}, {"x:1", 60}, {"1:", 3600},
    };
    for (const auto& [text, seconds] : cases) EXPECT_EQ(TimeUtils::timeStrToSeconds(text), seconds) << text;
    TimeUtils::timeStrToSeconds("99999999999999999999:-99999999999999999999");
}

TEST(Time, ReadsDatesInTheStandardTimeOfTheDevice) {
    struct {
        const char *zone, *text;
        // -1 means no date or one past the range of an int, but an empty text gives 0. Date and
        // time may come in either order, and words around them are ignored.
        int time;
    } const cases[] = {
        {"UTC0", "2017-05-01 10:00", 1493632800},
        {"UTC0", "10:00:07 2017-05-01", 1493632807},
        {"EST5EDT,M3.2.0,M11.1.0", "2017-05-01 10:00", 1493632800 + 5 * hour},  // in summer, too
        {"IST-5:30", "2017-05-01 10:00", 1493632800 - 5 * hour - hour / 2},
        {"UTC0", "", 0},
        {"UTC0", "12:30", -1},
        {"UTC0", "2040-01-01", -1},
        {"UTC0", "x 2017-05-01 y", 1493596800},
        {"UTC0", "99999999999-99999999999-99999999999 99999999999:1:1", -1},
    };
    for (const auto& c : cases) {
        setenv("TZ", c.zone, 1);
        tzset();
        EXPECT_EQ(TimeUtils::timeStrToUTC(c.text), c.time) << c.text << " in " << c.zone;
    }
}

TEST(Time, WritesDurations) {
    const WritableFolder folder;
    const auto phrases = std::make_shared<Amf>(Amf::Array);
    // The long titles bring their own space, as the number is written directly before them.
    for (const char* word : {"day", "hour", "min", "sec"}) (*phrases)[word]["title"] = std::string(" ") + word;
    (*phrases)["day_very_short"]["title"] = "d";
    for (const char* word : {"hour", "min", "sec"})
        (*phrases)[std::string(word) + "_short"]["title"] = std::string(word, 1);
    QKStringsFromAmf::instance()->init(phrases);

    const int all = day + hour + 60 + 1;
    struct {
        int seconds;
        // From 0 on, the first two forms show the largest unit and the one right below it if it
        // isn't 0, so an hour and a second is 1 hour. shortenedTime instead counts units that
        // aren't 0 and gives 1h 1s; a count of 0 asks for all of them.
        const char *longUnits, *shortUnits, *dhm, *two, *every;
    } const cases[] = {
        {0, "0 sec", "0s", "0h 0m", "0s", "0s"},
        {59, "59 sec", "59s", "0h 0m", "59s", "59s"},
        {60, "1 min", "1m", "0h 1m", "1m", "1m"},
        {61, "1 min 1 sec", "1m 1s", "0h 1m", "1m 1s", "1m 1s"},
        {hour, "1 hour", "1h", "1h 0m", "1h", "1h"},
        {hour + 1, "1 hour", "1h", "1h 0m", "1h 1s", "1h 1s"},
        {day, "1 day", "1d", "1d 0h 0m", "1d", "1d"},
        {day + 60, "1 day", "1d", "1d 0h 1m", "1d 1m", "1d 1m"},
        {all, "1 day 1 hour", "1d 1h", "1d 1h 1m", "1d 1h", "1d 1h 1m 1s"},
        {-61, "-1 sec", "-1s", "0h -1m", "-1m -1s", "-1m -1s"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(TimeUtils::getTimeStr(c.seconds, false), c.longUnits);
        EXPECT_EQ(TimeUtils::getTimeStr(c.seconds, true), c.shortUnits);
        EXPECT_EQ(TimeUtils::getTimeStrDHM(c.seconds), c.dhm);
        EXPECT_EQ(TimeUtils::shortenedTime(c.seconds, 2), c.two);
        EXPECT_EQ(TimeUtils::shortenedTime(c.seconds, 0), c.every);
    }
    EXPECT_EQ(TimeUtils::shortenedTime(1, -1), "");
}

TEST(Time, WritesCountdowns) {
    struct {
        int seconds;
        // zeroHours writes the hours even when they are 0, with two digits, and forceMinutes does
        // so for the minutes. Hours aren't turned into days: 90000 is 25:00:00.
        bool zeroHours, forceMinutes;
        const char* text;
    } const cases[] = {
        {299, false, true, "04:59"},    {3725, false, false, "1:02:05"}, {59, false, false, "59"},
        {65, false, false, "01:05"},    {0, true, true, "00:00:00"},     {5, false, true, "00:05"},
        {600, true, false, "00:10:00"}, {90000, true, true, "25:00:00"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(TimeUtils::getTimeStrCompact(c.seconds, c.zeroHours, c.forceMinutes), c.text);
    }
}

TEST_P(TimeTest, WritesServerTimesInThePlayersZone) {
    TimeUtils::setClientTimeOffset(moscow);
    EXPECT_EQ(TimeUtils::getTimestampStr(march20, true), "20.03.26 18:04:05");
    EXPECT_EQ(TimeUtils::getTimestampStr(march20, false), "20.03.26 18:04");
    EXPECT_EQ(TimeUtils::getDateFromTime(march20 + 6 * hour), "21.03.26");
    EXPECT_EQ(TimeUtils::getTimeFromTimestamp(march20, false), "18:04");
}

TEST_P(TimeTest, HelperStepsThroughTheCalendar) {
    TimeHelper helper = TimeHelper::create(fieldsOf(2026, 3, 20, 15, 4, 5), 7);
    EXPECT_EQ(helper.time, march20);
    EXPECT_EQ(helper.extra, 7);
    EXPECT_EQ(helper.getWeekday(), 5);
    EXPECT_EQ(helper.format("%d.%m.%y %h:%i:%s %h%x%"), "20.03.26 15:04:05 15%x%");
    helper.mid();
    EXPECT_EQ(helper.format("%d %h:%i:%s"), "20 00:00:00");

    const auto moved = [](tm from, int hours, int minutes, int seconds, int days, int months, int years) {
        TimeHelper helper = TimeHelper::create(from, 0);
        helper.offset(hours, minutes, seconds, days, months, years);
        return helper.format("%d.%m.%y %h:%i:%s");
    };
    // 31 February runs over to 3 March, as that month has 28 days in 2026.
    EXPECT_EQ(moved(fieldsOf(2026, 1, 31), 0, 0, 0, 0, 1, 0), "03.03.26 00:00:00");
    EXPECT_EQ(moved(fieldsOf(2026, 12, 31), 25, 0, 0, 0, 0, 0), "01.01.27 01:00:00");
    // This is 2 February 2025 minus 61 seconds.
    EXPECT_EQ(moved(fieldsOf(2026, 1, 1), 0, -1, -1, 1, 1, -1), "01.02.25 23:58:59");
    moved(fieldsOf(2026, 1, 1, 1, 1, 1), INT_MAX, INT_MAX, INT_MAX, INT_MAX, INT_MAX, INT_MAX);

    // Hours are read from the first two characters and minutes from the fourth on, so 123:4 gives
    // 12 hours and no minutes. The minutes are added even to negative hours: -60 + 30 = -30.
    const std::pair<const char*, int> steps[] = {{"01:30", 90}, {"-1:30", -30}, {"2", 120},
                                                 {"", 0},       {"x:10", 0},    {"123:4", 720}};
    for (const auto& [text, minutes] : steps) {
        TimeHelper moving = TimeHelper::create(newYear2026, 0);
        moving.offsetHHMM(text);
        EXPECT_EQ(moving.time - newYear2026, minutes * 60) << text;
    }
}

TEST(Time, HelperPadsAndReplaces) {
    EXPECT_EQ(TimeHelper::prepare_row(7, 2), "07");
    EXPECT_EQ(TimeHelper::prepare_row(123, 2), "123");
    EXPECT_EQ(TimeHelper::prepare_row(5, 0), "5");
    EXPECT_EQ(TimeHelper::prepare_row(-5, 4), "00-5");
    std::string text = "xx";
    // Inserted text isn't searched again, or this would not end.
    TimeHelper::format_row(text, "x", "xy");
    EXPECT_EQ(text, "xyxy");
    TimeHelper::format_row(text, "", "a");
    EXPECT_EQ(text, "xyxy");
}

TEST(Time, GrowsWithTheWallClock) {
    const int64_t ms = TimeUtils::getTimerMS();
    // INT_MAX * 100 milliseconds are about 6.8 years, so the timer can't count from the start of
    // the process and needs 64 bits.
    EXPECT_GT(ms, int64_t{INT_MAX} * 100);
    EXPECT_NEAR(TimeUtils::getTime(), static_cast<double>(ms) / 1000, 300);
}
