/*
 * Holds what the behaviours of location objects share: the link to their object, common settings,
 * casts, and the sending of drops and spawns. Init stores the object and reads the settings before
 * it calls OnInit, so a subclass can use both there. The methods loid, position and gameItem
 * dereference the stored object, so they may be called only between Init and the end of OnDeinit;
 * me can return null.
 */
#include "game/location/behavior.h"

#include "foundation/random.h"
#include "game/events/game_events.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "game/location/explosives.h"
#include "game/location/location_object.h"
#include "game/location/markers.h"
#include "game/location/state_machines.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"

RT_DESCRIBE(rpg::location::Behavior) {
  type.stored("d", &Behavior::drop).stored("h", &Behavior::hidden).stored("omr", &Behavior::omitRegeneration);
}

namespace rpg::location {

namespace TQEvents = game::TQEvents;

void Behavior::Init(LocationObject& me, ILocationObjectParams* params) {
  m_me = &me;
  if (params) {
    params->TryGet("drop", drop);
    params->TryGet("hidden", hidden);
  }
  OnInit(params);
}

void Behavior::Deinit() {
  // Runs while the object is still linked, so that an override can use loid or position in its
  // clean-up.
  OnDeinit();
  m_me = nullptr;
}

void Behavior::OnDeinit() {
  // An override has to call this, too, or end the subscriptions itself.
  game::GameEvents::Unsubscribe(this);
}

LocationObject* Behavior::me() const {
  return m_me.get();
}

const std::string& Behavior::loid() const {
  return m_me->loid();
}

game::Position Behavior::position() const {
  return m_me->transform().position;
}

const std::shared_ptr<gameitem::GameItem>& Behavior::gameItem() const {
  return m_me->gameItem();
}

void Behavior::SendDrop(std::string_view dropID, game::Position position) const {
  if (!dropID.empty()) TQEvents::SendM2M_Drop(loid(), {std::string(dropID), position});
}

void Behavior::SendSpawn(std::string_view spawnID, int heroLevel, game::Position position) const {
  auto rotation = game::Rotation::FromEuler(0, vald::math::Random::Default.nextAngleRadians(), 0);
  TQEvents::SendM2M_Spawn(loid(), {std::string(spawnID), heroLevel, position, rotation});
}

// The dynamic_cast also reaches interfaces such as IInteractable, from which Behavior doesn't
// derive. It needs the complete classes, hence the includes above.
#define KIND_TEST(name, Class)         \
  Class* Behavior::name() {            \
    return dynamic_cast<Class*>(this); \
  }
KIND_TEST(asDrop, Drop)
KIND_TEST(asEnemy, Enemy)
KIND_TEST(asHP, HP)
KIND_TEST(asPet, Pet)
KIND_TEST(asSpawn, Spawn)
KIND_TEST(asInteractable, IInteractable)
KIND_TEST(asInteractable2, Interactable)
KIND_TEST(asBomb, Interactable_Bomb)
KIND_TEST(asDoor, Interactable_Door)
KIND_TEST(asExit, Interactable_Exit)
KIND_TEST(asExplosion, Interactable_Explosion)
KIND_TEST(asMovable, Interactable_Movable)
KIND_TEST(asSM, Interactable_StateMachine)
KIND_TEST(asTomb, Interactable_Tomb)
KIND_TEST(asTransportable, Interactable_Transportable)
KIND_TEST(asTrigger, Interactable_Trigger)
#undef KIND_TEST

}  // namespace rpg::location
