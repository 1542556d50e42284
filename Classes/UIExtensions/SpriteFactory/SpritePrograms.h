#pragma once

// The GL programs of sprites whose alpha lies apart from their colours, by their names in the engine's cache. In all of
// them the red of the second picture is the opacity.
namespace SpritePrograms {

inline constexpr char separateAlpha[] = "SpriteSeparateAlpha";  // at the same place of the texture on unit 1
inline constexpr char alphaShifted[] = "SeparateAlphaShifted";  // in another frame of the atlas
inline constexpr char alphaShiftedSepia[] = "SeparateAlphaShiftedSepia3Shader";

void addToCache();  // works before there is GL

}  // namespace SpritePrograms
