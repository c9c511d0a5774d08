#pragma once

#include "characters/hero/parts/hero_part.h"

namespace rpg::gameobject {

// The input buffer. Keeps the last command that was given while the hero was busy with an attack, a skill or a potion,
// or had yet to get up, and runs it in the first frame in which the hero is free. A newer command replaces it, except
// for potions: a player who drinks two and then runs wants all of that, in that order.
class HeroInputBuffer : public HeroPart {
 public:
  using HeroPart::HeroPart;

  bool busy() const;
  bool waiting() const { return m_command || !m_drinks.empty(); }
  bool hasBufferedPress() const { return m_command && !m_isRun; }

  void BufferPress(std::function<void()> press) { m_command = std::move(press), m_isRun = false; }
  // For a direction or a mouse button that may have been held for long: doesn't replace a press. Call ForgetCommand
  // when it is new.
  void BufferRun(std::function<void()> run) {
    if (!hasBufferedPress()) m_command = std::move(run), m_isRun = true;
  }
  // However often a potion is chosen while the hero is busy, he drinks one bottle.
  void BufferPotion(const std::string& itemID, std::function<void()> drink) { m_drinks[itemID] = std::move(drink); }
  void ForgetCommand() { m_command = nullptr, EndPress(); }
  void RunBufferedCommand();

  // Call it at every change of the stick or the keys, and in every frame in which they are held.
  void OnStick(rt::Vec2 direction);
  bool isSteering() const { return m_stick != rt::Vec2{}; }
  rt::Vec3 stickDirection() const { return {m_stick.x, 0, m_stick.y}; }
  double lastTurnTime() const { return m_lastTurnTime; }  // when the stick last changed its direction
  // Two keys that are held are seldom released in the same frame. The first one turns the stick by 45 degrees: a turn
  // of up to this angle is no new direction.
  static constexpr float kMaxReleaseDegrees = 46;

  // Call it when the hero begins to do what was pressed. The direction or mouse button that has been held since before
  // then waits until he has done it. Only a new direction cancels the press, and not before `firmSeconds` have passed:
  // thumbs are seldom still while they press. After `maxSeconds`, the held direction counts again.
  static constexpr double kTouchSeconds = 0.35;  // a little longer than the clip takes until the hand touches the thing
  void BeginPress(double firmSeconds = kTouchSeconds, double maxSeconds = INFINITY);
  // For a gesture chosen in the ring menu: on a gamepad, the stick that has chosen it gives no new direction.
  void BeginGesture();
  // For the answer "Stay" at an exit: ignores the direction that is held until the stick gives a new one.
  void BeginStanding();
  bool isStanding() const { return m_press && m_press->stands; }
  void EndPress() { m_press.reset(); }
  bool isObeyingPress() const;

 private:
  struct Press {
    rt::Vec3 heldDirection;  // was held before the press; zero once it has been let go
    double firmUntil, endsAt;
    double choosesUntil = 0;  // until then, what the stick shows first is still the choice of a gesture
    bool stands = false;      // see BeginStanding
  };

  void UpdatePress();

  std::function<void()> m_command;
  rt::OrderedMap<std::string, std::function<void()>> m_drinks;  // by the potion's item id
  bool m_isRun = false;                                         // whether m_command was kept by BufferRun
  rt::Vec2 m_stick;                                             // zero while nothing is held
  double m_stickSince = 0;
  rt::Vec3 m_lastDirection;  // the stick's direction at m_lastTurnTime
  double m_lastTurnTime = 0;
  bool m_movedWhileBusy = false;  // the stick was first moved while the hero was busy
  std::optional<Press> m_press;
};

}  // namespace rpg::gameobject
