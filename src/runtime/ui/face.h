#pragma once

#include "runtime/core/math.h"

namespace rt {

class Font;

// One font file of the machine, open for as long as the program runs.
class Face;

// A text as glyphs in one endless line, not yet wrapped. Lengths are fractions of the font size and unhinted, so lines
// break alike on all screens.
struct ShapedText {
  struct Glyph {
    enum class Break : std::uint8_t { Never, Allowed, Required };  // whether the line breaks after it

    const Face* face;
    std::uint32_t number;  // glyph index in the face
    std::uint32_t place;   // index of the glyph's first byte in the text
    float advance;
    Vec2 offset;
    Break breakAfter;
    bool blank;
  };
  std::vector<Glyph> glyphs;
  float width = 0;  // width of the longest paragraph
};

// Null: the system's font.
std::shared_ptr<const ShapedText> Shape(const Font* font, std::string_view text);

struct GlyphPicture {
  int left = 0, bottom = 0;  // from the pen
  int width = 0, height = 0;
  std::vector<std::uint8_t> coverage;  // rows from the bottom up
};

// Rasterizes a glyph; all lengths are in pixels. `shift` moves it to the right by a fraction of a pixel; `outline`
// makes it so much thicker on all sides.
GlyphPicture PaintGlyph(const Face& face, std::uint32_t number, float size, float shift, float outline);

}  // namespace rt
