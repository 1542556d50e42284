#pragma once

#include <cstdint>
#include <ctime>
#include <string>

// The game's view of time, in seconds since 1970. Rules compare server times; wall clocks only measure intervals.
// Client time is server time shifted by the player's offset from UTC, so that its UTC date and clock are the player's
// own. Main thread only.
class TimeUtils {
public:
    // --- clocks

    static int serverTime();  // 0 before the server told its time
    static int getClientTime();
    static double getTime();           // wall clock
    static int64_t getTimerMS();       // wall clock in milliseconds
    static float getDeviceTimezone();  // hours from UTC, as the device has it
    // The server's clock in seconds. The session with the game server sets it and keeps it going.
    static double (*serverClock)();
    static double (*wallClock)();  // tests put their own behind getTime; null: the system's

    // --- offsets, in seconds

    static int getServerTimeOffset() { return serverTimeOffset; }
    static void setServerTimeOffset(int seconds) { serverTimeOffset = seconds; }
    static int getClientTimeOffset() { return clientTimeOffset; }
    static void setClientTimeOffset(int seconds) { clientTimeOffset = seconds; }
    static int getClientServerTimeDiff();
    static int serverTimeToClientTime(int time);
    static int clientTimeToServerTime(int time);

    // --- days; dates are "ddmmyy"

    static int getMidnight(int time);  // of the same day in UTC
    static std::string getDate(int time);
    static std::string getClientDate(int time);
    static std::string getClientDate(int time, int offset, int minusOffset);
    static std::string getCurrentClientDate();
    static std::string getClientDateFromServerTimeOfClientDayStart(int time);
    // When the player's day began that holds a server time. The flag has no effect.
    static int getServerTimeOfClientDayStart(int time, bool flag);
    static int getServerTimeOfClientDayStart(int time, int offset, int minusOffset, bool flag);
    static int getServerTimeOfCurrentClientDayStart(bool flag);

    // --- reading

    static int timeStrToSeconds(const std::string& text);  // "10:30" is 37800; -1 when it is not two numbers
    static int timeStrToUTC(const std::string& text);      // "2017-05-01 10:00:00" in the device's standard time

    // --- durations as texts. Unit words are phrases.

    static std::string getTimeStrCompact(int seconds, bool zeroHours, bool forceMinutes);  // "1:02:05"
    static std::string getTimeStr(int seconds, bool shortUnits);                           // the two largest units
    static std::string getTimeStrDHM(int seconds);                // days when there are any, hours, minutes
    static std::string shortenedTime(int seconds, int maxParts);  // units that are not 0; no limit for 0

    // --- server times as texts, in client time

    static std::string getTimestampStr(int time, bool withSeconds);  // "20.03.26 18:04"
    static std::string getDateFromTime(int time);
    static std::string getTimeFromTimestamp(int time, bool withSeconds);

    TimeUtils() = delete;

private:
    static int serverTimeOffset;  // as the server gave it
    static int clientTimeOffset;  // the player's, from UTC
};

tm toUtc(int time);

// timegm() of <ctime> is the game's own: what does not fit into 32 bits is -1, as on its devices.
