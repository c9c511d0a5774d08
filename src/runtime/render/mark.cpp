#include "runtime/render/mark.h"

#include "runtime/render/colors.h"
#include "runtime/render/hash_noise.h"
#include "runtime/render/texture.h"

namespace rt {

RT_DESCRIBE(rt::Mark) {
  type.field("shape", &Mark::shape)
      .field("at", &Mark::at)
      .field("size", &Mark::size)
      .field("turn", &Mark::turn)
      .field("color", &Mark::color)
      .field("below", &Mark::below)
      .field("round", &Mark::round)
      .field("soft", &Mark::soft)
      .field("patches", &Mark::patches)
      .field("points", &Mark::points)
      .field("columns", &Mark::columns)
      .field("rows", &Mark::rows)
      .field("scatter", &Mark::scatter)
      .field("vary", &Mark::vary);
}

namespace {

float PolygonDistance(const std::vector<Vec2>& points, Vec2 p, Vec2 half) {
  auto corner = [&](std::size_t i) {
    Vec2 share = points[i % points.size()];
    return Vec2{(share.x * 2 - 1) * half.x, (share.y * 2 - 1) * half.y} - p;
  };
  float nearest = INFINITY;
  bool inside = false;
  for (std::size_t i = 0; i < points.size(); ++i) {
    Vec2 a = corner(i), b = corner(i + 1), edge = b - a;
    float along = -(a.x * edge.x + a.y * edge.y) / std::max(edge.x * edge.x + edge.y * edge.y, 1e-9f);
    nearest = std::min(nearest, (a + edge * std::clamp(along, 0.0f, 1.0f)).Length());
    if ((a.y > 0) != (b.y > 0) && a.x - a.y * edge.x / edge.y > 0) inside = !inside;
  }
  return inside ? -nearest : nearest;
}

// Signed distance from the edge of a shape that fills a box of these half sizes; negative inside.
float EdgeDistance(const Mark& mark, Vec2 p, Vec2 half) {
  float shorter = std::min(half.x, half.y);
  Vec2 unit{p.x / half.x, p.y / half.y};  // -1 to 1
  switch (mark.shape) {
    case Mark::Shape::Box:
    case Mark::Shape::Grain: {
      float corner = shorter * std::clamp(mark.round, 0.0f, 1.0f);
      Vec2 q{std::abs(p.x) - half.x + corner, std::abs(p.y) - half.y + corner};
      return Vec2{std::max(q.x, 0.0f), std::max(q.y, 0.0f)}.Length() + std::min(std::max(q.x, q.y), 0.0f) - corner;
    }
    case Mark::Shape::Disc: return (unit.Length() - 1) * shorter;
    case Mark::Shape::Ring: {
      float thick = std::clamp(mark.round, 0.02f, 1.0f) / 2;
      return (std::abs(unit.Length() - 1 + thick) - thick) * shorter;
    }
    case Mark::Shape::Triangle:  // stands on its base
      return std::max(-1 - unit.y, (std::abs(unit.x) * 2 + unit.y - 1) / 2.236f) * shorter;
    case Mark::Shape::Star: {
      // Folded so that one tip lies at (1, 0): a straight edge leads from there to the notch beside it.
      float angle = std::abs(std::remainder(std::atan2(unit.x, unit.y), 2 * kPi / 5));
      Vec2 tip{1, 0}, at = Vec2{std::cos(angle), std::sin(angle)} * unit.Length() - tip;
      Vec2 edge = (Vec2{std::cos(kPi / 5), std::sin(kPi / 5)} * 0.45f - tip).Normalized();
      return (at.x * edge.y - at.y * edge.x) * shorter;
    }
    case Mark::Shape::Heart: {
      // A square on its tip, and a disc on each of its upper sides.
      Vec2 q{std::abs(unit.x), unit.y + 0.1f};
      float square = (q.x + std::abs(q.y) - 0.8f) * 0.7071f, disc = (q - Vec2{0.4f, 0.4f}).Length() - 0.566f;
      return std::min(square, disc) * shorter;
    }
    case Mark::Shape::Drop: {
      float above = unit.y + 0.3f;  // height above the centre of its round part
      if (above < 0) return (Vec2{unit.x, above}.Length() - 0.7f) * shorter;
      float width = 0.35f * (1 + std::cos(std::min(above / 1.3f, 1.0f) * kPi));
      return std::max(std::abs(unit.x) - width, unit.y - 1) * shorter;
    }
    case Mark::Shape::Polygon: return PolygonDistance(mark.points, p, half);
  }
  return 1;
}

// Smooth noise from 0 to 1. It is tileable: it repeats at 1 in both directions.
float CloudNoise(Vec2 at, int patches) {
  auto count = std::uint32_t(std::max(patches, 1));
  Vec2 p = at * float(count);
  auto i = std::uint32_t(p.x), j = std::uint32_t(p.y);
  auto corner = [&](std::uint32_t x, std::uint32_t y) { return HashNoise(x % count, y % count + count * 1000); };
  auto ease = [](float t) { return t * t * (3 - 2 * t); };
  float u = ease(p.x - float(i)), v = ease(p.y - float(j));
  return Lerp(Lerp(corner(i, j), corner(i + 1, j), u), Lerp(corner(i, j + 1), corner(i + 1, j + 1), u), v);
}

Color BlendOver(Color top, Color under) {
  float alpha = top.a + under.a * (1 - top.a);
  // Transparent pixels take the colour, too: otherwise interpolation would show dark seams.
  Color result = Mix(under, top, alpha > 0 ? top.a / alpha : 1);
  result.a = alpha;
  return result;
}

void PaintOne(const Mark& mark, float brightness, bool wrap, Texture& texture) {
  int width = texture.width(), height = texture.height();
  Vec2 middle{mark.at.x * float(width), mark.at.y * float(height)};
  Vec2 half{std::max(mark.size.x * float(width) / 2, 0.5f), std::max(mark.size.y * float(height) / 2, 0.5f)};
  float fade = std::max(1.0f, mark.soft * float(height));
  float c = std::cos(mark.turn * kToRadians), s = std::sin(mark.turn * kToRadians);
  Vec2 reach{half.x * std::abs(c) + half.y * std::abs(s) + fade, half.x * std::abs(s) + half.y * std::abs(c) + fade};
  auto range = [&](float at, float radius, int size) {
    int from = int(std::floor(at - radius)), to = int(std::ceil(at + radius));
    return wrap ? std::pair(from, to) : std::pair(std::max(from, 0), std::min(to, size));
  };
  auto [left, right] = range(middle.x, reach.x, width);
  auto [bottom, top] = range(middle.y, reach.y, height);
  auto wrapped = [](int at, int size) { return at >= 0 && at < size ? at : (at % size + size) % size; };
  for (int row = bottom; row < top; ++row)
    for (int column = left; column < right; ++column) {
      int x = wrapped(column, width), y = wrapped(row, height);
      Vec2 d{float(column) + 0.5f - middle.x, float(row) + 0.5f - middle.y};
      Vec2 p{d.x * c + d.y * s, d.y * c - d.x * s};
      float cover = std::clamp(0.5f - EdgeDistance(mark, p, half) / fade, 0.0f, 1.0f);
      Color under = texture.Pixel(x, y);
      if (cover == 0 && under.a > 0) continue;
      if (mark.soft > 0) cover = cover * cover * (3 - 2 * cover);
      if (mark.shape == Mark::Shape::Grain) {
        Vec2 share{float(x) / float(width), float(y) / float(height)};
        cover *= CloudNoise(share, mark.patches) * 0.65f + CloudNoise(share, mark.patches * 3) * 0.35f;
      }
      Color color = Mix(mark.below.value_or(mark.color), mark.color, p.y / half.y / 2 + 0.5f);
      color = Tint(color, {brightness, brightness, brightness, cover});
      texture.SetPixel(x, y, BlendOver(color, under));
    }
}

}  // namespace

void Mark::PaintOn(Texture& texture) const {
  if (texture.pixels().empty()) return;
  bool plain = shape == Shape::Box && color.a >= 1 && !below && round == 0 && soft == 0 && scatter == 0 && vary == 0;
  if (plain && at == Vec2{0.5f, 0.5f} && size == Vec2{1, 1} && turn == 0) return texture.Fill(color);  // a background
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) {
      auto randomOffset = [&, number = std::uint32_t(row * columns + column)](int about) {
        return SignedHashNoise(number, std::uint32_t(about + columns * 8 + rows * 800));
      };
      Mark one = *this;
      one.at.x += (float(column) + float(row % 2) / 2 + randomOffset(0) * scatter / 2) / float(columns);
      one.at.y += (float(row) + randomOffset(1) * scatter / 2) / float(rows);
      one.size = size * (1 + randomOffset(2) * scatter * 0.4f);
      one.turn += randomOffset(3) * scatter * 30;
      PaintOne(one, 1 + randomOffset(4) * vary, rows * columns > 1, texture);
    }
}

}  // namespace rt
