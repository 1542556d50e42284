#pragma once

#include <sys/time.h>

#include <string>
#include <unordered_map>

void getTimeVal(timeval* out);  // now

// Measures wall-clock time for diagnostics and writes it to the log channel "PROFL": laps since a start, and named
// tickers that add up the time between their starts and stops. One thread at a time may use an instance.
class QKProfiler {
public:
    struct TickerData {
        bool isUsed = false;
        std::string name;
        timeval startTime = {};  // of the last startTicker()
        float totalTime = 0;     // seconds
        bool isRunning = false;
    };

    QKProfiler();
    virtual ~QKProfiler() = default;
    static QKProfiler* instance();  // of the main thread, never deleted

    void startTimer();
    float stopTimer();  // seconds since startTimer(); the timer runs on
    float calculateDeltaTime(timeval* from);
    std::string delta();              // seconds since the last lap, and begins the next one
    void logTimer(std::string name);  // logs the lap, and begins the next one

    // Any other operation on an id that nobody added makes an unused ticker of it. Nested tickers indent their lines.
    int findTickerId();                                    // the first free id of 0 to 99; 0 when there is none
    int findTickerIdByName(std::string name);              // free ones too; findTickerId() when there is none
    int addTicker(int id, std::string name, bool nested);  // -1 takes a free id; replaces a ticker under a used one
    void startTicker(int id);
    void stopTicker(int id);
    void finishTicker(int id, bool nested);  // logs the total and frees the id
    void logTicker(int id, std::string text);
    void incTickerNesting(int id);
    void decTickerNesting(int id);

private:
    std::string indentation() const;

    timeval startTime = {};
    timeval lastTime;
    int tickerNesting = -1;
    std::unordered_map<int, TickerData> tickers;  // never erased

    static QKProfiler* _instance;
};
