#pragma once

#include "runtime/core/math.h"

namespace rt {

class Font;

// One font file of the machine, open for as long as the program runs.
class Face;

// A text as glyphs in one endless line. Lengths are shares of the size and unhinted, so lines break alike on all
// screens.
struct ShapedText {
  struct Glyph {
    enum class Break : std::uint8_t { Never, May, Must };  // after it

    const Face* face;
    std::uint32_t number;  // in the face
    std::uint32_t place;   // of its first byte in the text
    float advance;
    Vec2 offset;
    Break ends;
    bool blank;
  };
  std::vector<Glyph> glyphs;
  float width = 0;  // of its longest paragraph
};

// Without a font, that of the system.
std::shared_ptr<const ShapedText> Shape(const Font* font, std::string_view text);

struct GlyphPicture {
  int left = 0, bottom = 0;  // from the pen
  int width = 0, height = 0;
  std::vector<std::uint8_t> cover;  // rows from the bottom up
};

// In pixels. `shift` moves it to the right by a part of one; `outline` makes it so much thicker all round.
GlyphPicture PaintGlyph(const Face& face, std::uint32_t number, float size, float shift, float outline);

}  // namespace rt
