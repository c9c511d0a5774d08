#pragma once

#include <span>

#include "runtime/render/material.h"

namespace rpg {
class Level_Map;
class MapLevel;
}  // namespace rpg

namespace rpg::ui {

// The ink over what has not been explored: a mask that is opaque but for a hole around each open level. Under it, the
// planes' splat maps lose their green to their red. It owns what it makes.
class MapDarkness {
 public:
  static constexpr int MASK_SIZE = 1024;  // of the splat maps too
  static constexpr rt::Texture::Format TEXTURE_FORMAT = rt::Texture::Format::RGBA32;
  using Bytes = std::span<std::uint8_t>;
  using ConstBytes = std::span<const std::uint8_t>;
  struct Rectangle {
    int x, y, width, height;
  };

  void BuildMap(Level_Map& map, const std::function<bool(const MapLevel&)>& isOpen);

  static std::unique_ptr<rt::Texture> GetMask();  // a new one, not yet filled

  // Multiplies the alpha of a square picture by that of `source`, which lies at `rect` and may stick out.
  static void CopyPixels32(Bytes dest, int size, Rectangle rect, ConstBytes source);
  // `dest` is a copy of `source`, and keeps of its green as much as the mask is clear.
  static void ShareSplatChannel32(Bytes dest, ConstBytes mask, ConstBytes source);

 private:
  void Stamp(const Level_Map& map, const MapLevel& marker);
  rt::Material* Darkened(const rt::Material& material);
  template <class T>
  T* Keep(std::unique_ptr<T> asset);

  rt::Ref<rt::Texture> m_mask;
  std::vector<std::unique_ptr<rt::Asset>> m_made;
};

}  // namespace rpg::ui
