#pragma once

#include <string>
#include <vector>

#include "QK/AMF/Amf.h"

enum class RestrictionColor { YELLOW = 1, RED = 2 };

// A file that was downloaded because the user is in one of its restriction groups.
struct ADLLogRecord {
    std::string fileName;  // its path on the server
    int time;              // when it was stored: the low 32 bits of the wall clock's milliseconds
    int restrictionId;
    RestrictionColor color;
};

Amf& operator<<(Amf& map, const ADLLogRecord& record);

// The records of one queue on their way to the client API, and the file in which they outlast a reset.
class VectorADLLogRecords {
public:
    void setFileName(const std::string& path);  // and loads it

    void fillAmf(Amf& list) const;  // appends the records
    void loadFromDisk();
    void saveToDisk();
    void sendLogsToServer();  // once: what doesn't arrive is lost

    std::vector<ADLLogRecord> records;  // since the last send or save

private:
    void moveRecordsToPending();

    Amf pendingAmf;  // a list of the older ones
    std::string fileName;
};
