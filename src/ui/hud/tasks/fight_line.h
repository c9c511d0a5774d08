#pragma once

#include <span>

#include "runtime/scene/component.h"
#include "ui/hud/tasks/task_pointer.h"

namespace rt {
class Text;
}  // namespace rt

namespace rpg::gameobject {
class CreatureHost;
}

namespace rpg::ui {

class HUD;

// UI/Hud/FightLine: during a fight, shows the boss's name and the open tasks. While something that must be guarded is
// attacked, shows its name instead, and an arrow that points to it.
class FightLine : public rt::Component {
  RT_CLASS(FightLine, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Banner, _Notice;  // never shown together: a new task is also a notification
  rt::Ref<rt::Text> _Name, _Tasks, _Alarm;
  TaskPointerParams _AlarmPointer;

  void OnStart() override;
  void OnUpdate() override;
  bool shown() const;  // true also while only the boss's health bar is visible
  // Fades banner and notice while they cover these pixels.
  void FadeOverFighters(std::span<const rt::Vec2> fighters, float dt);

 private:
  std::string UnfinishedTasksText();
  void WatchGuarded(std::string_view loid);

  rt::Ref<HUD> m_hud;
  rt::Ref<gameobject::CreatureHost> m_boss;  // null: no fight with a boss
  std::string m_guardedID;                   // empty: nothing to guard
  double m_nextCheck = 0, m_lastHit = -60, m_lastNotice = -60;
  float m_guardedHealth = 0;
};

}  // namespace rpg::ui
