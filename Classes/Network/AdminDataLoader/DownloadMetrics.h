#pragma once

#include <unordered_map>

#include "Network/AdminDataLoader/FileParams.h"

// Tells the client API when the downloads of each restriction group begin and end, if the login asked for that.
// The loader owns it.
class DownloadMetrics {
public:
    enum class QueueColor { YELLOW = 1, RED = 2 };
    enum class DownloadingStatus { STARTED = 1, FINISHED = 2 };

    // When a phase starts: first count, then tell.
    void saveForegroundDownloadingCounts(const FileQueue& redQueue);
    void saveBackgroundDownloadingCounts(const FileQueue& yellowQueue);
    void addForegroundDownloadingStartMetrics() const { sendStarts(countsByGroup2, QueueColor::RED); }
    void addBackgroundDownloadingStartMetrics() const { sendStarts(countsByGroup1, QueueColor::YELLOW); }

    void addMetricDownloadFinished(const FileParams& file);

private:
    using Counts = std::unordered_map<int, int>;  // files yet to come, at least one, by group id

    static void sendStarts(const Counts& counts, QueueColor color);
    static bool countOff(Counts& counts, int groupId, QueueColor color);  // false: the group is not counted there
    static void sendDownloadingMetric(int groupId, QueueColor color, DownloadingStatus status);

    Counts countsByGroup2;  // of the foreground
    Counts countsByGroup1;  // of the background
};
