#include "runtime/render/texture.h"

#include <png.h>

#include <cstring>

#include "runtime/render/drawer.h"
#include "runtime/render/graphics.h"

namespace rt {

RT_DESCRIBE(rt::Mark) {
  type.field("shape", &Mark::shape)
      .field("at", &Mark::at)
      .field("size", &Mark::size)
      .field("turn", &Mark::turn)
      .field("color", &Mark::color)
      .field("below", &Mark::below)
      .field("round", &Mark::round)
      .field("soft", &Mark::soft);
}

RT_DESCRIBE(rt::Texture) {
  type.editor("width", &Texture::m_width)
      .editor("height", &Texture::m_height)
      .editor("clamp", &Texture::clamp)
      .editor("smooth", &Texture::smooth)
      .editor("mipmaps", &Texture::mipmaps)
      .editor("marks", &Texture::m_marks)
      .afterRead(&Texture::PaintContent);
}
RT_DESCRIBE(rt::RenderTexture) {}
RT_DESCRIBE(rt::Sprite) {
  type.editor("texture", &Sprite::texture)
      .editor("rectangle", &Sprite::rectangle)
      .editor("pivot", &Sprite::pivot)
      .editor("border", &Sprite::border);
}

constexpr int kLargest = 16384;  // pixels of a side

static std::uint8_t ToByte(float value) { return std::uint8_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); }

Texture::Texture(int width, int height, Format format)
    : m_width(std::clamp(width, 0, kLargest)), m_height(std::clamp(height, 0, kLargest)), m_format(format) {
  m_pixels.resize(std::size_t(m_width) * std::size_t(m_height) * (format == Format::RGBA32 ? 4 : 1));
}

Color Texture::Pixel(int x, int y) const {
  if (!readable() || x < 0 || y < 0 || x >= m_width || y >= m_height) return {0, 0, 0, 0};
  std::size_t place = std::size_t(y) * std::size_t(m_width) + std::size_t(x);
  if (m_format == Format::Alpha8) return {1, 1, 1, float(m_pixels[place]) / 255};
  const std::uint8_t* p = &m_pixels[place * 4];
  return {float(p[0]) / 255, float(p[1]) / 255, float(p[2]) / 255, float(p[3]) / 255};
}

void Texture::SetPixel(int x, int y, Color color) {
  if (!readable() || x < 0 || y < 0 || x >= m_width || y >= m_height) return;
  std::size_t place = std::size_t(y) * std::size_t(m_width) + std::size_t(x);
  if (m_format == Format::Alpha8) {
    m_pixels[place] = ToByte(color.a);
    return;
  }
  std::uint8_t* p = &m_pixels[place * 4];
  p[0] = ToByte(color.r), p[1] = ToByte(color.g), p[2] = ToByte(color.b), p[3] = ToByte(color.a);
}

void Texture::Fill(Color color) {
  for (int y = 0; y < m_height; ++y)
    for (int x = 0; x < m_width; ++x) SetPixel(x, y, color);
}

void Texture::PaintContent() {
  m_width = std::clamp(m_width, 0, kLargest), m_height = std::clamp(m_height, 0, kLargest);
  m_pixels.assign(std::size_t(m_width) * std::size_t(m_height) * 4, 0);
  for (const Mark& mark : m_marks) Paint(mark);
}

// How far a point is from the edge of a shape that fills the box of these half sizes; below 0 inside.
static float EdgeDistance(const Mark& mark, Vec2 p, Vec2 half) {
  float shorter = std::min(half.x, half.y);
  Vec2 unit{p.x / half.x, p.y / half.y};  // -1 to 1
  auto sector = [](float angle, float parts) { return std::abs(std::remainder(angle, 2 * kPi / parts)); };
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
      float angle = sector(std::atan2(unit.x, unit.y), 5), radius = unit.Length();
      // A straight edge from the tip to the notch between two tips.
      Vec2 at{radius * std::cos(angle), radius * std::sin(angle)}, notch{0.45f * std::cos(kPi / 5), 0.45f * std::sin(kPi / 5)};
      Vec2 along = (notch - Vec2{1, 0}).Normalized();
      return ((at.x - 1) * -along.y + at.y * along.x) * -shorter * -1;
    }
    case Mark::Shape::Heart: {
      Vec2 q{std::abs(unit.x) * 1.15f, unit.y * 1.1f + 0.25f};
      q.y -= q.x * 0.6f * (1.35f - q.x * 0.4f) - 0.12f;
      return (q.Length() - 1) * shorter * 0.8f;
    }
    case Mark::Shape::Drop: {
      float width = unit.y < -0.3f ? std::sqrt(std::max(0.0f, 0.49f - (unit.y + 0.3f) * (unit.y + 0.3f)))
                                   : 0.7f * std::pow(std::max(0.0f, (1 - unit.y) / 1.3f), 1.4f);
      return std::max(std::abs(unit.x) - width, std::abs(unit.y) - 1) * shorter * 0.8f;
    }
  }
  return 1;
}

// Smooth chance, the same for the same place: 0 to 1.
static float Grain(float x, float y) {
  auto at = [](int i, int j) {
    auto bits = std::uint32_t(i) * 374761393u + std::uint32_t(j) * 668265263u;
    bits = (bits ^ (bits >> 13)) * 1274126177u;
    return float((bits ^ (bits >> 16)) & 0xffff) / 65535;
  };
  int i = int(std::floor(x)), j = int(std::floor(y));
  float u = x - float(i), v = y - float(j);
  u = u * u * (3 - 2 * u), v = v * v * (3 - 2 * v);
  return Lerp(Lerp(at(i, j), at(i + 1, j), u), Lerp(at(i, j + 1), at(i + 1, j + 1), u), v);
}

void Texture::Paint(const Mark& mark) {
  Vec2 middle{mark.at.x * float(m_width), mark.at.y * float(m_height)};
  Vec2 half{std::max(mark.size.x * float(m_width) / 2, 0.5f), std::max(mark.size.y * float(m_height) / 2, 0.5f)};
  float fade = std::max(1.0f, mark.soft * float(m_height)), c = std::cos(mark.turn * kToRadians), s = std::sin(mark.turn * kToRadians);
  for (int y = 0; y < m_height; ++y)
    for (int x = 0; x < m_width; ++x) {
      Vec2 d{float(x) + 0.5f - middle.x, float(y) + 0.5f - middle.y};
      Vec2 p{d.x * c + d.y * s, d.y * c - d.x * s};
      float cover = std::clamp(0.5f - EdgeDistance(mark, p, half) / fade, 0.0f, 1.0f);
      if (mark.shape == Mark::Shape::Grain) cover *= Grain(float(x) * 0.13f, float(y) * 0.13f) * 0.6f + Grain(float(x) * 0.41f, float(y) * 0.41f) * 0.4f;
      if (cover <= 0) continue;
      Color top = mark.color, below = mark.below.value_or(top), under = Pixel(x, y);
      float t = std::clamp(p.y / half.y / 2 + 0.5f, 0.0f, 1.0f);
      auto mix = [&](float a, float b) { return Lerp(a, b, t); };
      float alpha = mix(below.a, top.a) * cover, sum = alpha + under.a * (1 - alpha);
      if (sum <= 0) continue;
      auto lay = [&](float a, float b, float old) { return (mix(a, b) * alpha + old * under.a * (1 - alpha)) / sum; };
      SetPixel(x, y, {lay(below.r, top.r, under.r), lay(below.g, top.g, under.g), lay(below.b, top.b, under.b), sum});
    }
}

static const Resources::Registered s_png(".png", &TypeOf<Texture>, [](std::string_view bytes) -> std::unique_ptr<Asset> {
  return Texture::FromPng(bytes);
});

void Texture::Upload(bool keepReadable) {
  m_gpu.reset();
  if (Drawer* drawer = Graphics::drawer()) drawer->Upload(*this);
  if (!keepReadable) m_pixels.clear();
}

void Texture::ReadFrom(const RenderTexture& drawn, int x, int y, int width, int height, int toX, int toY) {
  if (!readable() || m_format != Format::RGBA32) return;
  int left = std::max({0, -x, -toX}), bottom = std::max({0, -y, -toY});
  int right = std::min({width, drawn.width() - x, m_width - toX}), top = std::min({height, drawn.height() - y, m_height - toY});
  if (left >= right || bottom >= top) return;
  std::vector<std::uint8_t> rectangle = drawn.Read(x + left, y + bottom, right - left, top - bottom);
  std::size_t row = std::size_t(right - left) * 4;
  for (int i = bottom; i < top; ++i)
    std::memcpy(&m_pixels[(std::size_t(toY + i) * std::size_t(m_width) + std::size_t(toX + left)) * 4],
                &rectangle[std::size_t(i - bottom) * row], row);
}

std::vector<std::uint8_t> RenderTexture::Read(int x, int y, int width, int height) const {
  if (Drawer* drawer = Graphics::drawer()) return drawer->Read(this, x, y, width, height);
  std::vector<std::uint8_t> result;
  for (int i = 0; i < width * height; ++i)
    for (float part : {m_cleared.r, m_cleared.g, m_cleared.b, m_cleared.a}) result.push_back(ToByte(part));
  return result;
}

std::unique_ptr<Texture> Texture::FromPng(std::string_view bytes) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size())) return nullptr;
  if (image.width > kLargest || image.height > kLargest) {
    png_image_free(&image);
    return nullptr;
  }
  image.format = PNG_FORMAT_RGBA;
  auto texture = std::make_unique<Texture>(int(image.width), int(image.height));
  // A negative row length reads from the last row to the first: ours run from the bottom up.
  if (!png_image_finish_read(&image, nullptr, texture->m_pixels.data(), -png_int_32(image.width * 4), nullptr))
    return nullptr;
  return texture;
}

std::string Texture::ToPng() const {
  if (!readable()) return {};
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = png_uint_32(m_width), image.height = png_uint_32(m_height);
  image.format = m_format == Format::RGBA32 ? PNG_FORMAT_RGBA : PNG_FORMAT_GRAY;
  png_int_32 row = -png_int_32(m_width) * (m_format == Format::RGBA32 ? 4 : 1);
  png_alloc_size_t size = 0;
  if (!png_image_write_to_memory(&image, nullptr, &size, 0, m_pixels.data(), row, nullptr)) return {};
  std::string result(size, '\0');
  if (!png_image_write_to_memory(&image, result.data(), &size, 0, m_pixels.data(), row, nullptr)) return {};
  result.resize(size);
  return result;
}

std::unique_ptr<RenderTexture> RenderTexture::Make(int width, int height) {
  if (width <= 0 || height <= 0 || width > kLargest || height > kLargest) return nullptr;
  auto texture = std::make_unique<RenderTexture>();
  texture->m_width = width, texture->m_height = height;
  return texture;
}

Sprite::Sprite(Texture* shown, Vec2 at) : texture(shown), pivot(at) {
  if (shown) rectangle = {0, 0, float(shown->width()), float(shown->height())};
}

Sprite::Sprite(Texture* shown, Vec4 part, Vec2 at) : texture(shown), rectangle(part), pivot(at) {}

}  // namespace rt
