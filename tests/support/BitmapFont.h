#pragma once

#include <string>

#include "support/Atlases.h"
#include "support/Folder.h"

// A made-up bitmap font whose lines are 20 high. "A", "V", "I", "-" and "é" are white blocks of 10 x 16 with the
// offsets 1, 2 and the advance 11; the space is 3 x 1 and advances by 5; "V" moves 2 nearer to an "A" before it.

inline std::string glyphLine(int code, int x, int page = 0) {
    return "char id=" + std::to_string(code) + " x=" + std::to_string(x) +
           " y=0 width=10 height=16 xoffset=1 yoffset=2 xadvance=11 page=" + std::to_string(page) + " chnl=15\n";
}

inline std::string bitmapFont() {
    return "info face=\"Made up\" size=20 padding=0,0,0,0 spacing=1,1\n"
           "common lineHeight=20 base=16 scaleW=64 scaleH=16 pages=1\n"
           "page id=0 file=\"m.png\"\n"
           "chars count=6\n"
           "char id=32 x=20 y=0 width=3 height=1 xoffset=0 yoffset=0 xadvance=5 page=0 chnl=15\n" +
           glyphLine('A', 0) + glyphLine('V', 10) + glyphLine('I', 24) + glyphLine('-', 34) + glyphLine(0xE9, 44) +
           "kernings count=1\n"
           "kerning first=65  second=86  amount=-2\n";
}

// For UiHtmlLabel::create(text, name). Lines that are added replace the font's own.
inline void writeBitmapFont(const Folder& folder, const std::string& name = "m.fnt", const std::string& added = "") {
    folder.write("fonts/" + name, bitmapFont() + added);
    folder.write("fonts/m.png", picture(64, 16));
}

// For engine::Label::create(text, path, size): one of the system's.
inline void writeTrueTypeFont(const Folder& folder, const std::string& path) {
    std::filesystem::copy("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", folder.write(path, ""),
                          std::filesystem::copy_options::overwrite_existing);
}
