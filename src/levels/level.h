#pragma once

#include "levels/level_base.h"

namespace rt {
class BoxCollider;
}

namespace rpg {

// An ordinary location; for generated dungeons see Level_Dungeon.
class Level : public LevelBase {
  RT_CLASS(Level, LevelBase)
 public:
  enum class State { Initial, BuildNavmesh, WaitForNavMesh, Game };

  rt::Ref<rt::BoxCollider> _MapRenderBound;  // encloses all walkable ground
  bool _Dungeon = false;

  bool ready() const override { return m_state == State::Game; }
  rt::Bounds mapRenderBounds() const override;
  bool dungeon() const override { return _Dungeon; }
  void Init() override;
  void OnUpdate() override;

 private:
  State m_state = State::Initial;
};

}  // namespace rpg
