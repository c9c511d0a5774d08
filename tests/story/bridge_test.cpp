#include "engine/effects/auto_effect.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "places.h"
#include "runtime/scene/world.h"

namespace story {

namespace TQEvents = rpg::game::TQEvents;

namespace {

void HearTheSummons(Player& player) {
  const auto* bailiff = App::game()->location()->GetObject("bailiff");
  if (!bailiff || bailiff->active()) return;  // who has gone away meanwhile finds him waiting, or beaten
  player.Talk("npc_bailiff", {1, 1, 1});
  player.Until("the bailiff to begin the fight", [&] { return player.Alive("bailiff"); });
}

AutoEffect* SmallPrint() {
  const auto all = rt::World::current().All<AutoEffect>();
  const auto found = std::ranges::find(all, "small_print", [](AutoEffect* one) { return one->object().name(); });
  return found == all.end() ? nullptr : *found;
}

void StrikeOnceHeIsStunned(Player& player) {
  int frames = 0;
  player.Until("the bailiff to be stunned",
               [&] { return !player.Alive("bailiff") || IsStunned("bailiff") || ++frames > 50; });
  AttackWhileStunned(player, "bailiff");
}

// While he reads aloud: out of the ring, by the shortest way.
void StepOffTheGrate(Player& player) {
  const rt::Vec3 way = player.position() - SmallPrint()->transform().position();
  player.Run({way.x, way.z}, 0.45f);
  StrikeOnceHeIsStunned(player);
}

// The costs come as a gale of paper.
void HoldUpTheShield(Player& player) {
  const auto* gale = rpg::gameobject::GameItemObject::GetByLOID("bailiff")->object().Find("Gale");
  player.Rest();
  player.Hold(ControlType::Block);
  player.Until(
      "the gale to end", [&, gale = rt::Ref(gale)] { return !gale || !gale->activeSelf(); }, 6);
  player.Release(ControlType::Block);
  StrikeOnceHeIsStunned(player);
}

bool IsGaleComing() {
  const auto* he = rpg::gameobject::GameItemObject::GetByLOID("bailiff");
  const auto* gale = he ? he->object().Find("Gale") : nullptr;
  return gale && gale->activeSelf();
}

// Keeps close, and steps round the mallet.
void FightUntil(Party& party, float health) {
  Player& player = party.leader();
  for (Player* each : party.players) each->avoided = "bailiff", each->sidesteps = true;
  auto over = [&] { return !player.Alive("bailiff") || HealthShareOf("bailiff") <= health; };
  for (int rounds = 0; !over(); ++rounds) {
    if (rounds == 120) player.GiveUp("the Bailiff's end");
    int frames = 0;
    player.Guard("a chance to strike", [&] { return over() || ++frames > 90 || SmallPrint() || IsGaleComing(); });
    if (!over() && IsGaleComing()) HoldUpTheShield(player);
    else if (!over() && SmallPrint()) StepOffTheGrate(player);
    if (!over() && Distance(player.position(), player.PlaceOf("bailiff")) > 6) player.WalkTo("bailiff", 4);
  }
  for (Player* each : party.players) each->sidesteps = false;
}

void Leave(Party& party) {
  Player& player = party.leader();
  party.Gather();
  player.Until("the beaten bailiff to speak", [&] { return player.Alive("npc_bailiff"); });
  if (party.Variable("bailiff_beaten") != "true") {
    const int coins = player.Has("item_sc");
    player.Talk("npc_bailiff");
    party.Gather();
    EXPECT_GE(player.Has("item_sc"), coins + 110);
  }
  player.WalkTo("shrine", 2);
  if (player.hero().health() < float(player.hero().maxHealth())) player.Use("shrine");
  party.GoThrough("exit");
  EXPECT_TRUE(player.onMap());
}

void Walk(Party& party) {
  Player& player = party.leader();
  player.WalkTo("lesson_writ", 2);
  player.PickUpAll();
  HearTheSummons(player);
  FightUntil(party, 0.3f);
  party.WorstMoment();  // he has begun to throw writs
  party.Wait(2);
  EXPECT_TRUE(!player.Alive("bailiff") || party.Plays("Music/boss"));
  FightUntil(party, 0);
  Leave(party);
}

}  // namespace

const Visit kBridge{"level_c2_road_encounter_first_warrior",
                    {.level = 6,
                     .items = {{"weapon_sword", 1, 2}, {"shield_01"}, {"hat_hood"}, {"item_potion_heal", 4}},
                     .open = {"level_c2_tavern_out", "level_c2_north_graveyard"}},
                    Walk,
                    "bailiff",
                    Leave};

class Bridge : public Party {
 protected:
  // By the road from the inn.
  Player& BeStopped() {
    Player& player = Arrive({"level_c2_tavern_out", kBridge.outfit});
    App::LoadMap();
    UntilShown();
    EXPECT_FALSE(player.TravelUntilStopped(kGraveyard.place));
    Until("the bridge to load", [&] { return player.isPlaying(); });
    EXPECT_EQ(player.locationID(), kBridge.place);
    return player;
  }
  // Wakes up at the inn, and travels to the graveyard. Returns whether the hero gets there without being stopped.
  bool TravelAgainAfterDeath(Player& player) {
    player.Until("the death window", [&] { return player.Sees("_GoTavernButton"); });
    Wait(1);  // to read it
    player.Press("_GoTavernButton");
    player.Until("the inn", [&] { return player.isPlaying() && player.locationID() == "level_c2_tavern_out"; });
    App::LoadMap();
    UntilShown();
    return player.TravelUntilStopped(kGraveyard.place);
  }
};
VISIT_TESTS(Bridge, kBridge)

// There is just room for him.
TEST_F(Bridge, ClickLeadsPastBushToSecretChest) {
  Player& player = Arrive(kBridge);
  const rt::Vec3 chest = player.PlaceOf("seized");
  player.WalkTo(chest - rt::kForward * 6.5f);
  Wait(1);
  player.Click(chest - rt::kForward * 1.5f);
  Wait(3);
  EXPECT_LT(Distance(player.position(), chest), 2);
}

TEST_F(Bridge, BailiffStopsHeroUntilBeaten) {
  Player& player = BeStopped();
  player.alert = true;
  player.Attack(player.Nearest("hp_bush"));
  player.Use("seized");
  Frames(5);
  EXPECT_EQ(Secrets(kBridge.place), 1);
  player.WalkTo(player.PlaceOf("gate") - rt::Vec3{2, 0, 0});
  player.Run({1, 0}, 2);
  EXPECT_LT(player.position().x, player.PlaceOf("gate").x);

  Walk(*this);
  EXPECT_GE(player.hero().level(), 7);
  EXPECT_TRUE(player.TravelUntilStopped(kGraveyard.place));
  EXPECT_TRUE(player.TravelUntilStopped("level_c2_tavern_out"));
}

TEST_F(Bridge, FriendWhoComesLaterCanRespawn) {
  Player& player = Arrive(kBridge);
  Wait(1);
  App::SaveGame();
  App::LoadMainMenu();
  UntilShown();
  Player& other = AddPlayer(machine(), Hands::Gamepad, 1);
  App::StartCouch(0, TakeSeats());
  UntilShown();
  TQEvents::SendA2A_Hit({}, {.target = other.heroID(), .damageType = rpg::game::DamageType::Hit, .damage = 1000});
  Wait(5);
  ASSERT_FALSE(other.hero().alive());
  player.Use("hearth");
  Wait(3);
  EXPECT_TRUE(other.hero().alive());
}

TEST_F(Bridge, PlayerWhoOnlyAttacksDiesAndMeetsBailiffAgain) {
  Player& player = BeStopped();
  HearTheSummons(player);
  player.usesPotions = false;
  EXPECT_ANY_THROW(player.Attack("bailiff"));
  ASSERT_FALSE(player.hero().alive());
  EXPECT_LT(HealthShareOf("bailiff"), 0.95f) << "the blows did land";

  player.Rest();
  EXPECT_FALSE(TravelAgainAfterDeath(player));
  Until("the bridge to load", [&] { return player.isPlaying(); });
  EXPECT_EQ(player.locationID(), kBridge.place);
  HearTheSummons(player);
}

TEST_F(Bridge, BeatenBailiffStopsNobodyThoughHeroFalls) {
  Player& player = BeStopped();
  HearTheSummons(player);
  auto kill = [](std::string target) {
    TQEvents::SendA2A_Hit({}, {.target = std::move(target), .damageType = rpg::game::DamageType::Hit, .damage = 1e5f});
  };
  kill("bailiff");
  player.Until("the beaten bailiff to speak", [&] { return player.Alive("npc_bailiff"); });
  player.Talk("npc_bailiff");
  kill(player.heroID());
  EXPECT_TRUE(TravelAgainAfterDeath(player));
}

TEST_F(Bridge, ItemsLeftOnBridgeAreSentToChest) {
  Player& player = BeStopped();
  using rpg::gameitem::Hero;
  const rpg::game::IBackpack& chest = *player.hero().GetBackpack(Hero::BackpackType::CampChest);
  const int stored = chest.GetAmount("item_potion_heal"), carried = player.Has("item_potion_heal");
  int slot = 0;
  while (player.hero().backpack().GetSlot(slot)->item()->itemID() != "item_potion_heal") ++slot;
  TQEvents::SendS2S_DropFromBackpack(player.heroID(), {.type = Hero::BackpackType::Backpack, .slot = slot});
  Frames(3);
  ASSERT_EQ(player.Has("item_potion_heal"), 0);
  App::LoadLevel("level_c2_tavern_out");
  UntilShown();
  EXPECT_EQ(chest.GetAmount("item_potion_heal"), stored + carried);
}

}  // namespace story
