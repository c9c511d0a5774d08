// Two peers: the one who has joined does the work, and both see the same.

#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/location/triggers.h"
#include "things_kit.h"
#include "world/interaction/hio_npc.h"
#include "world/interaction/hio_state_machine.h"
#include "world/interaction/train.h"

namespace things_test {
namespace {

using kit::Player;

class ObjectsOnline : public ThingsTest {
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

TEST_F(ObjectsOnline, ChestsLeversAndExplosionsShowOnBothPeers) {
  Player& guest = Guest(Yard("..c.l....k", R"("c": {"id": "chest", "item": "inter_chest"},
    "l": {"id": "lever", "item": "inter_lever"}, "k": {"id": "keg", "item": "inter_powder_keg"})"));
  guest.Use("chest");
  guest.Use("lever");
  ExpectOnBoth("an open lid", [] { return PartOf("chest", "Model/Lid").transform().up().y < 0; });
  ExpectOnBoth("the lever", [] { return The<HIO_StateMachine>("lever").currentState() == "1"; });
  TQEvents::SendM2M_Explode("keg", {});
  ExpectOnBoth("one blast", [] { return Count("powder_blast") == 1 && !GameItemObject::GetByLOID("keg"); });
}

TEST_F(ObjectsOnline, GuestCanClickChestBeforeLeverAnswers) {
  Player& guest = Guest(Yard("...lc...", R"("c": {"id": "chest", "item": "inter_chest"},
    "l": {"id": "lever", "item": "inter_lever"})"));
  line(1).delay = 0.1;
  guest.WalkTo((guest.PlaceOf("lever") + guest.PlaceOf("chest")) / 2 + Vec3{0, 0, -0.9f}, 0.2f);
  Wait(0.5f);
  for (const char* thing : {"lever", "chest"}) {
    guest.Click(guest.PlaceOf(thing) + Vec3{0, 0.4f, 0});
    Wait(0.7f);
  }
  ExpectOnBoth("an open lid", [] { return PartOf("chest", "Model/Lid").transform().up().y < 0; });
}

TEST_F(ObjectsOnline, ObjectsMovedByGuestMoveOnBothPeers) {
  Player& guest = Guest(Yard(".b..p.w...s.k...", R"("b": {"id": "box", "item": "inter_box"},
    "p": {"id": "plate", "item": "inter_plate"}, "w": {"id": "wood", "item": "inter_firewood"},
    "s": {"id": "stove", "item": "inter_stove"}, "k": {"id": "block", "item": "inter_block"})"));
  LeaveAndReturn();
  EXPECT_LE(guest.machine().Heard(game::TQEventType::M2A_SMStateSet, "stove"), 3)
      << "while the others load, time stands still";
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

TEST_F(ObjectsOnline, LeavingGuestDropsHisBox) {
  Player& guest = Guest(Yard("..b..", R"("b": {"id": "box", "item": "inter_box"})"));
  guest.Use("box");
  guest.Run({1, 0}, 0.5f);
  Close(guest.machine());
  Until("the box on the ground", [] { return The<HIO_CarriedItem>("box").state() == HIO_CarriedItem::State::Laying; });
  m_players[0]->Use("box");
}

TEST_F(ObjectsOnline, GuestFuelsTrainAndSeesItRun) {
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

TEST_F(ObjectsOnline, GuestsTalkPickupAndCaptureShowOnBothPeers) {
  Player& guest = Guest(Yard("..o.a.l.sr.c.", R"("o": {"id": "pim", "item": "inter_pim"},
    "a": {"id": "wood", "lies": "item_wood"}, "c": {"id": "cage", "item": "inter_cage", "state": "open"},
    "l": {"id": "left", "item": "inter_scales_pan"}, "r": {"id": "right", "item": "inter_scales_pan"},
    "s": {"name": "scales", "rpg.gameobject.Scales": {
      "_Platform1": {"_StateMachine": "*/left", "_Trigger": "*/left", "_UpState": "up", "_DownState": "down"},
      "_Platform2": {"_StateMachine": "*/right", "_Trigger": "*/right", "_UpState": "up", "_DownState": "down"}}})",
                             "news:\n  talk pim !\n    npc: Hello.\n"));
  auto shows = [](const char* loid, const char* state) {
    return [=] { return The<HIO_StateMachine>(loid).currentState() == state; };
  };
  ExpectOnBoth("the mark over Pim", [] { return Count("NewQuestSign") == 1; });
  guest.Talk("pim");
  ExpectOnBoth("no mark", [] { return !The<HIO_NPC>("pim").needInteraction(); });

  guest.PickUp("wood");
  ExpectOnBoth("no wood", [] { return !GameItemObject::GetByLOID("wood") && !Exists("wood"); });
  EXPECT_EQ(guest.Has("item_wood"), 1);
  EXPECT_EQ(m_players[0]->Has("item_wood"), 0);

  guest.WalkTo("left", 0.3f);
  ExpectOnBoth("the left pan down", shows("left", "down"));
  guest.WalkTo("right", 0.3f);
  ExpectOnBoth("the right pan down", shows("right", "down"));
  ExpectOnBoth("the left pan up", shows("left", "up"));

  guest.WalkTo("cage", 0.15f);
  ExpectOnBoth("a shut cage", shows("cage", "closed"));
  EXPECT_LT(rt::Distance(guest.position(), At("cage")), 0.6f);
  m_players[0]->WalkTo(At("cage") - rt::kForward * 1.4f, 0.2f);
  m_players[0]->Face("cage");
  for (int blows = 0; blows < 60 && shows("cage", "closed")(); ++blows) {
    m_players[0]->Tap(ControlType::Action);
    Wait(0.5f);
  }
  ExpectOnBoth("a broken cage", shows("cage", "broken"));
}

TEST_F(ObjectsOnline, LateGuestSeesObjectsAsHostLeftThem) {
  m_players = PlayOnline(Yard("o.k.b.p.w.s..t=..n..", R"("o": {"id": "odo", "item": "inter_odo"},
    "n": {"id": "pim", "item": "inter_pim"}, "b": {"id": "box", "item": "inter_box"},
    "p": {"id": "plate", "item": "inter_plate"}, "k": {"id": "ball", "item": "inter_sphere"},
    "w": {"id": "wood", "item": "inter_firewood"},
    "s": {"id": "stove", "item": "inter_stove", "rpg.gameobject.Stove": {"_FuelConsumptionPerSecond": 0.001}},
    "t": {"id": "train", "item": "inter_train", "rpg.gameobject.Train": {"_RailsCurve": "*/line"}},
    "=": {"name": "line", "position": [-2, 0, 0], "SplineCursor": {},
          "Spline": {"_Points": [{"position": [0, 0, 0]}, {"position": [8, 0, 0]}]}})",
                              "old:\n  talk odo\n    npc: Hello.\nnews:\n  talk pim !\n    npc: Hello.\n"),
                         1);
  m_players[0]->Talk("odo");
  Carry("box", At("plate"));
  Carry("wood", At("stove") - rt::kRight);
  TQEvents::SendA2A_Hit(heroID(), {.target = "train", .damageType = game::DamageType::Hit, .damage = 1000});
  m_players[0]->Use("ball");
  Wait(2);

  m_players.push_back(&Join());
  Until("the guest to join", [&] { return m_players[1]->isPlaying(); });
  ExpectOnBoth("the box on its plate", [] { return PartOf("box", "_PlatformEffect").activeSelf(); });
  ExpectOnBoth("the ball in the hands",
               [] { return The<HIO_CarriedItem>("ball").state() == HIO_CarriedItem::State::Taken; });
  ExpectOnBoth("a fire", [] { return PartOf("stove", "Fire").activeSelf(); });
  ExpectOnBoth("a broken train", [] { return The<Train>("train").state() == Train::State::Broken; });
  ExpectOnBoth("Pim's news", [] { return The<HIO_NPC>("pim").needInteraction(); });
  m_players[0]->Run({0, -1}, 0.5f);
  m_players[0]->Tap(ControlType::Action);
  Wait(1.5f);
  EXPECT_LT(rt::Distance(At("ball"), m_players[1]->Do([] { return At("ball"); })), 0.5f);
}

}  // namespace
}  // namespace things_test
