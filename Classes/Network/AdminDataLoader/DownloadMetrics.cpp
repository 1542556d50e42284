/*
 * Keeps two tables of outstanding files by restriction group, one for each queue, and reports a
 * group's start and end to the client API. The queues fill the tables, the start metrics read
 * them, and finished files are counted off until their group reaches zero. Unless the login set
 * downloadQueueEnabled, nothing is counted or sent.
 */
#include "Network/AdminDataLoader/DownloadMetrics.h"

#include "Common/Numbers.h"
#include "Network/AdminDataLoader/DataHolder.h"
#include "Network/ClientApiRequest/ClientApiController.h"

namespace {

bool isWanted() { return DataHolder::instance()->authParams.downloadQueueEnabled; }

}  // namespace

void DownloadMetrics::saveForegroundDownloadingCounts(const FileQueue& redQueue) {
    if (!isWanted()) return;
    for (const auto& file : redQueue) {
        if (file->restrictionGroupId2 > 0) ++countsByGroup2[file->restrictionGroupId2];
        // Drops what an earlier background phase left counted for this group;
        // saveBackgroundDownloadingCounts has to count it afresh.
        countsByGroup1.erase(file->restrictionGroupId1);
    }
}

void DownloadMetrics::saveBackgroundDownloadingCounts(const FileQueue& yellowQueue) {
    if (!isWanted()) return;
    for (const auto& file : yellowQueue) {
        if (file->restrictionGroupId1 > 0) ++countsByGroup1[file->restrictionGroupId1];
    }
}

void DownloadMetrics::addMetricDownloadFinished(const FileParams& file) {
    // Red goes first: a file whose second group is still counted there leaves the yellow counts
    // alone.
    if (!isWanted() || countOff(countsByGroup2, file.restrictionGroupId2, QueueColor::RED)) return;
    countOff(countsByGroup1, file.restrictionGroupId1, QueueColor::YELLOW);
}

void DownloadMetrics::sendStarts(const Counts& counts, QueueColor color) {
    if (!isWanted()) return;
    for (const auto& group : counts) sendDownloadingMetric(group.first, color, DownloadingStatus::STARTED);
}

bool DownloadMetrics::countOff(Counts& counts, int groupId, QueueColor color) {
    const auto group = counts.find(groupId);
    if (group == counts.end()) return false;
    // Of two files the first makes 1 and sends nothing, the second makes 0 and sends FINISHED.
    // Erasing the entry keeps the end from being told twice.
    if (--group->second == 0) {
        counts.erase(group);
        sendDownloadingMetric(groupId, color, DownloadingStatus::FINISHED);
    }
    return true;
}

void DownloadMetrics::sendDownloadingMetric(int groupId, QueueColor color, DownloadingStatus status) {
    Amf params;
    params["uid"] = readInt(DataHolder::instance()->authParams.cid);
    params["color"] = static_cast<int>(color);
    params["restriction_id"] = groupId;
    params["queue_status"] = static_cast<int>(status);
    params["user_level"] = 0;
    ClientApiController::instance()->request("Service:fileQueueUpdate", params, "", true);
}
