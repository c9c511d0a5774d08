#include "game/location/train.h"
#include "data/game_item_manager.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"

#include "game/events/game_events.h"
#include "runtime/audio/audio_source.h"
#include "things_kit.h"
#include "world/interaction/platform_object.h"
#include "world/interaction/train.h"

namespace things_test {
namespace {

class Railway : public ThingsTest {
 protected:
  // 16 metres of line, with a gap after 8 and a gate after 14.
  Railway() {
    player = &Play(Yard(".t=.._..g...wr", R"("t": {"id": "train", "item": "inter_train", "rpg.gameobject.Train":
                                       {"_RailsCurve": "*/line", "_FuelConsumptionPerSecond": 0.05}},
      "_": {"id": "gap", "item": "inter_rail_gap"}, "g": {"id": "gate", "item": "inter_gate", "rotation": [0, 90, 0]},
      "w": {"id": "wood", "item": "inter_firewood"}, "r": {"id": "rails", "item": "inter_rails"},
      "=": {"name": "line", "position": [-2, 0, 0], "SplineCursor": {},
                   "Spline": {"_Points": [{"position": [0, 0, 0]}, {"position": [16, 0, 0]}]}})"));
  }
  kit::Player* player = nullptr;

  static Train& train() { return The<Train>("train"); }
  void Await(Train::State state, float seconds) {
    Until(
        rt::EnumName(state), [&] { return train().state() == state; }, seconds);
  }
  void Fuel() {
    Carry("wood", At("train") + rt::kForward * 1.5f);
    Await(Train::State::Moving, 1);
  }
  void Wreck() {
    TQEvents::SendA2A_Hit("wolf", {.target = "train", .damageType = game::DamageType::Hit, .damage = 1000});
    Await(Train::State::Broken, 1);
  }
};

TEST_F(Railway, TrainStopsForHeroesGapsGatesAndLackOfFuel) {
  EXPECT_EQ(train().state(), Train::State::NoFuel);
  rt::Transform& guest = Puppet("hero_incognito", "guest", At("train") + rt::kRight * 4);
  Fuel();
  EXPECT_FALSE(Exists("wood"));
  auto stopsBefore = [&](std::string_view loid) {
    Await(Train::State::Moving, 1);
    Await(Train::State::Stopped, 6);
    EXPECT_NEAR(At(loid).x - At("train").x, 2.9f, 0.35f) << loid;
  };
  stopsBefore("guest");
  guest.SetPosition(At("train") - rt::kForward * 2);
  const auto* stone = App::game()->AddToLocation(gameitem::GameItemManager::CreateGameItem("hp_grave1"),
                                                 game::Position(At("train") + rt::kRight * 4), game::Rotation::ZERO);
  Until(
      "the gravestone to disappear", [loid = stone->loid()] { return !Exists(loid); }, 5);
  stopsBefore("gap");
  Carry("rails", At("gap"));
  stopsBefore("gate");
  Await(Train::State::NoFuel, 15);

  Vec3 place = At("train");
  LeaveAndReturn();
  EXPECT_LT(rt::Distance(At("train"), place), 0.1f);
}

TEST_F(Railway, TrackGapUsesSpareRailsWhenFirstOnesAreRemoved) {
  const std::string second = App::game()
                                 ->AddToLocation(gameitem::GameItemManager::CreateGameItem("inter_rails"),
                                                 game::Position(At("rails") + rt::kForward * 2), {})
                                 ->loid();
  Wait(1);
  auto& gap = The<PlatformObject>("gap");
  Carry("rails", At("gap"));
  Wait(0.3f);
  Carry(second, At("gap") + rt::kForward * 0.4f);
  Wait(3);
  ASSERT_TRUE(gap.item());
  const std::string first = gap.item()->loid(), other = first == second ? "rails" : second;
  Carry(first, At("wood") + rt::kForward * 2);
  Wait(2);
  ASSERT_TRUE(gap.item());
  EXPECT_EQ(gap.item()->loid(), other);
}

TEST_F(Railway, BrokenTrainLosesFuelAndWaitsForRepair) {
  Fuel();
  Wreck();
  EXPECT_EQ(Count("NewQuestSign"), 1);
  EXPECT_FALSE(train()._RepairingSound->isPlaying() || train()._TrainSound->isPlaying());

  player->Approach("train");
  Wait(0.2f);
  player->Tap(ControlType::Action);
  Wait(1);
  EXPECT_TRUE(train()._RepairingSound->isPlaying());
  Await(Train::State::NoFuel, 11);
  EXPECT_EQ(Count("NewQuestSign"), 0);
  Wait(0.3f);
  EXPECT_EQ(train().state(), Train::State::NoFuel);
  EXPECT_FALSE(train()._RepairingSound->isPlaying());
}

TEST_F(Railway, HeroBesideTrainCanRepairItAsSoonAsItBreaks) {
  player->WalkTo(At("train") - rt::kForward * 1.2f, 0.2f);
  Wreck();
  Frames(3);
  EXPECT_TRUE(train().selected());
}

TEST_F(Railway, DepartingTrainIsRepairedAndRunsToEndOfLine) {
  Wreck();
  TQEvents::SendM2A_DecorationEvent("go_away");
  Await(Train::State::GoAway, 1);
  EXPECT_EQ(Count("thing_gleams"), 1);
  Wait(2);
  LeaveAndReturn();
  Await(Train::State::Finished, 12);
  EXPECT_NEAR(At("train").x, 23, 0.01f);
}

TEST_F(Railway, InvalidTrainStateFromPeerIsRejected) {
  for (int state : {-1, 8, 1 << 30})
    game::GameEvents::SendEvent("train", game::TQEventType::M2O_CustomEvent,
                                game::PackedRecord::Pack(TQEvents::CustomEventIntParams{{"state"}, state}));
  Frames(2);
  EXPECT_EQ(train().state(), Train::State::NoFuel);
}

}  // namespace
}  // namespace things_test
