/*
 * Renders the map picture, and for a dungeon first moves what lies in unvisited rooms out of the
 * way. HideUnvisited picks the objects, and TemporarilyHidden remembers their places and puts them
 * back when it goes out of scope.
 */
#include "ui/hud/map/level_picture.h"

#include <algorithm>

#include "levels/dungeon/level_dungeon.h"
#include "levels/gameplay/gameplay.h"
#include "runtime/scene/scene_object.h"

namespace rpg::ui {

namespace {

// Keeps objects far above the level for as long as it lives. Deactivating them would call OnDisable of their
// components.
class TemporarilyHidden {
 public:
  TemporarilyHidden() = default;
  TemporarilyHidden(const TemporarilyHidden&) = delete;
  ~TemporarilyHidden() {
    for (auto& [thing, position] : m_originalPositions)
      if (thing) thing->SetLocalPosition(position);
  }

  void Add(rt::Transform& thing) {
    m_originalPositions.emplace_back(&thing, thing.localPosition());
    thing.SetPosition(rt::kUp * 1000);
  }

 private:
  std::vector<std::pair<rt::Ref<rt::Transform>, rt::Vec3>> m_originalPositions;
};

void HideUnvisited(Level_Dungeon& dungeon, TemporarilyHidden& hidden) {
  std::vector<rt::Bounds> visited;
  for (auto& tile : dungeon.allTiles())
    if (dungeon.IsTileVisited(tile)) visited.push_back(tile.bounds);
    else if (tile.object() && tile.object()->activeSelf()) hidden.Add(tile.object()->transform());

  // Runtime objects are matched to rooms by position, so the list of visited rooms has to be
  // complete before this loop; an object outside all of them is hidden too.
  for (rt::Transform* thing : dungeon.runtimeObjectsRoot()->children())
    if (std::ranges::none_of(visited, [&](const rt::Bounds& room) { return room.Contains(thing->position()); }))
      hidden.Add(*thing);
}

}  // namespace

void DrawLevel(Gameplay& gameplay, LevelBase& level, rt::Texture& texture) {
  // Declared before the rendering, so its destructor restores the objects after it, even when
  // RenderMap throws.
  TemporarilyHidden hidden;
  if (auto* dungeon = dynamic_cast<Level_Dungeon*>(&level)) HideUnvisited(*dungeon, hidden);
  gameplay.RenderMap(texture, level.mapRenderBounds());
}

}  // namespace rpg::ui
