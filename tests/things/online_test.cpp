// Two peers: the one who has joined does the work, and both see the same.

#include "game/location/triggers.h"
#include "things_kit.h"
#include "world/interaction/hio_state_machine.h"
#include "world/interaction/train.h"

namespace things_test {
namespace {

using kit::Player;

class Online : public ThingsTest {
 protected:
  Player& Guest(const std::string& locationID) {
    m_players = PlayOnline(locationID, 2);
    return *m_players[1];
  }
  void ExpectOnBoth(std::string_view what, const Player::Condition& holds, float seconds = 3) {
    for (Player* player : m_players) player->Until(what, holds, seconds);
  }
  std::vector<Player*> m_players;
};

TEST_F(Online, ChestsLeversAndBlastsShowOnBoth) {
  Player& guest = Guest(Yard("..c.l....k", R"("c": {"id": "chest", "item": "inter_chest"},
    "l": {"id": "lever", "item": "inter_lever"}, "k": {"id": "keg", "item": "inter_powder_keg"})"));
  guest.Use("chest");
  guest.Use("lever");
  ExpectOnBoth("an open lid", [] { return PartOf("chest", "Model/Lid").transform().up().y < 0; });
  ExpectOnBoth("the lever", [] { return The<HIO_StateMachine>("lever").currentState() == "1"; });
  TQEvents::SendM2M_Explode("keg", {});
  ExpectOnBoth("one blast", [] { return Count("powder_blast") == 1 && !GameItemObject::GetByLOID("keg"); });
}

TEST_F(Online, WhatTheGuestCarriesAndPushesArrivesOnBoth) {
  Player& guest = Guest(Yard(".b..p.w...s.k...", R"("b": {"id": "box", "item": "inter_box"},
    "p": {"id": "plate", "item": "inter_plate"}, "w": {"id": "wood", "item": "inter_firewood"},
    "s": {"id": "stove", "item": "inter_stove"}, "k": {"id": "block", "item": "inter_block"})"));
  Bring(guest, "box", "plate", 1.1f);
  ExpectOnBoth("the box on its plate", [] {
    return Model<location::Interactable_Trigger>("plate").InTrigger("box") &&
           rt::Distance(At("box"), At("plate")) < 0.2f;
  });
  Bring(guest, "wood", "stove", 1.5f);
  ExpectOnBoth("a fire", [] { return PartOf("stove", "Fire").activeSelf() && !GameItemObject::GetByLOID("wood"); });

  Vec3 from = At("block");
  guest.WalkTo(from - rt::kRight * 1.8f, 0.15f);
  guest.Use("block");
  guest.Run({1, 0}, 1.5f);
  guest.Tap(ControlType::Action);
  Wait(1);
  EXPECT_GT(At("block").x, from.x + 1);
  EXPECT_LT(rt::Distance(At("block"), guest.Do([] { return At("block"); })), 0.1f);
}

TEST_F(Online, AGuestWhoLeavesLeavesTheBox) {
  Player& guest = Guest(Yard("..b..", R"("b": {"id": "box", "item": "inter_box"})"));
  guest.Use("box");
  guest.Run({1, 0}, 0.5f);
  Close(guest.machine());
  Until("the box on the ground", [] { return The<HIO_CarriedItem>("box").state() == HIO_CarriedItem::State::Laying; });
  m_players[0]->Use("box");
}

TEST_F(Online, TheGuestFuelsTheTrainAndSeesItRun) {
  Player& guest = Guest(Yard("w...t=.....", R"("w": {"id": "wood", "item": "inter_firewood"},
    "t": {"id": "train", "item": "inter_train", "rpg.gameobject.Train": {"_RailsCurve": "*/line"}},
    "=": {"name": "line", "position": [-2, 0, 0], "SplineCursor": {},
                           "Spline": {"_Points": [{"position": [0, 0, 0]}, {"position": [10, 0, 0]}]}})"));
  Bring(guest, "wood", "train", 2.6f);
  ExpectOnBoth("a running train",
               [] { return The<Train>("train").state() == Train::State::Moving && At("train").x > 15; });
  TQEvents::SendM2A_DecorationEvent("go_away");
  ExpectOnBoth(
      "the end of the line",
      [] { return The<Train>("train").state() == Train::State::Finished && std::abs(At("train").x - 23) < 0.2f; }, 10);
}

}  // namespace
}  // namespace things_test
