#pragma once

#include "runtime/ui/font.h"
#include "runtime/ui/widget.h"

namespace rt {

struct ShapedText;

// Plain text, without markup. The pointer goes through it.
class Text : public Widget, public ITextComponent {
  RT_CLASS(Text, Widget)
 public:
  static constexpr float kLineHeight = 1.35f;  // in font sizes

  Spot _Align = Spot::Left;
  bool _Wrap = false;  // false: one line, which shrinks to 80% and then ends in "…"

  const std::string& text() const override { return _Text; }
  void SetText(std::string text) override;  // makes the text literal: shown as it is, not a text id
  bool isLiteral() const override { return _Literal; }
  void SetFont(Font* font) override;  // replaces the style's face, never size or colour
  const TextStyle& style() const;
  Color color() const { return _Color.value_or(style().color); }
  void SetColor(std::optional<Color> color) { _Color = color; }  // none: the style's

  bool isTruncated();  // whether the text is too long to show completely

  // --- for a text field: the line scrolls to keep the caret in sight. Positions in the text count bytes.
  struct Caret {
    std::size_t at = 0;
    bool allSelected = false;
  };
  std::optional<Caret> caret;
  std::size_t IndexNear(float x);  // index of the letter nearest to x, in its own space

  // --- for layout and drawing
  float PreferredWidth();
  float FitInto(float width);  // wraps or shortens the text; returns its height
  struct Line {
    std::size_t first, end;  // indices of glyphs
    float width;             // in font sizes
  };
  struct Lines {
    std::shared_ptr<const ShapedText> shaped, ellipsis;  // ellipsis: the "…" behind a shortened line
    std::vector<Line> all;
    float size = 0;
  };
  const Lines& lines() const { return m_lines; }
  float StartOf(const Line& line, float width) const;  // x in the text's own space
  float OffsetOf(std::size_t place) const;             // from the start of the one line

 private:
  void Reshape();
  const ShapedText& Shaped();
  const Font* font() const { return m_font ? m_font.get() : style().font.get(); }
  void Wrap(float room);
  void Shorten(float width);

  std::string _Text;
  bool _Literal = false;
  Ref<TextStyle> _Style;
  std::optional<Color> _Color;
  Ref<Font> m_font;
  Lines m_lines;
};

}  // namespace rt
