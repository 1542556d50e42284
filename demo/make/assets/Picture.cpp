/*
 * Holds pixels in SDL surfaces, makes them from SVG and packs many onto one page. pack tries ever
 * wider pages: placeInRows writes positions through pointers into the map of places, and once a
 * size fits, insert copies the pictures there.
 */
#include "Picture.h"

#include <SDL_image.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace demo {
namespace {

// One of these pixels takes the border that insert repeats. The other stays transparent.
constexpr int MARGIN = 2;           // pixels around each picture of a page
constexpr int LARGEST_PAGE = 2048;  // what every device can load

// Fills rows from left to right, the tallest pictures first. Gives the height that they take.
int placeInRows(std::vector<SDL_Rect*>& places, int width) {
    std::stable_sort(places.begin(), places.end(), [](const SDL_Rect* a, const SDL_Rect* b) { return a->h > b->h; });
    // Starting the bottom at 1 gives a page without pictures a height of 1, not 0.
    int x = 0, top = 0, bottom = 1;
    for (SDL_Rect* place : places) {
        if (x + place->w + 2 * MARGIN > width) {
            x = 0;
            top = bottom;
        }
        place->x = x + MARGIN;
        place->y = top + MARGIN;
        x += place->w + 2 * MARGIN;
        bottom = std::max(bottom, top + place->h + 2 * MARGIN);
    }
    return bottom;
}

}  // namespace

Picture::Picture(SDL_Surface* made) : surface(made, SDL_FreeSurface) {
    if (!made) throw std::runtime_error(SDL_GetError());
    // Blits from this surface then replace pixels, alpha included, instead of mixing with what
    // lies below. The overlapping copies in insert need that.
    SDL_SetSurfaceBlendMode(made, SDL_BLENDMODE_NONE);
}

Picture Picture::blank(int width, int height) {
    return Picture(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_RGBA32));
}

Picture Picture::fromSvg(const std::string& document) {
    // The stream reads the document's own memory, and the SVG loader leaves closing it to the
    // caller.
    const std::unique_ptr<SDL_RWops, int (*)(SDL_RWops*)> stream(
        SDL_RWFromConstMem(document.data(), static_cast<int>(document.size())), SDL_RWclose);
    return Picture(IMG_LoadSVG_RW(stream.get()));
}

int Picture::width() const { return surface->w; }

int Picture::height() const { return surface->h; }

void Picture::insert(const Picture& other, int x, int y) {
    // Each copy covers all but the border of those before it.
    for (const SDL_Point shift :
         {SDL_Point{-1, -1}, {1, -1}, {-1, 1}, {1, 1}, {-1, 0}, {1, 0}, {0, -1}, {0, 1}, {0, 0}}) {
        // Made anew for each copy, because SDL writes the clipped rectangle back into it.
        SDL_Rect place{x + shift.x, y + shift.y, 0, 0};
        if (SDL_BlitSurface(other.surface.get(), nullptr, surface.get(), &place) != 0) {
            throw std::runtime_error(SDL_GetError());
        }
    }
}

void Picture::save(const Path& png) const {
    std::filesystem::create_directories(png.parent_path());
    if (IMG_SavePNG(surface.get(), png.c_str()) != 0) throw std::runtime_error(png.string() + ": " + SDL_GetError());
}

Page pack(const std::map<std::string, Picture>& pictures) {
    std::map<std::string, SDL_Rect> places;
    std::vector<SDL_Rect*> order;
    int widest = 0;
    for (const auto& [name, picture] : pictures) {
        // Sorting moves only these pointers. The rectangles stay in their map entries, so the
        // names still match.
        order.push_back(&(places[name] = {0, 0, picture.width(), picture.height()}));
        widest = std::max(widest, picture.width());
    }
    for (int width = 64; width <= LARGEST_PAGE; width *= 2) {
        const int height = placeInRows(order, width);
        // The widest picture is checked apart, since placeInRows would let it stick out. A page
        // may be twice as high as wide: 64 allows 128, but 2048 allows only 2048.
        if (widest + 2 * MARGIN > width || height > std::min(2 * width, LARGEST_PAGE)) continue;
        Picture page = Picture::blank(width, height);
        for (const auto& [name, place] : places) page.insert(pictures.at(name), place.x, place.y);
        return {page, places};
    }
    throw std::runtime_error("the pictures don't fit on one page");
}

}  // namespace demo
