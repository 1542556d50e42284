/*
 * Puts model time and indent before each line and hands it to a channel of QKLog. Multi-line texts
 * are split first, so that each piece gets its own prefix.
 */
#include "Battle/Model/Utils/BattleLog.h"

void BattleLogs::log(const std::string& text) const {
    if (text.find('\n') == std::string::npos) return write("BATTLE", text);
    for (const std::string& line : split(text, "\n")) write("BATTLE", line);
}

void BattleLogs::logDetail(const std::string& text) const { write("BTLDTL", text); }

void BattleLogs::write(const char* channel, const std::string& text) const {
    if (!QKLog::enableLogging) return;
    std::stringstream line(QKFmt("{:<8}{}{} ", modelTime, std::string(4 * nesting, ' '), text));
    QKLog::logToChannel(channel, line);
}

void BattleLogs::reportNestingError() const { qkAssertFailed(__FILE__, "nestOut", __LINE__, "logs nesting error"); }

// Empty pieces are left out, except at the end.
std::vector<std::string> BattleLogs::split(std::string text, const std::string& delimiter) {
    std::vector<std::string> pieces;
    size_t at;
    // An empty delimiter would be found at 0 for ever, so it leaves the text whole.
    while (!delimiter.empty() && (at = text.find(delimiter)) != std::string::npos) {
        if (at > 0) pieces.push_back(text.substr(0, at));
        text.erase(0, at + delimiter.size());
    }
    // The remainder is kept even when empty: "a\n\nb\n" gives "a", "b" and "".
    pieces.push_back(std::move(text));
    return pieces;
}
