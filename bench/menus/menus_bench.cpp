#include <benchmark/benchmark.h>

#include "app/data_folder.h"
#include "app/scene_flow.h"
#include "game/hero/new_heroes.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "shell/saves/saves.h"

namespace {

void UntilTheMenuShows() {
  do rt::World::current().Frame(1 / 60.0f);
  while (!App::isInMainMenu() || App::isLoadingShown());
}

// From the request to the menu, its scene included, without a screen. Promised: under 0.3 s with 100 slots.
void OpenMainMenu(benchmark::State& state) {
  rt::Peer peer;
  rt::Peer::Scope running(peer);
  rpg::DataFolder folder({}, true);
  rt::LogSink::SetQuiet(true);
  rt::World::current().LoadScene("startup");
  UntilTheMenuShows();
  for (int slot = 0; slot < state.range(); ++slot)
    App::SaveHero(rpg::GameHelpers::CreateHero(true, false).get(), App::CreateSaveProvider(slot).get(), false);

  for (auto _ : state) {
    App::LoadMainMenu();
    UntilTheMenuShows();
  }
}
BENCHMARK(OpenMainMenu)->ArgName("slots")->Arg(0)->Arg(100)->Unit(benchmark::kMillisecond);

}  // namespace
