/*
 * Reads one restriction group from its record and logs it.
 */
#include "GameLogic/Catalogue/ContentRestriction.h"

#include "QK/AMF/Amf.h"
#include "QK/Debug/QKLog.h"

ContentRestriction::ContentRestriction(const Amf& record)
    : id(record.at("id").intValue()),
      requiredOnStart(record.at("requiredOnStart").intValue() != 0),
      title(record.at("title").stringValue()),
      restrictions(record.at("restrictions")) {
    QK_LOG("CONTENT", "Content restriction id = " << id << " \"" << title << "\" loaded");
}

// The conditions are asked at each call, so the answer may change while the record stays the same.
int ContentRestriction::getIsSatisfied() const { return restrictions.isSatisfied() ? 1 : 2; }
