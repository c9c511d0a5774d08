#pragma once

#include <unistd.h>

#include <chrono>
#include <fstream>

#include "app/data_folder.h"
#include "app/game_state.h"
#include "characters/creatures/auto_behavior_tree.h"
#include "characters/creatures/enemy_bt.h"
#include "characters/creatures/new_creatures.h"
#include "game/game.h"
#include "input/game_input.h"
#include "runtime/core/clock.h"
#include "runtime/core/peer.h"
#include "runtime/nav/navigation.h"
#include "runtime/render/graphics.h"
#include "shell/game_starts.h"

using namespace rpg;

using Clock = std::chrono::steady_clock;
constexpr float kFrame = 1 / 60.0f;

inline double MillisecondsOf(auto action) {
  const auto start = Clock::now();
  action();
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

inline double ResidentMegabytes() {
  long pages = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return double(resident * sysconf(_SC_PAGESIZE)) / 1e6;
}

// A wood of 500 trees and stones round a clearing. With `walled` the heroes stand behind a bank.
inline std::string CrowdedPlan(bool walled) {
  constexpr int kSide = 44;
  std::string rows;
  for (int row = 0, things = 0; row < kSide; ++row) {
    rows += row ? ", \"" : "\"";
    for (int column = 0; column < kSide; ++column) {
      const int out = std::max(std::abs(row - kSide / 2), std::abs(column - kSide / 2));
      const bool edge = row % (kSide - 1) == 0 || column % (kSide - 1) == 0;
      const bool thing = !edge && out > 7 && (row + column) % 3 == 0 && things++ < 500;
      rows += edge || (walled && out == 2) ? '#' : out == 0 ? '@' : thing ? "TS"[row % 2] : ',';
    }
    rows += '"';
  }
  return fmt::format(R"({{"theme": "Themes/wood", "rows": [{}]}})", rows);
}

// The game in its main menu, on an empty data folder. The crowded wood takes the place of the woods.
struct Started {
  rt::Peer peer;
  rt::Peer::Scope running{peer};
  DataFolder folder{{}, true};
  rt::World& world = rt::World::current();

  explicit Started(const std::string& plan = {}) {
    rt::LogSink::SetQuiet(true);
    rt::SeedRandom(1);
    if (!plan.empty()) {
      rt::Resources::AddFile("Locations/level_woods.plan.json", plan);
      rt::Resources::AddFile("Locations/level_woods.script", "# Nothing happens here.\n");
    }
    world.LoadScene("startup");
    while (!App::isInMainMenu() || App::isLoadingShown()) world.Frame(0.1f);
  }

  // In a real window where there is a screen, as with xvfb-run. Without a graphics card in low quality, like the game.
  bool OpenWindow() {
    if (!rt::Graphics::Open({.vsync = false, .offscreen = !std::getenv("DISPLAY")})) return false;
    rt::Display display = rt::Graphics::display();
    display.lowQuality = rt::Graphics::isSoftwareRendered();
    rt::Graphics::SetDisplay(display);
    rt::Graphics::SetLoading(false);
    return true;
  }

  void Begin(int heroes, const std::string& place = "level_woods") {
    std::vector<App::CouchPlayer> players;
    for (int i = 0; i < heroes; ++i) players.push_back({i, GameInput::counchPlayerInputs()[std::size_t(i)]});
    heroes == 1 ? App::StartSingle(0, {}, {}, place) : App::StartCouch(0, players, {}, place);
  }

  void Enter(int heroes, const std::string& place = "level_woods") {
    Begin(heroes, place);
    while (App::state() != App::State::Game || App::isLoadingShown()) world.Frame(0.1f);
  }

  // On rings round the heroes, whom they know of. Nobody dies.
  void Besiege(int creatures, float radius) {
    const char* kinds[] = {"enemy_wolf", "enemy_skeleton", "enemy_imp", "enemy_wolf", "enemy_spitter"};
    const rt::Vec3 middle = App::game()->GetHeroTransform(App::game()->firstHeroID())->position.asVector();
    for (int i = 0; i < creatures; ++i) {
      rt::Vec3 place = middle + rt::Quat::Euler(0, float(i) * 47, 0) * rt::kForward * (radius + float(i % 4));
      if (rt::NavHit hit; rt::Navigation::FindGround(place, 6, rt::kAllNavAreas, hit)) place = hit.position;
      gameobject::AddCreature(kinds[i % 5], {place, {}});
    }
    for (int frame = 0; frame < 300; ++frame) {
      Frame();
      if (frame != 3) continue;
      for (auto* creature : world.All<gameobject::Enemy_BT>()) {
        creature->forceUpdate = true;
        creature->SetTargetDetectorRadius(14);
        creature->runner()->UpdateBehaviorExecution();
      }
    }
  }

  void Frame() {
    for (const auto& hero : App::game()->heroes()) hero->SetHealth(1e6f);
    world.Frame(kFrame);
  }
};
