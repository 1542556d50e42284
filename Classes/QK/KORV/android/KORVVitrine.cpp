#include "QK/KORV/android/KORVVitrine.h"

#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

namespace {

void callWithNumber(const char* operation, const char* method, int number) {
    KORVLOG("KORVVitrine::%s(%d)", operation, number);
    ServiceCall(method, "(I)V").with(number);
}

}  // namespace

void KORVVitrine::setShowcaseTitle(const std::string& title) {
    KORVLOG("KORVVitrine::setShowcaseTitle(%s)", title.c_str());
    ServiceCall("vitrineSetTitle", "(Ljava/lang/String;)V").with(title);
}

void KORVVitrine::openAppBanner(int index) { callWithNumber(__func__, "vitrineOpenAppBanner", index); }

void KORVVitrine::loadData(KORVVitrineEntityType type) {
    callWithNumber(__func__, "vitrineLoadData", static_cast<int>(type));
}

void KORVVitrine::open(KORVVitrineEntityType type) { callWithNumber(__func__, "vitrineOpen", static_cast<int>(type)); }

void KORVVitrine::close(KORVVitrineEntityType type) {
    callWithNumber(__func__, "vitrineClose", static_cast<int>(type));
}

void KORVVitrine::release(KORVVitrineEntityType type) {
    callWithNumber(__func__, "vitrineRelease", static_cast<int>(type));
}

}  // namespace korv
