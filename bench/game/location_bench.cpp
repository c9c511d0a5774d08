/*
 * Times a location of 500 objects: an idle step, a walk over every object for comparison, storing
 * and reading. Place writes an authored location to JSON once and makes the live one from that
 * text. Load and Store each parse this record anew, and the text that Store returns is what Load
 * takes to bring the changes back.
 */
#include <benchmark/benchmark.h>

#include "allocations.h"
#include "data/game_item_manager.h"
#include "data/game_param_manager.h"
#include "foundation/record_json.h"
#include "game/events/game_events.h"
#include "game/identifiers.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "runtime/core/peer.h"

// Promises, for a location of 500 objects of which 50 take time to use: an idle step under 0.05 ms and without an
// allocation; with every object changed, storing it and reading it again under 10 ms together.

namespace {

using namespace rpg::location;
using rpg::game::Transformation;
using rpg::gameitem::GameItemManager;

struct Place {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  std::string record;
  std::shared_ptr<Location> location;

  Place() {
    rpg::GameParamManager::Init();
    GameItemManager::Init(rpg::game::UniqueIDGenerator::GenerateID);
    // The repeats set the mix: 150 trees, 100 wolves and 50 of each of the other five kinds. The
    // index in the key keeps equal kinds apart, as in hp_tree_1 and hp_tree_2.
    constexpr const char* kItems[] = {"inter_chest", "hp_tree",    "hp_tree",       "hp_tree",    "hp_stone",
                                      "enemy_wolf",  "enemy_wolf", "inter_trigger", "inter_gate", "locobj_spawn"};
    Location authored;
    for (int i = 0; i < 500; ++i)
      authored.objects[fmt::format("{}_{}", kItems[i % 10], i)] = std::make_shared<LocationObject>(
          GameItemManager::CreateGameItem(kItems[i % 10]), Transformation({float(i) * 0.37f, 0, float(i) * 1.13f}));
    // Has to be written before the call of Load, which parses it.
    record = vald::ToJSON(authored);
    location = Load("");
  }

  std::shared_ptr<Location> Load(const std::string& state) const {
    auto loaded = vald::FromJSON<Location>(record);
    // The parsed state is held by a temporary that ends with this statement, so Init must not keep
    // the pointer.
    loaded->Init("level_bench", vald::FromJSON<LocationState>(state).get());
    return loaded;
  }
  std::string Store() const { return vald::ToJSON(*location->GetState(vald::FromJSON<Location>(record).get())); }

  // Makes each object differ from its record, so that all 500 go into the stored state: object 10
  // moves from (3.7, 0, 11.3) to (2.6, 0, 10.2). The one long step at the end gives the uses just
  // begun time to run.
  void ChangeAll() const {
    location->ForEach([&](ILocationObject& object) {
      location->SetObjectState_Transform(object.loid(),
                                         object.transform().position - rpg::game::Position(1.1f, 0, 1.1f),
                                         rpg::game::Rotation::FromEuler(0, 1, 0));
      if (auto* usable = object.behaviorAs<Interactable>()) usable->Interact("hero");
    });
    location->Update(10);
  }
};

void LocationIdleStep(benchmark::State& state) {
  Place place;
  // Counted from here, so that what building the Place allocates stays out.
  std::size_t before = allocationCount();
  for (auto _ : state) place.location->Update(0.02f);
  state.counters["allocations"] = double(allocationCount() - before);
}
BENCHMARK(LocationIdleStep);

// The reference: asking every object whether it has something to do.
void LocationWalkedWhole(benchmark::State& state) {
  Place place;
  for (auto _ : state)
    for (const auto& entry : place.location->objects)
      if (auto* updatable = entry.second->behaviorAs<IUpdatable>()) updatable->Update(0.02f);
}
BENCHMARK(LocationWalkedWhole);

// Each of the two includes reading the location's own record, as in the game.
void LocationStore(benchmark::State& state) {
  Place place;
  place.ChangeAll();
  for (auto _ : state) benchmark::DoNotOptimize(place.Store());
  if (vald::FromJSON<LocationState>(place.Store())->objects.size() != 500) state.SkipWithError("changes are missing");
}
BENCHMARK(LocationStore)->Unit(benchmark::kMillisecond);

void LocationRead(benchmark::State& state) {
  Place place;
  place.ChangeAll();
  std::string saved = place.Store();
  for (auto _ : state) {
    benchmark::DoNotOptimize(place.Load(saved));
    // Part of the timed round: what one loaded location leaves in the events must not pile up over
    // the rounds.
    rpg::game::GameEvents::Clear();
  }
}
BENCHMARK(LocationRead)->Unit(benchmark::kMillisecond);

}  // namespace
