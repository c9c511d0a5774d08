#include "world/interaction/hio_cage.h"

#include "data/localization.h"
#include "engine/sound/sound.h"
#include "game/events/fights.h"
#include "game/game.h"
#include "game/location/behavior.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/physics/collider.h"
#include "runtime/render/renderer.h"
#include "shell/app.h"
#include "shell/client_events.h"
#include "world/interaction/hio_kinds.h"

RT_DESCRIBE(rpg::gameobject::HIO_Cage) {
  RT_EDITOR(_Targets, _MinDistanceToTarget, _HighlightRenderers, _DamageSound);
}

namespace rpg::gameobject {

using location::BehaviorType;

void HIO_Cage::Init() {
  HIO_StateMachine::Init();
  m_flash.Init(_HighlightRenderers);
}

void HIO_Cage::OnGameEvent(const game::IEvent& e) {
  HIO_StateMachine::OnGameEvent(e);
  if (ev::S2S_Damaged::Is(e)) OnDamaged(ev::S2S_Damaged(e));
}

// A hit that does next to no damage plays only the sound and tells the player so: flashes would suggest that the cage
// can be smashed this way.
void HIO_Cage::OnDamaged(const ev::S2S_Damaged& e) {
  constexpr float kNegligibleDamageShare = 0.001f;  // share of the cage's health
  const auto* target = dynamic_cast<location::ITarget*>(behavior());
  if (target && e->receivedDamage < kNegligibleDamageShare * target->maxHealth()) {
    Sound::PlaySoundAtPoint(_DamageSound.get(), transform().position());
    if (App::game()->IsLocalHero(e->attacker))
      ClientEvents::SendEvent("answer", Localization::GetUIText("notif_no_scratch"));
    return;
  }
  m_flash.Show(_DamageSound.get(), transform().position());
}

bool HIO_Cage::IsTarget(const GameItemObject& gio) const {
  BehaviorType kind = gio.behavior() ? gio.behavior()->behaviorType() : BehaviorType::None;
  return (kind == BehaviorType::Hero && int(_Targets) & int(Targets::Hero)) ||
         (kind == BehaviorType::Enemy && int(_Targets) & int(Targets::Enemy));
}

std::vector<HIO_Cage::Visitor>::iterator HIO_Cage::Find(GameItemObject* gio) {
  return std::ranges::find_if(m_inTriggerItems, [&](const Visitor& visitor) { return visitor.gio == gio; });
}

void HIO_Cage::OnTriggerEnter(rt::Collider& other) {
  auto* gio = other.Get<GameItemObject>();
  if (!gio || !IsTarget(*gio)) return;
  if (_MinDistanceToTarget <= 0) HIO_Trigger::Report(*this, *gio, true);
  else if (Find(gio) == m_inTriggerItems.end()) m_inTriggerItems.push_back({gio});
}

void HIO_Cage::OnTriggerExit(rt::Collider& other) {
  auto* gio = other.Get<GameItemObject>();
  if (!gio || !IsTarget(*gio)) return;
  if (_MinDistanceToTarget <= 0) return HIO_Trigger::Report(*this, *gio, false);
  auto visitor = Find(gio);
  if (visitor == m_inTriggerItems.end()) return;
  if (visitor->isClose) HIO_Trigger::Report(*this, *gio, false);
  m_inTriggerItems.erase(visitor);
}

void HIO_Cage::OnUpdate() {
  m_flash.Update();
  std::erase_if(m_inTriggerItems, [](const Visitor& visitor) { return !visitor.gio; });
  for (Visitor& visitor : m_inTriggerItems) {
    rt::Vec3 away = visitor.gio->transform().position() - transform().position();
    bool isClose = std::hypot(away.x, away.z) <= _MinDistanceToTarget;
    if (std::exchange(visitor.isClose, isClose) != isClose) HIO_Trigger::Report(*this, *visitor.gio, isClose);
  }
}

}  // namespace rpg::gameobject
