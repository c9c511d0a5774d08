/*
 * Starts the game on a bare field and gives effect tests the means to place targets, launch
 * effects, step time and read what was hit. The constructor adds the resources before the game
 * starts, waits until the level is shown and only then begins to record events, so those of
 * starting up don't reach a test. Place enters an item in the game's location and in the scene
 * under one loid, and Dummy builds on it. Take hands out recorded events and empties the record,
 * and WhoIsHit joins it with a wait.
 */
#pragma once

#include "data/game_item_manager.h"
#include "game/events/tq_event_names.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "kit/application.h"
#include "kit/sent_events.h"
#include "shell/game_starts.h"
#include "stage/game_item_object.h"
#include "world/effects/net_object.h"

namespace effects_test {

using namespace rpg;
using namespace rpg::gameobject;
using game::DamageType;
namespace TQEvents = game::TQEvents;
using game::TQEventType;
using rt::Vec3;
using Lines = std::vector<std::string>;

// The whole game on an empty field, with its own tables and templates. Its hero stands far away.
class FieldTest : public kit::ApplicationTest {
 protected:
  explicit FieldTest(const std::string& locationID = "level_field") {
    using rt::Resources;
    Launch([&] {
      Resources::AddFile("scenes.json",
                         R"(["Scenes/startup", "Scenes/empty", "Scenes/MainMenu", "Fields/)" + locationID + "\"]");
      // The ground box is 2 high around y -1, so its top is at 0, and it spans x 95 to 105 under
      // the hero's start at 100. Effects near the origin have no ground below them.
      Resources::AddFile("Fields/" + locationID + ".scene.json", R"({"objects": [{"rpg.Level": {}},
        {"layer": "Terrain", "position": [100, -1, 0], "BoxCollider": {"_Size": [10, 2, 10]}}]})");
      Resources::AddFile("Locations/" + locationID + ".script", "# nothing\n");
      Resources::AddFile("Locations/" + locationID + ".location.json", R"({"startPosition": {"p": {"x": 100}}})");
      Resources::AddFile("dummy.object.json", R"({"rpg.gameobject.GameItemObject": {}, "CapsuleCollider": [
        {"_Center": [0, 0.75, 0], "_Height": 1.5}, {"_Center": [0, 0.75, 0], "_Height": 1.5, "_IsTrigger": true}]})");
      // What a grave or crate lets out gets the dummy's template, so it neither walks nor attacks.
      for (std::string spawned : {"imp", "skeleton"})
        Resources::AddFile("Enemies/enemy_" + spawned + ".object.json", R"({"template": "dummy"})");
    });
    App::StartSingle(0, {}, {}, locationID);
    RunUntilShown();
    // Start-up messages are dropped here because the destructor fails the test on any error left
    // in the log.
    log.Clear();
    sent.emplace();
  }
  ~FieldTest() override {
    End();
    EXPECT_EQ(log.errors(), Lines{});
  }

  static location::Location& location() { return *App::game()->location(); }
  // Rounds to whole steps of 0.02 s: 0.3 gives 15 steps, 0 gives none.
  static void Wait(float seconds) { Step(int(std::lround(seconds / 0.02f)), 0.02f); }

  // With its own template, or this one.
  template <class T = GameItemObject>
  static T& Place(std::string_view itemID, std::string_view loid, Vec3 at, std::string path = {}) {
    auto item = gameitem::GameItemManager::CreateGameItem(itemID);
    location().AddRuntimeObject(item, game::Position(at), game::Rotation::ZERO, nullptr, loid);
    rt::Ref<T> placed = vald::engine::ResourceHelper::Create<T>(path.empty() ? item->GetPrefabPath() : path);
    placed->InitGameItemObject(nullptr, loid);
    return *placed;
  }
  // A creature that only stands there and takes a lot. It is half a unit in radius, and has a trigger too.
  static GameItemObject& Dummy(std::string_view loid, Vec3 at, std::string_view layer = "Enemy") {
    GameItemObject& dummy = Place("enemy_registrar", loid, at, "dummy");
    dummy.object().SetLayer(rt::World::LayerNumber(layer));
    return dummy;
  }
  static void Move(GameItemObject& gio, Vec3 to) {
    gio.transform().SetPosition(to);
    gio.UpdatePosition();
  }
  static void Kill(std::string_view loid) {
    auto* enemy = location().GetBehavior<location::Enemy>(loid);
    enemy->SetEnemyHealth(0);
    enemy->SetProtectionHealth(0);
  }
  template <class T>
  static T& Make(const std::string& effect, Vec3 at = {}) {
    // The reference is good only while the effect lasts. A test that asks whether it is gone keeps
    // an rt::Ref, which then turns false.
    return *rt::Ref(NetObject::Create<T>("Effects/" + effect, at, {}));
  }

  // The data of the events of a type since the last taking, of whatever type.
  template <class Data>
  std::vector<Data> Take(TQEventType type) {
    std::vector<Data> taken;
    for (const game::IEvent& e : *sent)
      if (e.eventType() == type) taken.push_back(*e.As<Data>());
    sent->clear();
    return taken;
  }
  std::vector<TQEvents::HitParams> TakeHits() { return Take<TQEvents::HitParams>(TQEventType::A2A_Hit); }
  Lines WhoIsHit(float seconds) {
    Wait(seconds);
    Lines loids;
    // One entry per hit in the order sent, so a target hit twice is listed twice.
    for (auto& hit : TakeHits()) loids.push_back(hit.target);
    return loids;
  }

  std::optional<kit::SentEvents> sent;
};

}  // namespace effects_test
