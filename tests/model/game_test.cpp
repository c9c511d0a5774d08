// The game as a whole: its record, its heroes and its locations.

#include "data/plain_items.h"
#include "foundation/record_json.h"
#include "game/drop_manager.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"
#include "model_kit.h"

namespace model_test {
namespace {

using rpg::gameitem::Enemy;
using rpg::location::Interactable;
using rpg::location::Interactable_Trigger;
using rpg::location::ITarget;

TEST_F(CouchTest, FightLootTradeReviveAndReloadWorkInOneSession) {
  auto pickUpAll = [&] {
    for (const std::string& loid : DropLoids()) TQEvents::SendA2M_PickItem("ann", loid);
    Settle();
  };
  Give("item_sc", 8);
  Hit("ann", "wolf", 20);
  EXPECT_EQ(hero().levelExperience(), 10);
  EXPECT_FALSE(location().Exist("wolf"));
  pickUpAll();
  TQEvents::SendA2M_Interact("ann", "chest");
  Wait(1);
  pickUpAll();
  EXPECT_EQ(Carried(), "sc*10 wood*2 weapon_club");

  TQEvents::SendS2S_BuyItem("ann", {.entityID = "item_wood", .amount = 1});
  TQEvents::SendS2S_SellItem("ann", {hero().backpack().GetSlot(2)->item()->instanceID(), "market", 1});
  TQEvents::SendA2M_Interact("bob", "torch");
  Settle();
  EXPECT_EQ(Carried(), "sc*15 wood*3");

  Hit("", "ann", 100);
  EXPECT_EQ(Carried(), "wood") << "only what was bought stays";
  EXPECT_EQ(Ground(), "sc*15 wood*2");
  Wait(1);
  EXPECT_FALSE(hero().alive());
  game().SetHeroAtTorch("torch", "bob");
  Wait(1);
  EXPECT_EQ(hero().health(), 100);

  Travel("level_woods", "north");
  Hit("ann", "tree", 30);
  location().SetObjectState_Transform("ann", {7, 0, 7}, Rotation::ZERO);
  SaveAndRestart();
  EXPECT_EQ(game().currentLocationID(), "level_woods");
  EXPECT_EQ(PlaceOf("ann"), Position(7, 0, 7));
  EXPECT_EQ(hero().levelExperience(), 11);
  EXPECT_FALSE(location().Exist("tree"));

  Travel("level_camp");
  EXPECT_FALSE(location().Exist("wolf"));
  EXPECT_TRUE(location().GetBehavior<Interactable>("chest")->interacted());
  pickUpAll();
  EXPECT_EQ(Carried(), "sc*15 wood*3");
}

// --- The record

TEST_F(ModelTest, SavedFormHoldsAllProgress) {
  constexpr std::string_view kStored =
      R"({"dropManager":{"m_exclusionCounters":{"item_apple":3}},"gameVariables":VARIABLES,)"
      R"("questItems":["item_quest_ring"],"currentLocationID":"level_c2_dungeon","currentEnterID":"north",)"
      R"("currentLocationEntered":true,"currentLocationSavePos":{},"currentLocationTorchID":"torch",)"
      R"("previousLocationID":"level_camp","visitedLocations":["level_camp","level_c2_dungeon"],)"
      R"("journal":{"locations":{}},"difficulty":3,"lastTipNumber":4,"heroHeadIndex":1})";
  game().gameVariables()->SetGlobalQuestVariable("kill_final_boss", "true");
  std::string stored(kStored);
  stored.replace(stored.find("VARIABLES"), 9, vald::ToJSON(game().gameVariables()));

  Start(vald::FromJSON<Game>(stored));
  EXPECT_EQ(vald::ToJSON(game()), stored);
  EXPECT_TRUE(game().storyComplete() && game().HasQuestItem("item_quest_ring") && game().currentLocationDungeon());
  EXPECT_EQ(game().currentLocationChapterIndex(), 1);

  ASSERT_TRUE(game().LoadCurrentLocation());
  EXPECT_EQ(Sent(), Lines{"M2A_OnLocationEnter -"}) << "it was saved before the arrival was announced";
  EXPECT_EQ(vald::ToJSON(game()).find("currentLocationEntered"), std::string::npos);
}

TEST_F(ModelTest, SaveDoesNotGrowWithTravel) {
  auto sizeAfterManyJourneys = [&] {
    for (int i = 0; i < 600; ++i)
      for (const char* place : {"level_woods", "level_camp"}) game().EnterLocation(place);
    return vald::ToJSON(game()).size();
  };
  const std::size_t first = sizeAfterManyJourneys();
  EXPECT_EQ(sizeAfterManyJourneys(), first);
}

TEST_F(ModelTest, SaveWithUnknownLocationFailsToLoad) {
  Start(vald::FromJSON<Game>(R"({"currentLocationID": "atlantis"})"));
  game().AddHero(NewHero("ann"), true);
  EXPECT_EQ(game().difficulty(), GameDifficulty::Normal);
  EXPECT_FALSE(game().LoadCurrentLocation() || game().onLocation() || game().storyComplete());
  EXPECT_EQ(TakeLog(), Lines{R"(Game.LoadCurrentLocation: unknown location "atlantis")"});
  game().SaveCurrentLocationState("ann");
  EXPECT_FALSE(game().hasCurrentLocationSave());
}

TEST_F(ModelTest, DifficultyScalesWithJoinedHeroes) {
  auto& hard = rules.difficulties[2];
  hard.enemyHealthMultiplier = 2;
  hard.enemyDamageMultiplier = 3;
  hard.coopEnemyHealthMultiplier = {1, 1.5f};
  hard.coopEnemyDamageMultiplier = {1, 2};
  hard.coopCrystalDropMultiplier = {1, 7};
  hard.healerMultiplier = 0.5f;
  hard.priceMultiplier = 4;
  auto inForce = [] {
    return std::vector{Enemy::healthMultilier(), Enemy::damageMultilier(), Drop::crystalDropMultiplier(),
                       rpg::gameitem::Item::healMultiplier(), rpg::Price::priceMultiplier()};
  };
  game().SetDifficulty(GameDifficulty::Hard);
  game().SetDifficulty(GameDifficulty::None);
  EXPECT_EQ(inForce(), (std::vector{2.f, 3.f, 1.f, 0.5f, 4.f}));
  game().AddHero(NewHero("bob"), false);
  game().RemoveHero(game().GetHero("bob"));
  EXPECT_EQ(inForce(), (std::vector{3.f, 6.f, 7.f, 0.5f, 4.f}));
}

TEST_F(ModelTest, GameSubscribesAgainAfterEventsAreCleared) {
  GameEvents::Clear();
  game().InitEvents();
  TQEvents::SendM2A_AddExperience("ann", 5);
  Settle();
  EXPECT_EQ(hero().levelExperience(), 5);
}

TEST(GameLevelsTest, LocationIdDeterminesLocationType) {
  const std::pair<std::string_view, bool (*)(std::string_view)> kinds[] = {
      {"random", Game::IsRandomLevel},       {"dungeon", Game::IsDungeonLevel},
      {"labyrinth", Game::IsLabyrinthLevel}, {"interior", Game::IsInteriorLevel},
      {"tavern", Game::IsTavernLevel},       {"road", Game::IsRoadLevel},
      {"encounter", Game::IsRoadEncounter},  {"treasure", Game::IsRoadTreasure},
      {"survival", Game::IsSurvivalLevel},   {"halloween", Game::IsHalloweenSurvivalLevel},
      {"citadel", Game::IsCitadelLevel},     {"village", Game::IsGFCitadelLevel}};
  const std::pair<std::string_view, std::string_view> cases[] = {{"level_camp", "0"},
                                                                 {"level_c2_random_dungeon", "1 random dungeon"},
                                                                 {"level_c3_interior_tavern", "2 interior tavern"},
                                                                 {"level_gf_labyrinth", "3 labyrinth"},
                                                                 {"level_gloamfen_04", "3 village"},
                                                                 {"level_c2_gf_road_encounter", "1 road encounter"},
                                                                 {"level_road_treasure", "0 road treasure"},
                                                                 {"level_survival_halloween_2", "0 survival halloween"},
                                                                 {"level_citadel_1", "0 citadel"},
                                                                 {"my_gloamfen_random_dungeon", "0"},
                                                                 {"", "0"}};
  for (auto [id, expected] : cases) {
    std::string found = std::to_string(Game::GetChapterIndex(id));
    for (auto [name, is] : kinds) found += is(id) ? " " + std::string(name) : "";
    EXPECT_EQ(found, expected) << id;
  }
}

// --- Heroes

TEST_F(ModelTest, JoiningHeroAppearsBesideFirstHero) {
  auto bob = NewHero("bob");
  bob->SetHealth(3);
  game().AddHero(bob, false);
  EXPECT_EQ(Sent({"M2A"}),
            (Lines{"M2A_GameItemAdded - {hero=true loid=bob position=(1 0 0)}", "M2A_Transform bob (1 0 0)"}));
  EXPECT_FLOAT_EQ(bob->health(), 15);
  EXPECT_TRUE(game().GetHeroIndex("bob") == 1 && !game().IsLocalHero("bob") && !game().GetLocalHero(1));
  game().AddHero(bob, true);
  EXPECT_EQ(TakeLog(), Lines{"Game.AddHero: already contains hero bob"});

  TQEvents::SendM2A_OnTriggerEnter("zone", {"bob", "hero_one"});
  game().SetHeroAtTorch("torch", "bob");
  Sent();
  game().RemoveHero(bob);
  EXPECT_EQ(Sent(), (Lines{"M2A_GameItemDeleted bob.stick", "M2A_GameItemDeleted bob"}));
  EXPECT_FALSE(location().Exist("bob") || location().GetBehavior<Interactable_Trigger>("zone")->InTrigger("bob"));
  game().RemoveHero(bob);
  EXPECT_EQ(TakeLog(), Lines{"Game.RemoveHero: doesn't contains hero bob"});
  game().AddHero(bob, true);
  EXPECT_FALSE(game().IsAnyHeroAtTorch("torch"));
}

TEST_F(CouchTest, HeroesAppearAtTheirStartOrSavedPositions) {
  auto places = [&] {
    return std::pair(game().GetResurrectPoint("ann").position.x, game().GetResurrectPoint("bob").position.x);
  };
  EXPECT_EQ(places(), std::pair(1.f, 2.f)) << "the start positions";
  Travel("level_gloamfen_04", "north");
  EXPECT_EQ(places(), std::pair(3.f, 3.f));
  game().SetCurrentLocationSavePos(Transformation({9, 0, 0}));
  EXPECT_EQ(places(), std::pair(9.f, 9.f));
  besieged = true;
  EXPECT_EQ(places(), std::pair(4.f, 4.f));

  game().EnterLocation("level_woods");
  game().AddHero(NewHero("cat"), true, Transformation({8, 0, 0}).Clone());
  game().LoadCurrentLocation();
  EXPECT_EQ(PlaceOf("ann").x, 1);
  EXPECT_EQ(PlaceOf("cat").x, 8);
}

TEST_F(ModelTest, LootConsistsOfItemsGainedInLocation) {
  Give("item_wood", 5, 0);
  Give("item_wood", 1, 1);
  Give("item_skin", 2);
  Travel("level_woods");
  EXPECT_TRUE(game().GetCurrentLocationLoot("ann").empty());
  hero().TakeFromBackpack(kMain, "item_skin", 1);
  auto wood = Give("item_wood", 2, 1);
  game().SaveCurrentLocationState("ann");
  auto loot = game().GetCurrentLocationLoot("ann");
  EXPECT_EQ(loot.size(), 1u);
  EXPECT_EQ(loot[wood], 2);
}

TEST_F(ModelTest, ItemsFromOwnChestAreNoLoot) {
  auto toggle = [&](int slot, int chestSlot) {
    TQEvents::SendS2S_SwapBackpackSlots("ann", {kMain, slot, kChest, chestSlot});
    Settle();
    std::string found;
    for (auto& [item, amount] : game().GetCurrentLocationLoot("ann"))
      found += fmt::format("{}*{} ", item->itemID(), amount);
    return found;
  };
  EXPECT_EQ(toggle(0, 1), "") << "two potions";
  EXPECT_EQ(hero().quickPanel().GetItem(0), "item_potion_heal") << "and at hand, like those that are found";
  Give("item_potion_heal", 3);
  EXPECT_EQ(toggle(3, 3), "item_potion_heal*3 ");
  EXPECT_EQ(toggle(0, 1), "");
  EXPECT_EQ(toggle(0, 1), "");
  rules.difficulties[1].lootWhenDie = LootWhenDie::Drop;
  Give("item_potion_heal", 1);
  Hit("wolf", "ann", 500);
  Settle();
  EXPECT_EQ(Carried() + " | " + Ground(), "potion_heal*5 | potion_heal");
}

// --- Locations

TEST_F(ModelTest, ReenteringLocationKeepsBrazierAndSavePosition) {
  TQEvents::SendA2M_Interact("ann", "torch");
  location().SetObjectState_Transform("ann", {7, 0, 0}, Rotation::ZERO);
  game().SetFogOfWar(std::make_shared<FogOfWarData>(8, 8, 1));
  game().SaveCurrentLocationState("ann");
  Travel("level_camp");
  EXPECT_EQ(Sent({"M2A_OnLocationEnter"}), Lines{});
  EXPECT_EQ(PlaceOf("ann").x, 7);
  EXPECT_EQ(game().currentLocationTorchID(), "torch");
  ASSERT_TRUE(game().fogOfWar());
  EXPECT_EQ(game().fogOfWar()->sizeX(), 8);

  Travel("level_tutorial_v2");
  EXPECT_EQ(Sent({"M2A_OnLocationEnter"}).size(), 1u);
  EXPECT_FALSE(game().GetCurrentLocationSavePos() || game().fogOfWar());
  EXPECT_EQ(game().currentLocationTorchID(), "");
  EXPECT_EQ(game().currentEnterID(), "enter_tutorial");
  Travel("level_tutorial_v2");
  EXPECT_EQ(game().currentEnterID(), "") << "only the first time";
}

TEST_F(ModelTest, SavesOfRoadsAndRandomLevelsAreDeletedOnTravel) {
  for (std::string id : {"level_road_1", "level_random_1", "level_c2_tavern_out"}) {
    TQEvents::SendM2A_OpenLocation("", id);
    Travel(id);
    EXPECT_FALSE(game().CanGoTavern()) << "open, but never saved";
    TQEvents::SendM2A_OnSecretFound();
    Travel(id);
    EXPECT_TRUE(game().hasCurrentLocationSave());
    Travel("level_map");
    bool kept = id == Game::tavernLocationID;
    EXPECT_EQ(game().HasLocationSave(id), kept) << id;
    EXPECT_EQ(saves().Exist("locations/" + id + ".queststate"), kept) << id;
    EXPECT_EQ(game().gameVariables()->GetLevelFoundSecrets(id), id == "level_road_1" ? 0 : 1) << id;
  }
  EXPECT_TRUE(game().CanGoTavern());
}

TEST_F(ModelTest, ItemsLeftInTemporaryLocationGoToCampChest) {
  auto leave = [&](const char* itemID, const char* place, const char* next) {
    Travel(place);
    game().DropGameItem(Make(itemID), 2, {}, Game::DropType::Other);
    Travel("level_camp");
    Travel(next);
    return Carried("ann", kChest);
  };
  EXPECT_EQ(leave("item_skin", "level_random_1", "level_random_1"), "torch potion_heal*2 skin") << "it can be fetched";
  EXPECT_EQ(leave("item_wood", "level_random_1", "level_woods"), "torch potion_heal*2 skin*3 wood*2");
  EXPECT_EQ(leave("item_apple", "level_road_1", "level_camp"), "torch potion_heal*2 skin*3 wood*2 apple*2");
  EXPECT_EQ(leave("item_bomb", "level_road_1", "level_camp"), "torch potion_heal*2 skin*3 wood*2 apple*2 bomb*2")
      << "a full chest grows";
}

TEST_F(CouchTest, FallenHeroGetsBackWhatNobodyPicksUp) {
  rules.difficulties[1].lootWhenDie = LootWhenDie::Drop;
  Travel("level_road_1");
  for (const char* found : {"item_wood", "item_apple", "item_sc", "item_bomb"})
    game().PutToBackpack("bob", Make(found), 2);
  Hit("wolf", "bob", 100);
  Settle();
  ASSERT_EQ(Ground(), "wood*2 apple*2 sc*2 bomb*2");
  TQEvents::SendA2M_PickItem("ann", DropLoids()[0]);
  Settle();
  EXPECT_EQ(Carried("ann"), "wood*2") << "friends may pick it up";
  Travel("level_camp");
  EXPECT_EQ(Carried("ann", kChest), "torch potion_heal*2 skin");
  EXPECT_EQ(Carried("bob", kChest), "torch potion_heal*2 skin apple*2 sc*2 bomb*2")
      << "more than his chest has room for";

  for (int slot = 0; slot < 42; ++slot) game().GetHero("bob")->PutToCampChest(Make("shield_lid"), 1);
  Travel("level_road_1");
  game().PutToBackpack("bob", Make("item_wood"), 2);
  Hit("wolf", "bob", 100);
  Settle();
  ASSERT_EQ(Ground(), "wood*2");
  Travel("level_camp");
  EXPECT_EQ(Carried("bob"), "wood*2") << "his chest can't grow any more";
}

TEST_F(ModelTest, DungeonStaysUnchangedAfterHubVisit) {
  constexpr const char* kDungeon = "level_random_1";
  Travel(kDungeon);
  Transformation place({3, 0, 4}, Rotation::ZERO);
  game().SetCurrentLocationSavePos(place);
  for (std::string id : {"level_camp", "level_map", "level_road_1", "level_map"}) {
    Travel(id);
    if (id == Game::campLocationID) SaveAndRestart();
    EXPECT_TRUE(game().HasLocationSave(kDungeon)) << id;
  }
  Travel(kDungeon);
  EXPECT_EQ(PlaceOf("ann").x, 3);
  for (auto id : {"level_camp", "level_map", "level_woods"}) Travel(id);
  EXPECT_FALSE(game().HasLocationSave(kDungeon)) << "the party has gone on";
}

TEST_F(ModelTest, TreesRegrowOnlyAfterVisitToAnotherLocation) {
  Hit("ann", "tree", 30);
  location().SetObjectState_Transform("box", {50, 0, 0}, Rotation::ZERO);
  for (auto id : {"level_map", "level_camp"}) Travel(id);
  EXPECT_FALSE(location().Exist("tree"));
  EXPECT_EQ(PlaceOf("box").x, 14) << "what was left lying is back in its place";
  for (auto id : {"level_woods", "level_map", "level_camp"}) Travel(id);
  EXPECT_TRUE(location().Exist("tree"));
}

// A boss goes on with his wounds where the game does. For who has fallen the difficulty decides.
TEST_F(ModelTest, BossKeepsWoundsOnRetryIfDifficultyAllows) {
  auto health = [&] { return location().GetBehavior<ITarget>("ogre")->health(); };
  Hit("ann", "ogre", 600);
  SaveAndRestart();
  EXPECT_EQ(health(), 400);
  rules.difficulties[1].saveBossHP = true;
  Travel("level_camp");
  EXPECT_EQ(health(), 400);
  rules.difficulties[1].saveBossHP = false;
  Travel("level_camp");
  EXPECT_EQ(health(), 1000);
}

TEST_F(CoopTest, SaveRestoresTreesAndBoxesWhenHostReturns) {
  Hit("ann", "wolf", 20);
  TQEvents::SendA2M_Interact("ann", "chest");
  Wait(1);
  game().SetFogOfWar(std::make_shared<FogOfWarData>(8, 8, 1));
  game().fogOfWar()->AddPosition({3, 0, 3});
  game().SaveCurrentLocationState();
  auto stored = [&] { return saves().LoadString("locations/level_camp.locationstate"); };
  const std::string untouched = stored();

  Hit("ann", "tree", 30);
  location().SetObjectState_Transform("box", {50, 0, 0}, Rotation::ZERO);
  for (auto id : {"level_woods", "level_map"}) Travel(id);
  game().EnterLocation("level_camp");
  EXPECT_FALSE(game().onLocation());
  EXPECT_EQ(stored(), untouched);
}

TEST_F(ModelTest, SavingDoesNotRemoveHeroFromTrigger) {
  auto inZone = [&] { return location().GetBehavior<Interactable_Trigger>("zone")->InTrigger("ann"); };
  TQEvents::SendM2A_OnTriggerEnter("zone", {"ann", "hero_one"});
  Settle();
  game().SaveCurrentLocationState("ann");
  EXPECT_TRUE(inZone());
  game().LoadCurrentLocation();
  EXPECT_FALSE(inZone());
}

}  // namespace
}  // namespace model_test
