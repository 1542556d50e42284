#pragma once

#include <string>

namespace korv {

// Every value but that of the showcase is a banner.
enum class KORVVitrineEntityType : int { Banner = 0, Showcase = 1 };

// The games-service SDK's advertising: its showcase and its banners.
struct KORVVitrine {
    static void setShowcaseTitle(const std::string& title);
    static void setShowcaseBackButtonTitle(const std::string&) {}  // not on this platform
    static void openAppBanner(int index);

    static void loadData(KORVVitrineEntityType type);
    static void open(KORVVitrineEntityType type);
    static void close(KORVVitrineEntityType type);
    static void release(KORVVitrineEntityType type);
};

}  // namespace korv
