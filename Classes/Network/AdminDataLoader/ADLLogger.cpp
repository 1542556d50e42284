/*
 * Collects a record for each red or yellow file reported to it and sends a queue's records once
 * that queue has finished and the game has started. Whichever of the two comes last does the
 * sending: the send methods when the game is running, otherwise gameStarted(), which finds the
 * pending flag they left. A full disconnect saves both lists to disk and makes later sends wait
 * again.
 */
#include "Network/AdminDataLoader/ADLLogger.h"

#include <utility>

#include "Network/AdminDataLoader/AdminDataNames.h"
#include "QK/Debug/QKLog.h"
#include "QK/Observer/Observer.h"
#include "engine/Files.h"

ADLLogger::ADLLogger() {
    const std::string folder = engine::FileUtils::getInstance()->getWritablePath();
    redRecords.setFileName(folder + AdminDataNames::unsentRed);
    yellowRecords.setFileName(folder + AdminDataNames::unsentYellow);
    Observer<ServerProtocol>::add(this);
    Observer<GameLoadingProtocol>::add(this);
}

void ADLLogger::addFileInfo(const std::string& url, int timeMs, int restrictionId, RestrictionColor color) {
    const ADLLogRecord record{url, timeMs, restrictionId, color};
    // Records of another colour are dropped.
    if (color == RestrictionColor::RED) redRecords.records.push_back(record);
    if (color == RestrictionColor::YELLOW) yellowRecords.records.push_back(record);
}

void ADLLogger::sendRedQueueInfo() {
    const size_t count = redRecords.records.size();
    QK_LOG("ADL_DETAIL", "Send log info files form red queue, initiated" << count << " records.");
    // Set when the game isn't running yet. Records that are added before gameStarted() go out with
    // the rest.
    redSendPending = !gameIsStarted;
    if (redSendPending) {
        QK_LOG("ADL_DETAIL",
               "Log info files form red queue, initiated, wait game is loaded..." << count << " records.");
        return;
    }
    redRecords.sendLogsToServer();
    QK_LOG("ADL_DETAIL", "Log info files form red queue, sended " << count << " records.");
}

void ADLLogger::sendYellowQueueInfo() {
    const size_t count = yellowRecords.records.size();
    yellowSendPending = !gameIsStarted;
    if (yellowSendPending) {
        QK_LOG("ADL_DETAIL",
               "Log info files form yellows queue, initiated,, wait game is loaded..." << count << " records.");
        return;
    }
    yellowRecords.sendLogsToServer();
    QK_LOG("ADL_DETAIL", "Log info files form yellow queue, sended " << count << " records.");
}

void ADLLogger::gameStarted(void*) {
    gameIsStarted = true;
    // The exchange clears the flag, so a second start of the game sends nothing unless a queue has
    // finished in between.
    if (std::exchange(redSendPending, false)) redRecords.sendLogsToServer();
    if (std::exchange(yellowSendPending, false)) yellowRecords.sendLogsToServer();
}

void ADLLogger::fullDisconnectWithFullReset(ReconnectReason, const std::string&, const ServerErrorDesc&) {
    redRecords.saveToDisk();
    yellowRecords.saveToDisk();
    // From here on, a finished queue waits for the next gameStarted().
    gameIsStarted = false;
}
