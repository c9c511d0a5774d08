#pragma once

#include "runtime/scene/component.h"

namespace rpg {

// Every location's scene has one. To be written: only what the scene flow calls is here.
class LevelBase : public rt::Component {
  RT_CLASS(LevelBase, rt::Component)
 public:
  bool _DeathOnFall = false;
  bool _OverrideAmbientLight = false;
  rt::Color _AmbientLightColor;

  bool deathOnFall() const { return _DeathOnFall; }
  virtual bool ready() const = 0;  // it has built its scene
  virtual void Init() {}
  void UpdateNavMeshAsync() {}
  void Spawn() {}  // fills the spawn points; the master only
};

}  // namespace rpg
