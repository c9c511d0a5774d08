#pragma once

#include <span>

#include "runtime/render/material.h"

namespace rpg {
class Level_Map;
class MapLevel;
}  // namespace rpg

namespace rpg::ui {

// The dark cover over unexplored parts: a mask that is opaque except for a hole around each open level. Below it, the
// green channel of the planes' splat maps is moved into the red one. This class owns the textures and materials that it
// creates.
class MapDarkness {
 public:
  static constexpr int MASK_SIZE = 1024;  // pixels; the splat maps have the same size
  static constexpr rt::Texture::Format TEXTURE_FORMAT = rt::Texture::Format::RGBA32;
  using Bytes = std::span<std::uint8_t>;
  using ConstBytes = std::span<const std::uint8_t>;
  struct Rectangle {
    int x, y, width, height;
  };

  void BuildMap(Level_Map& map, const std::function<bool(const MapLevel&)>& isOpen);

  static std::unique_ptr<rt::Texture> GetMask();  // a new texture, not yet filled

  // Multiplies the alpha of a square texture by that of `source`, which is placed at `rect` and may extend beyond the
  // edges.
  static void CopyPixels32(Bytes dest, int size, Rectangle rect, ConstBytes source);
  // `dest` is a copy of `source`. Where the mask is opaque, moves its green channel into the red one.
  static void MoveGreenToRed(Bytes dest, ConstBytes mask, ConstBytes source);

 private:
  void StampHole(const Level_Map& map, const MapLevel& marker);
  rt::Material* Darkened(const rt::Material& material);
  template <class T>
  T* Keep(std::unique_ptr<T> asset);

  rt::Ref<rt::Texture> m_mask;
  std::vector<std::unique_ptr<rt::Asset>> m_ownedAssets;
};

}  // namespace rpg::ui
