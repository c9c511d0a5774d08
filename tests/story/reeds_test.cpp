#include "gloamfen.h"

namespace story {
namespace {

// Goes to wherever it shines, and knows no other way.
void FollowTheWisp(Party& party) {
  Player& player = party.leader();
  for (int hops = 0; Distance(player.PlaceOf("wisp"), player.PlaceOf("draft")) > 3; ++hops) {
    if (hops == 60) player.GiveUp("the wisp's last perch");
    const rt::Vec3 perch = player.PlaceOf("wisp");
    player.WalkTo(perch, 2.4f);
    if (hops == 9 && party.WorstMoment()) {
      EXPECT_GT(Distance(player.PlaceOf("wisp"), player.PlaceOf("way_back")), 20) << "it goes on from where it was";
    }
    if (const std::string foe = player.Nearest("enemy_");
        !foe.empty() && Distance(player.PlaceOf(foe), player.position()) < 6)
      party.Gather();
    party.Frames(4);
  }
}

void Walk(Party& party) {
  Player& player = party.leader();
  player.Talk("npc_furryman", {1, 1, 1});
  FollowTheWisp(party);
  player.Use("draft");
  player.Until(
      "feathers on each hero", [&] { return OnHeroes(player, "Feathers") >= Standing(); }, 3);
  for (Player* each : party.players)  // a guest's connection may have stalled
    each->Until(
        "a beak on each hero", [&] { return App::game()->heroHeadIndex() == 1 && Beaks(*each) >= Standing(); }, 10);
  player.Talk("npc_heron", {1, 1, 1});
  party.GoThrough("exit");
  EXPECT_TRUE(party.IsCompleted(kReeds.place));
  EXPECT_TRUE(party.IsOpen("level_gloamfen_04"));
}

}  // namespace

const Visit kReeds{"level_gloamfen_01",
                   {.level = 12,
                    .items = {{"weapon_axe", 1, 2}, {"shield_02"}, {"hat_helmet"}},
                    .variables = {{"goblin_boss_kill", "true"}}},
                   Walk};

using Reeds = Party;
VISIT_TESTS(Reeds, kReeds)

TEST_F(Reeds, BothSecretsCanBeFound) {
  Player& player = Arrive(kReeds);
  Dig("dropped_x");
  player.Use("larder");
  player.Use("draft");
  Wait(3);
  EXPECT_EQ(Secrets(kReeds.place), 2);

  LeaveAndReturn();
  Wait(1);
  EXPECT_EQ(Beaks(player), 1);
  EXPECT_FALSE(player.Alive("exit")) << "it would complete the place, and nothing would be open";
  player.Talk("npc_heron", {3});
  Wait(1);
  EXPECT_TRUE(IsOpen("level_gloamfen_04"));
}

}  // namespace story
