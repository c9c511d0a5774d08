#include "data/localization.h"
#include "places.h"
#include "runtime/scene/world.h"
#include "stage/game_item_object.h"
#include "world/effects/damage_triggers.h"

namespace story {
namespace {

using rt::Vec3;

// Where the stakes lead: the middle of each isle, and the shores of the long way between the last two.
constexpr Vec3 kSoupIsle{13, 0, 18}, kEggIsle{11, 0, 33}, kTussock{25, 0, 33}, kPuddingIsle{39, 0, 28},
    kLastShore{55, 0, 25}, kDoorstep{55, 0, 32}, kKitchen{55, 0, 40};

void Wade(Party& party, Vec3 to) {
  party.leader().WalkTo(to, 1);
  party.leader().Fight(6);
}

void RingForAllCourses(Party& party) {
  Player& player = party.leader();
  const bool again = player.Alive("bilge");  // who has fallen finds the bells rung
  if (again && Distance(player.position(), kDoorstep) < 20) return player.WalkTo(kKitchen, 6);  // from her brazier
  player.Talk("npc_gauger", {1, 1, 1, 1});
  Wade(party, kSoupIsle);
  party.Gather();
  if (!again) player.Use("bell_soup");
  Wade(party, kEggIsle);
  party.Gather();
  if (!again) player.Use("bell_eggs");
  Wade(party, kTussock);
  Wade(party, kPuddingIsle);
  if (!again) player.Use("bell_pudding");
  Wade(party, kLastShore);
  Wade(party, kDoorstep);
  if (std::ranges::any_of(party.players, [](Player* each) { return !each->hero().alive(); })) {
    player.Use("hearth_doorstep");  // who has gone under on the way gets up here
    party.Wait(3);
  }
  if (player.hero().health() < float(player.hero().maxHealth())) player.Use("well");
  if (again) return player.WalkTo(kKitchen, 6);
  player.Talk("npc_bilge");
  player.Until("Aunt Bilge to appear", [&] { return player.Alive("bilge"); });
}

const rt::Transform& Bilge() {
  return rpg::gameobject::GameItemObject::GetByLOID("bilge")->transform();
}

std::optional<Vec3> CloudNear(Vec3 point) {
  for (auto* cloud : rt::World::current().All<rpg::gameobject::AutoDamageRepeatTrigger>())
    if (Distance(cloud->transform().position(), point) < 2.6f) return cloud->transform().position();
  return {};
}

// It may be hemmed in, and then has to fight on.
void DashTowards(Player& player, Vec3 place, float within) {
  int frames = 0;
  player.Until("room around the hero", [&] {
    const rt::Vec2 way{place.x - player.position().x, place.z - player.position().z};
    player.Steer(way);
    return way.Length() < within || ++frames > 40;
  });
  player.Steer({});
}

std::optional<Vec3> PuddingNear(const Player& player) {
  const std::string pudding = player.Nearest("enemy_pudding");
  if (pudding.empty() || Distance(player.PlaceOf(pudding), player.position()) > 8) return {};
  return player.PlaceOf(pudding);
}

// One knock, and she has to eat it herself.
void SendThePuddingBack(Player& player) {
  for (int knocks = 0; knocks < 4 && PuddingNear(player) && !IsStunned("bilge"); ++knocks) {
    DashTowards(player, *PuddingNear(player), 1.1f);
    player.Tap(ControlType::Action);
    player.Wait(0.2f);
  }
  int frames = 0;
  player.Until("Aunt Bilge to be stunned or dead",
               [&] { return IsStunned("bilge") || !player.Alive("bilge") || ++frames > 20; });
  AttackWhileStunned(player, "bilge");
}

// Steps round her ladle, breaks her eggs, and waits for her outside the steam.
void DeclineTheSecondHelping(Party& party) {
  Player& player = party.leader();
  auto beaten = [&] { return !player.Alive("bilge"); };
  for (Player* each : party.players) each->spared = {"enemy_pudding"};
  auto refuge = [&]() -> std::optional<Vec3> {
    if (auto cloud = CloudNear(player.position()))
      return kKitchen + rt::kRight * (cloud->x < kKitchen.x ? 5.0f : -5.0f);
    const Vec3 seen = Bilge().ToLocal(player.position());
    if (!player.IsAttacking("bilge") || Distance(seen, {0, 0, 1.2f}) > 1.6f) return {};
    return Bilge().ToWorld({seen.x < 0 ? -2.0f : 2.0f, 0, 0.4f});
  };
  auto egg = [&] {
    const std::string nearest = player.Nearest("hp_egg");
    return nearest.empty() || CloudNear(player.PlaceOf(nearest)) ? "" : nearest;
  };
  for (int rounds = 0; !beaten(); ++rounds) {
    if (rounds == 400) player.GiveUp("Aunt Bilge's end");
    if (PuddingNear(player)) SendThePuddingBack(player);
    if (beaten()) break;
    if (auto place = refuge()) DashTowards(player, *place, 0.5f);
    else if (const std::string fresh = egg(); !fresh.empty()) {
      DashTowards(player, player.PlaceOf(fresh), 1.1f);
      player.Tap(ControlType::Action);
    } else if (!CloudNear(player.PlaceOf("bilge"))) player.WalkTo(player.PlaceOf("bilge"), 4);
    int frames = 0;
    player.Guard("a turn of the fight",
                 [&] { return ++frames > 20 || beaten() || (frames > 1 && refuge()) || PuddingNear(player); });
    if (!beaten() && HealthShareOf("bilge") < 0.5f) party.WorstMoment();  // she has just called for seconds
  }
  player.Fight(14);
  player.PickUpAll(8);
}

void Leave(Party& party) {
  Player& player = party.leader();
  player.Guard("her to get up", [&] { return player.Alive("npc_bilge"); });
  if (party.Variable("swamplands_complete") != "true") {
    player.WalkTo(kDoorstep);  // on a couch, a friend who stands beside her has the prompt
    player.Talk("npc_bilge", {1, 1, 1});
    party.Gather();
  }
  EXPECT_EQ(party.Variable("swamplands_complete"), "true");
  EXPECT_EQ(party.Variable("goblin_boss_kill"), "true");
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kMire.place) && party.IsOpen("level_c3_bandits_camp"));
  EXPECT_TRUE(party.IsOpen("level_gloamfen_01"));
}

void Walk(Party& party) {
  RingForAllCourses(party);
  DeclineTheSecondHelping(party);
  Leave(party);
}

}  // namespace

const Visit kMire{
    "level_c3_swamp_lord",
    {.level = 10, .items = {{"weapon_sword", 1, 4}, {"shield_01"}, {"hat_hood"}, {"item_potion_heal", 5}}},
    Walk,
    "bilge",
    Leave};

using Mire = Party;
VISIT_TESTS(Mire, kMire)

TEST_F(Mire, WarnsHeroBeforeHeEntersInk) {
  Player& player = Arrive(kMire);
  for (float x : {11.5f, 13.5f, 15.5f}) {  // the whole ford
    player.WalkTo({9, 0, 4});
    EXPECT_FALSE(player.Sees("Card/Words"));
    player.WalkTo({x, 0, 7});
    EXPECT_EQ(player.Read("Card/Words"), rpg::Localization::GetUIText("lesson_ink"));
  }
}

TEST_F(Mire, InkHurtsAndDrownsHeroWhoStaysInIt) {
  Player& player = Arrive(kMire);
  for (Vec3 isle : {kSoupIsle, kEggIsle, Vec3{8, 0, 38}}) Wade(*this, isle);
  player.Fight(12);
  player.usesPotions = false;
  const float before = player.hero().health();
  Wade(*this, player.PlaceOf("larder") - rt::kForward * 1.5f);
  EXPECT_LT(player.hero().health(), before);
  EXPECT_GE(player.hero().health(), before - 30);
  player.Use("larder");
  Wait(1);
  EXPECT_EQ(Secrets(kMire.place), 1);

  player.WalkTo({8, 0, 46});
  player.Until(
      "the hero to drown", [&] { return !player.hero().alive(); }, 10);
}

TEST_F(Mire, LongHeroCanDigUpBuriedSpoons) {
  Arrive(kMire);
  for (Vec3 isle : {kSoupIsle, kEggIsle, kTussock, kPuddingIsle, Vec3{45, 0, 21}}) Wade(*this, isle);
  Dig("spoons");
  EXPECT_EQ(Secrets(kMire.place), 1);
}

TEST_F(Mire, CouchHeroWhoDrownsRespawnsAtBrazier) {
  Player& player = Arrive(kMire, Company::Couch);
  Player& other = *players[1];
  other.Rest();
  for (const char* brazier : {"unlit", "burning"}) {
    player.WalkTo({13, 0, 12});
    player.Until("the hero to drown", [&] { return !player.hero().alive(); });
    Wait(5);
    other.Use("hearth_shore");
    Wait(1);
    EXPECT_EQ(other.Read("_Notification/Banner"), "Your game is saved.") << brazier;
    Wait(2);
    ASSERT_TRUE(player.hero().alive()) << brazier;
    other.WalkTo({9, 0, 5});
  }
}

TEST_F(Mire, LongNextAreaStaysLockedIfHeroLeavesAsBossDies) {
  Player& player = Arrive({kMire.place, {.level = 14, .items = {{"weapon_axe", 1, 3}, {"item_potion_heal", 9}}}});
  RingForAllCourses(*this);
  player.Attack("bilge");
  Wait(1);
  App::LoadMap();
  UntilShown();
  EXPECT_FALSE(IsOpen("level_gloamfen_01"));
}

TEST_F(Mire, AuntBilgeBeatsPlayerWhoOnlyAttacks) {
  Player& player = Arrive(kMire);
  RingForAllCourses(*this);
  Wait(3);
  EXPECT_TRUE(Plays("Music/boss"));
  OnlyStrike(player, "bilge", 1.5f);
  ASSERT_TRUE(player.Alive("bilge"));
  EXPECT_LT(HealthShareOf("bilge"), 0.8f) << "the blows did land";
}

}  // namespace story
