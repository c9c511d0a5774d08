#pragma once

#include "runtime/physics/rigid_body.h"
#include "runtime/scene/actions.h"

namespace rpg::ev {
struct M2A_DecorationEvent;
}

// The small components that a location's scene is furnished with.
namespace rpg {

// A spawn point of an arena or a citadel.
class SurvivalSpawn : public rt::Component {
  RT_CLASS(SurvivalSpawn, rt::Component)
 public:
  std::string _Spawn;  // the point's waves are "Survivals/<_Spawn>"
  const std::string& spawn() const { return _Spawn; }
};

// Resets its object's rotation about the vertical, so that it faces the camera.
class FaceToCamera : public rt::Component {
  RT_CLASS(FaceToCamera, rt::Component)
 public:
  void OnStart() override;
};

// Activates and deactivates the location objects below it together with itself, on all peers.
class GameItemObjectActivator : public rt::Component {
  RT_CLASS(GameItemObjectActivator, rt::Component)
 public:
  void ProcessGameObjects(bool activate);
  void OnEnable() override { ProcessGameObjects(true); }
  void OnDisable() override { ProcessGameObjects(false); }
};

// A trigger that throws loose decoration away from its middle.
class ExplosionPhusher : public rt::Component {
  RT_CLASS(ExplosionPhusher, rt::Component)
 public:
  float _ExplosionForce = 0, _UpwardsModifier = 0;
  rt::ForceMode _ForceMode = rt::ForceMode::Impulse;

  void OnCreate() override;
  void OnTriggerEnter(rt::Collider& other) override;

 private:
  rt::Vec3 m_center;
};

// Runs its actions when the location's script sends the event of this name.
class DecorationEventActions : public rt::Component {
  RT_CLASS(DecorationEventActions, rt::Component)
 public:
  std::string _EventName;
  rt::Actions _Actions;

  void OnCreate() override;

 private:
  void OnDecorationEvent(const ev::M2A_DecorationEvent& e);
};

}  // namespace rpg
