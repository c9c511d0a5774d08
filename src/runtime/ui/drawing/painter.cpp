#include "runtime/ui/drawing/painter.h"

#include "runtime/core/clock.h"
#include "runtime/render/colors.h"
#include "runtime/render/material.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/face.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/scroll_view.h"
#include "runtime/ui/text.h"

namespace rt {

using Source = Painter::Brush::Source;
using ShownElement = Interface::ShownElement;

// Rounds to whole pixels. Halves are common, and must all be rounded the same way although their last digits differ.
static float Whole(float pixels) {
  return std::floor(pixels + 0.51f);
}

// Maps a point of one area to the same relative place in another.
static Vec2 MapPoint(Vec2 point, const Area& from, const Area& to) {
  return {to.min.x + (point.x - from.min.x) / from.size().x * to.size().x,
          to.min.y + (point.y - from.min.y) / from.size().y * to.size().y};
}

void Painter::Paint() {
  if (float scale = Canvas::pixelsPerUnit(); std::exchange(m_pixelsPerUnit, scale) != scale)
    m_atlas = Atlas(scale > 1.1f ? 4096 : 2048);
  const std::vector<ShownElement>& all = Interface::CollectShownElements();
  PaintAll(all);
  for (int tries = 3; m_atlas.full() && tries > 0; --tries) {
    m_atlas.ClearAndGrow();
    PaintAll(all);
  }
}

void Painter::PaintAll(const std::vector<ShownElement>& all) {
  m_vertices.clear();
  m_batches.clear();
  const SceneObject* selection = Focus::isRingVisible() ? Focus::selected() : nullptr;
  // The selected element: its ring lies over its neighbours, and under windows that come later.
  const ShownElement* ringed = nullptr;
  for (const ShownElement& shown : all) {
    const Rect::Parts& parts = shown.rect->parts();
    if (ringed && (parts.canvas || (parts.group && parts.group->_Modal))) PaintRing(*std::exchange(ringed, nullptr));
    if (shown.alpha <= 0) continue;
    if (&shown.rect->object() == selection) ringed = &shown;
    if (!parts.image && !parts.text && !parts.scroll) continue;
    Begin(shown);
    Area area = Area::Around({}, shown.rect->sizeAtLastLayout());
    if (parts.image) PaintImage(*parts.image, area);
    if (parts.text) PaintText(*parts.text, area);
    if (std::optional<Area> track = parts.scroll ? parts.scroll->track() : std::nullopt) {
      if (parts.scroll->_Track) PaintSkin(*parts.scroll->_Track, *track, kWhite);
      PaintSkin(*parts.scroll->_Thumb, parts.scroll->thumb(), kWhite);
    }
  }
  if (ringed) PaintRing(*ringed);
}

void Painter::Begin(const ShownElement& shown) {
  const auto& m = shown.matrix.m;
  m_shown = &shown;
  m_brush = {.clip = shown.clip};
  m_scale = m_pixelsPerUnit;
  m_snapsToPixels =
      m[0] == m_scale && m[5] == m_scale && m[1] == 0 && m[4] == 0 && m[3] == 0 && m[7] == 0 && m[15] == 1;
  if (m_snapsToPixels) return;
  // An element that is scaled, turned or seen in perspective is painted at the next of a few sizes: otherwise each size
  // would need its own entries in the atlas.
  float larger = (PixelOf(shown.matrix, {1, 0}) - PixelOf(shown.matrix, {})).Length() / m_scale;
  if (larger > 0) m_scale *= std::exp2(std::clamp(std::ceil(std::log2(larger) - 0.3f), -2.0f, 2.0f));
}

// --- images

static Area FilledArea(Area area, Image::Fill fill, float amount) {
  Vec2 missing = area.size() * (1 - amount);
  if (fill == Image::Fill::Right) area.max.x -= missing.x;
  if (fill == Image::Fill::Left) area.min.x += missing.x;
  if (fill == Image::Fill::Up) area.max.y -= missing.y;
  if (fill == Image::Fill::Down) area.min.y += missing.y;
  return area;
}

void Painter::PaintImage(const Image& image, Area area) {
  if (!(image._Amount > 0) || image._Color.a <= 0 || area.empty()) return;
  float amount = std::min(image._Amount, 1.0f);
  m_roundFillShare = image._Fill == Image::Fill::Round ? amount : 1;
  m_brush.material = image._Material.get();
  if (Texture* texture = (image._Sprite ? image._Sprite->texture : image._Texture).get())
    PaintPicture(image, *texture, area);
  else if (image._Material) Quad(area, {{}, {1, 1}}, image._Color, Source::Texture);
  else if (image._Skin) PaintSkin(*image._Skin, FilledArea(area, image._Fill, amount), image._Color);
  else if (!image._Icon) Flat(FilledArea(area, image._Fill, amount), image._Color);
  m_roundFillShare = 1;
  m_brush = {.clip = m_brush.clip};
}

void Painter::PaintPicture(const Image& image, Texture& texture, Area area) {
  constexpr float kIconOutlineWidth = 3, kMaxIconPixels = 512;  // units, pixels
  Vec2 pixels = image._Sprite ? image._Sprite->size() : Vec2{float(texture.width()), float(texture.height())};
  if (pixels.x <= 0 || pixels.y <= 0) return;
  if (image._KeepAspect) area = Area::Around({}, pixels * std::min(area.size().x / pixels.x, area.size().y / pixels.y));
  Vec4 part = image._Sprite ? image._Sprite->uv() : Vec4{0, 0, 1, 1};
  Area uv{{part.x, part.y}, {part.x + part.z, part.y + part.w}};
  Source source = Source::Texture;

  float units = std::max(area.size().x, area.size().y);
  if (!texture.marks().empty() && !image._Material && part == Vec4{0, 0, 1, 1} && units * m_scale <= kMaxIconPixels) {
    auto side = float(std::bit_ceil(unsigned(std::max(units * m_scale, 8.0f))));
    float outline = image._Icon ? std::clamp(kIconOutlineWidth / units, 0.0f, 0.035f) * side : 0;
    const Atlas::Entry& icon = m_atlas.Icon(texture, int(side), int(std::lround(outline)));
    area = area.Expanded(icon.origin.x / side * units);
    uv = icon.uv;
    source = Source::Atlas;
  } else {
    m_brush.texture = &texture;
  }
  Area shown = FilledArea(area, image._Fill, std::min(image._Amount, 1.0f));
  Quad(shown, {MapPoint(shown.min, area, uv), MapPoint(shown.max, area, uv)}, image._Color, source);
}

void Painter::PaintSkin(const Skin& skin, Area area, Color color) {
  const Atlas::Entry& entry = m_atlas.Of(skin, m_scale);
  area = area.Expanded(entry.origin.x / m_scale);
  // Corners that have no room are cut off towards the middle.
  float corner = (entry.size.x - 1) / 2 / m_scale, texels = m_scale / float(m_atlas.size());
  Vec2 cornerSize{std::min(corner, area.size().x / 2), std::min(corner, area.size().y / 2)};
  Area inner{area.min + cornerSize, area.max - cornerSize},
      innerUv{entry.uv.min + cornerSize * texels, entry.uv.max - cornerSize * texels};
  Vec2 middle = entry.uv.middle();
  const Area parts[] = {{area.min, inner.min}, inner, {inner.max, area.max}};
  const Area uvs[] = {{entry.uv.min, innerUv.min}, {middle, middle}, {innerUv.max, entry.uv.max}};
  Flat(inner, Tint(color, entry.middle));
  for (int y = 0; y < 3; ++y)
    for (int x = 0; x < 3; ++x)
      if (x != 1 || y != 1)
        Quad({{parts[x].min.x, parts[y].min.y}, {parts[x].max.x, parts[y].max.y}},
             {{uvs[x].min.x, uvs[y].min.y}, {uvs[x].max.x, uvs[y].max.y}}, color);
}

void Painter::PaintRing(const ShownElement& selected) {
  constexpr float kRingGlideSeconds = 0.08f;
  if (!selected.canvas->_Ring) return;
  const Clock& clock = Clock::current();
  Area goal = AreaOnScreen(selected.matrix, selected.rect->sizeAtLastLayout());
  if (Ref<Rect> last = std::exchange(m_ringedElement, selected.rect); last != selected.rect) {
    const bool glides = m_ringFrame + 1 >= clock.frame && last && last->object().activeInHierarchy();
    m_ringFrom = glides ? m_ring : goal;
    m_ringSince = clock.unscaledTime;
  }
  float left = std::max(1 - float(clock.unscaledTime - m_ringSince) / kRingGlideSeconds, 0.0f);
  m_ring = {goal.min + (m_ringFrom.min - goal.min) * (left * left),
            goal.max + (m_ringFrom.max - goal.max) * (left * left)};
  m_ringFrame = clock.frame;

  ShownElement ring{
      .matrix = Matrix4::Compose({}, {}, kOne * m_pixelsPerUnit), .clip = selected.clip, .alpha = selected.alpha};
  Begin(ring);
  PaintSkin(*selected.canvas->_Ring, {m_ring.min * (1 / m_scale), m_ring.max * (1 / m_scale)}, kWhite);
}

// --- texts

void Painter::PaintText(const Text& text, Area area) {
  constexpr float kBaselineOffset = 0.34f;  // sizes from the middle of a line to its base: capitals sit in the middle
  constexpr float kSubpixelPositions = 3;   // subpixel positions at which a glyph is painted separately
  const Text::Lines& lines = text.lines();
  const TextStyle& style = text.style();
  float size = lines.size, step = size * Text::kLineHeight, height = step * float(lines.all.size());
  float firstMiddle = (DirectionTo(text._Align).y * (area.size().y - height) + height - step) / 2;

  auto paintGlyphs = [&](std::span<const ShapedText::Glyph> glyphs, Vec2& pen, float outline, Color color) {
    for (const ShapedText::Glyph& glyph : glyphs) {
      Vec2 at = pen + glyph.offset * size;
      pen.x += glyph.advance * size;
      if (glyph.blank || (text.caret && (at.x < area.min.x - 1 || pen.x > area.max.x + 1))) continue;
      float shift = 0;
      if (m_snapsToPixels) {
        float x = m_shown->matrix.m[12] + at.x * m_scale + 0.5f / kSubpixelPositions, beyond = x - std::floor(x);
        shift = std::floor(beyond * kSubpixelPositions) / kSubpixelPositions;
        at.x -= (beyond - 0.5f / kSubpixelPositions) / m_scale;
      }
      const Atlas::Entry& entry = m_atlas.Glyph(*glyph.face, glyph.number, size * m_scale, shift, outline * m_scale);
      at = at + entry.origin * (1 / m_scale);
      Quad({at, at + entry.size * (1 / m_scale)}, entry.uv, color);
    }
  };
  auto paintLines = [&](float outline, Color color) {
    for (float middle = firstMiddle; const Text::Line& line : lines.all) {
      Vec2 pen{text.StartOf(line, area.size().x), middle - kBaselineOffset * size};
      paintGlyphs(std::span(lines.shaped->glyphs).subspan(line.first, line.end - line.first), pen, outline, color);
      if (lines.ellipsis) paintGlyphs(lines.ellipsis->glyphs, pen, outline, color);
      middle -= step;
    }
  };
  Color color = text.color();
  if (style.outline > 0) paintLines(style.outline, Tint(style.outlineColor, {1, 1, 1, color.a}));
  paintLines(0, color);

  if (!text.caret || lines.all.empty()) return;
  float start = text.StartOf(lines.all.front(), area.size().x), x = start + text.OffsetOf(text.caret->at);
  Area bar{{x - 1, firstMiddle - size * 0.6f}, {x + 2, firstMiddle + size * 0.6f}};
  if (text.caret->allSelected) Flat({{std::max(start, area.min.x), bar.min.y}, bar.max}, Tint(color, {1, 1, 1, 0.25f}));
  if (std::fmod(Clock::current().unscaledTime, 1) < 0.65) Flat(bar, color);
}

// --- triangles

void Painter::Flat(Area area, Color color) {
  constexpr float kMaxTexturedArea = 400 * 400;  // units
  Vec2 white = m_atlas.White().uv.middle();
  Quad(area, {white, white}, color, area.size().x * area.size().y > kMaxTexturedArea ? Source::Flat : Source::Atlas);
}

void Painter::Quad(Area area, Area uv, Color color, Source source) {
  if (area.empty() || color.a <= 0) return;
  m_brush.source = source;
  if (m_batches.empty() || m_batches.back().brush != m_brush) m_batches.push_back({m_brush, m_vertices.size(), 0});
  const Vec2 whole[] = {area.min, {area.min.x, area.max.y}, area.max, {area.max.x, area.min.y}};
  if (m_roundFillShare >= 1) return Polygon(whole, area, uv, color);

  // A round fill is one or two wedges of at most half a turn, each cut out by two lines through the middle.
  for (float from = 0; from < m_roundFillShare; from += 0.5f) {
    std::array<Vec2, 8> points, clipped;
    std::size_t count = std::ranges::copy(whole, points.begin()).out - points.begin();
    for (auto [turn, side] : {std::pair{from, 1.0f}, {std::min(from + 0.5f, m_roundFillShare), -1.0f}}) {
      Vec2 inwards = Vec2{std::cos(turn * 2 * kPi), -std::sin(turn * 2 * kPi)} * side;
      std::size_t left = 0;
      for (std::size_t i = 0; i < count; ++i) {
        Vec2 a = points[i], b = points[(i + 1) % count];
        float depthA = a.x * inwards.x + a.y * inwards.y, depthB = b.x * inwards.x + b.y * inwards.y;
        if (depthA >= 0) clipped[left++] = a;
        if (depthA * depthB < 0) clipped[left++] = a + (b - a) * (depthA / (depthA - depthB));
      }
      points = clipped;
      count = left;
    }
    Polygon({points.data(), count}, area, uv, color);
  }
}

void Painter::Polygon(std::span<const Vec2> points, Area area, Area uv, Color color) {
  const auto& m = m_shown->matrix.m;
  color.a *= m_shown->alpha;
  Vertex first{}, last{}, vertex{.color = ToBytes(color), .light = m_shown->look.light, .grey = m_shown->look.grey};
  for (std::size_t i = 0; i < points.size(); ++i) {
    auto [x, y] = points[i];
    vertex.place = {m[0] * x + m[4] * y + m[12], m[1] * x + m[5] * y + m[13], m[3] * x + m[7] * y + m[15]};
    if (m_snapsToPixels && m_roundFillShare >= 1) vertex.place = {Whole(vertex.place.x), Whole(vertex.place.y), 1};
    vertex.uv = MapPoint(points[i], area, uv);
    if (i == 0) first = vertex;
    if (i >= 2) m_vertices.insert(m_vertices.end(), {first, last, vertex});
    last = vertex;
  }
  m_batches.back().count = m_vertices.size() - m_batches.back().first;
}

}  // namespace rt
