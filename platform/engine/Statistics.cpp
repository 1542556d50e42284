#include "engine/Statistics.h"

namespace engine {

namespace {

// From the blank to the underscore: five rows of three dots each, from the top left.
constexpr uint16_t font[64] = {
    0x0000, 0x2482, 0x5A00, 0x5F7D, 0x3C9E, 0x52A5, 0x2AAB, 0x2400, 0x2922, 0x224A, 0x0AA8, 0x05D0, 0x0014,
    0x01C0, 0x0002, 0x12A4, 0x7B6F, 0x2C97, 0x73E7, 0x72CF, 0x5BC9, 0x79CF, 0x79EF, 0x7252, 0x7BEF, 0x7BCF,
    0x0410, 0x0414, 0x1511, 0x0E38, 0x4454, 0x7282, 0x2B63, 0x2BED, 0x6BAE, 0x3923, 0x6B6E, 0x79A7, 0x79A4,
    0x396B, 0x5BED, 0x7497, 0x126A, 0x5BAD, 0x4927, 0x5FED, 0x7B6D, 0x2B6A, 0x6BA4, 0x2B7B, 0x6BAD, 0x388E,
    0x7492, 0x5B6F, 0x5B6A, 0x5BFD, 0x5AAD, 0x5A92, 0x72A7, 0x6926, 0x4889, 0x324B, 0x2A00, 0x0007,
};
constexpr int columns = 3, rows = 5;
constexpr float dot = 2;  // points

}  // namespace

void Statistics::countFrame(double now) {
    if (since < 0) since = now;
    if (now - since >= 0.5) {
        rate = static_cast<float>(frames / (now - since));
        since = now;
        frames = 0;
    }
    ++frames;
}

void Statistics::draw(Renderer* renderer, const std::vector<std::string>& lines) {
    verts.clear();
    indices.clear();
    float top = dot * (rows + 2) * static_cast<float>(lines.size());
    for (const std::string& line : lines) {
        float left = dot;
        for (const char letter : line) {
            const int code = letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter;
            const int dots = code >= ' ' && code <= '_' ? font[code - ' '] : 0;
            for (int i = 0; i < columns * rows; ++i) {
                if (!(dots >> (columns * rows - 1 - i) & 1) || verts.size() > 65000) continue;
                const auto first = static_cast<uint16_t>(verts.size());
                const float x = left + dot * static_cast<float>(i % columns);
                const float y = top - dot * static_cast<float>(i / columns);
                for (const Vec2& corner : {Vec2(x, y), Vec2(x, y - dot), Vec2(x + dot, y), Vec2(x + dot, y - dot)}) {
                    verts.push_back({corner.x, corner.y, 0, 255, 255, 255, 255, 0, 0});
                }
                for (const int corner : {0, 1, 2, 3, 2, 1}) indices.push_back(static_cast<uint16_t>(first + corner));
            }
            left += dot * (columns + 1);
        }
        top -= dot * (rows + 2);
    }
    const Triangles triangles{verts.data(), indices.data(), static_cast<int>(verts.size()),
                              static_cast<int>(indices.size())};
    static const Mat4 identity;
    command.init(0, 0, nullptr, BlendFunc::plain(), triangles, identity, 0);
    renderer->addCommand(&command);
}

}  // namespace engine
