/*
 * Carries download records from memory, by way of a file, to the client API. New ones collect in
 * the public vector; saving or sending moves them behind the older ones in pendingAmf. Saving
 * writes that whole list, and sending empties it and removes the file.
 */
#include "Network/AdminDataLoader/VectorADLLogRecords.h"

#include "Network/AdminDataLoader/AdminDataCaches.h"
#include "Network/ClientApiRequest/ClientApiController.h"
#include "QK/QKBuild.h"
#include "QK/QKFile/LocalFolders.h"
#include "engine/Files.h"

using engine::FileUtils;

Amf& operator<<(Amf& map, const ADLLogRecord& record) {
    map["filename"] = record.fileName;
    map["date"] = record.time / 1000;
    map["restriction_id"] = record.restrictionId;
    map["color"] = static_cast<int>(record.color);
    return map;
}

void VectorADLLogRecords::setFileName(const std::string& path) {
    fileName = path;
    loadFromDisk();
}

void VectorADLLogRecords::fillAmf(Amf& list) const {
    // The build is stamped as a record leaves the vector, so one saved before an update still
    // names the older build.
    for (const ADLLogRecord& record : records) (list.add() << record)["buildNumber"] = buildNumber;
}

void VectorADLLogRecords::loadFromDisk() {
    const std::string bytes = FileUtils::getInstance()->getStringFromFile(fileName);
    // Bytes that don't decode to a map leave pendingAmf as it was.
    if (const std::optional<Amf> saved = AdminDataCaches::decodeMap(bytes)) pendingAmf = *saved;
}

void VectorADLLogRecords::saveToDisk() {
    if (records.empty() || fileName.empty()) return;
    moveRecordsToPending();
    pendingAmf.save(fileName);
    GameUtils::disableBackupToIcloud(fileName);
}

void VectorADLLogRecords::sendLogsToServer() {
    moveRecordsToPending();
    if (pendingAmf.empty()) return;
    ClientApiController::instance()->request("Service:downloadFilesDetail", pendingAmf, "", true);
    pendingAmf.clear();
    FileUtils::getInstance()->removeFile(fileName);
}

void VectorADLLogRecords::moveRecordsToPending() {
    fillAmf(pendingAmf);
    records.clear();
}
