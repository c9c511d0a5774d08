#include "kit/referee.h"

#include "characters/hero/hero.h"
#include "characters/hero/parts/hero_parts.h"
#include "game/game.h"
#include "kit/play_test.h"
#include "runtime/scene/world.h"
#include "shell/on_ui_type.h"
#include "ui/hud/hud.h"
#include "ui/hud/hud_window.h"

namespace kit {

using rpg::gameobject::GameItemObject;
using State = rpg::gameobject::Hero::State;

namespace {

int FaultsSoFar() {
  return testing::UnitTest::GetInstance()->current_test_info()->result()->total_part_count();
}

}  // namespace

void Referee::Look(const std::vector<Player*>& party) {
  m_seconds += PlayTest::kFrame;
  m_doubtsBefore = std::exchange(m_doubts, {});
  m_party = party;
  if (FaultsSoFar() > m_faults) Report(*party.front(), "two of them don't see the same");  // as KeepComparing has said
  for (const Player* player : party)
    if (player->playing()) player->Do([&] { LookAt(*player, *party.front()); });
  if (const std::string faults = m_books.Check(party); !faults.empty())
    Report(*party.front(), "the books say" + faults);
  m_faults = FaultsSoFar();
}

void Referee::LookAt(const Player& player, const Player& master) {
  LookAtTheWindows(player);
  const auto* figure = GameItemObject::GetByLOID<rpg::gameobject::Hero>(player.heroID());
  if (!figure || App::onUI() != rpg::OnUIType::None || !player.hero().alive()) return;
  const rpg::gameobject::HeroParts& parts = figure->parts();
  const State state = figure->state();
  if (player.handsOff() > 1 && parts.In(State::Move) && parts.movement.steered())
    Doubt(player, "runs by himself", 0.5f);
  if (!parts.In(State::Idle, State::Move, State::PushPull, State::Taken, State::Dead))
    Doubt(player, "doesn't get out of the state " + rt::EnumName(state), 20);
  const Player& judge = App::isMaster() ? player : master;
  if (!judge.playing()) return;  // the host has left
  const bool holds = judge.Do([&] { return App::game()->IsInHand(player.heroID()); });
  if (holds && !figure->carrying() && !parts.In(State::PushPull, State::Taken, State::Action))
    Doubt(player, "has empty hands that count as full", 3);
  if (!holds && figure->carrying()) Doubt(player, "has full hands that count as empty", 3);
}

void Referee::LookAtTheWindows(const Player& player) {
  const auto huds = rt::World::current().All<rpg::ui::HUD>();
  if (huds.empty()) return;
  const rpg::ui::HUD& hud = *huds[0];
  const rpg::ui::HudWindow* window = hud.topWindow();
  if (window && !window->_Closable) Doubt(player, "can't answer " + window->name(), 40);
  else if (window) Doubt(player, "can't close " + window->name(), 300);  // all that is behind it wants to be looked at
  else if (hud.state() == rpg::ui::HUD::State::Dialog) Doubt(player, "can't end a talk", 90);
  else if (player.Sees("_DisconnectedWindow/Veil")) Doubt(player, "can't leave a game that is over", 40);
  else if (rt::Clock::current().timeScale == 0) Doubt(player, "sees no window, and the game stands still", 2);
  else if (App::lockHeroControl()) Doubt(player, "sees no window, and can't move", 2);
}

void Referee::Doubt(const Player& player, std::string what, float patience) {
  what = fmt::format("{}{} {}", player.machine().name(), player.heroID(), what);
  const float before = m_doubtsBefore[what];
  m_doubts[what] = before + PlayTest::kFrame;
  if (before < patience && m_doubts[what] >= patience) Report(player, what);
}

void Referee::Report(const Player& player, std::string_view what) {
  ++m_findings;
  std::string pressed;
  for (const Player* each : m_party) pressed += fmt::format("  {}\n", each->LastPresses());
  ADD_FAILURE() << fmt::format("{}, second {:.0f}: {}\nPressed last:\n{}The last events:\n{}It looks so: {}",
                               player.locationID(), m_seconds, what, pressed, player.machine().LastEvents(15),
                               player.machine().PictureOfFailure());
}

}  // namespace kit
