#pragma once

#include <SDL_rect.h>

#include <map>
#include <memory>
#include <string>

#include "Files.h"

struct SDL_Surface;

namespace demo {

// RGBA pixels, not premultiplied. Copies share them.
class Picture {
public:
    explicit Picture(SDL_Surface* surface);  // takes it over; null is SDL's last error
    static Picture blank(int width, int height);
    static Picture fromSvg(const std::string& document);

    int width() const;
    int height() const;

    // Copies another picture here, with its border repeated once around it, so that a stretched frame takes no colour
    // from its neighbours.
    void insert(const Picture& other, int x, int y);
    void save(const Path& png) const;

private:
    std::shared_ptr<SDL_Surface> surface;
};

// Many pictures on one.
struct Page {
    Picture picture;
    std::map<std::string, SDL_Rect> places;
};

Page pack(const std::map<std::string, Picture>& pictures);

}  // namespace demo
