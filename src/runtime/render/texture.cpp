#include "runtime/render/texture.h"

#include <png.h>

#include <cstring>

#include "runtime/render/drawer.h"
#include "runtime/render/graphics.h"

namespace rt {

RT_DESCRIBE(rt::Texture) {}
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
  if (Drawer* drawer = Graphics::drawer()) return drawer->Read(*this, x, y, width, height);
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
