// Records which rooms the heroes have visited, and lowers the walls that would hide the first hero.

#include "foundation/game_time.h"
#include "game/game.h"
#include "levels/dungeon/dungeon_slots.h"
#include "levels/dungeon/level_dungeon.h"
#include "runtime/render/graphics.h"
#include "shell/app.h"
#include "stage/game_item_object.h"

namespace rpg {

std::string Level_Dungeon::Tile::id() const {
  return tile ? tile->id() : "";
}

rt::SceneObject* Level_Dungeon::Tile::object() const {
  return tile ? &tile->object() : nullptr;
}

bool Level_Dungeon::IsTileVisited(const Tile& tile) const {
  return tile.tile && m_params && std::ranges::count(m_params->visitedTiles, tile.id()) > 0;
}

void Level_Dungeon::MarkVisited(const Tile& tile) const {
  if (tile.tile && !IsTileVisited(tile)) m_params->visitedTiles.push_back(tile.id());
}

void Level_Dungeon::UpdateGame() {
  const game::Game& game = *App::game();
  // Lowers the walls for the first living hero on this screen. Around the others, the walls' shader cuts them low.
  const auto& shown = game.localHeroes();
  const auto living = std::ranges::find_if(shown, [](const auto& hero) { return hero->alive(); });
  if (living != shown.end()) m_hero = gameobject::GameItemObject::GetByLOID((*living)->instanceID());
  if (!m_hero || !game.onLocation()) return;

  m_wallParamsTime += vald::GameTime::gameDeltaTime();
  UpdateCurrentTile(m_hero->transform().position());
  SetDungeonWallsShaderParams();

  for (const auto& hero : game.heroes()) {
    game::ITransformation* place = game.GetHeroTransform(hero->instanceID());
    if (!place || hero->instanceID() == m_hero->loid()) continue;
    for (const Tile& tile : m_tiles)
      if (tile.bounds.Contains(place->position.asVector())) MarkVisited(tile);
  }
}

void Level_Dungeon::UpdateCurrentTile(rt::Vec3 position) {
  if (m_currentTile && m_currentTile->bounds.Contains(position)) return;
  auto entered = std::ranges::find_if(m_tiles, [&](const Tile& tile) { return tile.bounds.Contains(position); });
  if (entered == m_tiles.end()) return;
  m_prevTile = m_currentTile ? m_currentTile : &*entered;
  m_currentTile = &*entered;
  // If the hero leaves a room while the walls still move, they go on from the height that they have reached.
  m_wallParamsTime = std::max(2 * GlobalParams::game().dungeonWallAlphaSwitchDuration - m_wallParamsTime, 0.0f);
  MarkVisited(*entered);
}

// Raises the walls south of the previous room, and then lowers those south of the new room. Walls south of both stay
// low.
void Level_Dungeon::SetDungeonWallsShaderParams() const {
  if (!m_currentTile) return;
  const auto& tuning = GlobalParams::game();
  const float duration = tuning.dungeonWallAlphaSwitchDuration;
  const float turns = duration > 0 ? std::min(m_wallParamsTime / duration, 2.0f) : 2;
  const float alpha = rt::Lerp(1, tuning.dungeonWallMinAlpha, std::abs(turns - 1));
  const float before = m_prevTile->bounds.min().z, now = m_currentTile->bounds.min().z;
  constexpr float kMinDistance = 0.001f;
  rt::Graphics::globals().Set("_DungeonWallParams",
                              rt::Vec4{1 / std::max(tuning.dungeonWallMaxAlphaDist, kMinDistance), alpha,
                                       (turns < 1 ? before : now) + tuning.dungeonWallAlphaZShift,
                                       std::min(before, now) + tuning.dungeonWallAlphaZShift});
}

}  // namespace rpg
