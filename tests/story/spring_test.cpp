#include "characters/creatures/creature_host.h"
#include "data/localization.h"
#include "engine/effects/auto_effect.h"
#include "game/location/interactable.h"
#include "gloamfen.h"
#include "places.h"
#include "runtime/scene/world.h"
#include "shell/saves/story_complete_data.h"

namespace story {
namespace {

using rpg::gameobject::CreatureHost;
using rpg::gameobject::GameItemObject;

void StartTheLetter(Party& party) {
  Player& player = party.leader();
  if (player.Alive("spare_n") || player.Alive("blotter")) return;  // who fell after that needn't do it again
  player.Use("draft");
  player.Until("the spare letter to run away", [&] { return player.Alive("spare_n"); });
}

// It leaps to where one stands, so all wait on the paper, leave that to it, and strike once it sticks.
void LureItOntoThePaper(Party& party) {
  Player& player = party.leader();
  const rt::Vec3 paper = player.PlaceOf("blotting_paper");
  auto sticks = [&] { return !player.Alive("spare_n") || IsStunned("spare_n"); };
  auto friendsSpare = [&](std::vector<std::string> foes) {
    for (Player* each : party.players)
      if (each != &player) each->spared = foes;
  };
  for (int leaps = 0; player.Alive("spare_n"); ++leaps) {
    if (leaps == 120) player.GiveUp("the spare n's end");
    friendsSpare({"enemy_spare_n"});
    player.fightsOnTheWay = false;
    player.WalkTo(paper, 0.7f);
    int frames = 0;
    player.Guard("it to come", [&] { return sticks() || ++frames > 120 || Distance(player.position(), paper) > 1.2f; });
    player.fightsOnTheWay = true;
    friendsSpare({});
    if (IsStunned("spare_n")) AttackWhileStunned(player, "spare_n");
    else if (frames > 120) player.Guard("a turn of the fight", [&] { return sticks() || ++frames > 240; });
  }
}

void PutItAway(Party& party) {
  Player& player = party.leader();
  party.Gather();
  player.Until("the letter to lie by the blotter", [&] { return player.Alive("blotter"); });
  player.WalkTo(player.PlaceOf("blotter") - rt::kForward * 1.2f, 0.3f);  // it may have ended right there
  player.Use("blotter");
  party.Wait(4);
  player.Talk("npc_heron");
  party.Wait(1);
}

void BlotIt(Party& party) {
  Player& player = party.leader();
  for (Player* each : party.players) each->sidesteps = true;
  try {
    player.Attack("spare_n", 2);  // as anybody does who has yet to read what it sticks to
  } catch (const std::exception&) {
    if (!player.hero().alive()) throw;
  }
  player.fightsOnTheWay = false;
  player.WalkTo("blotting_paper", 1.5f);
  player.fightsOnTheWay = true;
  for (std::string blot; !(blot = player.Nearest("enemy_blot")).empty();) player.Attack(blot, 240);
  LureItOntoThePaper(party);
  PutItAway(party);
}

void Leave(Party& party) {
  if (party.Variable("gf_on_story_complete") != "true") PutItAway(party);
  for (Player* each : party.players) {
    EXPECT_EQ(each->Do([] { return App::game()->heroHeadIndex(); }), 0);
    EXPECT_EQ(Beaks(*each), 0);
  }

  EXPECT_EQ(party.IsOpen("coming_soon"), party.Variable("kill_final_boss") == "true") << "it takes both stories";
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kSpring.place));
  EXPECT_TRUE(party.machine().Do([] { return App::GetStoryCompleteData(true); }));
  for (Player* each : party.players) {
    each->Until("the ending", [&] { return each->Sees("_SkipButton"); });
    EXPECT_EQ(each->Read("_StartText"), each->Do([] { return rpg::Localization::GetUIText("final_gf_text"); }));
  }
  party.Wait(1);
  party.machine().Picture("ending");
  for (Player* each : party.players) {
    if (each->Sees("_SkipButton")) each->Press("_SkipButton");  // on a couch, one press is for all
    each->Until("the main menu", [] { return App::isInMainMenu(); });
  }
  party.UntilShown();
}

void Walk(Party& party) {
  Player& player = party.leader();
  player.WalkTo("shrine", 2);
  party.Gather();
  if (player.hero().health() < float(player.hero().maxHealth())) player.Use("shrine");
  const auto& heron = *App::game()->location()->GetBehavior<rpg::location::Interactable>("npc_heron");
  const bool fights = player.Alive("spare_n");  // whoever comes back to it has heard the heron out
  if (heron.availableForInteraction() && !fights) player.Talk("npc_heron");
  EXPECT_EQ(App::game()->heroHeadIndex(), 1);
  EXPECT_GE(Beaks(player), Standing());
  StartTheLetter(party);
  party.WorstMoment();
  BlotIt(party);
  Leave(party);
}

}  // namespace

const Visit kSpring{"level_gloamfen_07",
                    {.level = 12,
                     .items = {{"weapon_axe", 1, 2}, {"shield_02"}, {"hat_helmet"}, {"item_potion_heal", 4}},
                     .variables = {{"gf_animal_head", "true"}, {"kill_final_boss", "true"}},
                     .open = {"level_gloamfen_04"}},
                    Walk,
                    "spare_n",
                    Leave};

using Spring = Party;
VISIT_TESTS(Spring, kSpring)

TEST_F(Spring, EndingIsNotRepeatedOnNextVisit) {
  Player& player = Arrive(kSpring);
  EXPECT_EQ(Beaks(player), 1) << "from the first picture on";
  player.Use("offerings");
  StartTheLetter(*this);
  EXPECT_EQ(Secrets(kSpring.place), 1);
  LeaveAndReturn();
  BlotIt(*this);
  GoThrough("way_back");
  player.Press("_SkipButton");
  player.Until("the main menu", [] { return App::isInMainMenu(); });
  UntilShown();

  Continue();
  EXPECT_EQ(player.locationID(), "level_gloamfen_04");
  GoThrough("exit");
  player.Travel("level_gloamfen_04");  // on the first visit to the map, each place glows once
  GoThrough("exit");
  EXPECT_FALSE(player.Sees("level_gloamfen_07/_OpenEffect")) << "the spring isn't the next place any more";
  App::LoadLevel(std::string(kSpring.place));
  UntilShown();
  EXPECT_TRUE(player.Alive("clear_water") && !player.Alive("spare_n"));
  GoThrough("exit");
  EXPECT_TRUE(player.onMap());
}

TEST_F(Spring, BossSticksToPaperWhenItsAttackMisses) {
  Player& player = Arrive(kSpring);
  StartTheLetter(*this);
  afterFrame = [&] { player.hero().SetHealth(float(player.hero().maxHealth())); };
  player.fightsOnTheWay = false;
  constexpr float kStep = 1 / 60.0f;
  const rt::Vec3 paper = player.PlaceOf("blotting_paper");
  auto marked = [&] {
    return std::ranges::any_of(rt::World::current().All<AutoEffect>(), [&](AutoEffect* one) {
      return one->object().name() == "warning" && Distance(one->object().transform().position(), paper) < 0.8f;
    });
  };
  for (float waits :
       {1.5f, 0.8f, 0.76f, 0.72f, 0.68f, 0.5f}) {  // who leaves at the last moment is hurt, or has caught it
    player.Until("the attack's ring on the paper", [&] {
      const rt::Vec3 way = paper - player.position();
      player.Steer(way.Length() > 0.3f ? rt::Vec2{way.x, way.z} : rt::Vec2{});
      return marked();
    });
    player.Steer({});
    const float health = player.hero().health();
    bool hurt = false, leaves = false;
    for (float time = 0; time < 1.4f && !IsStunned("spare_n"); time += kStep) {
      if (time >= waits && !std::exchange(leaves, true)) player.Steer({-1, 0});
      machine().Frame(kStep);
      hurt |= player.hero().health() < health;
      EXPECT_FALSE(hurt && time < 0.95f) << "the ring still fills";
    }
    player.Steer({});
    EXPECT_TRUE(hurt || IsStunned("spare_n")) << waits;
    EXPECT_FALSE(waits > 1 && IsStunned("spare_n")) << "it has landed on somebody";
    if (waits != 0.5f) player.Until("the letter to tear itself off", [] { return !IsStunned("spare_n"); });
  }
  const auto* letter = GameItemObject::GetByLOID("spare_n");
  EXPECT_LT(letter->transform().forward().z, -0.99f) << "from the side it is a plank";
  player.Until("the letter to tear itself off", [] { return !IsStunned("spare_n"); });
  Wait(1.2f);
  EXPECT_GT(Distance(player.PlaceOf("spare_n"), paper), 4) << "who wants that again has to go there again";
}

TEST_F(Spring, BossDoesNotFollowHeroToExit) {
  Player& player = Arrive(kSpring);
  StartTheLetter(*this);
  afterFrame = [&] { player.hero().SetHealth(float(player.hero().maxHealth())); };
  player.Until("the letter to come", [&] {
    const rt::Vec3 way = player.PlaceOf("spare_n") - player.position();
    player.Steer(way.Length() > 2 ? rt::Vec2{way.x, way.z} : rt::Vec2{});
    return way.Length() < 2.5f;
  });
  player.fightsOnTheWay = false;
  const rt::Vec3 wayOut = player.PlaceOf("way_back");
  player.WalkTo(wayOut + rt::kForward * 3, 0.5f);
  for (int frames = 0; frames < 300; ++frames) {
    Frames();
    ASSERT_GT(Distance(player.PlaceOf("spare_n"), wayOut), 6) << "it would throw the hero out of the fight";
  }
}

TEST_F(Spring, BossPrefersHeroOnBlottingPaper) {
  Player& bait = Arrive(kSpring, Company::Couch);
  StartTheLetter(*this);
  players[1]->Rest();  // beside it
  bait.fightsOnTheWay = false;
  bait.WalkTo(bait.PlaceOf("blotting_paper"), 0.7f);
  Wait(1);
  EXPECT_EQ(GameItemObject::GetByLOID<CreatureHost>("spare_n")->target().loid(), bait.heroID());
}

TEST_F(Spring, LongCanStillBeFinishedAfterDeath) {
  Arrive(kSpring);
  StartTheLetter(*this);
  leader().hero().SetHealth(20);  // one who stands still strikes back, and might win
  TryAgain(*this, 120);
  leader().alert = true;  // whether a person wins is asked by the whole story
  BlotIt(*this);
  EXPECT_EQ(Variable("gf_on_story_complete"), "true");
}

}  // namespace story
