#include "levels/level.h"

#include "game/game.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"

RT_DESCRIBE(rpg::Level) {
  RT_EDITOR(_MapRenderBound, _Dungeon);
}

namespace rpg {

rt::Bounds Level::mapRenderBounds() const {
  return _MapRenderBound ? _MapRenderBound->bounds() : rt::Bounds{{}, rt::kOne};
}

void Level::Init() {
  LevelBase::Init();
  const game::Game& game = *App::game();
  InitShaders(_Dungeon, game.currentLocationInterior(), game.storyComplete(), game.currentLocationGF());
  m_state = State::BuildNavmesh;
}

// Advances the state before the step's work, so that a step that throws can't hang the loading screen.
void Level::OnUpdate() {
  LevelBase::OnUpdate();
  if (isPartyLeaving()) return;
  if (m_state == State::BuildNavmesh) {
    m_state = State::WaitForNavMesh;
    UpdateNavMeshAsync();
    InstantiateLocationGameItems();
    CollectNavMeshSources();
  } else if (m_state == State::WaitForNavMesh && !onRebakeNavmesh()) {
    m_state = State::Game;
    InitializeLocationGameItemObjects();
  }
}

}  // namespace rpg
