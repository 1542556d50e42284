/*
 * Assembles the fragment shaders for sprites whose opacity is read from a second texture and
 * registers them in the engine's program cache. Each one is the shared preamble followed by its
 * own main(), paired with the engine's standard vertex program.
 */
#include "UIExtensions/SpriteFactory/SpritePrograms.h"

#include <string>

#include "engine/Render.h"

namespace {

constexpr char common[] = R"(
#ifdef GL_FRAGMENT_PRECISION_HIGH
precision highp float;
#else
precision mediump float;
#endif
varying lowp vec4 v_color;
varying vec2 v_texCoord;
uniform sampler2D u_texture0;
)";

constexpr char separateAlphaSource[] = R"(
uniform sampler2D u_texture1;
void main() {
    gl_FragColor = v_color * vec4(texture2D(u_texture0, v_texCoord).rgb, texture2D(u_texture1, v_texCoord).r);
}
)";

// With sprite origin 0.5, mask origin 0.25 and ratio 1, the coordinate 0.6 reads the mask at 0.35.
constexpr char alphaShiftedSource[] = R"(
uniform sampler2D u_maskTexture;
uniform vec2 u_maskOrigin, u_spriteOrigin, u_sizeRatio;
void main() {
    vec3 color = texture2D(u_texture0, v_texCoord).rgb;
#ifdef SEPIA
    color = dot(color, vec3(0.299, 0.587, 0.114)) * vec3(1.2, 1.0, 0.8);
#endif
    vec2 inMask = u_maskOrigin + (v_texCoord - u_spriteOrigin) * u_sizeRatio;
    gl_FragColor = v_color * vec4(color, texture2D(u_maskTexture, inMask).r);
}
)";

void add(const char* name, const std::string& source) {
    using engine::GLProgram;
    GLProgram* program = GLProgram::create(GLProgram::standardVertex, (common + source).c_str());
    engine::GLProgramCache::getInstance()->addGLProgram(name, program);
}

}  // namespace

void SpritePrograms::addToCache() {
    add(separateAlpha, separateAlphaSource);
    add(alphaShifted, alphaShiftedSource);
    // The raw string begins with a line break, which ends the #define line.
    add(alphaShiftedSepia, std::string("#define SEPIA") + alphaShiftedSource);
}
