#include "game/events/fights.h"
#include "places.h"

namespace story {
namespace {

void ReachTheYard(Party& party) {
  Player& player = party.leader();
  player.Talk("npc_queuer", {1, 1, 1});
  player.WalkTo("shrine", 2);
  party.Gather();
  if (player.hero().health() < float(player.hero().maxHealth())) player.Use("shrine");
  player.WalkTo("lesson_keg", 1.5f);
}

// Carries a keg to his feet, and runs.
void FightWithKegs(Party& party) {
  Player& player = party.leader();
  auto toKeeper = [&] {
    const rt::Vec3 way = player.PlaceOf("keeper") - player.position();
    return rt::Vec2{way.x, way.z};
  };
  auto beaten = [&] { return !player.Alive("keeper"); };
  auto near = [&](std::string_view loid) { return Distance(player.PlaceOf(loid), player.PlaceOf("keeper")) < 4; };
  auto keepAway = [&](bool away) {
    for (Player* each : party.players) {
      each->spared = away ? std::vector<std::string>{"enemy_toll_keeper"} : std::vector<std::string>{};
      each->avoided = away ? "keeper" : "";
    }
  };
  keepAway(true);
  for (int rounds = 0; !beaten(); ++rounds) {
    if (rounds == 30) player.GiveUp("the Toll Keeper's end");
    player.Fight(14);
    player.Until("a keg", [&] { return !player.Nearest("inter_powder_keg").empty(); });
    const std::string keg = player.Nearest("inter_powder_keg");
    try {
      player.WalkTo(player.PlaceOf(keg), 1.6f);  // it may go up meanwhile
    } catch (const std::exception&) {
      if (!player.hero().alive()) throw;
      if (beaten()) break;
      player.Run({player.position().x < player.PlaceOf("keeper").x ? -1.f : 1.f, 0.3f}, 1.2f);  // he stands in the way
      continue;
    }
    if (const std::string imp = player.Nearest("enemy_imp");
        !imp.empty() && Distance(player.PlaceOf(imp), player.position()) < 8)
      continue;  // no fencing beside the powder
    try {
      if (!beaten() && player.Alive(keg) && !near(keg)) player.Use(keg);
    } catch (const std::exception&) {
      if (player.Alive(keg)) throw;
      continue;  // it went up on the last steps
    }
    player.fightsOnTheWay = false;                   // an attack would put the keg down
    while (!beaten() && toKeeper().Length() > 3.2f)  // he walks as well, and may be behind a hedge
      player.WalkTo(player.PlaceOf("keeper"), std::max(toKeeper().Length() - 1, 3.1f));
    player.fightsOnTheWay = true;
    if (!party.InHand(player).empty())  // else that would lift the keg that lies there already
      player.Tap(ControlType::Action);
    if (beaten()) break;  // by another keg, on the way
    player.Run(toKeeper() * -1, 1.4f);
    int frames = 0;
    player.Guard("the blast", [&] { return beaten() || !player.Alive(keg) || ++frames > 120; });
    player.Until("the keeper to be stunned or beaten",
                 [&] { return beaten() || IsStunned("keeper") || ++frames > 130; });
    keepAway(!IsStunned("keeper"));
    AttackWhileStunned(player, "keeper");
    keepAway(true);
    if (!beaten() && HealthShareOf("keeper") < 0.4f) party.WorstMoment();  // he is hurt, and has called his men
    if (!beaten() && HealthOf("keeper") < 100) player.Attack("keeper");
  }
  player.Fight(20);
  party.Wait(2);
}

void Leave(Party& party) {
  party.leader().Until("the gate to open", [] { return IsGateOpen("gate"); });
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kTollYard.place));
  EXPECT_TRUE(party.IsOpen(kInnYard.place));
}

void Walk(Party& party) {
  ReachTheYard(party);
  FightWithKegs(party);
  Leave(party);
}

}  // namespace

const Visit kTollYard{"level_c2_big_gate",
                      {.level = 5, .items = {{"weapon_sword"}, {"shield_01"}, {"hat_hood"}, {"item_potion_heal", 3}}},
                      Walk,
                      "keeper",
                      Leave};

using TollYard = Party;
VISIT_TESTS(TollYard, kTollYard)

TEST_F(TollYard, MusicChangesWithLocationAndAtBoss) {
  Player& player = Arrive(kTollYard);
  EXPECT_FALSE(Plays("Music/boss"));
  player.WalkTo("keeper", 7);
  Wait(3);
  EXPECT_TRUE(Plays("Music/boss"));
  for (auto [place, music] :
       {std::pair{kCamp.place, "Music/camp"}, {kWoods.place, "Music/woods"}, {kArchive.place, "Music/dungeon"}}) {
    App::LoadLevel(std::string(place));
    UntilShown();
    Wait(3);
    EXPECT_TRUE(Plays(music)) << place;
    machine().Picture(place);
  }
  App::LoadLevel(std::string(kCamp.place));
  UntilShown();
  player.GoThrough("exit");
  Wait(3);
  EXPECT_TRUE(Plays("Music/map"));
}

TEST_F(TollYard, KeeperBeatsPlayerWhoOnlyAttacks) {
  Player& player = Arrive(kTollYard);
  player.WalkTo("keeper", 3);
  OnlyStrike(player, "keeper", 1.7f);
  ASSERT_TRUE(player.Alive("keeper"));
  EXPECT_LT(HealthShareOf("keeper"), 0.95f) << "the blows did land";

  TryAgain(*this);
  EXPECT_TRUE(player.hero().alive() && player.Alive("keeper") && player.Alive("lesson_keg"));
  EXPECT_GT(Distance(player.position(), player.PlaceOf("keeper")), 12);
}

TEST_F(TollYard, CorneredHeroCanGetPastStunnedKeeper) {
  Player& player = Arrive(kTollYard);
  player.WalkTo("keeper", 6);
  rpg::game::TQEvents::SendA2A_Hit(
      player.heroID(),
      {.target = "keeper", .damageType = rpg::game::DamageType::Hit, .damage = HealthOf("keeper") * 0.6f});
  const rt::Vec3 corner{15.4f, 0, 24.4f};
  rpg::gameobject::GameItemObject::GetByLOID(player.heroID())->transform().SetPosition(corner);
  afterFrame = [&] { player.hero().SetHealth(float(player.hero().maxHealth())); };
  player.Until(
      "the keeper to be stunned beside the hero",
      [&] { return IsStunned("keeper") && Distance(player.position(), player.PlaceOf("keeper")) < 1.6f; }, 60);
  float farthest = 0;
  for (int turn = 0; turn < 24 && farthest < 3; ++turn) {
    const rt::Vec3 way = rt::Quat::Euler(0, float(turn) * 30, 0) * rt::kForward;
    player.Run({way.x, way.z}, 1.5f);
    farthest = std::max(farthest, Distance(player.position(), corner));
  }
  EXPECT_GT(farthest, 3);
}

TEST_F(TollYard, KeeperDiesToHisOwnKegsAndGateOpens) {
  Player& player = Arrive(kTollYard);
  player.alert = true;
  player.Attack(player.Nearest("hp_bush"));
  player.Use("takings");
  ReachTheYard(*this);
  for (int falls = 0; player.Alive("keeper"); ++falls) try {
      FightWithKegs(*this);
    } catch (const std::exception&) {
      if (player.hero().alive() || falls == 3) throw;
      player.Rest();
      TryAgain(*this);  // it is his fall that is tried here, not the hero's luck
    }
  EXPECT_EQ(Secrets(player.locationID()), 1);
  LeaveAndReturn();
  EXPECT_FALSE(player.Alive("keeper"));
  player.WalkTo("exit", 3);
  machine().Picture("through");
}

}  // namespace story
