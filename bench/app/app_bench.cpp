#include <benchmark/benchmark.h>

#include <random>

#include "app/data_folder.h"
#include "app/scene_flow.h"
#include "runtime/core/files.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "shell/app.h"
#include "shell/game_starts.h"
#include "shell/saves/saves.h"

namespace {

// The game in its main menu, on an empty data folder.
struct Started {
  rt::Peer peer;
  rt::Peer::Scope running{peer};
  rpg::DataFolder folder{{}, true};

  Started() {
    rt::LogSink::SetQuiet(true);
    rt::World::current().LoadScene("startup");
    while (!App::isInMainMenu() || App::isLoadingShown()) rt::World::current().Frame(1 / 60.0f);
  }
};

void StartToMainMenu(benchmark::State& state) {
  for (auto _ : state) Started game;
}
BENCHMARK(StartToMainMenu)->Unit(benchmark::kMillisecond);

constexpr int kLocations = 40;

// 50 KB that pack as badly as a real one.
std::string LocationState() {
  static std::mt19937 chance;
  std::string text = R"({"objects":{)";
  while (text.size() < 50000)
    text +=
        fmt::format(R"("{:x}{:x}":{{"iid":"hp_crate","t":{{"position":{{"x":{},"z":{}}}}},"bhp":{{"h":{}.0}}}},)",
                    chance(), chance(), float(chance() % 99999) / 997, float(chance() % 99999) / 997, chance() % 50);
  text.back() = '}';
  return text + "}";
}

// A slot of 2 MB.
struct LongGame : Started {
  std::shared_ptr<rpg::game::IDataProvider> states;
  std::vector<std::string> texts;

  LongGame() {
    App::StartSingle(0, {}, {}, "level_camp");
    states = App::GetLocationStateProvider(*App::currentSave());
    for (int i = 0; i < kLocations; ++i) states->Save(std::to_string(i), texts.emplace_back(LocationState()));
    App::Save();
  }
};

// So many of its locations have changed since the last save: in play it is one.
void FullSave(benchmark::State& state) {
  LongGame game;
  for (auto _ : state) {
    for (int i = 0; i < state.range(); ++i) game.states->Save(std::to_string(i), game.texts[i]);
    if (!App::Save()) state.SkipWithError("not saved");
  }
}
BENCHMARK(FullSave)->Arg(1)->Arg(kLocations)->Unit(benchmark::kMillisecond);

// Promise: nobody notices it when the slot is copied while others take part: under 4 ms.
void CopyWhilePlaying(benchmark::State& state) {
  LongGame game;
  while (App::isLoadingShown()) rt::World::current().Frame(1 / 60.0f);
  for (auto _ : state) App::BackUpRunningSlot();
}
BENCHMARK(CopyWhilePlaying)->Iterations(50)->Unit(benchmark::kMillisecond);

// The reference: what the disk alone takes for so many bytes.
void WriteAndFlush(benchmark::State& state) {
  Started game;
  std::string bytes(600000, 'x');
  for (auto _ : state) rt::WriteFile(rt::dataFolder() + "/bytes", bytes, rt::Previous::Keep);
}
BENCHMARK(WriteAndFlush)->Unit(benchmark::kMillisecond);

}  // namespace
