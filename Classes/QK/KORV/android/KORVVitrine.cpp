/*
 * Sends the game's orders for the showcase and the banners to Java, and logs what the default
 * delegate hears back. Apart from the title, an order is a single int, either an entity type or a
 * banner's index, and goes through callWithNumber.
 */
#include "QK/KORV/android/KORVVitrine.h"

#include "QK/KORV/android/KORVLog.h"
#include "QK/KORV/android/ServiceCall.h"

namespace korv {

namespace {

// operation is only for the log, while method is what Java is asked for: open(Showcase) logs
// KORVVitrine::open(1) and calls vitrineOpen with 1.
void callWithNumber(const char* operation, const char* method, int number) {
    KORVLOG("KORVVitrine::%s(%d)", operation, number);
    ServiceCall(method, "(I)V").with(number);
}

// A number other than 1 reads as a banner, 7 as well as 0.
const char* nameOf(KORVVitrineEntityType type) {
    return type == KORVVitrineEntityType::Showcase ? "showcase" : "banner";
}

}  // namespace

void KORVVitrineDelegate::vitrineLoadDataComplete(KORVVitrineEntityType type, bool success) {
    KORVLOG("KORVVitrineDelegate::vitrineLoadComplete(%s, %s) ", nameOf(type), success ? "true" : "false");
}

void KORVVitrineDelegate::vitrineLoadDataFail(KORVVitrineEntityType type, const std::string& reason) {
    KORVLOG("KORVVitrineDelegate::vitrineLoadDataFail(%s, %s) ", nameOf(type), reason.c_str());
}

void KORVVitrineDelegate::vitrineDidClose(KORVVitrineEntityType type) {
    KORVLOG("KORVVitrineDelegate::vitrineDidClose(%s) ", nameOf(type));
}

void KORVVitrineDelegate::vitrineAppBannersLoadDataComplete(const std::vector<KORVVitrineAppBanner>&) {
    KORVLOG("KORVVitrineDelegate::vitrineAppBannersLoadDataComplete");
}

void KORVVitrine::setShowcaseTitle(const std::string& title) {
    KORVLOG("KORVVitrine::setShowcaseTitle(%s)", title.c_str());
    ServiceCall("vitrineSetTitle", "(Ljava/lang/String;)V").with(title);
}

// __func__ is the name of the function it stands in, here openAppBanner, so it has to be written
// in the callers and not inside callWithNumber.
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
