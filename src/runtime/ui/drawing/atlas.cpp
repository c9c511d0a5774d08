#include "runtime/ui/drawing/atlas.h"

#include "runtime/render/colors.h"
#include "runtime/render/texture.h"
#include "runtime/ui/face.h"
#include "runtime/ui/skin.h"

namespace rt {

static Color Premultiplied(Color color) {
  return {color.r * color.a, color.g * color.a, color.b * color.a, color.a};
}

// Both have premultiplied alpha.
static Color BlendOver(Color top, Color under) {
  Color rest = under * (1 - top.a);
  return {top.r + rest.r, top.g + rest.g, top.b + rest.b, top.a + rest.a};
}

std::size_t Atlas::Hash::operator()(const Key& key) const {
  return (key.contentID * 31 + key.number) * 1000003 + std::size_t(key.size * 4096 + key.outline * 64 + key.shift * 8);
}

void Atlas::ClearAndGrow() {
  const int size = std::min(m_size * 2, m_maxSize);
  Clear();
  m_size = size;
}

// Leaves an empty pixel all round the entry, so that its neighbours don't bleed in.
Atlas::Entry& Atlas::Add(const Key& key, int width, int height, const std::function<Color(int, int)>& pixel) {
  Entry& entry = m_entries[key];
  Patch patch{0, 0, width + 2, height + 2};
  int tall = (patch.height + 7) / 8 * 8;
  // The lowest shelf that is high enough; a new one if that is much too high and there is still room.
  const int top = m_shelves.empty() ? 0 : m_shelves.back().y + m_shelves.back().height;
  const bool room = top + tall <= m_size;
  Shelf* shelf = nullptr;
  for (Shelf& s : m_shelves)
    if (s.height >= tall && s.height <= (room ? tall + 8 : m_size) && s.used + patch.width <= m_size &&
        (!shelf || s.height < shelf->height))
      shelf = &s;
  if (!shelf) {
    if (!room || patch.width > m_size) return m_full = true, entry;
    shelf = &m_shelves.emplace_back(top, tall, 0);
  }
  patch.x = std::exchange(shelf->used, shelf->used + patch.width);
  patch.y = shelf->y;
  patch.bytes.resize(std::size_t(patch.width * patch.height * 4));
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      std::ranges::copy(ToBytes(pixel(x, y)), patch.bytes.begin() + ((y + 1) * patch.width + x + 1) * 4);
  Vec2 corner{float(patch.x + 1), float(patch.y + 1)};
  entry.size = {float(width), float(height)};
  entry.uv = {corner * (1 / float(m_size)), (corner + entry.size) * (1 / float(m_size))};
  patches.push_back(std::move(patch));
  return entry;
}

const Atlas::Entry& Atlas::White() {
  if (auto known = m_entries.find({}); known != m_entries.end()) return known->second;
  return Add({}, 3, 3, [](int, int) { return kWhite; });
}

const Atlas::Entry& Atlas::Glyph(const Face& face, std::uint32_t number, float size, float shift, float outline) {
  Key key{std::size_t(&face), number, size, shift, outline};
  if (auto known = m_entries.find(key); known != m_entries.end()) return known->second;
  GlyphPicture picture = PaintGlyph(face, number, size, shift, outline);
  Entry& entry = Add(key, picture.width, picture.height, [&](int x, int y) {
    return kWhite * (float(picture.coverage[std::size_t(y * picture.width + x)]) / 255);
  });
  entry.origin = {float(picture.left), float(picture.bottom)};
  return entry;
}

const Atlas::Entry& Atlas::Of(const Skin& skin, float pixelsPerUnit) {
  Key key{skin.hash(), 0, pixelsPerUnit};
  if (auto known = m_entries.find(key); known != m_entries.end()) return known->second;
  std::vector<Skin::Box> boxes = skin.boxes;  // in pixels, with edges on whole ones
  float outside = 0, inside = 1;
  for (Skin::Box& box : boxes) {
    box.radius *= pixelsPerUnit;
    box.soft *= pixelsPerUnit;
    for (float* inset : {&box.inset.x, &box.inset.y, &box.inset.z, &box.inset.w}) {
      *inset = std::round(*inset * pixelsPerUnit);
      outside = std::max(outside, std::ceil(box.soft / 2 - *inset));
      inside = std::max(inside, std::ceil(*inset + std::max(box.radius, box.soft / 2)));
    }
  }
  float half = inside + 0.5f;
  auto colorAt = [&](int x, int y) {
    Vec2 p{float(x) - outside - inside, float(y) - outside - inside};
    Color sum{0, 0, 0, 0};
    for (const auto& [inset, radius, color, soft, cut] : boxes) {
      Vec2 q{(p.x < 0 ? inset.x - p.x : inset.z + p.x) - half + radius,
             (p.y < 0 ? inset.y - p.y : inset.w + p.y) - half + radius};
      float away =
          Vec2{std::max(q.x, 0.0f), std::max(q.y, 0.0f)}.Length() + std::min(std::max(q.x, q.y), 0.0f) - radius;
      float coverage = std::clamp(0.5f - away / std::max(soft, 1.0f), 0.0f, 1.0f);
      if (soft > 0) coverage = coverage * coverage * (3 - 2 * coverage);
      sum = cut ? sum * (1 - coverage) : BlendOver(Premultiplied(color) * coverage, sum);
    }
    return sum;
  };
  int middle = int(outside + inside);
  Entry& entry = Add(key, middle * 2 + 1, middle * 2 + 1, colorAt);
  entry.origin = {outside, outside};
  if (Color c = colorAt(middle, middle); c.a > 0) entry.middle = {c.r / c.a, c.g / c.a, c.b / c.a, c.a};
  return entry;
}

const Atlas::Entry& Atlas::Icon(Texture& painted, int pixels, int outline) {
  constexpr Color kOutlineColor{0.165f, 0.102f, 0.071f, 1};
  Ref<Texture> identity = &painted;
  Key key{std::size_t(identity.identity()), std::uint32_t(pixels), 0, 0, float(outline)};
  if (auto known = m_entries.find(key); known != m_entries.end()) return known->second;
  m_icons.push_back(identity);
  int longer = std::max(painted.width(), painted.height());
  Texture resized(std::max(pixels * painted.width() / longer, 1), std::max(pixels * painted.height() / longer, 1));
  for (const Mark& mark : painted.marks()) mark.PaintOn(resized);

  // The outline is made of copies of the icon's shape, shifted in all directions.
  int width = resized.width() + 2 * outline, height = resized.height() + 2 * outline;
  std::vector<std::uint8_t> around(std::size_t(width * height));
  std::span<const std::uint8_t> bytes = resized.pixels();
  for (int step = 0, steps = std::min(outline * 8, 24); step < steps; ++step) {
    float angle = 2 * kPi * float(step) / float(steps);
    auto moved = [&](float share) { return outline + int(std::lround(share * float(outline))); };
    std::uint8_t* to = &around[std::size_t(moved(std::sin(angle)) * width + moved(std::cos(angle)))];
    const std::uint8_t* alpha = bytes.data() + 3;
    for (int y = 0; y < resized.height(); ++y, to += width)
      for (int x = 0; x < resized.width(); ++x, alpha += 4) to[x] = std::max(to[x], *alpha);
  }
  Entry& entry = Add(key, width, height, [&](int x, int y) {
    float coverage = float(around[std::size_t(y * width + x)]) / 255;
    return BlendOver(Premultiplied(resized.Pixel(x - outline, y - outline)), kOutlineColor * (coverage * coverage));
  });
  entry.origin = {float(outline), float(outline)};
  return entry;
}

}  // namespace rt
