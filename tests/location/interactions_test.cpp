#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/location/explosives.h"
#include "game/location/state_machines.h"
#include "game/location/train.h"
#include "game/location/triggers.h"
#include "kit/scripted_random.h"
#include "location_kit.h"

namespace location_test {
namespace {

class InteractionTest : public LocationTest {
 protected:
  // Those of the events sent that begin like this.
  Lines Only(std::string_view start) {
    Lines lines = Sent();
    std::erase_if(lines, [&](const std::string& line) { return !line.starts_with(start); });
    return lines;
  }
  void Steps(int count, float dt) {
    while (count-- > 0) location->Update(dt);
  }
};

TEST_F(InteractionTest, ReportsProgressInPercentAndCompletes) {
  auto& lever = Add<Interactable>("inter_slow");
  lever.drop = "drop_key";
  lever.Interact("ann");
  Steps(1, 1 / 64.f);
  EXPECT_EQ(Sent(), Lines{"M2A_OnInteraction it ann"});

  Steps(1, 1 - 1 / 64.f);
  Steps(2, 0);
  EXPECT_FALSE(lever.interacted());
  Steps(2, 1);
  EXPECT_EQ(Sent(), (Lines{"M2A_InteractionProgress it {actorID=ann progress=50}",
                           "M2A_InteractionProgress it {actorID=ann progress=100}",
                           "M2M_Drop it {dropID=drop_key position=(1 0 2)}", "M2A_Interacted it ann"}));
  EXPECT_TRUE(lever.interacted());
}

TEST_F(InteractionTest, SendsEachPercentOnce) {
  Add<Interactable>("inter_slow").Interact("ann");
  Steps(2 * 240 + 1, 1 / 240.f);
  EXPECT_EQ(Only("M2A_InteractionProgress").size(), 100u);
}

TEST_F(InteractionTest, OnlyOneHeroCanUseObjectAtSameTime) {
  auto& lever = Add<Interactable>("inter_slow");
  lever.Interact("ann");
  lever.Interact("ann");
  lever.Interact("bob");
  lever.StopInteraction("bob");
  lever.StopInteraction("ann");
  Steps(1, 5);
  lever.Interact("bob");
  EXPECT_EQ(Sent(), (Lines{"M2A_OnInteraction it ann", "M2A_InteractionFailed bob it", "M2A_InteractionStopped it ann",
                           "M2A_OnInteraction it bob"}));
}

TEST_F(InteractionTest, HeroWhoKeepsRetryingYieldsToWaitingHero) {
  auto& lever = Add<Interactable>("inter_slow");
  for (int tries = 0; tries < 3; ++tries) {
    lever.Interact("ann");
    lever.Interact("bob");
    lever.StopInteraction("ann");
  }
  Sent();
  lever.Interact("ann");
  lever.Interact("bob");
  lever.StopInteraction("bob");
  Wait(15);
  lever.Interact("ann");
  EXPECT_EQ(Sent(), (Lines{"M2A_InteractionFailed ann it", "M2A_OnInteraction it bob", "M2A_InteractionStopped it bob",
                           "M2A_OnInteraction it ann"}));
}

TEST_F(InteractionTest, EachInteractiveObjectSendsExpectedEventsWhenUsed) {
  const std::string used = "M2A_Interacted it ann", spent = "M2A_AvailableForInteraction it false";
  const std::pair<const char*, Lines> kinds[] = {
      {"inter_torch", {used}},
      {"inter_onetime", {used, spent}},
      {"inter_heal", {"A2A_Heal ann {value=50 healer=it}", used, spent}},
      {"inter_door", {used, spent, "M2A_SMStateSet it open"}},
      {"inter_switch", {used, "M2A_SMStateSet it 0"}},
      {"inter_dry_well", {"A2A_Heal ann {healer=it}", used}},  // without a speed it would never end
  };
  for (auto [itemID, events] : kinds) {
    Load("");
    Add<Interactable>(itemID).Interact("ann", 10.f);
    events.insert(events.begin(), "M2A_OnInteraction it ann");
    EXPECT_EQ(Sent(), events) << itemID;
  }
}

TEST_F(InteractionTest, OpenedTombDropsLootOrSpawnsCreature) {
  kit::ScriptedRandom draws{0.25, 0.24, 0};
  for (const char* outcome : {"M2M_Drop it {dropID=drop_tomb}", "M2M_Spawn it {spawnID=ghost heroLevel=-1}"}) {
    Load("'it':{'iid':'inter_tomb','b':{<Interactable_Tomb>,'d':'drop_tomb','st':'ghost','esp':0.25}}");
    location->GetBehavior<Interactable>("it")->Interact("ann");
    EXPECT_EQ(Only("M2M"), Lines{outcome});
    EXPECT_FALSE(location->GetBehavior<Interactable>("it")->availableForInteraction());
  }
}

TEST_F(InteractionTest, NpcCanBeUsedOnlyWhileDialogueIsAvailable) {
  auto& npc = Add<Interactable_NPC>("inter_npc");
  for (bool available : {true, false}) {
    TQEvents::SendM2A_DialogAvailable("it", {"node", available});
    TQEvents::SendM2A_DialogAvailable("other", {"node", !available});
    EXPECT_EQ(Only("M2A_Available"), Lines{fmt::format("M2A_AvailableForInteraction it {}", available)});
    EXPECT_EQ(npc.availableForInteraction(), available);
  }
}

TEST_F(InteractionTest, HealingPointHealsGraduallyUpToRequestedAmount) {
  auto& well = Add<Interactable>("inter_healing_point");
  well.Interact("ann", 2.5f);  // half a second at five a second
  well.Interact("bob", 0.5f);  // none takes less
  well.Interact("cid", 10.f);
  well.StopInteraction("cid");
  Steps(3, 0.125f);
  EXPECT_EQ(Only("A2A_Heal"), Lines{"A2A_Heal ann {value=1.25 healer=it}"});
  Steps(1, 0.125f);
  EXPECT_EQ(Only("A2A_Heal"), (Lines{"A2A_Heal bob {value=0.5 healer=it}", "A2A_Heal ann {value=1.25 healer=it}",
                                     "A2A_Heal ann {healer=it}"}));
  EXPECT_FALSE(well.onInteraction());
}

TEST_F(InteractionTest, BombFuseBurnsOnlyOnGroundAndContinuesAfterLoad) {
  Add<Interactable_Bomb>("inter_bomb").dropperID = "ann";
  auto pass = [&](auto send, const char* loid, int seconds) {
    send("ann", loid);
    Sent();
    Steps(seconds, 1);
    return Sent();
  };
  EXPECT_EQ(pass(TQEvents::SendM2A_DroppedFromHand, "box", 5), Lines{});
  EXPECT_EQ(pass(TQEvents::SendM2A_DroppedFromHand, "it", 2), Lines{});
  EXPECT_EQ(pass(TQEvents::SendM2A_TakenToHand, "it", 5), Lines{});
  EXPECT_EQ(pass(TQEvents::SendM2A_DroppedFromHand, "it", 2), Lines{});
  Reload();
  EXPECT_EQ(pass(TQEvents::SendM2A_TakenToHand, "box", 1),
            (Lines{"M2A_AvailableForInteraction it false", "M2M_Explode it ann"}));
  EXPECT_EQ(pass(TQEvents::SendM2A_DroppedFromHand, "it", 5), Lines{});

  rpg::game::IEvent taken("bob", rpg::game::TQEventType::M2A_TakenToHand, "it");
  taken.SetSenderID(1);  // the master has seen it taken in time
  rpg::game::GameEvents::SendEvent(std::move(taken));
  Sent();
  EXPECT_TRUE(location->GetBehavior<Interactable_Bomb>("it")->alive());
}

TEST_F(InteractionTest, ExplosivesExplodeOnceWhenHealthIsGone) {
  for (const char* itemID : {"inter_bomb", "inter_explosion"}) {
    Load("");
    auto& target = Add<ITarget>(itemID);
    target.OnDamage(target.maxHealth() - 1, DamageType::Fire);
    EXPECT_EQ(Sent(), Lines{});
    target.OnDamage(1, DamageType::Fire);
    target.OnDamage(1, DamageType::Fire);
    EXPECT_EQ(Sent(), (Lines{"M2A_AvailableForInteraction it false", "M2M_Explode it"}));
    Reload();
    EXPECT_FALSE(location->GetBehavior<ITarget>("it")->alive());
  }
}

TEST_F(InteractionTest, SwitchMovesToNextPositionWhenUsed) {
  auto& lever = Add<Interactable_Switch>("inter_switch");
  lever.SetInitialState("1");
  TQEvents::SendM2M_SMSetState("it", "1");
  EXPECT_EQ(Only("M2A"), Lines{});
  EXPECT_FALSE(lever.changed());

  const std::tuple<const char*, int, const char*> cases[] = {
      {"0", 0, "1"}, {"1", 1, "2"}, {"2", 2, "0"}, {"7", -1, "0"}, {"x", -1, "0"}, {"1x", -1, "0"}, {"", -1, "0"}};
  for (auto [state, position, next] : cases) {
    TQEvents::SendM2M_SMSetState("it", state);
    Sent();
    EXPECT_EQ(lever.switchPosition(), position) << state;
    lever.Interact("ann");
    EXPECT_EQ(lever.state(), next) << state;
  }
}

TEST_F(InteractionTest, CageShutsOnEntryAndBreaksOnlyWhenShut) {
  auto& cage = Add<Interactable_Cage>("inter_cage");
  cage.SetInitialState("open");
  auto hit = [&](float damage) {
    float blocked, received = cage.CalculateReceivedDamage(damage, DamageType::Hit, nullptr, blocked);
    cage.OnDamage(damage, DamageType::Hit);
    return fmt::format("{} blocked {}: {} {} {}", received, blocked, cage.state(), cage.health(), cage.alive());
  };
  TQEvents::SendM2A_OnTriggerExit("it", {"rat", "enemy_rat"});
  Sent();
  EXPECT_EQ(hit(70), "0 blocked 70: open 60 false");
  TQEvents::SendM2A_OnTriggerEnter("it", {"rat", "enemy_rat"});
  Sent();
  EXPECT_EQ(hit(50), "50 blocked 0: closed 10 true");
  EXPECT_EQ(hit(10), "10 blocked 0: broken 60 false");
  TQEvents::SendM2A_OnTriggerEnter("it", {"rat", "enemy_rat"});
  Sent();
  EXPECT_EQ(hit(70), "0 blocked 70: broken 60 false");
}

TEST_F(InteractionTest, TreasureIsDugUpOnceByHeroStandingOnIt) {
  auto& treasure = Add<Interactable_Treasure>("inter_treasure");
  treasure.drop = "drop_gold";
  TQEvents::SendM2A_OnTriggerEnter("it", {"ann", "hero_ann"});
  TQEvents::SendM2A_OnTriggerEnter("it", {"bob", "hero_bob"});
  TQEvents::SendM2A_OnTriggerExit("it", {"bob", "hero_bob"});
  Sent();
  EXPECT_TRUE(treasure.InTriggerItemType("hero_ann"));
  EXPECT_FALSE(treasure.InTriggerItemType("hero_bob"));
  EXPECT_TRUE(treasure.InTrigger([](const std::string& loid) { return loid.starts_with("a"); }));
  EXPECT_FALSE(treasure.InTrigger([](const std::string& loid) { return loid.starts_with("hero"); }));

  for (const char* digger : {"bob", "ann", "ann"}) TQEvents::SendA2A_Dig(digger, {4, 0, 4});
  EXPECT_EQ(Only("M2"), (Lines{"M2A_Interacted it ann", "M2M_Drop it {dropID=drop_gold position=(4 0 4)}"}));
}

TEST_F(InteractionTest, ExitLeadsToItsLocationOrMap) {
  LocationObjectParams params;
  params.param = {{"enter", "gate"}, {"locationComplete", true}};
  Add<Interactable_Exit>("inter_exit", "road", &params);
  params.param = {{"location", "level_camp"}, {"enter", "gate"}};
  Add<Interactable_Exit>("inter_exit", "door", &params);

  TQEvents::SendM2A_OnTriggerEnter("road", {"rat", "enemy_rat"});
  TQEvents::SendM2A_OnTriggerEnter("road", {"ann", "hero_ann"});
  TQEvents::SendM2A_OnTriggerExit("road", {"ann", "hero_ann"});
  TQEvents::SendM2A_OnTriggerEnter("door", {"ann", "hero_ann"});
  EXPECT_EQ(Only("S2S"), (Lines{"S2S_ExitLocation ann {locationID=level_map locationComplete=true}",
                                "S2S_ExitLocation ann {locationID=level_camp enterID=gate}"}));
}

TEST_F(InteractionTest, TrainIsRepairedFasterByTwoHeroes) {
  auto& train = Add<Interactable_Train>("inter_train");
  auto stepsToRepair = [&](Lines heroes) {
    train.OnDamage(4, DamageType::Hit);
    train.OnDamage(6, DamageType::Hit);
    EXPECT_EQ(Sent(), Lines{"M2A_AvailableForInteraction it true"});
    for (const std::string& hero : heroes) train.Interact(hero);
    int steps = 0;
    for (; train.onInteraction() && steps < 100; ++steps) {
      Steps(1, 0.25f);
      for (const std::string& heal : Only("A2A_Heal it")) {
        bool last = !train.onInteraction();
        EXPECT_TRUE(heal.starts_with(last ? "A2A_Heal it {value=0.5 healer=" : "A2A_Heal it {value=1 healer=")) << heal;
        train.Heal(last ? 0.5f : 1);
      }
      if (train.hasFullHealth() && train.onInteraction()) {
        EXPECT_EQ(Sent(), Lines{"M2A_AvailableForInteraction it false"});
      }
    }
    EXPECT_EQ(train.health(), 100);
    return steps;
  };
  EXPECT_EQ(stepsToRepair({"ann"}), 21);
  EXPECT_EQ(stepsToRepair({"ann", "bob"}), 11);

  auto& wreck = Add<Interactable_Train>("inter_wreck", "wreck");  // without a speed it would never end
  wreck.OnDamage(500, DamageType::Hit);
  wreck.Interact("ann");
  EXPECT_EQ(std::pair(wreck.onInteraction(), wreck.health()), std::pair(false, 0.f));
}

TEST_F(InteractionTest, DepartingTrainTakesNoDamage) {
  auto& train = Add<Interactable_Train>("inter_train");
  train.OnDamage(30, DamageType::Hit);
  train.SetGoAwayMode();
  float blocked;
  EXPECT_EQ(train.CalculateReceivedDamage(7, DamageType::Hit, nullptr, blocked), 7);
  EXPECT_EQ(blocked, 7);
  train.OnDamage(7, DamageType::Hit);
  EXPECT_EQ(train.health(), 100);
}

}  // namespace
}  // namespace location_test
