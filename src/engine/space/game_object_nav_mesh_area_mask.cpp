#include "engine/space/game_object_nav_mesh_area_mask.h"

#include <unordered_map>

#include "engine/space/nav_mesh_helpers.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/nav/navigation.h"

namespace rpg {

namespace {

// How far to look for the mesh, in metres. It ends short of the edges of ledges and stairs, but heroes can stand there.
constexpr float kMaxMeshDistance = 0.7f;

struct Data {
  std::uint32_t mask = 0;
  int frame = -1;
};
struct AreaMasks {
  GameObjectNavMeshAreaMask::Locator locate;
  std::unordered_map<std::string, Data> objects;
};
rt::PerPeer<AreaMasks> s_masks;

}  // namespace

void GameObjectNavMeshAreaMask::SetLocator(Locator locator) {
  s_masks->locate = std::move(locator);
}

std::uint32_t GameObjectNavMeshAreaMask::GetMask(const std::string& loid) {
  int frame = rt::Clock::current().frame;
  if (auto known = s_masks->objects.find(loid); known != s_masks->objects.end() && known->second.frame == frame)
    return known->second.mask;
  std::optional<rt::Vec3> position = s_masks->locate && !loid.empty() ? s_masks->locate(loid) : std::nullopt;
  if (!position) return 0;
  Data& data = s_masks->objects[loid];
  if (!NavMeshHelpers::GetMaskAtPoint(*position, data.mask)) {
    rt::NavHit hit;
    rt::Navigation::FindGround(*position, kMaxMeshDistance, rt::kAllNavAreas, hit);
    data.mask = hit.areaMask;
  }
  data.frame = frame;
  return data.mask;
}

void GameObjectNavMeshAreaMask::Remove(const std::string& loid) {
  s_masks->objects.erase(loid);
}

void GameObjectNavMeshAreaMask::Clear() {
  s_masks->objects.clear();
}

}  // namespace rpg
