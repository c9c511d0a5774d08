#include "runtime/render/texture.h"

#include <png.h>
#include <turbojpeg.h>

#include "runtime/render/colors.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"

namespace rt {

RT_DESCRIBE(rt::Texture) {
  type.editor("width", &Texture::m_width)
      .editor("height", &Texture::m_height)
      .editor("format", &Texture::m_format)
      .editor("readable", &Texture::m_readable);
  RT_EDITOR(clamp, smooth, mipmaps);
  type.editor("marks", &Texture::m_marks).afterRead(&Texture::AfterRead);
}

Texture::Texture(int width, int height, Format format)
    : m_width(std::clamp(width, 0, kMaxSide)),
      m_height(std::clamp(height, 0, kMaxSide)),
      m_format(format),
      m_needsPainting(true) {}

void Texture::AfterRead() {
  m_width = std::clamp(m_width, 0, kMaxSide);
  m_height = std::clamp(m_height, 0, kMaxSide);
  m_needsPainting = true;
}

std::span<std::uint8_t> Texture::bytes() const {
  if (std::exchange(m_needsPainting, false)) {
    Texture canvas(m_width, m_height, m_format);
    canvas.m_needsPainting = false;  // it starts as transparent black
    canvas.m_pixels.resize(std::size_t(m_width) * std::size_t(m_height) * pixelSize());
    for (const Mark& mark : m_marks) mark.PaintOn(canvas);
    m_pixels = std::move(canvas.m_pixels);
    m_isAsPainted = !m_marks.empty();
  }
  return m_pixels;
}

std::span<std::uint8_t> Texture::ownBytes() {
  const std::span<std::uint8_t> all = bytes();
  m_isAsPainted = false;
  return all;
}

void Texture::FreePaintedPixels() const {
  if (!std::exchange(m_isAsPainted, false)) return;
  m_pixels = std::vector<std::uint8_t>();
  m_needsPainting = true;
}

std::optional<std::size_t> Texture::Offset(int x, int y) const {
  if (!m_readable || x < 0 || y < 0 || x >= m_width || y >= m_height) return {};
  return (std::size_t(y) * std::size_t(m_width) + std::size_t(x)) * pixelSize();
}

Color Texture::Pixel(int x, int y) const {
  auto offset = Offset(x, y);
  if (!offset) return {0, 0, 0, 0};
  auto part = [at = &bytes()[*offset]](std::size_t i) { return float(at[i]) / 255; };
  return m_format == Format::Alpha8 ? Color{1, 1, 1, part(0)} : Color{part(0), part(1), part(2), part(3)};
}

void Texture::SetBytes(int x, int y, const std::uint8_t* rgba) {
  if (auto offset = Offset(x, y)) std::copy(rgba + 4 - pixelSize(), rgba + 4, &ownBytes()[*offset]);
}

void Texture::SetPixel(int x, int y, Color color) {
  SetBytes(x, y, ToBytes(color).data());
}

void Texture::Fill(Color color) {
  auto rgba = ToBytes(color);
  if (!Offset(0, 0)) return;
  for (int x = 0; x < m_width; ++x) SetBytes(x, 0, rgba.data());
  for (int y = 1; y < m_height; ++y) std::copy_n(m_pixels.data(), *Offset(0, 1), &m_pixels[*Offset(0, y)]);
}

void Texture::ReadFrom(const RenderTexture& drawn, int x, int y, int width, int height, int toX, int toY) {
  int left = std::max(0, -x), right = std::min(width, drawn.width() - x);
  int bottom = std::max(0, -y), top = std::min(height, drawn.height() - y);
  if (left >= right || bottom >= top) return;
  // Reads in bands: allocating a second picture as large as a map would cost more than the reading.
  if (constexpr int kRowsPerBand = 32; top - bottom > kRowsPerBand) {
    for (int row = bottom; row < top; row += kRowsPerBand)
      ReadFrom(drawn, x, y + row, width, std::min(kRowsPerBand, top - row), toX, toY + row);
    return;
  }
  Texture part(right - left, top - bottom);
  if (Drawer* drawer = Graphics::drawer()) drawer->Read(&drawn, x + left, y + bottom, part);
  else part.Fill(drawn.m_clearColor);
  toX += left;
  toY += bottom;
  for (int row = 0; row < part.m_height; ++row) {
    const std::uint8_t* from = &part.m_pixels[*part.Offset(0, row)];
    auto start = Offset(toX, toY + row);
    if (m_format == part.m_format && start && toX + part.m_width <= m_width)
      std::copy_n(from, std::size_t(part.m_width) * pixelSize(), &ownBytes()[*start]);
    else
      for (int column = 0; column < part.m_width; ++column) SetBytes(toX + column, toY + row, from + column * 4);
  }
}

void Texture::Upload(bool keepReadable) {
  m_gpu.MarkOutdated();
  m_readable = m_readable && keepReadable;
}

static std::unique_ptr<Asset> FromJpeg(std::string_view bytes) {
  const std::unique_ptr<void, int (*)(tjhandle)> reader(tjInitDecompress(), tjDestroy);
  const auto* data = reinterpret_cast<const unsigned char*>(bytes.data());
  int width = 0, height = 0, sampling = 0, colors = 0;
  if (tjDecompressHeader3(reader.get(), data, bytes.size(), &width, &height, &sampling, &colors) != 0) return nullptr;
  if (width > Texture::kMaxSide || height > Texture::kMaxSide) return nullptr;
  auto texture = std::make_unique<Texture>(width, height);
  const bool whole = tjDecompress2(reader.get(), data, bytes.size(), texture->pixels().data(), width, 0, height,
                                   TJPF_RGBA, TJFLAG_BOTTOMUP) == 0;
  return whole ? std::move(texture) : nullptr;
}

static const Resources::RegisteredLoader s_png(".png", &TypeOf<Texture>,
                                               [](std::string_view bytes) -> std::unique_ptr<Asset> {
                                                 return Texture::FromPng(bytes);
                                               });
static const Resources::RegisteredLoader s_jpeg(".jpg", &TypeOf<Texture>, &FromJpeg);
std::unique_ptr<Texture> Texture::FromPng(std::string_view bytes) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, bytes.data(), bytes.size())) return nullptr;
  if (image.width > kMaxSide || image.height > kMaxSide) {
    png_image_free(&image);
    return nullptr;
  }
  image.format = PNG_FORMAT_RGBA;
  auto texture = std::make_unique<Texture>(int(image.width), int(image.height));
  // A negative row length reads from the last row to the first: ours run from the bottom up.
  if (!png_image_finish_read(&image, nullptr, texture->ownBytes().data(), -png_int_32(image.width * 4), nullptr))
    return nullptr;
  return texture;
}

std::string Texture::ToPng() const {
  if (pixels().empty()) return {};
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = png_uint_32(m_width);
  image.height = png_uint_32(m_height);
  image.format = m_format == Format::RGBA32 ? PNG_FORMAT_RGBA : PNG_FORMAT_GRAY;
  png_int_32 row = -png_int_32(m_width) * png_int_32(pixelSize());
  png_alloc_size_t size = 0;
  if (!png_image_write_to_memory(&image, nullptr, &size, 0, m_pixels.data(), row, nullptr)) return {};
  std::string result(size, '\0');
  if (!png_image_write_to_memory(&image, result.data(), &size, 0, m_pixels.data(), row, nullptr)) return {};
  result.resize(size);
  return result;
}

RT_DESCRIBE(rt::RenderTexture) {}

std::unique_ptr<RenderTexture> RenderTexture::Make(int width, int height) {
  if (width <= 0 || height <= 0 || width > kMaxSide || height > kMaxSide) return nullptr;
  auto texture = std::make_unique<RenderTexture>();
  texture->m_width = width;
  texture->m_height = height;
  return texture;
}

RT_DESCRIBE(rt::Sprite) {
  RT_EDITOR(texture, rectangle, pivot, border);
}

Sprite::Sprite(Texture* shown, Vec2 at) : texture(shown), pivot(at) {
  if (shown) rectangle = {0, 0, float(shown->width()), float(shown->height())};
}

Sprite::Sprite(Texture* shown, Vec4 part, Vec2 at) : texture(shown), rectangle(part), pivot(at) {}

Vec2 Sprite::size() const {
  if (!texture) return {};
  return rectangle.z > 0 ? Vec2{rectangle.z, rectangle.w} : Vec2{float(texture->width()), float(texture->height())};
}

Vec4 Sprite::uv() const {
  if (!texture || rectangle.z <= 0) return {0, 0, 1, 1};
  auto width = float(texture->width()), height = float(texture->height());
  return {rectangle.x / width, rectangle.y / height, rectangle.z / width, rectangle.w / height};
}

}  // namespace rt
