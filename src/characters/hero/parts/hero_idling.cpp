#include "characters/hero/parts/hero_idling.h"

#include "characters/hero/parts/hero_parts.h"
#include "game/game.h"
#include "shell/app.h"

namespace rpg::gameobject {

void HeroIdling::Init() {
  m_parts.states.Bind<&HeroIdling::Idle_Enter, &HeroIdling::Idle_Update>(State::Idle, this);
  m_parts.states.Bind<&HeroIdling::Lie_Enter>(State::Lie, this);
  m_parts.states.Bind<&HeroIdling::GetUp_Enter, &HeroIdling::GetUp_Update, &HeroIdling::GetUp_Leave>(State::GetUp,
                                                                                                     this);

  const game::Game& game = *App::game();
  bool storyBegins = game.currentLocationID() == "level_tutorial_v2" && !game.hasCurrentLocationSave();
  if (m_parts.isOwned && storyBegins && !App::isMultiplayer()) m_parts.states.SetState(State::Lie);
  else Idle();
}

// --- Idle

void HeroIdling::Idle() {
  m_parts.states.SetState(State::Idle, IdleParams{});
}

void HeroIdling::Idle_Fight() {
  m_parts.states.SetState(State::Idle, IdleParams{vald::WaitTimer(2)});
}

void HeroIdling::IdleUnlessLeaving() {
  if (!m_parts.states.hasNewState()) Idle();
}

void HeroIdling::StopForWindow() {
  if (!m_parts.inputBuffer.isStanding()) m_parts.inputBuffer.ForgetCommand();
  m_parts.combat.Block_MoveAlong({});
  if (!m_parts.IsIn(State::Move, State::PushPull, State::Attack, State::Dig)) return;
  Idle();
  m_parts.states.ManualUpdate(0);
}

void HeroIdling::Idle_Enter(IdleParams& p) {
  m_parts.look.ShowShadow(true);  // the shadow is hidden while the hero lies
  if (m_parts.isOwned) m_parts.animation.PlayAnim(StanceAnimation(p));
}

void HeroIdling::Idle_Update(float, IdleParams& p) {
  if (m_parts.isOwned) m_parts.animation.KeepPlaying(StanceAnimation(p));
}

rt::NameHash HeroIdling::StanceAnimation(const IdleParams& p) const {
  if (m_hero.isCarrying()) return AnimationType::idleCarry;
  return p.timer.waiting() || m_parts.targets.HasEnemyTarget() ? AnimationType::attackIdle : AnimationType::idle;
}

// --- Lie and GetUp

void HeroIdling::Lie_Enter() {
  m_parts.animation.PlayAnim(AnimationType::lie);
  m_parts.look.ShowShadow(false);
}

void HeroIdling::GetUp_Enter() {
  m_parts.animation.PlayAnim(AnimationType::getUp);
  m_parts.sounds.PlaySound(HeroSounds::SoundType::GetUp);
}

void HeroIdling::GetUp_Update(float) {
  if (!m_parts.animation.IsInAnimState(AnimationType::getUp)) Idle();
}

void HeroIdling::GetUp_Leave() {
  m_parts.look.ShowShadow(true);
}

}  // namespace rpg::gameobject
