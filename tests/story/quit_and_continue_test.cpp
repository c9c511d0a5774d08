// The whole story, in which the game is ended at any moment and continued: in a copy of the process, so that the story
// goes on as if nothing had been. MOMENTS=100 says how often, SEED=2 when.

#include <fmt/ranges.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <set>

#include "app/app.h"
#include "app/game_state.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/tq_event_names.h"
#include "game/hubs.h"
#include "game/location/location.h"
#include "game/location/location_object.h"
#include "game/location/markers.h"
#include "game/location/targets.h"
#include "kit/books.h"
#include "quests/quest_system.h"
#include "runtime/scene/world.h"
#include "runtime/ui/controls/control.h"
#include "shell/app_data.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "ui/hud/hud.h"
#include "ui/worldmap/map.h"
#include "whole_story.h"

namespace story {
namespace {

using BackpackType = rpg::gameitem::Hero::BackpackType;

// What must be the same after a save and a load.
std::string Now(const Player& player) {
  if (player.onMap()) {
    auto maps = rt::World::current().All<rpg::ui::Map>();
    const rpg::ui::Crossroad* stop = maps.empty() ? nullptr : maps[0]->currentCrossroad();
    if (!stop || stop->roads.empty()) return "on the map, at no place";
    // A stop on the way has no name of its own. The page scrolls, so the place is told on the page.
    const rt::Transform& page = *stop->roads[0]->mapRoad->transform().parent();
    const rt::Vec3 place = page.ToLocal(stop->roads[0]->GetPosition(*stop));
    return fmt::format("on the map, at {} {}", std::lround(place.x), std::lround(place.y));
  }
  if (!player.isPlaying()) return {};
  std::multiset<std::string> creatures, tasks;
  for (auto* object : App::game()->location()->GetAllLocationObjects())
    if (auto* creature = object->behaviorAs<rpg::location::Enemy>(); creature && creature->alive() && object->active())
      creatures.insert(object->loid());
  std::map<std::string, int> carried, stored;
  for (auto [type, things] : {std::pair(BackpackType::Backpack, &carried), {BackpackType::CampChest, &stored}})
    for (const auto& slot : player.hero().GetBackpack(type)->slots())
      if (!slot.empty()) (*things)[std::string(slot.item()->itemID())] += slot.amount();
  if (auto ware = App::data().carriedItem(player.heroID())) ++carried[std::string(ware->itemID())];  // as a save has it
  for (const auto& task : App::gameParams()->hud->tasks().all()) tasks.insert(task.taskID());
  return fmt::format("{}\n  level {} ({})\n  carries {}, stored {}\n  the party has {}\n  tasks {}\n  creatures {}",
                     player.locationID(), player.hero().level(), player.hero().levelExperience(), carried, stored,
                     App::game()->questGameItems(), tasks, creatures);
}

// What has been won, wherever it is now.
struct Gains {
  int level = 0, experience = 0;
  kit::Goods things;

  static Gains Of(Player& player, bool lying = true) {
    return {player.hero().level(), player.hero().levelExperience(), kit::GoodsOf({&player}, lying)};
  }

  // Empty: nothing.
  std::string MissingFrom(const Gains& later) const {
    std::string missing;
    if (std::pair(later.level, later.experience) < std::pair(level, experience)) missing = " experience";
    for (const auto& [item, amount] : things)
      if (auto found = later.things.find(item); found == later.things.end() || found->second < amount)
        missing += fmt::format(" {} of {} {}", found == later.things.end() ? 0 : found->second, amount, item);
    return missing;
  }
};

class QuitAndContinue : public WholeStory {
 protected:
  QuitAndContinue() {
    m_count = std::getenv("MOMENTS") ? std::atoi(std::getenv("MOMENTS")) : 10;
    afterFrame = [this] { Frame(); };
  }
  int ended = 0, lost = 0;

 private:
  enum Way { Killed, Closed, Left, LoggedOut, Fallen, kWays };  // on a road one falls once, elsewhere twice

  void Frame() {
    if (m_within || !machine().isRunning() || App::currentSaveIndex() != 0 || !App::HasHeroSave(0)) return;
    if (App::secondsSinceSave() < 1.5 * kFrame) m_saved = Now(leader());
    if (ended == m_count || --m_untilNext > 0) return;
    const bool onRoad = rpg::game::Game::IsRoadLevel(leader().locationID());
    const Way way = onRoad && m_chance() % 2 ? Fallen : Way(ended % kWays);
    if (way == Fallen && !CanFall()) return;  // in the next frame, then
    m_untilNext = std::uniform_int_distribution(1, 2 * kFramesOfTheStory / m_count)(m_chance);
    ++ended;
    Try(way);
  }

  void Try(Way way) {
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
      m_within = true;
      alarm(300);  // a thread that bakes the ground is not copied, and would be waited for
      bool same = false;
      try {
        same = way == LoggedOut || way == Fallen ? LosesNothing(way) : EndAndContinue(way);
      } catch (const std::exception& error) {
        fmt::print("{}\n", error.what());
      }
      std::filesystem::remove_all(machine().folder());
      std::fflush(nullptr);
      _exit(same ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGALRM) return void(fmt::print("moment {}: not tried\n", ended));
    if (status != 0) ++lost;
    EXPECT_EQ(status, 0) << "moment " << ended;
  }

  bool EndAndContinue(Way way) {
    machine().MoveToACopy();
    const bool safe = way != Killed && !App::isLoadingShown() && !rpg::GameHelpers::isGFCitadelDisableSavesOn() &&
                      (leader().onMap() || rpg::game::IsHub(leader().locationID())) &&
                      !(App::game()->questSystem() && App::game()->questSystem()->IsOnDialog());
    std::string expected = safe ? Now(leader()) : m_saved;
    const std::string place = App::game()->currentLocationID();
    leader().Rest();
    if (way == Left && leader().isPlaying() && App::onUI() == rpg::OnUIType::None && leader().hero().alive()) {
      leader().Tap(ControlType::Pause);
      Frames(3);
      if (safe) expected = Now(leader());  // a blow may have landed meanwhile
      leader().Press("_PauseWindow/Exit");
      Frames(3);
      if (leader().Sees("_LeaveWindow/Yes")) leader().Press("_LeaveWindow/Yes");
      UntilShown();
    } else if (way == Killed) {
      machine().Kill();
      Restart(machine());
    } else {
      Restart(machine());
    }
    leader().Press("_Single/Slot0");
    UntilShown();
    const std::string found = Now(leader());
    const bool same = expected.empty() ? App::game()->currentLocationID() == place : found == expected;
    fmt::print("moment {:3}, {} in {}: {}\n", ended, std::array{"killed", "closed", "left"}[way], place,
               same ? "the same" : fmt::format("NOT THE SAME\n--- saved: {}\n--- found: {}", expected, found));
    return same;
  }

  bool CanFall() {
    return leader().isPlaying() && App::onUI() == rpg::OnUIType::None && leader().hero().alive() &&
           !rpg::GameHelpers::isGFCitadelDisableSavesOn();
  }

  bool LosesNothing(Way way) {
    machine().MoveToACopy();
    const std::string place = App::game()->currentLocationID();
    const bool onRoad = rpg::game::Game::IsRoadLevel(place);
    if (rpg::GameHelpers::isGFCitadelDisableSavesOn()) {
      fmt::print("moment {:3}: not tried, for in a siege nothing is saved\n", ended);
      return true;
    }
    leader().Rest();
    const Gains before = Gains::Of(leader()), carried = Gains::Of(leader(), false);
    if (way == LoggedOut) {
      App::SaveAndQuit();
      Restart(machine());
      leader().Press("_Single/Slot0");
      UntilShown();
    } else {
      FallAndGetUp(true);
      if (!onRoad) {
        App::LoadLevel(place);
        UntilShown();
        FallAndGetUp(false);
      }
    }
    const bool isHere = leader().locationID() == place || onRoad;  // after an ending the party is at home
    const std::string missing = (isHere ? before : carried).MissingFrom(Gains::Of(leader()));
    fmt::print("moment {:3}, {} in {}: {}\n", ended,
               way == LoggedOut ? "logged out"
               : onRoad         ? "fallen"
                                : "fallen, at the inn and fallen again",
               place, missing.empty() ? "nothing is missing" : "MISSING" + missing);
    return missing.empty();
  }

  void FallAndGetUp(bool atTheInn) {
    rpg::game::TQEvents::SendA2A_Die(leader().heroID(), {});
    Until(
        "the death window", [&] { return leader().Sees("_DeathWindow/_RestartButton"); }, 20);
    Wait(3);  // it takes no blows of the fight for an answer
    std::string choice = "_RestartButton";
    for (const char* button : {"_GoCampButton", "_GoTavernButton", "_GoSwampButton", "_GoVillageButton"})
      if (auto* object = kit::UiDriver::Find(button); atTheInn && object && object->activeInHierarchy())
        if (object->Get<rt::Control>()->canBeUsed()) choice = button;
    leader().Press("_DeathWindow/" + choice);
    UntilShown();
  }

  static constexpr int kFramesOfTheStory = 75'000;
  int m_count = 0, m_untilNext = 200;
  bool m_within = false;
  std::string m_saved;
  std::mt19937 m_chance{seed};
};

TEST_F(QuitAndContinue, LongWorksAtAnyMomentOfStory) {
  BeginAlone();
  PlayToTheEnding();
  PlayGloamfen();
  fmt::print("{} moments, {} not as they were\n", ended, lost);
}

// The other half: whatever has been saved, the story goes on from there. After every save the game is killed, also
// behind a loading screen or an ending, and the walk goes on in the game that is continued.
class ContinueFromEverySave : public WholeStory {
 protected:
  ContinueFromEverySave() {
    afterFrame = [this] { Frame(); };
  }
  int ended = 0;

 private:
  void Frame() {
    if (m_within || !machine().isRunning() || App::currentSaveIndex() != 0 || !App::HasHeroSave(0)) return;
    const double since = App::secondsSinceSave();
    const bool saved = since < std::exchange(m_since, since);
    const bool leavesAnEnding = std::exchange(m_atAnEnding, App::state() == App::State::NonGameScene);
    if (saved && !leavesAnEnding && !RingsAgain()) m_framesLeft = kFramesOfAPress;
    if (ClosingSaves() && ++m_framesInHubs % 1000 == 0) m_framesLeft = 1;
    if (m_framesLeft == 0 || --m_framesLeft > 0) return;
    m_within = true;
    ++ended;
    casts += machine().Heard(rpg::game::TQEventType::S2S_HeroSkillUsed);
    Continue();
    m_since = App::secondsSinceSave();
    m_within = false;
  }

  // The game is saved whenever somebody pulls the rope of the siege's bell. Only the first pull is interrupted, or the
  // bell would never ring.
  bool RingsAgain() {
    const bool rings =
        leader().Alive("siege_bell") && Distance(leader().position(), leader().PlaceOf("siege_bell")) < 3;
    return rings && std::exchange(m_hasRung, true);
  }

  // Where the game can be saved, at any moment but two. After a restart inside an exit, the hero would have to step out
  // of it before he can use it. After a restart just behind a key press, the player would wait in vain for its window.
  bool ClosingSaves() {
    const App::GameParams* playing = App::gameParams();
    if (!playing || playing->state != App::GameParams::State::Game || App::onUI() != rpg::OnUIType::None) return false;
    if (!playing->hud->canSaveHere() || rpg::GameHelpers::isGFCitadelDisableSavesOn()) return false;
    if (!leader().steers() && leader().handsOff() < 1) return false;
    const std::string exit = leader().Nearest("inter_exit");
    return exit.empty() || Distance(leader().position(), leader().PlaceOf(exit)) > 3;
  }

  static constexpr int kFramesOfAPress = 4;  // the player is in the middle of one
  double m_since = 0;
  int m_framesLeft = 0, m_framesInHubs = 0;
  bool m_within = false, m_atAnEnding = false, m_hasRung = false;
};

TEST_F(ContinueFromEverySave, LongReachesBothEndings) {
  BeginAlone();
  PlayToTheEnding();
  PlayGloamfen();
  EXPECT_GT(ended, 50);
}

}  // namespace
}  // namespace story
