/*
 * Shows things that can be destroyed and reacts to the events about them. Init prepares the health
 * bar, a damage event refreshes and reveals it, and a death event runs the destroy actions and
 * reports the death as shown. HPSpawnOnDead and Grave extend OnDead: they call the base first and
 * then try to spawn an item.
 */
#include "world/hazards/hp_object.h"

#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "foundation/log.h"
#include "foundation/random.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/hero/hero.h"
#include "game/location/behavior.h"
#include "runtime/nav/nav_agent.h"
#include "runtime/ui/rect.h"
#include "shell/app.h"
#include "stage/object_creator.h"
#include "stage/signs.h"

RT_DESCRIBE(rpg::gameobject::HPObject) {
  RT_EDITOR(_DamageActions, _DestroyActions, _ShowHealthbar);
}

RT_DESCRIBE(rpg::gameobject::HPSpawnOnDead) {
  RT_EDITOR(_SpawnGameItemID, _Probability, _DoNotSpawn);
  RT_CALL(UI_ForceSpawn);
}

RT_DESCRIBE(rpg::gameobject::Grave) {
  RT_EDITOR(_GameItemID, _Probability);
}

namespace rpg::gameobject {

using game::GameEvents;
namespace TQEvents = game::TQEvents;

const gameitem::HP* HPObject::hp() const {
  return dynamic_cast<const gameitem::HP*>(gameItem().get());
}

void HPObject::Init() {
  if (!hp()) return;
  if (hp()->health() <= 0) vald::LOG::ErrorF("HPObject {0}: its health must be above 0", loid());
  if (auto* agent = Get<rt::NavAgent>()) agent->_Radius = hp()->radius();
  auto* bar = _ShowHealthbar ? ObjectCreator::CreateHealthBar<ui::ProgressBar>() : nullptr;
  if (!bar) return;
  // The bar grows with the object: a radius of 2 gives a scale of 4.2.
  bar->transform().SetLocalScale(rt::kOne * (2.1f * hp()->radius()));
  SetUI(bar->GetUI());
  InitWorldUI(ui(), 0);
  // This finds the bar through ui(), so it has to come after SetUI.
  ShowHealth();
  const auto* target = sceneTarget().target();
  // Shows the health bar of a damaged object, so that late joiners see it, too.
  ShowUI(target && target->alive() && target->health() < target->maxHealth());
  UpdateUIPosition();
}

void HPObject::OnGameEvent(const game::IEvent& e) {
  GameItemObject::OnGameEvent(e);
  // OnDead is virtual, so the dispatch reaches the override of a subclass although the base's
  // method is named here.
  GameEvents::Dispatch<&HPObject::OnDead, &HPObject::OnDamaged>(e, this);
}

void HPObject::OnDamaged(const ev::S2S_Damaged&) {
  _DamageActions.Invoke();
  ShowHealth();
  ShowUI(true);
}

void HPObject::ShowHealth() {
  auto* bar = ui() ? ui()->Get<ui::ProgressBar>() : nullptr;
  if (!bar || !sceneTarget().target()) return;
  // The bar shows the model's current health as a share of the item's health: 30 of 40 gives 0.75.
  // An item without health gives an empty bar instead of a division by zero.
  bar->SetProgress(hp()->health() > 0 ? sceneTarget().target()->health() / hp()->health() : 0);
}

void HPObject::OnDead(const ev::S2S_Dead& e) {
  _DestroyActions.Invoke();
  TQEvents::SendS2S_DeathShown(loid(), e.data());
}

void HPObject::Spawn(const std::string& itemID, float probability) const {
  // The order of the tests means that a random number is drawn only on the master, and only if
  // there is something to spawn.
  if (!isMaster() || itemID.empty() || !vald::math::Random::Default.NextProbability(probability)) return;
  if (auto item = gameitem::GameItemManager::CreateGameItem(itemID))
    App::game()->AddToLocation(item, game::Position(transform().position()), game::Rotation(transform().rotation()));
}

void HPSpawnOnDead::UI_ForceSpawn() {
  // The flag is not cleared here but when the event arrives, because the spawn is decided on the
  // master, which may be another peer.
  TQEvents::SendA2A_CustomEvent(loid(), FORCE_SPAWN_EVENT);
}

void HPSpawnOnDead::OnGameEvent(const game::IEvent& e) {
  HPObject::OnGameEvent(e);
  // This only helps before the death: OnDead reads the flag once, and nothing spawns afterwards.
  if (e.eventType() == game::TQEventType::A2A_CustomEvent && ev::NotSpawn::Is(e)) _DoNotSpawn = false;
}

void HPSpawnOnDead::OnDead(const ev::S2S_Dead& e) {
  HPObject::OnDead(e);
  if (!_DoNotSpawn) Spawn(_SpawnGameItemID, _Probability);
}

void Grave::OnDead(const ev::S2S_Dead& e) {
  HPObject::OnDead(e);
  const game::Game& game = *App::game();
  // In this location a missing first hero counts as too early, just like one of level 2; from
  // level 3 on the grave may spawn. Elsewhere the level doesn't matter.
  bool tooEarly =
      game.currentLocationID() == "level_tutorial_v2" && (!game.firstHero() || game.firstHero()->level() < 3);
  if (!tooEarly) Spawn(_GameItemID, _Probability);
}

}  // namespace rpg::gameobject
