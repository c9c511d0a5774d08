#include "ui/worldmap/map_darkness.h"

#include <cstring>

#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "runtime/ui/image.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

namespace rpg::ui {

namespace {

constexpr int R_BYTE = 0, G_BYTE = 1, ALPHA_BYTE = 3;
const rt::ShaderProperty kSplatMap("_SplatMap01");

template <class... Args>
void Error(fmt::format_string<Args...> format, Args&&... args) {
  Map::Error("BuildMap", fmt::format(format, std::forward<Args>(args)...));
}

std::string_view NameOf(rt::Texture::Format format) {
  return rt::TypeOf<rt::Texture::Format>().EnumeratorName(int(format));
}

bool HasAllPixels(const rt::Texture& texture) {
  return texture.pixels().size() >= std::size_t(texture.width()) * std::size_t(texture.height()) * 4;
}

}  // namespace

template <class T>
T* MapDarkness::Keep(std::unique_ptr<T> asset) {
  return static_cast<T*>(m_ownedAssets.emplace_back(std::move(asset)).get());
}

std::unique_ptr<rt::Texture> MapDarkness::GetMask() {
  return std::make_unique<rt::Texture>(MASK_SIZE, MASK_SIZE, TEXTURE_FORMAT);
}

void MapDarkness::BuildMap(Level_Map& map, const std::function<bool(const MapLevel&)>& isOpen) {
  m_mask = Keep(GetMask());
  m_mask->clamp = true;
  std::memset(m_mask->pixels().data(), 255, m_mask->pixels().size());
  for (const auto& marker : map.levels())
    if (marker->_Hole && isOpen(*marker)) StampHole(map, *marker);

  map._Darkness->_Sprite = Keep(std::make_unique<rt::Sprite>(m_mask.get(), rt::Vec2{}));
  map._Darkness->object().SetActive(true);
  for (const auto& plane : map._MapPlanes)
    if (rt::Material* material = plane && plane->_Material ? Darkened(*plane->_Material) : nullptr)
      plane->_Material = material;
  m_mask->Upload();
}

void MapDarkness::StampHole(const Level_Map& map, const MapLevel& marker) {
  const rt::Texture& hole = *marker._Hole;
  if (hole.format() != TEXTURE_FORMAT)
    return Error("invalid hole {} format {}. expected {}", hole.path(), NameOf(hole.format()), NameOf(TEXTURE_FORMAT));
  if (!HasAllPixels(hole)) return Error("hole {} not readable", hole.path());
  const rt::Vec3 above = marker.transform().position() + rt::kUp * 100;
  auto hit = rt::Physics::Cast(rt::Shape::Point(above), -rt::kUp, 1000, *map._MapCollider);
  if (!hit) return;
  const int x = int(hit->uv.x * (MASK_SIZE - 1)), y = int(hit->uv.y * (MASK_SIZE - 1));
  CopyPixels32(m_mask->pixels(), MASK_SIZE, {x - hole.width() / 2, y - hole.height() / 2, hole.width(), hole.height()},
               hole.pixels());
}

rt::Material* MapDarkness::Darkened(const rt::Material& material) {
  const rt::Texture* splat = material.texture(kSplatMap);
  if (!splat || splat->type().Is(rt::RenderTexture::StaticType())) return nullptr;
  if (splat->width() != MASK_SIZE || splat->height() != MASK_SIZE)
    return Error("invalid splat map size {}x{}", splat->width(), splat->height()), nullptr;
  if (splat->format() != TEXTURE_FORMAT)
    return Error("invalid splat map format {}. expected {}", NameOf(splat->format()), NameOf(TEXTURE_FORMAT)), nullptr;
  if (!HasAllPixels(*splat)) return Error("splat map not readable"), nullptr;

  rt::Texture* darkened = Keep(GetMask());
  darkened->clamp = splat->clamp;
  std::ranges::copy(splat->pixels(), darkened->pixels().begin());
  MoveGreenToRed(darkened->pixels(), m_mask->pixels(), splat->pixels());
  splat->FreePaintedPixels();
  darkened->Upload();
  rt::Material* copy = Keep(material.Copy());
  copy->Set(kSplatMap, darkened);
  return copy;
}

void MapDarkness::CopyPixels32(Bytes dest, int size, Rectangle rect, ConstBytes source) {
  const int left = std::max(rect.x, 0), right = std::min(rect.x + rect.width, size);
  if (left >= right) return;
  for (int row = std::max(rect.y, 0); row < std::min(rect.y + rect.height, size); ++row) {
    std::uint8_t* to = dest.data() + (row * size + left) * 4;
    const std::uint8_t* from = source.data() + ((row - rect.y) * rect.width + left - rect.x) * 4;
    for (int i = ALPHA_BYTE; i < (right - left) * 4; i += 4)
      to[i] = std::uint8_t(float(to[i] * from[i]) * 0.003921569f);
  }
}

void MapDarkness::MoveGreenToRed(Bytes dest, ConstBytes mask, ConstBytes source) {
  std::uint8_t* to = dest.data();
  const std::uint8_t *dark = mask.data(), *from = source.data();
  for (std::size_t i = 0, end = dest.size(); i < end; i += 4) {
    const auto green = std::uint8_t(float(255 - dark[i + ALPHA_BYTE]) / 255 * float(from[i + G_BYTE]));
    to[i + R_BYTE] = std::uint8_t(from[i + R_BYTE] + from[i + G_BYTE] - green);
    to[i + G_BYTE] = green;
  }
}

}  // namespace rpg::ui
