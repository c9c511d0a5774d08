#pragma once

#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "kit/application.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"

namespace stage_test {

using namespace rpg;
using namespace rpg::gameobject;
using game::DamageType;
namespace TQEvents = game::TQEvents;
using rt::Vec3;
using Lines = std::vector<std::string>;

// A copy of an object, given as its members in the form of a template.
rt::SceneObject& Spawn(const std::string& members, Vec3 at = {});

Lines TakeErrors(kit::CapturedLog& log);  // without the number of the frame

// A GameItemObject that shows what its heirs can reach, and counts.
class Probe : public GameItemObject {
  RT_CLASS(Probe, GameItemObject)
 public:
  using GameItemObject::InitWorldUI, GameItemObject::SetUI, GameItemObject::uiPoint;
  int inits = 0, events = 0;

 private:
  void Init() override { ++inits; }
  void OnGameEvent(const game::IEvent& e) override {
    ++events;
    GameItemObject::OnGameEvent(e);
  }
};

// The whole game, running in an empty location. Its hero stands far from the origin. Wolves, stumps (which can't move)
// and pets have the radius 0.5.
class StageTest : public kit::ApplicationTest {
 protected:
  explicit StageTest(const std::string& locationID = "level_woods", const std::function<void()>& before = {});
  ~StageTest() override;  // fails on errors that the test hasn't taken

  static location::Location& location() { return *App::game()->location(); }
  static void AddToModel(std::string_view itemID, std::string_view loid, Vec3 at = {});
  // Into the model, and into the scene: a Probe with these further members, bound.
  static Probe& Place(std::string_view itemID, std::string_view loid, Vec3 at = {}, const std::string& members = {});
  static Probe& Unbound(const std::string& members = {});
  static void Kill(std::string_view loid);  // in the model, without an event
};

}  // namespace stage_test
