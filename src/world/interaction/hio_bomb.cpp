#include "world/interaction/hio_bomb.h"

#include "data/plain_items.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/location/explosives.h"
#include "stage/targets/damage.h"

RT_DESCRIBE(rpg::gameobject::HIO_Bomb) {
  RT_EDITOR(_ExplosionActions, _Fuse);
}

RT_DESCRIBE(rpg::gameobject::HIO_Explosion) {}

namespace rpg::gameobject {

void HIO_Bomb::OnUpdate() {
  HIO_CarriedItem::OnUpdate();
  const auto* bomb = dynamic_cast<const location::Interactable_Bomb*>(behavior());
  if (_Fuse) _Fuse->SetActive(bomb && bomb->burns());
}

void HIO_Bomb::OnGameEvent(const game::IEvent& e) {
  game::GameEvents::Dispatch<&HIO_Bomb::OnExplodeRequest, &HIO_Bomb::OnExploded>(e, this);
  HIO_CarriedItem::OnGameEvent(e);
}

void HIO_Bomb::OnExplodeRequest(const ev::M2M_Explode& e) {
  OnExplode(e.data());
}

void HIO_Bomb::OnExplode(std::string_view dropperID) {
  if (std::exchange(m_exploded, true)) return;
  UpdatePosition();
  // Bombs and kegs are weapons of the heroes, who can't damage what they guard. Such a hit isn't even sent: the model
  // couldn't recognise it if the hero had left the game.
  constexpr bool kHurtsGuarded = false;
  if (const gameitem::Interactable* definition = gameItem()->asInteractable())
    GameHelpers::Explode(definition->value(), definition->value2(), transform().position(), dropperID, kHurtsGuarded);
  game::TQEvents::SendM2A_Exploded(loid());
  _ExplosionActions.Invoke();
}

void HIO_Bomb::OnExploded(const ev::M2A_Exploded&) {
  if (!std::exchange(m_exploded, true)) _ExplosionActions.Invoke();
}

}  // namespace rpg::gameobject
