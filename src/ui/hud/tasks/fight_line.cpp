#include "ui/hud/tasks/fight_line.h"

#include "characters/creatures/boss_fight.h"
#include "characters/creatures/creature_host.h"
#include "data/localization.h"
#include "engine/showing.h"
#include "foundation/game_time.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "quests/nodes/task_nodes.h"
#include "runtime/render/camera.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "stage/signs.h"
#include "ui/framework/text_format.h"
#include "ui/hud/hud.h"
#include "ui/hud/players/fading.h"

RT_DESCRIBE(rpg::ui::FightLine) {
  RT_EDITOR(_Banner, _Notice, _Name, _Tasks, _Alarm, _AlarmPointer);
}

namespace rpg::ui {

using location::ILocationObject;

void FightLine::OnStart() {
  m_hud = object().GetInParents<HUD>();
  m_lastNotice = vald::GameTime::gameTime() + 1;  // the tasks of a location are announced when it starts
}

std::string FightLine::UnfinishedTasksText() {
  std::string lines, guarded;
  for (const TrackedTasks::Task& task : m_hud->tasks().all()) {
    if (task.complete() || task.descriptionID().empty()) continue;
    if (!lines.empty()) lines += '\n';
    lines += Localization::GetLocationText(task.descriptionID());
    if (auto* guards = dynamic_cast<questsystem::TaskNode_Condition*>(task.taskNode.get());
        guards && !guards->guardedID.empty())
      guarded = guards->guardedID;
  }
  WatchGuarded(guarded);
  return lines;
}

void FightLine::WatchGuarded(std::string_view loid) {
  const auto* guarded = App::game()->location()->GetBehavior<location::ITarget>(loid);
  const float health = guarded && guarded->alive() ? guarded->health() : 0;
  if (loid == m_guardedID && health < m_guardedHealth) m_lastHit = vald::GameTime::gameTime();
  m_guardedID = health > 0 ? loid : std::string_view();
  m_guardedHealth = health;
}

void FightLine::OnUpdate() {
  constexpr double kCheckInterval = 0.25, kAlarmSeconds = 3, kNoticeInterval = 0.6;  // seconds
  const game::Game* game = App::game();
  if (!m_hud || !game || !game->onLocation()) return;

  const double now = vald::GameTime::gameTime();
  if (now >= m_nextCheck) {
    m_nextCheck = now + kCheckInterval;
    m_boss = gameobject::BossFight::currentBoss();
    const std::string tasks = UnfinishedTasksText();
    _Name->SetText(m_boss ? m_boss->gameItem()->title() : "");
    _Tasks->SetText(tasks);
    Show(_Tasks, !tasks.empty());
  }

  const ILocationObject* attacked =
      now - m_lastHit < kAlarmSeconds ? game->location()->GetObject(m_guardedID) : nullptr;
  if (attacked && attacked->gameItem())
    _Alarm->SetText(FormatText(Localization::GetUIText("hud_guarded_hit"), attacked->gameItem()->title()));
  Show(_Alarm, attacked != nullptr);
  Show(_Name, !attacked && m_boss);  // the boss's health bar is just below
  if (_Notice && _Notice->activeSelf()) m_lastNotice = now;
  const bool mayNotify = now - m_lastNotice > kNoticeInterval;
  const bool fights = attacked || (mayNotify && (m_boss || !m_guardedID.empty()));
  Show(_Banner, fights && !m_hud->paused());  // the banner would cover the title of the pause window

  rt::Camera* camera = m_hud->heroCamera();
  const ILocationObject* hero = game->location()->GetObject(game->firstHeroID());
  if (attacked && camera && hero && !m_hud->paused())
    _AlarmPointer.Place(*camera, hero->transform().position.asVector(), attacked->transform().position.asVector());
  else _AlarmPointer.Hide();
}

bool FightLine::shown() const {
  return m_boss || _Banner->activeSelf();
}

void FightLine::FadeOverFighters(std::span<const rt::Vec2> fighters, float dt) {
  FadeOver(*_Banner, fighters, dt);
  if (m_boss && m_boss->healthBar()) FadeOver(m_boss->healthBar()->_Slider->object(), fighters, dt);
}

}  // namespace rpg::ui
