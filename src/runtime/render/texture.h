#pragma once

#include <span>

#include "runtime/render/gpu_slot.h"
#include "runtime/render/mark.h"
#include "runtime/scene/resources.h"

namespace rt {

class RenderTexture;

// A picture in memory. Rows run from the bottom up. Once it has been drawn, changes show after Upload.
// In content .png, .jpg, or painted: {"class": "rt.Texture", "width": 64, "height": 64, "marks": [{"shape": "Star"}]}
class Texture : public Asset {
  RT_CLASS(Texture, Asset)
 public:
  enum class Format { RGBA32, Alpha8 };  // RGBA32: four bytes a pixel; Alpha8: one byte, white with that alpha
  RT_NESTED_ENUM(Format, RGBA32, Alpha8)
  static constexpr int kMaxSide = 8192;  // pixels of a side

  Texture() = default;
  Texture(int width, int height, Format format = Format::RGBA32);  // transparent black

  int width() const { return m_width; }
  int height() const { return m_height; }
  Format format() const { return m_format; }
  bool readable() const { return m_readable; }
  const std::vector<Mark>& marks() const { return m_marks; }  // the shapes that content paints it from

  // The raw bytes, pixel by pixel. A texture that is not readable has none, and none of the following changes it.
  std::span<std::uint8_t> pixels() { return m_readable ? ownBytes() : std::span<std::uint8_t>(); }
  std::span<const std::uint8_t> pixels() const { return m_readable ? bytes() : std::span<std::uint8_t>(); }
  Color Pixel(int x, int y) const;  // outside: transparent black
  void SetPixel(int x, int y, Color color);
  void Fill(Color color);
  // Copies a rectangle from a render texture to (toX, toY). Leaves out what lies outside either texture.
  void ReadFrom(const RenderTexture& drawn, int x, int y, int width, int height, int toX = 0, int toY = 0);
  void Upload(bool keepReadable = true);
  // Frees the pixels if they are just as the marks paint them. They are painted again on the next access.
  void FreePaintedPixels() const;

  bool clamp = false;  // beyond the border the last pixel repeats, instead of the whole picture
  bool smooth = true;  // interpolates between pixels
  bool mipmaps = false;

  static std::unique_ptr<Texture> FromPng(std::string_view bytes);  // null when it isn't a PNG
  std::string ToPng() const;

 protected:
  int m_width = 0, m_height = 0;
  bool m_readable = true;

 private:
  friend class Drawer;
  void AfterRead();
  // Marks are painted when the pixels are first asked for. Most never are: the interface paints icons at their size.
  std::span<std::uint8_t> bytes() const;
  std::span<std::uint8_t> ownBytes();  // for writing: FreePaintedPixels then no longer frees them
  std::size_t pixelSize() const { return m_format == Format::RGBA32 ? 4 : 1; }
  std::optional<std::size_t> Offset(int x, int y) const;
  void SetBytes(int x, int y, const std::uint8_t* rgba);

  Format m_format = Format::RGBA32;
  mutable std::vector<std::uint8_t> m_pixels;
  mutable bool m_needsPainting = false, m_isAsPainted = false;
  std::vector<Mark> m_marks;
  GpuSlot m_gpu;
};

// A picture that cameras draw into, with a depth buffer. When nothing is drawn, for lack of a screen, it reads as the
// camera's clear colour.
class RenderTexture : public Texture {
  RT_CLASS(RenderTexture, Texture)
 public:
  RenderTexture() { m_readable = false; }
  static std::unique_ptr<RenderTexture> Make(int width, int height);  // null for an invalid size

 private:
  friend class Graphics;
  friend class Texture;
  Color m_clearColor{0, 0, 0, 0};
};

// A part of a texture that images and sprite renderers show.
class Sprite : public Asset {
  RT_CLASS(Sprite, Asset)
 public:
  Sprite() = default;
  explicit Sprite(Texture* texture, Vec2 pivot = {0.5f, 0.5f});  // all of it
  Sprite(Texture* texture, Vec4 rectangle, Vec2 pivot);

  Ref<Texture> texture;
  Vec4 rectangle;          // x, y, width and height in pixels; width 0: the whole texture
  Vec2 pivot{0.5f, 0.5f};  // 0, 0 is its lower left corner, 1, 1 the upper right one
  Vec4 border;             // left, bottom, right, top: what keeps its size when the sprite is stretched

  Vec2 size() const;  // in pixels; 0 without a texture
  Vec4 uv() const;    // the rectangle in shares of the texture
};

}  // namespace rt
