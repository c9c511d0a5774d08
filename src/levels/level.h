#pragma once

#include "levels/level_base.h"

namespace rt {
class BoxCollider;
}

namespace rpg {

// A location that is built by hand.
class Level : public LevelBase {
  RT_CLASS(Level, LevelBase)
 public:
  enum class State { Initial, BuildNavmesh, WaitForNavMesh, Game };

  rt::Ref<rt::BoxCollider> _MapRenderBound;  // around all that can be walked on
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
