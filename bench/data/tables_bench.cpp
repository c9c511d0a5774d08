// Loading all tables and texts, 2,000 rows: under 50 ms. Lookups by id: thousands in a frame.
#include <benchmark/benchmark.h>

#include <sstream>
#include <unordered_map>

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "data/localization.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"

namespace {

using namespace rpg;

// The shipped file with `count` rows more: {0} numbers their ids, {1} the rows of one id.
std::pair<std::string, std::string> Grown(std::string file, int count, std::string_view row, int rowsPerID = 1) {
  // The file is read in a peer of its own, which ends with the call. The added rows go right
  // behind its text, so the file has to end with a line break. With 5 rows to an id, i = 7 gives
  // id 1 and row 3, and 500 rows make 100 ids.
  rt::Peer peer;
  rt::Peer::Scope scope(peer);
  std::string text;
  if (!rt::Resources::Read(file, text)) throw std::runtime_error("there is no " + file);
  for (int i = 0; i < count; ++i) text += fmt::format(fmt::runtime(row), i / rowsPerID, i % rowsPerID + 1) + "\n";
  return {file, text};
}

// Built at the first call and kept, so that later calls don't read and grow the files again.
const std::vector<std::pair<std::string, std::string>>& grownFiles() {
  static const std::vector files{
      Grown("Tables/game.weapons.csv", 500, "weapon_number_{0} , {1},  3,  16, 0.4, 160, , 4, 2, 6, , , 1", 5),
      Grown("Tables/game.items.csv", 300, "item_number_{0} , 1, heal , 60,  , 20, 1, , 2"),
      Grown("Tables/game.enemies.csv", 100, "enemy_number_{0}, 40, 20, 12, 0.6, 0.35, 0.6, , 2, 2, , , 22, drop_wolf"),
      Grown("Tables/game.drops.csv", 100, "drop_number_{0}, 0.9, , 1, item_sc, 1, 3"),
      Grown("Texts/things.texts.csv", 500, "item_number_{0}, Restores much health., Stellt viel Gesundheit her."),
      Grown("Texts/interface.texts.csv", 500, R"(text_{0}, "Well met, [hero]!", "Sei gegrüßt, [hero]!")"),
  };
  return files;
}

struct Started {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};

  Started() {
    rt::LogSink::SetQuiet(true);
    // The grown files have to be there before the Init calls that read them. The check at the end
    // looks for the last added item, 299, and the last added text, 499, and throws if either is
    // missing.
    for (auto& [file, text] : grownFiles()) rt::Resources::AddFile(file, text);
    GameParamManager::Init();
    gameitem::GameItemManager::Init([] { return std::string(20, 'x'); });
    Localization::Init("de-DE", {}, nullptr);
    rt::LogSink::SetQuiet(false);
    if (!GameParamManager::GetItem("item_number_299") || Localization::GetUIText("text_499").empty())
      throw std::runtime_error("the grown tables no longer fit their columns");
  }
};

void LoadTablesAndTexts(benchmark::State& state) {
  // Grows the files before the clock starts. A round then times a whole Started, from its new peer
  // to its destruction.
  grownFiles();
  for (auto _ : state) Started started;
}
BENCHMARK(LoadTablesAndTexts)->Unit(benchmark::kMillisecond);

// The reference: only cutting the same files into cells.
void LoadReference(benchmark::State& state) {
  for (auto _ : state)
    for (auto& [file, text] : grownFiles()) {
      std::istringstream stream(text);
      std::vector<std::string> cells;
      // Cuts at commas only: the last cell of a row and the first of the next stay together, and a
      // comma in quotes cuts too.
      for (std::string cell; std::getline(stream, cell, ',');) cells.push_back(cell);
      benchmark::DoNotOptimize(cells);
    }
}
BENCHMARK(LoadReference)->Unit(benchmark::kMillisecond);

template <class Find>
void Lookups(benchmark::State& state, Find find) {
  Started started;
  std::vector<std::string> ids;
  for (int i = 0; i < 256; ++i) ids.push_back(fmt::format("item_number_{}", i));
  // Wraps from 255 to 0 and so walks the 256 ids without a bounds check. All of them are among the
  // 300 added items.
  std::uint8_t next = 0;
  for (auto _ : state) benchmark::DoNotOptimize(find(ids[next++]));
}
BENCHMARK_CAPTURE(Lookups, Row, [](auto& id) { return GameParamManager::GetItem(id); });
BENCHMARK_CAPTURE(Lookups, Definition, [](auto& id) { return gameitem::GameItemManager::CreateGameItem(id); });
BENCHMARK_CAPTURE(Lookups, Text, [](auto& id) { return &Localization::GetSubstitution(id); });
BENCHMARK_CAPTURE(Lookups, Reference, [](auto& id) {
  // Fills itself in the first 256 lookups; after that each one finds its id.
  static std::unordered_map<std::string, int> plain;
  return plain[id];
});

void WeaponDamage(benchmark::State& state) {
  Started started;
  auto sword = gameitem::GameItemManager::CreateGameItem<gameitem::Weapon>("weapon_sword");
  sword->SetUpgradeIndex("weaponUpgrade", 2);
  for (auto _ : state) benchmark::DoNotOptimize(sword->damage());
}
BENCHMARK(WeaponDamage);

}  // namespace
