#pragma once

namespace korv {

// The games-service SDK's own advertising. The observers of KORVProtocol hear when it has loaded and finished.
struct KORVAd {
    static void show();
    static void loadData() {}  // not on this platform
    static bool canShowOnlyVideoAd();
    static void showOnlyVideoAd();  // only asks: Java has no method that shows one
};

}  // namespace korv
