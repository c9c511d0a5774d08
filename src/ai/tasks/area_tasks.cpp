// Tasks that ask on which areas of the navigation mesh somebody stands.

#include "characters/creatures/tree_variables.h"
#include "engine/space/game_object_nav_mesh_area_mask.h"
#include "runtime/tree/task.h"

using namespace rt::tree;

namespace rpg::bt::tasks {

// Succeeds if _AreaMask has an area on which creatures may walk.
class CheckEnemyNavMesh : public Conditional {
  RT_CLASS(CheckEnemyNavMesh, Conditional)
 public:
  SharedInt _AreaMask;
  SharedBool _FearLights;

  Status OnUpdate() override {
    return SuccessIf(*_AreaMask &
                     (*_FearLights ? NavMeshAreas::enemyWalkableMask() : NavMeshAreas::enemyWalkableMaskNoLight()));
  }
};
RT_DESCRIBE(rpg::bt::tasks::CheckEnemyNavMesh) {
  RT_EDITOR(_AreaMask, _FearLights);
}

class CheckNavMeshAreas : public Conditional {
  RT_CLASS(CheckNavMeshAreas, Conditional)
 public:
  SharedInt _AreaMask;
  std::vector<SharedNavMeshArea> _Areas;  // read only when the tree is loaded

  void OnLoad() override {
    for (const SharedNavMeshArea& area : _Areas) m_mask |= NavMeshAreas::ToMask(*area);
  }
  Status OnUpdate() override { return SuccessIf(*_AreaMask & m_mask); }

 private:
  NavMeshAreas::Mask m_mask = 0;
};
RT_DESCRIBE(rpg::bt::tasks::CheckNavMeshAreas) {
  RT_EDITOR(_AreaMask, _Areas);
}

// Gives 0 without a target.
class GetNavMeshAreasMask : public Calculation {
  RT_CLASS(GetNavMeshAreasMask, Calculation)
 public:
  SharedSceneTarget _SceneTarget;
  SharedInt _StoreAreaMask;

  Status OnUpdate() override {
    _StoreAreaMask = *_SceneTarget ? int(GameObjectNavMeshAreaMask::GetMask((*_SceneTarget)->target.loid())) : 0;
    return Status::Success;
  }
};
RT_DESCRIBE(rpg::bt::tasks::GetNavMeshAreasMask) {
  RT_EDITOR(_SceneTarget, _StoreAreaMask);
}

}  // namespace rpg::bt::tasks
