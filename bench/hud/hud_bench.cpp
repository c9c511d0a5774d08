#include <benchmark/benchmark.h>

#include "allocations.h"
#include "app/data_folder.h"
#include "app/scene_flow.h"
#include "data/game_item_manager.h"
#include "data/localization.h"
#include "game/game.h"
#include "game/journal.h"
#include "input/game_input.h"
#include "levels/gameplay/gameplay.h"
#include "levels/level_base.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/resources.h"
#include "runtime/ui/rect.h"
#include "shell/game_starts.h"
#include "stage/object_creator.h"
#include "ui/hud/hud.h"
#include "ui/hud/shop/shop_goods.h"
#include "ui/hud/shop/shop_window.h"

namespace {

using rpg::ui::HUD;
using rt::World;

// The game, as far as its main menu.
struct Menu {
  rt::Peer peer;
  rt::Peer::Scope running{peer};
  rpg::DataFolder folder{{}, true};

  Menu() {
    rt::LogSink::SetQuiet(true);
    World::current().LoadScene("startup");
    RunUntil(App::State::MainMenu);
  }

  static void RunUntil(App::State state) {
    while (App::state() != state || App::isLoadingShown()) World::current().Frame(0.1f);
  }
};

// So many heroes in the camp, which has traders.
struct Camp : Menu {
  explicit Camp(int heroes) {
    std::vector<App::CouchPlayer> seats;
    for (int i = 0; i < heroes; ++i) seats.push_back({i, rpg::GameInput::counchPlayerInputs()[i]});
    if (heroes > 1) App::StartCouch(0, seats, {}, "level_camp");
    else App::StartSingle(0, {}, {}, "level_camp");
    RunUntil(App::State::Game);
  }

  // Backpack and chest, each slot with something else.
  static void FillBags() {
    using enum rpg::gameitem::Hero::BackpackType;
    for (auto& item : rpg::gameitem::GameItemManager::GetAllGameItems())
      for (auto bag : {Backpack, CampChest})
        if (auto hero = App::game()->firstHero(); item->asItem() && hero->GetBackpack(bag)->HasEmptySlot())
          hero->PutToBackpack(bag, item, 3);
    World::current().Frame(1 / 60.0f);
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

double CpuMilliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

// The mean would hide the first time, which makes slots and reads icons. A player feels that one too.
void Repeat(benchmark::State& state, const auto& measured, const auto& afterwards) {
  std::optional<double> first;
  for (auto _ : state) {
    double start = CpuMilliseconds();
    measured();
    if (!first) first = CpuMilliseconds() - start;
    state.PauseTiming();
    afterwards();
    World::current().Frame(1 / 60.0f);
    state.ResumeTiming();
  }
  state.counters["first_ms"] = first.value_or(0);
}

void OpenAgainAndAgain(
    benchmark::State& state, const char* name, const std::function<void()>& fill = [] {}) {
  HUD& hud = The<HUD>();
  auto* window = hud.object().Find(name)->Get<rpg::ui::Window>();
  auto open = [&] {
    fill();
    hud.OpenWindow(window, App::game()->firstHeroID());
    hud.Get<rt::Rect>()->LayOut();
  };
  hud.Get<rt::Rect>()->LayOut();
  Repeat(state, open, [&] { hud.CloseCurrentWindow(); });
}

// Promised: under 8 ms each. Without a screen, so the map's picture is prepared but not drawn.
void OpenWindow(benchmark::State& state, const char* name) {
  Camp camp(1);
  camp.FillBags();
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
WINDOW(_SocialMenu);

// The same promise, with its rows filled anew every time.
void OpenShop(benchmark::State& state) {
  Camp camp(1);
  camp.FillBags();
  HUD& hud = The<HUD>();
  auto goods = rpg::ui::ShopGoods("smith", *App::game()->gameVariables());
  rpg::ui::ShopParams smith;
  smith.shopName = "smith";
  smith.npcIcon = "odo";
  smith.allowSell = smith.allowUpgrade = true;
  OpenAgainAndAgain(state, "_ShopWindow", [&] { hud._ShopWindow->Reset(App::game()->firstHero(), *goods, smith); });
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

// Promised: under 30 ms. The first is made beside the camp's own, so of memory that has never been touched.
void MakeTheHud(benchmark::State& state) {
  Camp camp(1);
  HUD* hud = nullptr;
  auto make = [&] {
    hud = rpg::ObjectCreator::CreateHUD<HUD>();
    hud->Init(The<rpg::Gameplay>(), The<rpg::LevelBase>());
    hud->Get<rt::Rect>()->LayOut();
  };
  Repeat(state, make, [&] { World::current().DestroyImmediate(&hud->object()); });
}
BENCHMARK(MakeTheHud)->Unit(benchmark::kMillisecond)->Iterations(20);

// Once in a run of the game, under its first loading screen, the layouts are read and their pictures painted.
void ReadTheHud(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    {
      Menu menu;
      state.ResumeTiming();
      benchmark::DoNotOptimize(rt::Resources::Load<HUD>("UI/HUD"));
      state.PauseTiming();
    }
    state.ResumeTiming();
  }
}
BENCHMARK(ReadTheHud)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
