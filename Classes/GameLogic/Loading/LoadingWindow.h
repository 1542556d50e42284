#pragma once

#include <string>
#include <unordered_map>

#include "Network/AdminDataLoader/GameLoadingProtocol.h"
#include "UIExtensions/Windows/Window/Window.h"

namespace engine {
class Label;
}

// What the player sees while the game starts: a picture and how far the start has come, with a log of its steps while
// the statistics are shown. The launcher opens it, also after each full reset, and closes it.
class LoadingWindow : public Window, public GameLoadingProtocol {
public:
    bool init() override;  // false while another one is open

    void setStatus(const std::string& text);
    void addDetails(const std::string& line);  // dropped while the statistics are off

    void gameStartingStatus(std::string stage) override;
    void configDownloaded(const std::unordered_map<std::string, int>& sizes) override;
    void fileDownloaded(const std::string& url, int size) override;

private:
    // In our tree; null for what the layout lacks.
    engine::Label* statusLabel = nullptr;
    engine::Label* logLabel = nullptr;

    float downloadShare = 0;  // of the downloads that counts as done; it nears 1 and never gets there
};
