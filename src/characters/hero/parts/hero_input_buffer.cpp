#include "characters/hero/parts/hero_input_buffer.h"

#include "characters/hero/parts/hero_parts.h"

namespace rpg::gameobject {

using vald::GameTime;

constexpr float kMinTurnDegrees = 20;  // a smaller change is only an unsteady thumb

bool HeroInputBuffer::busy() const {
  return m_parts.IsIn(State::AttackSkill, State::CastSkill, State::UsePotion, State::Lie, State::GetUp) ||
         (m_parts.IsIn(State::Attack) && !m_parts.combat.MayInterruptAttack());
}

void HeroInputBuffer::RunBufferedCommand() {
  if (!waiting() || busy()) return;
  std::function<void()> next;
  if (m_drinks.empty()) next = std::exchange(m_command, nullptr);
  else next = std::move(m_drinks.begin()->second), m_drinks.erase(m_drinks.begin());
  next();
  m_parts.states.ManualUpdate(0);
}

// Buffers the stick while the hero is busy. A direction that is still held takes effect as soon as the hero is free.
// One that was only tapped gives a step as long as the tap, unless it points at the hero's target. If the stick was
// held before the hero was busy and is let go now, cancels the buffered run. A press is replaced only if the stick was
// at rest before, not if it turns.
void HeroInputBuffer::OnStick(rt::Vec2 direction) {
  const double now = GameTime::gameTime();
  if (!isSteering()) {
    m_stickSince = now;
    m_movedWhileBusy = busy() && !m_parts.IsIn(State::Lie, State::GetUp);
    m_lastDirection = m_parts.body.forwardDirection;
    m_command = nullptr;
  }
  const rt::Vec2 before = std::exchange(m_stick, direction);
  if (direction != rt::Vec2{} && rt::DegreesBetween(m_lastDirection, stickDirection()) > kMinTurnDegrees)
    m_lastDirection = stickDirection(), m_lastTurnTime = now;
  if (m_press) UpdatePress();
  if (!busy() || hasBufferedPress()) return;
  if (direction != rt::Vec2{}) return BufferRun([this, direction] { m_hero.MoveTo(direction); });
  ForgetCommand();
  const rt::Vec3 way = rt::Vec3{before.x, 0, before.y}.Normalized();
  const SceneTarget& foe = m_parts.targets.autoTarget;
  if (!m_movedWhileBusy || way == rt::Vec3{} || (foe && rt::DegreesBetween(way, DirectionTo(foe.GetPosition())) < 60))
    return;
  const rt::Vec3 step = way * float(now - m_stickSince) * m_hero._Speed;
  BufferRun([this, step] { m_hero.MoveTo(position() + step, true); });
}

void HeroInputBuffer::BeginPress(double firmSeconds, double maxSeconds) {
  ForgetCommand();
  const double now = GameTime::gameTime();
  m_press = {.heldDirection = stickDirection(), .firmUntil = now + firmSeconds, .endsAt = now + maxSeconds};
}

void HeroInputBuffer::BeginGesture() {
  constexpr double kMaxLag = 0.1;        // seconds from the choice until the hero reads the stick again
  constexpr double kMaxHeldSeconds = 2;  // gestures take up to 9 s; whoever holds the stick for longer wants to run
  BeginPress(kTouchSeconds, kMaxHeldSeconds);
  m_press->choosesUntil = GameTime::gameTime() + kMaxLag;
}

void HeroInputBuffer::BeginStanding() {
  BeginPress(0);
  m_press->stands = true;
}

// Ends the press if the stick gives a new direction.
void HeroInputBuffer::UpdatePress() {
  const double now = GameTime::gameTime();
  if (now < std::exchange(m_press->choosesUntil, 0) || !isSteering()) m_press->heldDirection = stickDirection();
  const bool isHeldOn = m_press->heldDirection != rt::Vec3{} &&
                        rt::DegreesBetween(m_press->heldDirection, stickDirection()) <= kMaxReleaseDegrees;
  if (isSteering() && !isHeldOn && now >= m_press->firmUntil) EndPress();
}

bool HeroInputBuffer::isObeyingPress() const {
  if (!m_press || GameTime::gameTime() >= m_press->endsAt) return false;
  const bool isAtIt = !m_parts.IsIn(State::Idle) && !m_parts.movement.isSteered();
  return isAtIt || m_press->stands || m_parts.states.hasNewState();
}

}  // namespace rpg::gameobject
