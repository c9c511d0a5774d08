#include "data/localization.h"
#include "game/events/fights.h"
#include "places.h"
#include "runtime/scene/world.h"
#include "runtime/ui/text.h"
#include "ui/hud/hud.h"
#include "ui/hud/notices/ui_notification.h"
#include "world/effects/fireball.h"

namespace story {
namespace {

using rt::Vec3;

constexpr Vec3 kWellOff{21, 0, 16};  // from the cage

bool Caged(const Player& player) {
  return player.Alive("cage");
}

std::optional<Vec3> HangingStone() {
  for (auto* stone : rt::World::current().All<rpg::gameobject::StoneBossFireball>())
    if (!stone->flying()) return stone->transform().position();
  return {};
}

void ReachTheRing(Party& party) {
  Player& player = party.leader();
  if (Caged(player)) player.Talk("npc_night", {1, 1, 1, 1});  // in a fight that is continued, nobody stops for a talk
  party.Gather();
  for (Player* each : party.players) each->avoided = "Boss", each->spared = {"enemy_gf_stone_boss"};
}

// Those whom he raises lure one out of his range.
void AwaitAStone(Player& player) {
  for (int rounds = 0; !HangingStone(); ++rounds) {
    if (rounds == 30) player.GiveUp("a stone");
    player.WalkTo(kWellOff);
    int frames = 0;
    player.Guard("a stone", [&] { return HangingStone() || ++frames > 90; });
  }
}

// Round him, if he stands in the way.
void RunIntoTheStone(Player& player) {
  player.Until("its end", [&] {
    const std::optional<Vec3> stone = HangingStone();
    if (!stone) return true;
    Vec3 way = *stone - player.position();
    const Vec3 him = player.PlaceOf("Boss") - player.position(), aside{him.z, 0, -him.x};
    if (him.Length() < way.Length() && DegreesBetween(him, way) < 45) way = aside * (Dot(aside, way) < 0 ? -1.f : 1.f);
    player.Steer({way.x, way.z});
    return false;
  });
}

void CrackTheCage(Party& party) {
  Player& player = party.leader();
  for (int tries = 0; Caged(player); ++tries) {
    if (tries == 8) player.GiveUp("to crack the cage");
    AwaitAStone(player);
    RunIntoTheStone(player);
    player.Rest();
    party.Wait(0.5f);
  }
}

// His stones go on bursting on him. Against who keeps close he lifts none, so one steps back for them now and then.
void FellTheColossus(Party& party) {
  Player& player = party.leader();
  for (Player* each : party.players) each->spared.clear(), each->avoided = "Boss", each->sidesteps = true;
  auto beaten = [&] { return !player.Alive("Boss"); };
  for (int rounds = 0; !beaten(); ++rounds) {
    if (rounds == 200) player.GiveUp("the end of the Colossus");
    if (Distance(player.position(), player.PlaceOf("Boss")) > 8) player.WalkTo("Boss", 6);  // he follows nobody far
    int frames = 0;
    player.Guard("a stone", [&] { return beaten() || IsStunned("Boss") || HangingStone() || ++frames > 150; });
    if (!beaten() && !HangingStone() && !IsStunned("Boss")) {
      frames = 0;
      player.Until("a hanging stone", [&] {
        const Vec3 away = player.position() - player.PlaceOf("Boss"),
                   home = player.PlaceOf("gate1_sphere_restore_point") - player.position();
        const Vec3 way = away.Normalized() + home * 0.15f;
        player.Steer(away.Length() < 6 ? rt::Vec2{way.x, way.z} : rt::Vec2{});
        return beaten() || HangingStone() || ++frames > 90;
      });
    }
    if (!beaten() && HangingStone()) RunIntoTheStone(player);
    if (!beaten()) AttackWhileStunned(player, "Boss");
  }
  player.sidesteps = false;
  player.avoided.clear();
  player.Fight(14);
  player.Guard("his orb", [&] { return player.Alive("gate1_sphere"); });
  player.PickUpAll(8);
}

void LayTheOrb(Party& party) {
  Player& player = party.leader();
  player.WalkTo(player.PlaceOf("gate1_plate") - rt::kForward * 3);
  player.WalkTo("gate1_plate", 1);
  player.Tap(ControlType::Action);
  player.Until("the next location to open", [&] { return party.IsOpen("level_gloamfen_07"); });
}

void Leave(Party& party) {
  Player& player = party.leader();
  player.Fight(14);
  player.Guard("his orb", [&] { return player.Alive("gate1_sphere"); });
  if (!party.IsOpen("level_gloamfen_07")) {
    player.Use("gate1_sphere");
    if (party.WorstMoment()) player.Use("gate1_sphere");  // it was in his hands
    LayTheOrb(party);
  }
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kStoneRing.place));
}

void Walk(Party& party) {
  ReachTheRing(party);
  CrackTheCage(party);
  FellTheColossus(party);
  Leave(party);
}

}  // namespace

const Visit kStoneRing{
    "level_gloamfen_06",
    {.level = 12, .items = {{"weapon_axe", 1, 2}, {"shield_01"}, {"hat_hood"}, {"item_potion_heal", 4}}},
    Walk,
    "Boss",
    Leave};

using StoneRing = Party;
VISIT_TESTS(StoneRing, kStoneRing)

TEST_F(StoneRing, ColossusStaysCagedUntilHisStoneIsTouched) {
  Player& player = Arrive(kStoneRing);
  ReachTheRing(*this);
  const Vec3 middle = player.PlaceOf("cage");
  AwaitAStone(player);
  player.Until("the stone to fly", [] { return !HangingStone(); });
  Wait(2);
  EXPECT_TRUE(Caged(player));
  EXPECT_LT(Distance(player.PlaceOf("Boss"), middle), 0.2f);

  CrackTheCage(*this);
  LeaveAndReturn();
  EXPECT_FALSE(Caged(player));
  player.WalkTo(middle - rt::kForward * 4.5f);
  player.Guard("him to come out", [&] { return Distance(player.PlaceOf("Boss"), middle) > 2; });
}

TEST_F(StoneRing, CageCanBeOpenedWhileFriendStaysAtEntrance) {
  Arrive(kStoneRing, Company::Online);
  players[1]->Rest();
  ReachTheRing(*this);
  CrackTheCage(*this);
}

TEST_F(StoneRing, PlayerIsToldThatHitsDoNotDamageCage) {
  Player& player = Arrive(kStoneRing);
  rpg::game::TQEvents::SendA2A_Hit(player.heroID(),
                                   {.target = "cage", .damageType = rpg::game::DamageType::Hit, .damage = 30});
  player.Until("the notice", [] {
    return std::ranges::any_of(rt::World::current().All<rpg::ui::UINotification>(), [](const auto* banner) {
      return !banner->hidden() && banner->_Text->text() == rpg::Localization::GetUIText("notif_no_scratch");
    });
  });
}

TEST_F(StoneRing, ColossusKilledInCageStillDropsOrb) {
  Player& player = Arrive(kStoneRing);
  ReachTheRing(*this);
  for (; player.Alive("Boss"); Frames(2))
    rpg::game::TQEvents::SendA2A_Hit(player.heroID(),
                                     {.target = "Boss", .damageType = rpg::game::DamageType::Hit, .damage = 1000});
  Wait(1);
  EXPECT_FALSE(Caged(player));
  auto arrow = [] { return rt::World::current().All<rpg::ui::HUD>().at(0)->tasks().GetTaskPoint(false, true); };
  for (int tries = 0; tries < 2; ++tries) {  // the first time, he puts it down on the way
    if (tries > 0) player.Tap(ControlType::Action), Wait(1);
    EXPECT_LT(Distance(arrow().value(), player.PlaceOf("gate1_sphere")), 0.5f);
    player.Use("gate1_sphere");
    Wait(1);
    EXPECT_EQ(arrow(), player.PlaceOf("gate1_plate"));
  }
  LayTheOrb(*this);
}

TEST_F(StoneRing, LongBothSecretsCanBeReached) {
  Player& player = Arrive(kStoneRing);
  player.Use("offerings");
  player.Attack(player.Nearest("hp_bush"));
  Dig("hoard");
  EXPECT_EQ(Secrets(kStoneRing.place), 2);
}

TEST_F(StoneRing, OrbCarriedAwayReturnsToRing) {
  Player& player = Arrive(kStoneRing);
  player.alert = true;
  ReachTheRing(*this);
  CrackTheCage(*this);
  FellTheColossus(*this);
  player.Use("gate1_sphere");
  player.WalkTo("npc_night", 4);
  player.Tap(ControlType::Action);
  Wait(1);
  LeaveAndReturn();
  EXPECT_LT(Distance(player.PlaceOf("gate1_sphere"), player.PlaceOf("gate1_sphere_restore_point")), 0.5f);
  EXPECT_FALSE(IsOpen("level_gloamfen_07"));

  player.Use("gate1_sphere");
  LayTheOrb(*this);
  LeaveAndReturn();
  EXPECT_LT(Distance(player.PlaceOf("gate1_sphere"), player.PlaceOf("gate1_plate")), 0.5f);
  player.WalkTo("exit", 2.5f);
}

}  // namespace story
