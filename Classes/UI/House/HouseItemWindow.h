#pragma once

#include <string>
#include <unordered_map>

#include "UI/Screens/Screens.h"
#include "UIExtensions/Windows/Window/FarmWindow.h"

struct AbilArticle;
struct PerkArticle;

// Describes one level of an ability or a perk. It is filled once, and keeps nothing of the article.
class HouseItemWindow : public FarmWindow {
public:
    bool init() override;  // the empty frame; the other two call it
    bool init(const AbilArticle& ability, int level);
    bool init(const PerkArticle& perk, int level);

private:
    void setIcon(const std::string& image);
    void setTitle(const std::string& name, int level);
    void setDescription(const std::string& format, const std::unordered_map<std::string, int>& values);  // once

    Screens::Layout layout;
};
