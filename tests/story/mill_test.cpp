#include "characters/creatures/enemy_animation_names.h"
#include "engine/animation/animator_state.h"
#include "game/journal.h"
#include "game/location/interactable.h"
#include "game/location/location.h"
#include "game/location/triggers.h"
#include "places.h"
#include "runtime/anim/animator.h"
#include "runtime/render/renderer.h"
#include "world/interaction/train.h"

namespace story {
namespace {

using rpg::gameobject::GameItemObject;
using rpg::gameobject::Train;
using rt::Vec3;

constexpr std::string_view kCrossTheMire = "Ndi6vDmqrEGH9gPgychm";

Train& Engine() {
  return *GameItemObject::GetByLOID<Train>("train");
}

bool Holds(std::string_view trigger, std::string_view itemID) {
  return App::game()->location()->GetBehavior<rpg::location::Interactable_Trigger>(trigger)->InTriggerItemType(itemID);
}

bool IsWound() {
  return App::game()->location()->GetBehavior<rpg::location::Interactable>("winch")->interacted();
}

bool Sweeps(const Player& player) {
  return player.IsAttacking("press") &&
         rpg::AnimatorState::GetStateHash(GameItemObject::GetByLOID("press")->Get<rt::Animator>()) ==
             rpg::bt::EnemyAnimationNames::Melee2Hash;
}

// None while there is none.
std::string LyingAt(Player& player, Vec3 place, std::string_view itemID) {
  for (auto* object : App::game()->location()->GetAllLocationObjects())
    if (object->gameItem()->itemID() == itemID && Distance(player.PlaceOf(object->loid()), place) < 2)
      return object->loid();
  return {};
}

// Takes what comes at `source`, and puts it down in front of `goal`.
void Carry(Player& player, std::string_view itemID, Vec3 source, std::string_view goal, float within) {
  auto lies = [&] { return !LyingAt(player, source, itemID).empty(); };
  for (float away : {2.2f, 7.0f, 2.2f, 7.0f, 2.2f}) {  // who has followed him onto the spot goes along
    player.WalkTo(source - rt::kForward * away, 0.8f);
    player.Fight(6);
    int frames = 0;
    player.Guard(itemID, [&] { return lies() || ++frames > 450; });
    if (lies()) break;
  }
  player.Wait(0.6f);
  player.Use(LyingAt(player, source, itemID));
  player.WalkTo(goal, within);
  player.PutDown(goal);
  player.Wait(1.2f);
}

void Stoke(Player& player) {
  auto away = [&](const char* pile) { return Distance(player.PlaceOf(pile), player.PlaceOf("train")); };
  const char* pile = std::ranges::min({"woodpile_halt", "woodpile_stamp", "woodpile_yard"}, {}, away);
  Carry(player, "inter_firewood", player.PlaceOf(pile), "train", 2.6f);
}

void Mend(Player& player) {
  player.WalkTo(player.PlaceOf("train") + Engine().transform().right() * 1.2f, 0.6f);
  player.Use("train");
}

void LayRails(Player& player, std::string_view gap) {
  for (int tries = 0; !Holds(gap, "inter_rails"); ++tries) {
    if (tries == 4) player.GiveUp(fmt::format("rails in {}", gap));
    Carry(player, "inter_rails", player.PlaceOf("crane") + rt::kRight * 3, gap, 1.5f);
  }
}

// Walks behind the engine, and sees to what it lacks.
void Escort(Player& player, std::string_view trigger) {
  for (int rounds = 0; !Holds(trigger, "inter_train"); ++rounds) {
    if (rounds == 120) player.GiveUp(fmt::format("the engine at {}", trigger));
    if (Engine().state() == Train::State::Broken) Mend(player);
    else if (Engine().state() == Train::State::NoFuel) Stoke(player);
    else if (const Vec3 ahead = player.PlaceOf("train") + Engine().transform().forward() * 3;
             Engine().state() == Train::State::Stopped && !LyingAt(player, ahead, "inter_firewood").empty())
      Carry(player, "inter_firewood", ahead, "train", 2.6f);  // it lies on the rails
    else player.WalkTo(player.PlaceOf("train") - Engine().transform().forward() * 3.6f, 1.4f);
    player.Fight(9);
    player.Wait(0.3f);
  }
}

void CrossTheRiver(Party& party) {
  Player& player = party.leader();
  if (player.Alive("npc_driver")) player.Talk("npc_driver", {1, 1, 1});
  Escort(player, "underway");
  LayRails(player, "gap_halt");
  LayRails(player, "gap_bridge");
  Escort(player, "under_stamp");
  player.WalkTo("winch", 2);
  player.Guard("the stamp", [] { return IsWound() || Engine().state() == Train::State::Broken; });
}

void SeeOffTheWreckers(Party& party) {
  Player& player = party.leader();
  player.Use("winch");
  player.Fight(14);
  if (Engine().state() == Train::State::Broken) Mend(player);
  player.Guard("the wreckers", [&] {
    const auto* first = App::game()->location()->GetObject("wrecker3");
    return !first || first->active();
  });
  for (const char* last : {"wrecker3", "wrecker4", "wrecker5", "wrecker6", "wrecker7", "wrecker8"}) {
    party.Wait(0.3f);
    player.Attack(last);
  }
  player.PickUpAll(12);
  if (player.hero().health() < 0.7f * float(player.hero().maxHealth())) player.Use("shrine");
}

void MakeTheDelivery(Party& party) {
  Player& player = party.leader();
  for (Player* each : party.players) each->spared = {"enemy_press"}, each->avoided = "press";
  Escort(player, "delivered");
  player.Guard("the Press", [&] { return player.Alive("press"); });
}

// Draws its fire, goes round it, and strikes at the open hatch; in between, at the closed one.
void WreckThePress(Party& party) {
  Player& player = party.leader();
  player.avoided.clear();
  player.WalkTo("press", 5);  // from the shrine, after a fall
  int frames = 0, sinceFire = 0;
  auto step = [&] {
    if (!player.Alive("press") || !player.hero().alive()) return true;
    auto& press = GameItemObject::GetByLOID("press")->object();
    const bool fires = press.Find("Lane")->activeSelf();
    sinceFire = fires ? 0 : sinceFire + 1;
    const bool draws = sinceFire > 8 * 30 && !IsStunned("press");
    const Vec3 out = (player.position() - player.PlaceOf("press")).Normalized();
    const Vec3 side = press.transform().forward() * (draws ? 1.0f : -1.0f);
    const float gap = Distance(player.position(), player.PlaceOf("press"));
    Vec3 way = -out;
    if (Sweeps(player)) way = gap < 4 ? out : Vec3();
    else if (gap < 4 && DegreesBetween(out, side) > (draws ? 15 : 45))
      way = (side - out * Dot(side, out)).Normalized() + out * ((draws ? 3.2f : 1.7f) - gap);
    else if (draws) way = gap < 3 ? out : gap > 3.6f ? -out : Vec3();
    else if (gap < 2.3f && ++frames % 6 == 0) player.Hold(ControlType::Action), player.Release(ControlType::Action);
    player.Steer({way.x, way.z});
    return false;
  };
  for (int rounds = 0; player.Alive("press"); ++rounds) {
    if (rounds == 300 || !player.hero().alive()) player.GiveUp("the end of the Press");
    if (rounds % 90 == 89) player.WalkTo("shrine", 4);  // out of a corner
    int left = 30;
    player.Until("a second of the repair", [&] { return step() || --left == 0; });
    player.Guard("a sip", [asked = false]() mutable { return std::exchange(asked, true); });
  }
  party.Wait(4);
  player.PickUpAll(8);
}

void SeeJunoOff(Party& party) {
  Player& player = party.leader();
  if (!IsGateOpen("gate_out")) player.Talk("npc_driver_yard", {1, 1, 1});
  for (Player* each : party.players)
    each->Until("the engine to leave", [&] { return each->PlaceOf("train").x > each->PlaceOf("exit").x + 4; });
}

void Leave(Party& party) {
  party.leader().PickUpAll(8);
  if (!IsGateOpen("gate_out"))
    party.leader().Until("Juno to appear in the yard", [&] { return party.leader().Alive("npc_driver_yard"); });
  SeeJunoOff(party);
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kMill.place) && party.IsOpen("level_c3_swamp_lord"));
}

void Walk(Party& party) {
  if (!IsGateOpen("signal_stamp")) {  // who has fallen goes on from the shrine
    CrossTheRiver(party);
    party.Wait(2);
    party.WorstMoment();  // an engine's health isn't saved, and it has yet to be mended
    SeeOffTheWreckers(party);
  }
  MakeTheDelivery(party);
  WreckThePress(party);
  Leave(party);
}

}  // namespace

const Visit kMill{"level_c2_bandits_camp",
                  {.level = 8, .items = {{"weapon_sword", 1, 3}, {"shield_01"}, {"hat_hood"}, {"item_potion_heal", 5}}},
                  Walk,
                  "press",
                  Leave};

using Mill = Party;
VISIT_TESTS(Mill, kMill)

TEST_F(Mill, RiverCanBeCrossedAfterFindingBothSecrets) {
  Player& player = Arrive(kMill);
  Dig("treasure");
  for (const char* gap : {"gap_siding", "gap_bridge", "gap_halt"}) LayRails(player, gap);
  player.Use("lost_property");
  Wait(1);
  EXPECT_EQ(Secrets(kMill.place), 2);

  Stoke(player);
  Wait(3);
  EXPECT_EQ(Engine().state(), Train::State::Stopped) << "it doesn't leave without its driver";
  CrossTheRiver(*this);
}

TEST_F(Mill, GuestSeesCraneMoveAsHostDoes) {
  Player& host = Arrive(kMill, Company::Online);
  Player& guest = *players.back();
  auto isLit = [](Player& player, const char* part) {
    return player.Do(
        [&] { return GameItemObject::GetByLOID("crane")->sceneObject().Find(part)->Get<rt::Renderer>()->enabled(); });
  };
  // On the guest's screen, the rails that already lie there are beside the pallet.
  guest.Do([] {
    rt::Transform& pallet = GameItemObject::GetByLOID("crane")->sceneObject().Find("Pallet")->transform();
    pallet.SetPosition(pallet.position() + rt::kUp * 9);
  });
  int lifts = 0, differ = 0;
  bool wasUp = false;
  host.WalkTo("crane", 4);
  for (int frames = 0; frames < 20 * 30; ++frames) {
    Frames();
    const bool isUp = isLit(guest, "Bird/Neck/Load");
    lifts += isUp && !std::exchange(wasUp, isUp);
    wasUp = isUp;
    differ = isUp == isLit(host, "Bird/Neck/Load") ? 0 : differ + 1;
    ASSERT_LT(differ, 30) << "after " << frames;
  }
  EXPECT_EQ(lifts, 1);
}

TEST_F(Mill, LongLetsGuestStokeEngineAndUseCrane) {
  Player& host = Arrive(kMill, Company::Online);
  host.Talk("npc_driver", {1, 1, 1});
  Player& guest = *players.back();
  Escort(guest, "underway");
  for (const char* gap : {"gap_halt", "gap_bridge"}) LayRails(guest, gap);
  Escort(guest, "under_stamp");
  guest.WalkTo("winch", 2);
  guest.Guard("the stamp", [] { return Engine().state() == Train::State::Broken; });
  guest.Fight(14);
  Mend(guest);
  host.Until("the engine to be repaired", [] { return Engine().state() != Train::State::Broken; });
}

TEST_F(Mill, WreckersAttackEngineAndCrossbowsShootWreckers) {
  Player& player = Arrive(kMill);
  CrossTheRiver(*this);
  player.Use("winch");
  player.Fight(14);
  Mend(player);
  player.fightsOnTheWay = false;
  player.WalkTo("gap_bridge", 2);
  player.Until("damage to the engine", [] { return HealthOf("train") < 200; });
  player.Until("a wrecker to be killed", [&] { return !player.Alive("wrecker3"); });
}

TEST_F(Mill, PrintingPressBeatsPlayerWhoOnlyAttacks) {
  Player& player = Arrive(kMill);
  CrossTheRiver(*this);
  SeeOffTheWreckers(*this);
  MakeTheDelivery(*this);
  App::SaveGame();
  OnlyStrike(player, "press", 1.7f);
  ASSERT_TRUE(player.Alive("press"));
  EXPECT_LT(HealthShareOf("press"), 0.9f) << "the blows did land";

  TryAgain(*this);
  EXPECT_EQ(HealthShareOf("press"), 1);
  player.fightsOnTheWay = false;
  player.WalkTo(player.PlaceOf("lesson_boiler") - rt::Vec3{14, 0, 0}, 2);
  player.fightsOnTheWay = true;
  Wait(60);
  EXPECT_GT(HealthShareOf("press"), 0.25f) << "it isn't won by waiting for the cannon";
  LeaveAndReturn();
  EXPECT_EQ(HealthShareOf("press"), 1);
  player.WalkTo("press", 5);
  WreckThePress(*this);
  EXPECT_FALSE(IsOpen("level_c3_swamp_lord"));
  LeaveAndReturn();
  SeeJunoOff(*this);
  EXPECT_TRUE(player.Has("item_silver") >= 3 && player.Has("item_crystal_yellow"));
  EXPECT_TRUE(App::game()->journal()->GetLocation(kMill.place)->GetNPC("npc_driver")->GetTask(kCrossTheMire));
}

}  // namespace story
