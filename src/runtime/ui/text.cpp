#include "runtime/ui/text.h"

#include "runtime/ui/face.h"
#include "runtime/ui/rect.h"

namespace rt {

using Glyph = ShapedText::Glyph;
constexpr float kTolerance = 0.001f;  // tolerance, in font sizes: a text that fits exactly must not wrap by rounding

RT_DESCRIBE(rt::Text) {
  RT_EDITOR(_Text, _Literal, _Style, _Color, _Align, _Wrap);
  RT_CALL(SetText);
}

void Text::SetText(std::string text) {
  _Literal = true;
  if (text == _Text) return;
  _Text = std::move(text);
  Reshape();
}

void Text::SetFont(Font* font) {
  m_font = font;
  Reshape();
}

void Text::Reshape() {
  m_lines = {};
  MarkLayout();
}

const TextStyle& Text::style() const {
  static const TextStyle plain;
  return _Style ? *_Style : plain;
}

const ShapedText& Text::Shaped() {
  if (!m_lines.shaped) m_lines.shaped = Shape(font(), _Text);
  return *m_lines.shaped;
}

float Text::PreferredWidth() {
  return std::ceil(Shaped().width * style().size);
}

float Text::FitInto(float width) {
  m_lines.all.clear();
  m_lines.ellipsis = nullptr;
  m_lines.size = style().size;
  if (_Wrap) Wrap(width / m_lines.size + kTolerance);
  else Shorten(width);
  return std::ceil(float(m_lines.all.size()) * style().size * kLineHeight);
}

void Text::Wrap(float room) {
  const std::vector<Glyph>& glyphs = Shaped().glyphs;
  std::size_t first = 0;
  do {
    Line line{first, first, 0};
    std::optional<Line> broken;  // the line up to the last place where it may break
    for (float pen = 0; line.end < glyphs.size();) {
      const Glyph& glyph = glyphs[line.end];
      pen += glyph.advance;
      if (!glyph.blank && pen > room && line.end > first) {
        line = broken.value_or(line);  // a word longer than the line breaks anywhere
        break;
      }
      ++line.end;
      if (!glyph.blank) line.width = pen;
      if (glyph.breakAfter == Glyph::Break::Required) break;
      if (glyph.breakAfter == Glyph::Break::Allowed) broken = line;
    }
    first = m_lines.all.emplace_back(line).end;
  } while (first < glyphs.size());
}

void Text::Shorten(float width) {
  constexpr float kMinShrink = 0.8f;
  const std::vector<Glyph>& glyphs = Shaped().glyphs;
  Line& line = m_lines.all.emplace_back(Line{0, glyphs.size(), 0});
  for (const Glyph& glyph : glyphs) line.width += glyph.advance;
  if (caret || line.width <= width / m_lines.size + kTolerance) return;
  m_lines.size = std::max(std::floor(width / line.width * 2) / 2, m_lines.size * kMinShrink);
  float room = width / m_lines.size + kTolerance;
  if (line.width <= room) return;
  m_lines.ellipsis = Shape(font(), "…");
  line.width += m_lines.ellipsis->width;
  while (line.end > 0 && (line.width > room || glyphs[line.end - 1].blank)) line.width -= glyphs[--line.end].advance;
}

bool Text::isTruncated() {
  float height = rect().size().y;
  auto count = float(m_lines.all.size());
  return m_lines.ellipsis || (count > 1 && count * m_lines.size * kLineHeight > height + 1);
}

float Text::OffsetOf(std::size_t place) const {
  float pen = 0;
  for (const Glyph& glyph : m_lines.shaped->glyphs)
    if (glyph.place < place) pen += glyph.advance;
  return pen * m_lines.size;
}

float Text::StartOf(const Line& line, float width) const {
  float own = line.width * m_lines.size;
  if (caret && own > width) return -width / 2 - std::max(OffsetOf(caret->at) - width, 0.0f);
  return (DirectionTo(_Align).x * (width - own) - own) / 2;
}

std::size_t Text::IndexNear(float x) {
  float width = rect().size().x;
  if (m_lines.all.empty()) return 0;
  float pen = StartOf(m_lines.all.front(), width);
  for (const Glyph& glyph : Shaped().glyphs) {
    if (x < pen + glyph.advance * m_lines.size / 2) return glyph.place;
    pen += glyph.advance * m_lines.size;
  }
  return _Text.size();
}

}  // namespace rt
