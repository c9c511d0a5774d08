/*
 * Times the whole game model with its server: idle steps, the hundred steps after a request to
 * leave, and storing and reading a fully changed location. Played builds a game with four heroes
 * on a generated level, held in providers that keep their data as JSON. Events leave the model
 * through a bound function, wait in the server and are handled in the second half of a Step. Two
 * references show what asking every object and what bare JSON work would cost.
 */
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/writer.h>

#include "allocations.h"
#include "data/game_item_manager.h"
#include "foundation/store/helpers.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/spawns_data.h"
#include "game/storage/data_provider.h"
#include "game/storage/data_provider_temp.h"
#include "net/net_server.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

// Promises, for 4 heroes on a location of 500 objects, 50 of which are stepped: an idle step under 0.05 ms and without
// allocation; the hundred steps of a location change under 5 ms; storing and reading it, every object changed, under
// 10 ms.

namespace {

using namespace rpg::game;
using rpg::gameitem::GameItemManager;

constexpr int kObjects = 500;
constexpr std::string_view kLevel = "level_woods";

// Every call makes a store of its own, so the locations, the quests and their states don't mix.
// RapidJsonAlone relies on the JSON when it loads the stored texts as strings.
std::shared_ptr<IDataProviderExt> NewProvider() {
  return std::make_shared<DataProvider>(std::make_shared<DataProvider_Temp>(), std::make_shared<DataSerializer_Json>());
}

struct Played {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rpg::NetServer& server = rt::World::current().Create("@NetServer").Add<rpg::NetServer>();
  std::shared_ptr<IDataProviderExt> locations = NewProvider(), states = NewProvider();
  std::shared_ptr<Game> game = std::make_shared<Game>();

  Played() {
    // Bound before anything can send an event. It captures this, so a Played has to stay where it
    // was built and must not be copied or moved.
    TQEvents::sendEvent.Bind([this](std::string_view receiver, TQEventType type, rt::Value&& data) {
      server.SendGameEvent(receiver, type, std::move(data));
    });
    rpg::GameParamManager::Init();
    // Counts up instead of drawing by chance: the ids are unique within a Played, the same in
    // every run and 20 digits long.
    GameItemManager::Init([n = 0]() mutable { return fmt::format("{:020}", ++n); });

    // Every tenth object is a lever, 50 in all. The others go by i % 4: 21 is a trigger, 22 a
    // tree, 23 a stone and 24 a wolf.
    constexpr std::string_view kKinds[] = {"inter_lever", "enemy_wolf", "inter_trigger", "hp_tree", "hp_stone"};
    rpg::location::Location content;
    for (int i = 0; i < kObjects; ++i)
      content.objects[fmt::format("object_{}", i)] = std::make_shared<rpg::location::LocationObject>(
          GameItemManager::CreateGameItem(kKinds[i % 10 == 0 ? 0 : 1 + i % 4]), Transformation({float(i), 0, 0.5f}));
    // Saved under the level's name before the game enters it, as LoadCurrentLocation reads it from
    // this provider.
    locations->Save(kLevel, content);

    game->Init({.gameMode = GameMode::Couch,
                .master = true,
                .getDifficulty = std::bind_front(&rpg::GlobalParams::Game::GetDifficulty, &rpg::GlobalParams::game()),
                .skillsData = std::make_shared<rpg::gameitem::Hero::SkillsData>(),
                .storeItems = std::make_shared<vald::store::helpers::StoreItems>(),
                .spawnData = std::make_shared<SpawnsData>(),
                .locationProvider = locations,
                .locationStateProvider = states,
                .questProvider = NewProvider(),
                .questStateProvider = NewProvider()});
    for (int i = 0; i < 4; ++i)
      game->AddHero(GameItemManager::CreateGameItem<rpg::gameitem::Hero>("hero_incognito"), true);
    game->EnterLocation(std::string(kLevel));
    game->LoadCurrentLocation();
    game->location()->deathOnFall = true;
    // Works off the events of entering and loading, so that they don't fall into the first
    // measured steps.
    Settle();
  }

  // The model goes first, so that the events it sends in Update are handled in the same step.
  void Step(float dt) {
    game->Update(dt);
    server.ProcessEvents();
  }
  // No game time passes in these steps; they let queued events, and the events that follow from
  // them, run their course.
  void Settle() {
    for (int i = 0; i < 100; ++i) Step(0);
  }
  // Moves each object away from its record and saves, so that the state holds all 500: object_7
  // goes from (7, 0, 0.5) to (1.37, 2.5, 7).
  void ChangeEverything() {
    for (auto& [loid, object] : game->location()->objects)
      game->location()->SetObjectState_Transform(loid, {1.37f, 2.5f, object->transform().position.x},
                                                 Rotation::FromEuler(0, 1, 0));
    game->SaveCurrentLocationState();
  }
};

void ModelIdleStep(benchmark::State& state) {
  Played played;
  // Taken once the Played is complete. From here on, a single allocation in any round fails the
  // benchmark.
  std::size_t before = allocationCount();
  for (auto _ : state) played.Step(0.02f);
  if (allocationCount() > before) state.SkipWithError("an idle step allocates");
}
BENCHMARK(ModelIdleStep)->Unit(benchmark::kMicrosecond);

// The reference: a step that asks every object whether it has something to do.
void AskingEveryObject(benchmark::State& state) {
  Played played;
  for (auto _ : state)
    for (auto& [loid, object] : played.game->location()->objects)
      if (auto* stepped = object->behaviorAs<rpg::location::IUpdatable>(); stepped && stepped->needUpdate())
        stepped->Update(0.02f);
}
BENCHMARK(AskingEveryObject)->Unit(benchmark::kMicrosecond);

void ModelHundredSteps(benchmark::State& state) {
  Played played;
  for (auto _ : state) {
    // Each round sends the request anew, and Settle then runs the hundred steps that are promised
    // to take under 5 ms.
    TQEvents::SendM2A_OnLocationExit("level_map");
    played.Settle();
  }
}
BENCHMARK(ModelHundredSteps)->Unit(benchmark::kMillisecond);

// Each of the two also reads the location's own record.
void ModelStoreAndRead(benchmark::State& state) {
  Played played;
  played.ChangeEverything();
  for (auto _ : state) {
    // Each round reads back what it has just saved, so the changes have to survive from round to
    // round, and the count after the loop shows whether they did. The step handles the events of
    // loading before the next round.
    played.game->SaveCurrentLocationState();
    played.game->LoadCurrentLocation();
    played.Step(0);
  }
  if (played.states->Load<rpg::location::LocationState>(kLevel)->objects.size() != kObjects)
    state.SkipWithError("changes are missing");
}
BENCHMARK(ModelStoreAndRead)->Unit(benchmark::kMillisecond);

// The reference: the same texts parsed and written, without any object made of them.
void RapidJsonAlone(benchmark::State& state) {
  Played played;
  played.ChangeEverything();
  std::string record = played.locations->LoadString(kLevel), changes = played.states->LoadString(kLevel);
  for (auto _ : state) {
    // The record is parsed twice because storing and reading each need it; the changes are parsed
    // once and written once. Parse leaves its source text as it is, so all rounds can share the
    // same strings.
    rapidjson::Document documents[3];
    documents[0].Parse(record.c_str());
    documents[1].Parse(record.c_str());
    documents[2].Parse(changes.c_str());
    rapidjson::StringBuffer text;
    rapidjson::Writer writer(text);
    documents[2].Accept(writer);
    benchmark::DoNotOptimize(text.GetString());
  }
}
BENCHMARK(RapidJsonAlone)->Unit(benchmark::kMillisecond);

}  // namespace
