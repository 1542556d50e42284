/*
 * Reads the wall clock for laps and tickers and writes the results as text lines to the log. Laps
 * run from lastTime, which startTimer() and each delta() set anew. A ticker goes through
 * addTicker(), pairs of startTicker() and stopTicker() that add to its total, and finishTicker(),
 * which logs the total and leaves the entry in the map for reuse. The nesting level is shared by
 * all tickers of an instance.
 */
#include "QK/QKProfiler.h"

#include <fmt/core.h>

#include <algorithm>

#include "QK/Debug/QKLog.h"

QKProfiler* QKProfiler::_instance = nullptr;

namespace {

std::string inText(float seconds) { return fmt::format("{:.6f}", seconds); }

void log(const std::string& line) {
    std::stringstream text(line);
    QKLog::logToChannel("PROFL", text);
}

}  // namespace

void getTimeVal(timeval* out) { gettimeofday(out, nullptr); }

QKProfiler::QKProfiler() { getTimeVal(&lastTime); }

QKProfiler* QKProfiler::instance() {
    if (!_instance) _instance = new QKProfiler;
    return _instance;
}

void QKProfiler::startTimer() {
    getTimeVal(&startTime);
    // So the first lap after a start counts from that start.
    lastTime = startTime;
}

float QKProfiler::stopTimer() { return calculateDeltaTime(&startTime); }

float QKProfiler::calculateDeltaTime(timeval* from) {
    if (!from) return -1;
    timeval now;
    getTimeVal(&now);
    // May be negative, which the seconds make up for: from 1.9 s to 3.1 s it is -800000, and -0.8
    // + 2 gives 1.2.
    const int microseconds = static_cast<int>(now.tv_usec - from->tv_usec);
    const int seconds = static_cast<int>(now.tv_sec - from->tv_sec);
    return static_cast<float>(microseconds) / 1000000 + static_cast<float>(seconds);
}

std::string QKProfiler::delta() {
    const std::string seconds = inText(calculateDeltaTime(&lastTime));
    getTimeVal(&lastTime);
    return seconds;
}

void QKProfiler::logTimer(std::string name) { log("time passed for " + name + " :: " + delta()); }

int QKProfiler::findTickerId() {
    for (int id = 0; id < 100; ++id) {
        const auto found = tickers.find(id);
        if (found == tickers.end() || !found->second.isUsed) return id;
    }
    return 0;
}

int QKProfiler::findTickerIdByName(std::string name) {
    for (const auto& [id, ticker] : tickers) {
        if (ticker.name == name) return id;
    }
    return findTickerId();
}

int QKProfiler::addTicker(int id, std::string name, bool nested) {
    if (id == -1) id = findTickerId();
    // Resets the whole entry, so that the total of an earlier ticker under this id doesn't carry
    // over.
    TickerData& ticker = tickers[id] = {};
    ticker.name = name;
    ticker.isUsed = true;
    if (nested) ++tickerNesting;
    return id;
}

void QKProfiler::startTicker(int id) {
    TickerData& ticker = tickers[id];
    getTimeVal(&ticker.startTime);
    ticker.isRunning = true;
}

void QKProfiler::stopTicker(int id) {
    TickerData& ticker = tickers[id];
    ticker.totalTime += calculateDeltaTime(&ticker.startTime);
    ticker.isRunning = false;
}

void QKProfiler::finishTicker(int id, bool nested) {
    TickerData& ticker = tickers[id];
    // A ticker still running is stopped first, so its last stretch counts in the total.
    if (ticker.isRunning) stopTicker(id);
    ticker.isUsed = false;
    log(indentation() + ticker.name + " finished : " + inText(ticker.totalTime) + " summary");
    if (nested) decTickerNesting(id);
}

void QKProfiler::logTicker(int id, std::string text) {
    TickerData& ticker = tickers[id];
    // Covers the time since the last start alone, without the total of earlier stretches, and lets
    // the ticker run on.
    const std::string seconds = inText(calculateDeltaTime(&ticker.startTime));
    log(indentation() + ticker.name + " for now : " + seconds + " / " + text);
}

void QKProfiler::incTickerNesting(int) { ++tickerNesting; }

// Level -1 means no nesting, and surplus calls can't push it lower. The first nested ticker has
// level 0 and no tab, the second level 1 and one tab.
void QKProfiler::decTickerNesting(int) { tickerNesting = std::max(tickerNesting - 1, -1); }

std::string QKProfiler::indentation() const { return std::string(std::clamp(tickerNesting, 0, 4), '\t'); }
