#pragma once

#include "runtime/scene/resources.h"

namespace rt {

struct GpuData;
class RenderTexture;

// One stroke of a painted picture. Places and sizes are shares of its sides, from the lower left corner.
struct Mark {
  RT_STRUCT(Mark)
  enum class Shape {
    Box, Disc, Ring, Triangle, Star, Heart, Drop,
    Grain,  // patches over the whole of its box, as of stone or grass
  };
  RT_NESTED_ENUM(Shape, Box, Disc, Ring, Triangle, Star, Heart, Drop, Grain)

  Shape shape = Shape::Box;
  Vec2 at{0.5f, 0.5f}, size{1, 1};
  float turn = 0;  // degrees, against the clock
  Color color{1, 1, 1, 1};
  std::optional<Color> below;  // the colour at its lower end, when that is another
  float round = 0;             // boxes: of the corners; rings: how thick; 0 to 1
  float soft = 0;              // how far it fades out, as a share of the picture
};

// A picture in memory, shown as it was at the last Upload or at first sight. Rows run from the bottom up.
class Texture : public Asset {
  RT_CLASS(Texture, Asset)
 public:
  enum class Format { RGBA32, Alpha8 };  // four bytes a pixel, or its alpha alone with white
  RT_NESTED_ENUM(Format, RGBA32, Alpha8)

  Texture() = default;
  Texture(int width, int height, Format format = Format::RGBA32);  // transparent black

  int width() const { return m_width; }
  int height() const { return m_height; }
  Format format() const { return m_format; }

  // The raw bytes, pixel by pixel; none when it is not readable.
  std::vector<std::uint8_t>& pixels() { return m_pixels; }
  const std::vector<std::uint8_t>& pixels() const { return m_pixels; }
  bool readable() const { return !m_pixels.empty(); }
  void Paint(const Mark& mark);
  Color Pixel(int x, int y) const;
  void SetPixel(int x, int y, Color color);
  void Fill(Color color);
  // Copies a rectangle of what was drawn, to (toX, toY). What lies outside either picture is left out.
  void ReadFrom(const RenderTexture& drawn, int x, int y, int width, int height, int toX = 0, int toY = 0);
  void Upload(bool keepReadable = true);

  bool clamp = false;  // at the border the last pixel goes on, instead of the picture starting again
  bool smooth = true;  // between pixels
  bool mipmaps = false;

  static std::unique_ptr<Texture> FromPng(std::string_view bytes);  // null for anything else
  std::string ToPng() const;

 protected:
  friend class Drawer;
  int m_width = 0, m_height = 0;
  Format m_format = Format::RGBA32;
  std::vector<std::uint8_t> m_pixels;
  mutable std::shared_ptr<GpuData> m_gpu;

 private:
  void PaintContent();
  std::vector<Mark> m_marks;  // as content names them: {"width": 64, "height": 64, "marks": [{"shape": "Star"}]}
};

// A picture that cameras draw into, with a depth buffer. Without a graphics card it takes the camera's clear colour.
class RenderTexture : public Texture {
  RT_CLASS(RenderTexture, Texture)
 public:
  RenderTexture() = default;
  // Null for a size that can't be had.
  static std::unique_ptr<RenderTexture> Make(int width, int height);
  std::vector<std::uint8_t> Read(int x, int y, int width, int height) const;  // a rectangle inside it

 private:
  friend class Graphics;
  Color m_cleared{0, 0, 0, 0};
};

// A part of a texture, in pixels, that images and world pictures show.
class Sprite : public Asset {
  RT_CLASS(Sprite, Asset)
 public:
  Sprite() = default;
  explicit Sprite(Texture* texture, Vec2 pivot = {0.5f, 0.5f});  // all of it
  Sprite(Texture* texture, Vec4 rectangle, Vec2 pivot);          // x, y, width, height

  Ref<Texture> texture;
  Vec4 rectangle;          // width 0: the whole texture
  Vec2 pivot{0.5f, 0.5f};  // 0, 0 is its lower left corner, 1, 1 the upper right one
  Vec4 border;             // left, bottom, right, top: what keeps its size when the sprite is stretched
};

}  // namespace rt
