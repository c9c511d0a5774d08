#include <benchmark/benchmark.h>

#include "app/data_folder.h"
#include "app/scene_flow.h"
#include "game/game.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"
#include "shell/game_starts.h"
#include "ui/worldmap/level_map.h"
#include "ui/worldmap/map.h"

namespace {

using rt::World;

// On the map, with every place open and the ink still there.
struct OnMap {
  rt::Peer peer;
  rt::Peer::Scope running{peer};
  rpg::DataFolder folder{{}, true};

  OnMap() {
    rt::LogSink::SetQuiet(true);
    World::current().LoadScene("startup");
    RunUntil(App::State::MainMenu);
    App::StartSingle(0, {}, {}, "level_camp");
    RunUntil(App::State::Game);
    Open();
    for (const auto& marker : level().levels()) App::game()->gameVariables()->OpenLevel(marker->levelID());
    Open();
  }

  static rpg::Level_Map& level() { return *World::current().All<rpg::Level_Map>().at(0); }
  static void Open() {
    App::LoadMap();
    RunUntil(App::State::Map);
  }
  static void RunUntil(App::State state) {
    while (App::state() != state || App::isLoadingShown()) World::current().Frame(0.1f);
  }
};

// Promised: under 0.1 s. The whole change of scene, with its save; the loading screen's waits take no time here.
void OpenTheMap(benchmark::State& state) {
  OnMap game;
  for (auto _ : state) OnMap::Open();
}
BENCHMARK(OpenTheMap)->Unit(benchmark::kMillisecond);

// Its part of that, for reference.
void BuildTheDarkness(benchmark::State& state) {
  OnMap game;
  std::vector<std::unique_ptr<rpg::ui::MapDarkness>> built(2);  // each starts from the material of the one before
  for (std::size_t i = 0; auto _ : state) {
    (built[++i % 2] = std::make_unique<rpg::ui::MapDarkness>())->BuildMap(OnMap::level(), [](auto&) { return true; });
  }
}
BENCHMARK(BuildTheDarkness)->Unit(benchmark::kMillisecond);

void FrameOnTheMap(benchmark::State& state) {
  OnMap game;
  for (auto _ : state) World::current().Frame(1 / 60.0f);
}
BENCHMARK(FrameOnTheMap)->Unit(benchmark::kMicrosecond);

}  // namespace
