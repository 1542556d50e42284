#pragma once

#include <string>
#include <vector>

namespace korv {

// Every value but that of the showcase is a banner.
enum class KORVVitrineEntityType : int { Banner = 0, Showcase = 1 };

// One application that the showcase advertises.
struct KORVVitrineAppBanner {
    std::string title;
    std::string imageName;
    float rating = 0;
    int index = 0;  // in the SDK's list: what openAppBanner takes
};

// Hears from the showcase and the banners, on the main thread. By itself it only logs.
class KORVVitrineDelegate {
public:
    virtual ~KORVVitrineDelegate() = default;

    virtual void vitrineLoadDataComplete(KORVVitrineEntityType type, bool success);
    virtual void vitrineLoadDataFail(KORVVitrineEntityType type, const std::string& reason);
    virtual void vitrineDidClose(KORVVitrineEntityType type);
    virtual void vitrineAppBannersLoadDataComplete(const std::vector<KORVVitrineAppBanner>& banners);  // never none
};

// The games-service SDK's advertising: its showcase and its banners.
struct KORVVitrine {
    static void setShowcaseTitle(const std::string& title);
    static void setShowcaseBackButtonTitle(const std::string&) {}  // not on this platform
    static void openAppBanner(int index);

    static void loadData(KORVVitrineEntityType type);
    static void open(KORVVitrineEntityType type);
    static void close(KORVVitrineEntityType type);
    static void release(KORVVitrineEntityType type);

    static KORVVitrineDelegate* delegate;  // not owned
};

}  // namespace korv
