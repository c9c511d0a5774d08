#include <benchmark/benchmark.h>

#include "allocations.h"
#include "app/data_folder.h"
#include "app/scene_flow.h"
#include "data/localization.h"
#include "game/game.h"
#include "game/journal.h"
#include "input/game_input.h"
#include "levels/gameplay/gameplay.h"
#include "levels/level_base.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/ui/rect.h"
#include "shell/game_starts.h"
#include "stage/object_creator.h"
#include "ui/hud/hud.h"
#include "ui/hud/shop/shop_goods.h"
#include "ui/hud/shop/shop_window.h"

namespace {

using rpg::ui::HUD;
using rt::World;

// So many heroes in the camp, which has traders.
struct Camp {
  rt::Peer peer;
  rt::Peer::Scope running{peer};
  rpg::DataFolder folder{{}, true};

  explicit Camp(int heroes) {
    rt::LogSink::SetQuiet(true);
    World::current().LoadScene("startup");
    RunUntil(App::State::MainMenu);
    std::vector<App::CouchPlayer> seats;
    for (int i = 0; i < heroes; ++i) seats.push_back({i, rpg::GameInput::counchPlayerInputs()[i]});
    if (heroes > 1) App::StartCouch(0, seats, {}, "level_camp");
    else App::StartSingle(0, {}, {}, "level_camp");
    RunUntil(App::State::Game);
  }

  static void RunUntil(App::State state) {
    while (App::state() != state || App::loadingShown()) World::current().Frame(0.1f);
  }
};

template <class T>
T& The() {
  return *World::current().All<T>().at(0);
}

// Promised: under 0.3 ms, and no allocation.
void FrameWithFourPanels(benchmark::State& state) {
  Camp camp(4);
  HUD& hud = The<HUD>();
  hud.Get<rt::Rect>()->LayOut();  // without a screen nobody has asked for that yet
  hud.ManualUpdate(1 / 60.0f);
  hud.Get<rt::Rect>()->LayOut();
  std::size_t allocations = 0;
  for (auto _ : state) {
    std::size_t before = allocationCount();
    hud.ManualUpdate(1 / 60.0f);
    hud.Get<rt::Rect>()->LayOut();
    allocations += allocationCount() - before;
  }
  state.counters["allocations"] = double(allocations);
}
BENCHMARK(FrameWithFourPanels)->Unit(benchmark::kMicrosecond);

void OpenAgainAndAgain(benchmark::State& state, const char* name) {
  HUD& hud = The<HUD>();
  auto* window = hud.object().Find(name)->Get<rpg::ui::Window>();
  for (auto _ : state) {
    hud.OpenWindow(window, App::game()->firstHeroID());
    hud.Get<rt::Rect>()->LayOut();
    state.PauseTiming();
    hud.CloseCurrentWindow();
    World::current().Frame(1 / 60.0f);
    state.ResumeTiming();
  }
}

// Promised: under 8 ms each. Without a screen, so the map's picture is prepared but not drawn.
void OpenWindow(benchmark::State& state, const char* name) {
  Camp camp(1);
  OpenAgainAndAgain(state, name);
}
#define WINDOW(name) BENCHMARK_CAPTURE(OpenWindow, name, #name)->Unit(benchmark::kMillisecond)->Iterations(20)
WINDOW(_Inventory);
WINDOW(_Skills);
WINDOW(_Quests);
WINDOW(_JournalWindow);
WINDOW(_CharactersWindow);
WINDOW(_ChestWindow);
WINDOW(_Map);
WINDOW(_ExitWindow);
WINDOW(_PauseWindow);
WINDOW(_DeathWindow);

// The same promise, with its rows filled anew every time.
void OpenShop(benchmark::State& state) {
  Camp camp(1);
  HUD& hud = The<HUD>();
  auto goods = rpg::ui::ShopGoods("smith", *App::game()->gameVariables());
  rpg::ui::ShopParams smith;
  smith.shopName = "smith";
  smith.npcIcon = "odo";
  smith.allowSell = smith.allowUpgrade = true;
  hud._ShopWindow->Init();
  for (auto _ : state) {
    hud._ShopWindow->Reset(App::game()->firstHero(), *goods, smith);
    hud.OpenWindow(hud._ShopWindow, App::game()->firstHeroID());
    hud.Get<rt::Rect>()->LayOut();
    state.PauseTiming();
    hud.CloseCurrentWindow();
    World::current().Frame(1 / 60.0f);
    state.ResumeTiming();
  }
}
BENCHMARK(OpenShop)->Unit(benchmark::kMillisecond)->Iterations(20);

// The same promise, late in the story: 20 places, 60 people, 240 tasks.
void OpenALongJournal(benchmark::State& state, const char* name) {
  Camp camp(1);
  auto texts = std::make_shared<rpg::Localization::Texts>();
  texts->data["task"] = "Light the brazier behind the gate";
  rpg::Localization::LoadLocationTexts([&](const std::string&) { return texts; });
  for (int i = 0; i < 240; ++i)
    App::game()
        ->journal()
        ->GetCreateLocation(std::to_string(i / 12))
        ->GetCreateNPC(std::to_string(i / 4))
        ->AddTask(std::to_string(i), -1, "task");
  OpenAgainAndAgain(state, name);
}
BENCHMARK_CAPTURE(OpenALongJournal, _Quests, "_Quests")->Unit(benchmark::kMillisecond)->Iterations(20);
BENCHMARK_CAPTURE(OpenALongJournal, _JournalWindow, "_JournalWindow")->Unit(benchmark::kMillisecond)->Iterations(20);

// Promised: under 30 ms.
void MakeTheHud(benchmark::State& state) {
  Camp camp(1);
  for (auto _ : state) {
    HUD& hud = *rpg::ObjectCreator::CreateHUD<HUD>();
    hud.Init(The<rpg::Gameplay>(), The<rpg::LevelBase>());
    hud._ShopWindow->Init();  // also where the traders have yet to come
    hud.Get<rt::Rect>()->LayOut();
    state.PauseTiming();
    World::current().DestroyImmediate(&hud.object());
    World::current().Frame(1 / 60.0f);  // at its end the rows of the shop go
    state.ResumeTiming();
  }
}
BENCHMARK(MakeTheHud)->Unit(benchmark::kMillisecond)->Iterations(20);

}  // namespace
