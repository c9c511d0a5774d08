// What the master of four sends to each joiner. Promised: under 30 KB a second in a fight with 60 creatures, and
// nothing for what stands still. The reference is every place, as a tagged value, in every frame. Headers of packets
// aren't counted.

#include <benchmark/benchmark.h>
#include <fmt/ranges.h>

#include "../../tests/kit/memory_room.h"
#include "app/data_folder.h"
#include "app/scene_flow.h"
#include "characters/hero/hero.h"
#include "game/game.h"
#include "game/location/location.h"
#include "net/coop.h"
#include "runtime/core/clock.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/resources.h"
#include "shell/game_starts.h"

namespace {

using namespace rpg;
using gameobject::GameItemObject;

constexpr float kFrame = 1 / 60.0f;
constexpr int kPlayers = 4, kCreatures = 60;

// Sixty of a kind, north and south of the heroes.
std::string Plan(std::string_view itemID) {
  std::vector<std::string> rows(15, "#" + std::string(21, '.') + "#");
  rows.front() = rows.back() = std::string(23, '#');
  rows[7][11] = '@';
  for (int i = 0; i < kCreatures; ++i) rows[std::array{4, 5, 9, 10}[i / 15]][4 + i % 15] = 'w';
  return fmt::format(R"({{"theme": "Themes/camp", "rows": ["{}"], "legend": {{"w": {{"item": "{}"}}}}}})",
                     fmt::join(rows, "\", \""), itemID);
}

struct Machine {
  rt::Peer peer;
  std::optional<DataFolder> folder;
  std::shared_ptr<kit::MemoryRoom::Line> line;
};

class Party {
 public:
  explicit Party(std::string_view itemID) {
    rt::LogSink::SetQuiet(true);
    for (Machine& it : machines) {
      rt::Peer::Scope scope(it.peer);
      it.folder.emplace(std::string(), true);
      rt::SeedRandom(std::uint32_t(&it - machines) + 1);
      rt::Resources::AddFile("Locations/level_field.plan.json", Plan(itemID));
      rt::Resources::AddFile("Locations/level_field.script", "# Nothing happens here.\n");
      rt::Resources::AddFile("scenes.json", fmt::format(R"(["{}", "Locations/level_field"])",
                                                        fmt::join(rt::World::sceneList(), "\", \"")));
      rt::World::current().LoadScene("startup");
      while (!App::isInMainMenu() || App::isLoadingShown()) rt::World::current().Frame(0.1f);
      rt::World::current().Frame(0.1f);
      it.line = m_room.Join(App::server());
      App::StartCoop(-1, {}, {}, "level_field");
    }
    for (int frame = 0; frame < 15 / kFrame; ++frame) Frame();
  }

  // The heroes are kept alive; the counter "creatures" says how many of theirs are left at the end.
  void Frame() {
    m_room.network.Advance(kFrame);
    for (Machine& it : machines) {
      rt::Peer::Scope scope(it.peer);
      if (App::state() == App::State::Game && !App::isLoadingShown()) {
        for (auto& hero : App::game()->heroes()) hero->SetHealth(float(hero->maxHealth()));
        if (rt::Clock::current().frame % 30 == 0) Strike();
      }
      rt::World::current().Frame(kFrame);
    }
  }

  static int CountCreatures() {
    auto isOne = [](auto& entry) { return entry.second->behaviorType() == location::BehaviorType::Enemy; };
    return int(std::ranges::count_if(App::game()->location()->objects, isOne));
  }

 private:
  static void Strike() {
    auto* hero = GameItemObject::GetByLOID<gameobject::Hero>(App::game()->firstHeroID());
    if (!hero) return;
    if (auto target = hero->GetMeleeTarget(true)) hero->AttakTarget(target);
  }

  kit::MemoryRoom m_room;

 public:
  Machine machines[kPlayers];
};

void MastersTraffic(benchmark::State& state, const char* itemID) {
  constexpr int kSeconds = 5;
  Party party(itemID);
  Machine& master = party.machines[0];
  std::size_t before = master.line->sent;
  for (auto _ : state)
    for (int frame = 0; frame < kSeconds / kFrame; ++frame) party.Frame();

  rt::Peer::Scope scope(master.peer);
  if (App::coop()->playerCount() != kPlayers) return state.SkipWithError("not all have joined");
  ByteStreamBuffer place(100);
  place.WriteInt(1);
  place.WriteTransformation(game::Transformation().Clone().get());
  state.counters["KB/s"] = double(master.line->sent - before) / 1000 / kSeconds;
  state.counters["reference KB/s"] = double(place.dataSize()) * (kCreatures + 1) / kFrame / 1000;
  state.counters["creatures"] = Party::CountCreatures();
}
BENCHMARK_CAPTURE(MastersTraffic, fight, "enemy_wolf")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MastersTraffic, rest, "inter_block")->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
