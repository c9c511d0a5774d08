#include "levels/scenery/fixtures.h"

#include "engine/space/layers.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "runtime/physics/collider.h"
#include "shell/app.h"
#include "stage/game_item_object.h"

RT_DESCRIBE(rpg::SurvivalSpawn) {
  RT_EDITOR(_Spawn);
}

RT_DESCRIBE(rpg::FaceToCamera) {}

RT_DESCRIBE(rpg::GameItemObjectActivator) {
  RT_CALL(ProcessGameObjects);
}

RT_DESCRIBE(rpg::ExplosionPhusher) {
  RT_EDITOR(_ExplosionForce, _UpwardsModifier, _ForceMode);
}

RT_DESCRIBE(rpg::DecorationEventActions) {
  RT_EDITOR(_EventName, _Actions);
}

namespace rpg {

void FaceToCamera::OnStart() {
  rt::Vec3 angles = transform().rotation().EulerAngles();
  transform().SetRotation(rt::Quat::Euler(angles.x, 0, angles.z));
}

void GameItemObjectActivator::ProcessGameObjects(bool activate) {
  // Does nothing while the scene is being left: the objects would stay inactive for good.
  bool leaving = App::state() != App::State::Game && !activate;
  if (!App::game() || leaving) return;
  for (auto* gio : object().GetAllInChildren<gameobject::GameItemObject>()) {
    if (&gio->object() == &object()) continue;
    game::TQEvents::SendM2A_Activate(gio->loid(), activate);
    gio->Activate(activate);
  }
}

void ExplosionPhusher::OnCreate() {
  if (auto* shape = Get<rt::PrimitiveCollider>()) m_center = shape->center();
}

void ExplosionPhusher::OnTriggerEnter(rt::Collider& other) {
  if (other.object().layer() != Layers::decorationPhysics() || !other.body()) return;
  other.body()->AddExplosionForce(_ExplosionForce, transform().ToWorld(m_center), 0, _UpwardsModifier, _ForceMode);
}

void DecorationEventActions::OnCreate() {
  game::GameEvents::Subscribe<&DecorationEventActions::OnDecorationEvent>(this);
}

void DecorationEventActions::OnDecorationEvent(const ev::M2A_DecorationEvent& e) {
  if (e.data() == _EventName) _Actions.Invoke();
}

}  // namespace rpg
