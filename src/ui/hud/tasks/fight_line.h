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

// UI/Hud/FightLine: the name of the boss who is being fought, and what has to be done, for as long as that lasts. What
// has to be guarded is named, and pointed at, while something hits it.
class FightLine : public rt::Component {
  RT_CLASS(FightLine, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Banner, _Notice;  // not both at once: a new task is also noticed
  rt::Ref<rt::Text> _Name, _Tasks, _Alarm;
  TaskPointerParams _AlarmPointer;

  void OnStart() override;
  void OnUpdate() override;
  bool shown() const;                                          // or the boss's bar is
  void MakeWay(std::span<const rt::Vec2> fighters, float dt);  // both, while these pixels are behind them

 private:
  std::string TasksNow();
  void WatchGuarded(std::string_view loid);

  rt::Ref<HUD> m_hud;
  rt::Ref<gameobject::CreatureHost> m_boss;  // none: nobody fights one
  std::string m_guardedID;                   // none: nothing to guard
  double m_nextLook = 0, m_lastHit = -60, m_lastNotice = -60;
  float m_guardedHealth = 0;
};

}  // namespace rpg::ui
