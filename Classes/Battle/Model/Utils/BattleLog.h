#pragma once

#include <sstream>
#include <string>
#include <type_traits>
#include <vector>

#include "QK/Debug/QKLog.h"
#include "QK/QKFormat/QKFmt.h"

// The battle's own log: one line an event, with the model time and an indent that shows which event caused which. Two
// devices that played the same battle wrote the same lines. It lives in the battle's context.
class BattleLogs {
public:
    // A line on the channel "BATTLE" (a text with line ends: one each) or "BTLDTL".
    void log(const std::string& text) const;
    void logDetail(const std::string& text) const;

    // The same, formatted only when somebody reads it.
    template <class... Args>
    void event(const char* format, const Args&... args) const {
        if (enabled && isLogging()) log(text(format, args...));
    }
    template <class... Args>
    void detail(const char* format, const Args&... args) const {
        if (detailEnabled && isLogging()) logDetail(text(format, args...));
    }

    void nestOut() {  // closes a level that ++nesting opened; see BattleLogNest
        if (nesting > 0) {
            --nesting;
        } else {
            reportNestingError();
        }
    }

    static std::vector<std::string> split(std::string text, const std::string& delimiter);

    template <class Container>
    static std::string containerToString(const Container& numbers) {
        std::ostringstream out;
        const char* comma = "";
        for (int number : numbers) {
            out << comma << number;
            comma = ", ";
        }
        return out.str();
    }

    int modelTime = 0;  // ms, the model's
    int nesting = 0;
    bool enabled = true;
    bool detailEnabled = false;

private:
    static bool isLogging() { return QKLog::enableLogging.load(std::memory_order_relaxed); }

    static std::string text(const char* plain) { return plain; }
    template <class... Args>
    static std::string text(const char* format, const Args&... args) {
        return QKFmt(format, shown(args)...);
    }
    // The battle's own types as they print themselves
    template <class T>
    static auto shown(const T& value) {
        if constexpr (std::is_arithmetic_v<T> || std::is_convertible_v<T, std::string>) {
            return value;
        } else {
            std::ostringstream out;
            out << value;
            return out.str();
        }
    }

    void reportNestingError() const;
    void write(const char* channel, const std::string& text) const;
};

// What is logged while it lives stands one level deeper. The level moves with logging off too.
class BattleLogNest {
public:
    explicit BattleLogNest(BattleLogs& logs) : logs(logs) { ++logs.nesting; }
    ~BattleLogNest() { logs.nestOut(); }
    BattleLogNest(const BattleLogNest&) = delete;
    BattleLogNest& operator=(const BattleLogNest&) = delete;

private:
    BattleLogs& logs;
};
