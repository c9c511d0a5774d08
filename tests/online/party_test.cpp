// Players who keep the rules: joining, moving, travelling and leaving.

#include "app/scene_flow.h"
#include "data/game_item_manager.h"
#include "data/plain_items.h"
#include "engine/animation/animator_state.h"
#include "foundation/record_json.h"
#include "game/events/fights.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"
#include "game/location/markers.h"
#include "online_test.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"
#include "shell/game_starts.h"
#include "shell/saves/saves.h"
#include "world/effects/net_object.h"

namespace online_test {

constexpr std::string_view kChat = R"(
chat:
  talk npc_smith !
    npc: Four of you, and not one hammer.
    npc: Off you go.
    gift item_apple 3
)";

class SharedGame : public OnlineTest, public testing::WithParamInterface<bool> {};

TEST_P(SharedGame, FourPlayersJoinWalkAndTravelInSync) {
  Cave();
  Party party = PlayOnline(Yard(), 3);
  if (GetParam()) MakeLinesBad(3);
  rt::Vec3 start = party[0]->position();
  party[1]->WalkTo(start + rt::Vec3{-4, 0, -2});
  party[2]->Steer({1, -0.3f});
  party.push_back(&Join());
  if (GetParam()) MakeLinesBad(4);
  UntilPlaying(*party[3]);
  party[2]->Rest();
  ExpectAllAlike(party);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(CoopIDOf(*party[i]), i);
    EXPECT_EQ(ViewOf(party[i]->heroID())->owner(), ActorOf(*party[i]));
  }
  party[3]->machine().Picture("party");

  App::LoadLevel(std::string(kCave));
  Until("all in the cave", [&] {
    return std::ranges::all_of(party, [](Player* it) { return it->isPlaying() && it->locationID() == kCave; });
  });
  ExpectAllAlike(party);
  for (Player* player : party) EXPECT_LT(rt::Distance(player->position(), party[0]->position()), 1.5f);
}

TEST_P(SharedGame, ItemsBoxAndRespawnedHeroMatchForAllPlayers) {
  Party party = PlayOnline(Yard(), 3);
  if (GetParam()) MakeLinesBad(3);
  Player &bob = *party[1], &cy = *party[2];

  // Two run for one heap.
  rt::Vec3 heap = party[0]->position() + rt::Vec3{-3, 0, -2};
  App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("item_wood"), 7, game::Position(heap),
                            game::Game::DropType::Other);
  Wait(2);
  cy.Follow(bob);
  bob.PickUpAll(10);
  cy.Rest();
  ExpectAllAlike(party);
  EXPECT_EQ(party[0]->Has("item_wood") + bob.Has("item_wood") + cy.Has("item_wood"), 7);

  rt::Vec3 before = ShownAt(cy, "box");
  bob.Use("box");
  bob.Run({0, -1}, 0.6f);
  bob.Tap(ControlType::Action);
  ExpectAllAlike(party);
  EXPECT_GT(rt::Distance(ShownAt(cy, "box"), before), 1);
  for (Player* player : party) EXPECT_LT(rt::Distance(ShownAt(*player, "box"), ShownAt(bob, "box")), 0.3f);

  int oldView = ViewOf(bob.heroID())->id();
  TQEvents::SendA2A_Hit("lever", {.target = bob.heroID(), .damageType = game::DamageType::Hit, .damage = 1e5f});
  Until("the hero to respawn", [&] { return ViewOf(bob.heroID()) && ViewOf(bob.heroID())->id() > oldView; });
  Wait(3);
  before = bob.position();
  bob.Run({-1, 0}, 0.5f);
  ExpectAllAlike(party);
  EXPECT_GT(rt::Distance(ShownAt(cy, bob.heroID()), before), 1);
}

TEST_P(SharedGame, GameMatchesForPlayerWhoJoinsDuringFight) {
  Party party = PlayOnline(Yard(), 3);
  if (GetParam()) MakeLinesBad(3);
  auto letLoose = [&](int count) {
    while (count-- > 0) Add("enemy_wolf", ShownAt(*party[0], "lever") + rt::Vec3{float(count), 0, -2});
  };
  letLoose(2);
  for (Player* player : {party[1], party[2]}) player->Follow(*party[0]);
  party.push_back(&Join());
  if (GetParam()) MakeLinesBad(4);
  // There are always wolves while it loads.
  Until("the player to join", [&] {
    if (party[0]->Nearest("enemy_wolf").empty()) letLoose(2);
    return party[3]->isPlaying();
  });
  party[3]->Follow(*party[0]);
  Until(
      "all wolves to be dead", [&] { return party[0]->Nearest("enemy_wolf").empty(); }, 90);
  for (Player* player : party) player->Rest();
  Wait(8);
  ExpectAllAlike(party);
}

TEST_P(SharedGame, LateGuestKnowsDamageAndExploredMap) {
  Party party = PlayOnline(Yard(), 2);
  if (GetParam()) MakeLinesBad(2);
  const std::string wall = Add("hp_defense_wall", ShownAt(*party[0], "lever") + rt::Vec3{0, 0, -3});
  for (Player* player : party) player->WalkTo("lever", 1.5f);
  party[0]->WalkTo("box");
  int frame = 0;
  auto strike = [&] {
    for (Player* player : {party[0], party[1]})
      if (++frame % 7 < 2)
        player->Do([&] {
          TQEvents::SendA2A_Hit(player->heroID(), {.target = wall, .damageType = game::DamageType::Hit, .damage = 1});
        });
    Frames();
  };
  for (int i = 0; i < 30; ++i) strike();
  party.push_back(&Join());
  const game::Position corner(party[0]->PlaceOf("lever") + rt::Vec3{8, 0, -8});
  while (!party[2]->isPlaying()) {
    strike();
    if (party[2]->Do([] { return App::game() && App::game()->onLocation(); }))  // it has its copy
      for (Player* player : {party[0], party[1]}) player->Do([&] { App::game()->fogOfWar()->AddPosition(corner); });
  }
  EXPECT_TRUE(App::game()->fogOfWar()->CheckPosition(corner));
  for (int i = 0; i < 30; ++i) strike();
  Wait(2);
  auto health = [&] { return App::game()->location()->GetBehavior<location::ITarget>(wall)->health(); };
  auto map = [] { return vald::ToJSON(App::game()->fogOfWar()); };
  EXPECT_LT(health(), 380);
  for (Player* guest : {party[1], party[2]}) {
    EXPECT_NEAR(guest->Do(health), health(), 0.01f);
    EXPECT_EQ(guest->Do(map), map());
  }
}

TEST_P(SharedGame, BlockEndsInSamePlaceWhoeverPushesIt) {
  Party party = PlayOnline(Yard(), 2);
  if (GetParam()) MakeLinesBad(2);
  std::string block = Add("inter_block", party[0]->position() + rt::Vec3{0, 0, -3});
  Wait(1);
  for (Player* pusher : {party[1], party[0]}) {
    rt::Vec3 before = ShownAt(*pusher, block);
    pusher->Use(block);
    rt::Vec3 ahead = before - pusher->position();
    pusher->Run({ahead.x, ahead.z}, 0.6f);
    pusher->Tap(ControlType::Action);
    pusher->Run({-ahead.x, -ahead.z}, 0.5f);
    ExpectAllAlike(party);
    EXPECT_GT(rt::Distance(ShownAt(*pusher, block), before), 0.4f);
    EXPECT_LT(rt::Distance(ShownAt(*party[0], block), ShownAt(*party[1], block)), 0.05f);
  }
}

TEST_P(SharedGame, GuestSeesPetApproachEnemy) {
  Party party = PlayOnline(Yard(), 2);
  if (GetParam()) MakeLinesBad(2);
  rt::Vec3 start = party[0]->position() + rt::Vec3{0, 0, -2};
  std::string pet = Add("pet_skill_kotopes", start);
  Add("enemy_spitter", start + rt::Vec3{-5, 0, 0});
  party[1]->Until(
      "the pet to attack", [&] { return Object(pet) && rt::Distance(ShownAt(*party[1], pet), start) > 3; }, 5);
}

TEST_P(SharedGame, RemoteHeroMovesSmoothly) {
  Party party = PlayOnline(Yard(), 2);
  if (GetParam()) MakeLinesBad(2);
  party[1]->WalkTo(party[0]->position() + rt::Vec3{-4, 0, -2});
  Wait(1);
  party[1]->Steer({1, 0});
  Wait(0.6f);
  for (int frame = 0; frame < 25; ++frame) {
    rt::Vec3 shown = ShownAt(*party[0], party[1]->heroID()), real = ShownAt(*party[1], party[1]->heroID());
    Frames();
    float step = ShownAt(*party[0], party[1]->heroID()).x - shown.x;
    float realStep = ShownAt(*party[1], party[1]->heroID()).x - real.x;
    EXPECT_TRUE(step > 0 && step < 2.5f * realStep) << "frame " << frame << ": " << step << " for " << realStep;
  }
}
INSTANTIATE_TEST_SUITE_P(, SharedGame, testing::Bool(),
                         [](auto& it) { return it.param ? "OnBadLines" : "OnGoodLines"; });

TEST_F(OnlineTest, HostKnowsGuestsBackpackWithoutConstantTraffic) {
  Party party = PlayOnline(Yard(), 3);
  Player& bob = *party[1];
  auto known = [&](Player& to) {
    Frames(4);
    return to.Do([id = bob.heroID()] { return App::coop()->GetPlayer(id)->GetItemAmount("item_wood"); });
  };
  auto take = [&](int amount) {
    bob.Do([&] { bob.hero().TakeFromBackpack(gameitem::Hero::BackpackType::Backpack, "item_wood", amount); });
  };
  Give(bob, "item_wood", 300, 5);
  Give(bob, "item_wood", 12, 6);
  EXPECT_EQ(known(*party[0]), 312);
  EXPECT_EQ(known(*party[2]), 0);

  Wait(2);
  std::size_t sent = line(0).sent + line(1).sent;
  Wait(3);
  EXPECT_EQ(line(0).sent + line(1).sent, sent);

  take(300);
  EXPECT_EQ(known(*party[0]), 12);
  take(12);
  EXPECT_EQ(known(*party[0]), 0);
}

TEST_F(OnlineTest, HeroAnimationIsSentOnlyByItsOwnPlayer) {
  Party party = PlayOnline(Yard(), 3);
  std::string bob = party[1]->heroID();
  auto animator = [&] { return Object(bob)->object().GetInChildren<rt::Animator>(); };
  auto seenBy = [&](Player* viewer) { return viewer->Do([&] { return AnimatorState::GetStateHash(animator()); }); };
  party[2]->Do([&] { AnimatorState::SetState(animator(), 111, true); });
  Frames(4);
  EXPECT_NE(seenBy(party[0]), 111);
  party[1]->Do([&] {
    AnimatorState::SetState(animator(), 222, true);
    App::coop()->AgreeToExit(true);
  });
  party[1]->Tap(ControlType::Map);
  Frames(4);
  for (Player* viewer : {party[0], party[2]}) {
    EXPECT_EQ(seenBy(viewer), 222);
    const Coop::IPlayer* record = viewer->Do([&] { return App::coop()->GetPlayer(bob); });
    EXPECT_TRUE(record->agreedToExit && record->onUI == OnUIType::OnMap);
  }
}

TEST_F(OnlineTest, ObjectRemovedInSameFrameIsNeverSent) {
  Party party = PlayOnline(Yard(), 2);
  Wait(0.5f);
  std::size_t since = party[1]->machine().eventCount();
  auto announcements = [&] {
    Frames(4);
    return party[1]->machine().Heard(TQEventType::LocalServerEvent, {}, since);
  };
  App::game()->RemoveFromLocation(Add("inter_box", ShownAt(*party[0], "lever") + rt::Vec3{0, 0, -2}));
  EXPECT_EQ(announcements(), 0);
  Add("inter_box", ShownAt(*party[0], "lever") + rt::Vec3{0, 0, -2});
  EXPECT_EQ(announcements(), 1);
}

TEST_F(OnlineTest, EndingIsShownToAllIncludingLateGuests) {
  Party party = PlayOnline(Yard(), 2);
  App::LoadNonGameScene("coming_soon");
  UntilShown();
  party.push_back(&Join());
  for (Player* player : party)
    player->Until("the ending", [] { return App::state() == App::State::NonGameScene && !App::isLoadingShown(); });

  App::LoadLevel(std::string(kPlace));
  for (Player* player : party) UntilPlaying(*player);
  ExpectAllAlike(party);
}

TEST_F(OnlineTest, GuestKeepsItemsFoundBeforeEnding) {
  Player& guest = *PlayOnline(Yard(), 2)[1];
  Give(guest, "item_stone", 7);
  TQEvents::SendM2M_LoadScene("quest", "final1");
  guest.Until("the ending", [&] { return guest.Sees("_SkipButton"); });
  UntilShown();
  guest.Press("_SkipButton");
  guest.Until("the main menu", &App::isInMainMenu);
  EXPECT_EQ(guest.Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_stone"); }), 7);
}

TEST_F(OnlineTest, GuestJoiningJustBeforeEndingSeesEnding) {
  Party party = PlayOnline(Yard(), 1);
  App::game()->gameVariables()->SetGlobalQuestVariable("gf_on_story_complete", "true");
  Player& guest = *party.emplace_back(&Join());
  UntilPlaying(guest);
  ExpectAllAlike(party);

  App::LoadMap();
  for (Player* player : party) player->Until("the ending", [&] { return player->Sees("_SkipButton"); });
}

TEST_F(OnlineTest, OnlyHostCanChangeSharedWorldMap) {
  Place(R"("rows": ["###", "#@#", "###"])", {}, "level_road_encounter_trial");
  Party party = PlayOnline(Yard(), 2);
  std::vector<CoopEvents> heard[2];
  for (int i = 0; i < 2; ++i)
    party[i]->Do([&, i] {
      Coop& coop = *App::coop();
      coop.onMapEvent.Add(&coop, [&, i](const NetEvent& e) { heard[i].push_back(e.eventCode); });
      coop.SendMap_GetHeroPos();
      coop.SendMap_SetHeroPos({1, 0, 2});
      coop.SendMap_SetFocusedLevel("uid");
      coop.SendMap_OpenTreasure("level_road_treasure", "uid");
      for (const char* scene : {"level_trial", "level_road_encounter_unknown", "level_road_encounter_trial"})
        coop.SendMap_LoadEncounter(scene);
    });
  using enum CoopEvents;
  App::server().SendEvent(Map_OpenTreasure, rt::Value::Box(vald::Bytes{2, 9}), NetServer::ReceiverGroup::Others);
  Frames(4);
  EXPECT_EQ(heard[0], std::vector{Map_GetHeroPos});
  EXPECT_EQ(heard[1], (std::vector{Map_SetHeroPos, Map_SetFocusedLevel, Map_OpenTreasure, Map_LoadEncounter}));
  EXPECT_EQ(TakeErrors().size(), 3u);
}

TEST_F(OnlineTest, DialogueEndsWhenItsPlayerLosesConnection) {
  Party party = PlayOnline(Yard(kChat), 2);
  party[1]->Use("npc_smith");
  Player& late = Join();
  Until("the dialogue on the late guest's screen", [&] { return late.isPlaying() && late.Sees("_NPCDialog"); });

  line(1).cut = true;
  Until(
      "the dialogue to end", [&] { return !App::game()->onDialog() && !late.Sees("_NPCDialog"); }, 60);
  ExpectAllAlike({party[0], &late});
  late.Talk("npc_smith");
  Wait(1);
  EXPECT_EQ(late.Has("item_apple"), 3);
}

TEST_F(OnlineTest, LeavingPlayersHeroAndEffectsDisappear) {
  Party party = PlayOnline(Yard(), 3);
  Player &bob = *party[1], &cy = *party[2];
  std::string bobsHero = bob.heroID();
  auto effects = [] { return rt::World::current().All<gameobject::NetObject>().size(); };
  auto wolf = [] { return gameitem::GameItemManager::CreateGameItem("enemy_wolf")->asEnemy()->fullHealth(); };
  const auto strength = wolf();
  bob.Use("box");
  int id = bob.Do([&] { return App::coop()->SendCreateGameObject("Effects/Hero/still", bob.position(), {}); });
  Frames(3);
  EXPECT_EQ(id, 1 | 1 << 2);
  EXPECT_EQ(cy.Do(effects), 1u);

  bob.Do([] { App::SaveCoop(), App::LoadMainMenu(); });
  Until("the player to have left", [] { return App::coop()->playerCount() == 2; });
  Frames(3);
  EXPECT_EQ(effects() + cy.Do(effects), 0u);
  EXPECT_LT(wolf(), strength);
  EXPECT_EQ(cy.Do(wolf), wolf());
  ExpectAllAlike({party[0], &cy});
  cy.Use("box");

  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_EQ(bob.heroID(), bobsHero);
  EXPECT_EQ(CoopIDOf(bob), 1);
  EXPECT_EQ(wolf(), strength);
  ExpectAllAlike(party);
}

TEST_F(OnlineTest, LeavingGuestStaysInMenuWhenHostTravels) {
  Cave();
  Party party = PlayOnline(Yard(), 4);
  for (int i = 0; i < 4; ++i) line(i).delay = 0.05;
  auto leave = [&](int player) { party[player]->Do(&App::LoadMainMenu); };
  leave(1);
  Frames(2);
  App::LoadLevel(std::string(kCave));
  Frames();
  leave(2);
  Frames(2);
  leave(3);
  UntilShown();
  Wait(3);
  for (int i : {1, 2, 3}) EXPECT_TRUE(party[i]->Do(&App::isInMainMenu)) << i;
  EXPECT_EQ(party[0]->locationID(), kCave);
  EXPECT_EQ(App::coop()->playerCount(), 1);
}

TEST_F(OnlineTest, ItemDroppedDuringLocationChangeReturnsToGuest) {
  Cave();
  const std::string yard = Yard();
  Party party = PlayOnline(yard, 3);
  Player &guest = *party[1], &friendOfHis = *party[2];
  Give(guest, "item_wood", 7, 5);
  struct Moment {
    float delay;
    int frames;
  };
  for (auto [delay, frames] :
       {Moment{0, 1}, Moment{0.1f, 4}}) {  // before he could say so; while his word is on its way
    for (int i : {0, 1, 2}) line(i).delay = delay * float(i + 1) / 2;
    guest.Do([&] {
      TQEvents::SendS2S_DropFromBackpack(guest.heroID(), {.type = gameitem::Hero::BackpackType::Backpack, .slot = 5});
    });
    Frames(frames);
    for (std::string_view place : {kCave, std::string_view(yard)}) {
      App::LoadLevel(std::string(place));
      UntilShown();
      for (Player* player : party) UntilPlaying(*player);
      Wait(1);
      EXPECT_EQ(guest.Has("item_wood"), 7) << delay;
      EXPECT_EQ(friendOfHis.Has("item_wood") + friendOfHis.Do(&Drops) + Drops(), 0);
    }
  }
}

TEST_F(OnlineTest, GuestWithDamagedLocationFileReturnsToMenu) {
  Cave();
  Player& guest = *PlayOnline(Yard(), 2)[1];
  guest.Do([] { rt::Resources::AddFile("Locations/level_cave.plan.json", "{"); });
  App::LoadLevel(std::string(kCave));
  guest.Until("the main menu", &App::isInMainMenu);
  Until("the host's game to go on", [] { return App::coop()->playerCount() == 1 && !App::isLoadingShown(); });
  EXPECT_FALSE(TakeErrors().empty());
}

TEST_F(OnlineTest, OthersContinueWhenOneDisconnectsWhileLoading) {
  Cave();
  Party party = PlayOnline(Yard(), 3);
  App::LoadLevel(std::string(kCave));
  Wait(0.5f);
  line(2).cut = true;
  Until(
      "two in the cave",
      [&] { return party[0]->isPlaying() && party[1]->isPlaying() && App::coop()->playerCount() == 2; }, 60);
  ExpectAllAlike({party[0], party[1]});
  party[2]->Until(
      "the message about the lost connection", [&] { return party[2]->Sees("_DisconnectedWindow/Veil"); }, 60);
}

TEST_F(OnlineTest, OthersCanTravelWhenOneDisconnectsOnWorldMap) {
  Place(R"("rows": ["#####", "#.@.#", "#####"])", {}, "level_woods");
  Party party = PlayOnline(Yard(), 3);
  for (const char* place : {"level_camp", "level_woods"}) App::game()->gameVariables()->OpenLevel(place);
  App::LoadMap();
  UntilShown();
  line(2).cut = true;
  party[0]->Travel("level_woods");
  Until("two in the woods", [&] { return party[1]->isPlaying() && App::coop()->playerCount() == 2; });
  ExpectAllAlike({party[0], party[1]});
  party[2]->Until("the message about the lost connection", [&] { return party[2]->Sees("_DisconnectedWindow/Ok"); });
  party[2]->Press("_DisconnectedWindow/Ok");
  party[2]->Until("the main menu", &App::isInMainMenu);
}

TEST_F(OnlineTest, RegrownTreesAndMovedBoxMatchForAll) {
  const std::string grove = Place(R"("rows": ["############", "#TTTTTTTTTT#", "#TTTTTTTTTT#", "#..........#",
                                              "#.@.b......#", "#..........#", "############"],
                                     "legend": {"b": {"id": "box", "item": "inter_box"}})");
  Cave();
  auto trees = [] {
    std::vector<std::string> loids;
    for (auto& [loid, object] : App::game()->location()->objects)
      if (object->gameItem()->itemID() == "hp_tree") loids.push_back(loid);
    return loids;
  };
  Party party = PlayOnline(grove, 2);
  const rt::Vec3 home = ShownAt(*party[0], "box");
  auto moveTheBox = [&] {
    party[0]->Use("box");
    party[0]->Run({1, 0}, 1.5f);
    party[0]->Tap(ControlType::Action);
    Wait(2);
    EXPECT_GT(rt::Distance(ShownAt(*party[0], "box"), home), 2);
  };
  moveTheBox();
  for (const std::string& tree : trees()) App::game()->RemoveFromLocation(tree);

  App::LoadLevel(std::string(kCave));
  UntilShown();
  App::LoadMap();
  UntilShown();
  App::LoadLevel(grove);
  UntilShown();
  EXPECT_EQ(trees().size(), 3u);
  EXPECT_EQ(party[1]->Do(trees), trees());
  for (Player* player : party) EXPECT_LT(rt::Distance(ShownAt(*player, "box"), home), 0.3f);

  moveTheBox();
  Player& late = Join();
  UntilPlaying(late);
  Wait(1);
  EXPECT_LT(rt::Distance(ShownAt(late, "box"), ShownAt(*party[0], "box")), 0.3f);
}

TEST_F(OnlineTest, BoxCarriedByDisconnectedPlayerCanBePickedUp) {
  Party party = PlayOnline(Yard(), 3);
  party[1]->Use("box");
  party[1]->Run({0, -1}, 0.3f);
  line(1).cut = true;
  Until(
      "the player to have left", [] { return App::coop()->playerCount() == 2; }, 60);
  ExpectAllAlike({party[0], party[2]});
  EXPECT_LT(rt::Distance(ShownAt(*party[0], "box"), ShownAt(*party[2], "box")), 0.3f);
  party[2]->Use("box");
  EXPECT_EQ(App::game()->InHand("box"), party[2]->heroID());
}

TEST_F(OnlineTest, GuestsAreToldOfLostHostAndKeepTheirItems) {
  Party party = PlayOnline(Yard(), 3);
  Give(*party[2], "item_wood", 9);
  line(0).cut = true;
  for (Player* player : {party[1], party[2]}) {
    player->Until(
        "the message about the lost connection", [&] { return player->Sees("_DisconnectedWindow/Veil"); }, 8);
    player->Press("_DisconnectedWindow/Ok");
    player->Until("the main menu", &App::isInMainMenu);
    EXPECT_FALSE(player->Do([] { return App::HasGameSave(0); }));
  }
  EXPECT_EQ(party[2]->Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_wood"); }), 9);
}

static void DropWood(Player& player) {
  player.Do([&] {
    TQEvents::SendS2S_DropFromBackpack(player.heroID(), {.type = gameitem::Hero::BackpackType::Backpack,
                                                         .slot = player.hero().backpack().GetSlotIndex("item_wood")});
  });
}

static int CountThingsOnGround() {
  int amount = 0;
  for (const auto* object : App::game()->location()->GetAllLocationObjects())
    if (const auto* drop = object->behaviorAs<location::Drop>()) amount += drop->dropAmount;
  return amount;
}

// Between the moment in which a connection breaks and the one in which both ends notice it lie some seconds.
TEST_F(OnlineTest, DropOnBrokenConnectionIsNeitherLostNorDoubled) {
  using Line = rt::net::MemoryNetwork::Line;
  enum class Leaves { AfterNotice, AtOnce, Later };
  const struct {
    const char* name;
    int whoseLine;
    bool Line::*fault;
    Leaves leaves;
    bool guestHasIt;
  } cases[] = {
      {"broken", 1, &Line::cut, Leaves::AfterNotice, true},
      {"broken, and he leaves", 1, &Line::cut, Leaves::AtOnce, true},
      {"he hears nothing", 1, &Line::deaf, Leaves::AfterNotice, true},
      {"he hears nothing, and leaves", 1, &Line::deaf, Leaves::AtOnce, true},
      {"nobody hears him", 1, &Line::mute, Leaves::AfterNotice, true},
      {"nobody hears him, and he leaves", 1, &Line::mute, Leaves::AtOnce, true},
      {"the host's machine stands still, and he leaves", 0, &Line::cut, Leaves::AtOnce, true},
      {"sound, but he leaves at once", 1, nullptr, Leaves::AtOnce, true},
      {"sound", 1, nullptr, Leaves::Later, false},
  };
  Player& guest = *PlayOnline(Yard(), 2)[1];
  int lastLine = 1;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Line& broken = line(c.whoseLine == 0 ? 0 : lastLine);
    if (guest.Has("item_wood") == 0) Give(guest, "item_wood", 9);
    const int before = CountThingsOnGround();
    for (int i : {0, lastLine}) line(i).delay = 0.05;
    Wait(1);
    if (c.fault) broken.*c.fault = true;
    DropWood(guest);
    if (c.leaves == Leaves::AfterNotice)
      guest.Until(
          "the message about the lost connection", [&] { return guest.Sees("_DisconnectedWindow/Veil"); }, 8);
    else guest.Wait(c.leaves == Leaves::Later ? 2 : c.fault ? 1 : 0.1f);
    guest.Do([] { App::SaveCoop(), App::LoadMainMenu(); });  // as the pause window does
    Wait(c.whoseLine == 0 ? 4 : 9);
    if (c.fault) broken.*c.fault = false;
    Until("the guest to have left", [] { return App::coop()->playerCount() == 1; });
    EXPECT_EQ(guest.Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_wood"); }),
              c.guestHasIt ? 9 : 0);
    EXPECT_EQ(CountThingsOnGround() - before, c.guestHasIt ? 0 : 9);
    Rejoin(guest);
    ++lastLine;
    UntilPlaying(guest);
  }
}

// The host travels on, or quits, at different moments: before a guest's drop arrives, after that, and before the guest
// has the confirmation.
TEST_F(OnlineTest, DropIsNeitherLostNorDoubledIfHostLeaves) {
  Cave();
  const std::string yard = Yard();
  Player& guest = *PlayOnline(yard, 2)[1];
  for (int i : {0, 1}) line(i).delay = 0.05;
  Give(guest, "item_wood", 9);
  auto drop = [&](int framesAgo) {
    Wait(2);
    DropWood(guest);
    Frames(framesAgo);
  };
  for (const int frames : {0, 5, 10, 15, 20}) {
    SCOPED_TRACE(fmt::format("after {} frames", frames));
    drop(frames);
    App::LoadLevel(std::string(kCave));
    UntilShown();
    App::LoadLevel(yard);
    UntilShown();
    Wait(1);
    EXPECT_EQ(guest.Has("item_wood") + CountThingsOnGround(), 9);
    if (guest.Has("item_wood") > 0) continue;
    for (const auto* object : App::game()->location()->GetAllLocationObjects())
      if (object->behaviorAs<location::Drop>()) {
        App::game()->RemoveFromLocation(object->loid());
        break;
      }
    Give(guest, "item_wood", 9);
  }

  drop(12);
  App::SaveGame(), App::LoadMainMenu();  // as the pause window does
  guest.Until("the message about the lost connection", [&] { return guest.Sees("_DisconnectedWindow/Ok"); });
  guest.Press("_DisconnectedWindow/Ok");
  guest.Until("the main menu", &App::isInMainMenu);
  App::StartSingle(0, {}, {}, yard);
  UntilShown();
  // The host's hero starts beside the wood, and may have picked it up.
  const int hosts = App::game()->heroes()[0]->backpack().GetAmount("item_wood") + CountThingsOnGround();
  EXPECT_EQ(hosts + guest.Do([] { return App::LoadHeroFromSave(0)->backpack().GetAmount("item_wood"); }), 9);
}

TEST_F(OnlineTest, GuestIsToldWhenHostLeavesDuringLoading) {
  Cave();
  const std::string yard = Yard();
  Party party = PlayOnline(yard, 2);
  Player &host = *party[0], &guest = *party[1];
  for (const bool together : {false, true}) {  // he joins, or they go on to another place
    for (const int frames : {5, 30}) {
      if (together) {
        App::LoadLevel(std::string(host.locationID() == kCave ? yard : kCave));
      } else {
        guest.Do([] { App::SaveCoop(), App::LoadMainMenu(); });
        Rejoin(guest);
      }
      for (int i = 0; i < frames; ++i) {
        if (host.isPlaying()) TQEvents::SendM2A_Activate("box", true);
        Frames();
      }
      App::LoadMainMenu();
      guest.Until("the message about the lost connection", [&] { return guest.Sees("_DisconnectedWindow/Veil"); });
      guest.Press("_DisconnectedWindow/Ok");
      guest.Until("the main menu", &App::isInMainMenu);
      Wait(2);
      Rejoin(host);
      host.Until("the host to load the location", [&] { return host.isPlaying(); });
      Rejoin(guest);
      UntilPlaying(guest);
    }
  }
}

TEST_F(OnlineTest, HostDisconnectedDuringDialogueCanContinueAlone) {
  Party party = PlayOnline(Yard(kChat), 2);
  Player& master = *party[0];
  Give(master, "item_wood", 9);
  master.Use("npc_smith");
  master.Press("_ButtonNext");
  Frames(3);
  line(0).cut = true;
  master.Until("the message about the lost connection", [&] { return master.Sees("_DisconnectedWindow/Ok"); });
  master.Press("_DisconnectedWindow/Ok");
  master.Until("the main menu", &App::isInMainMenu);
  master.Press("_Single/Slot0");
  UntilShown();
  EXPECT_EQ(master.Has("item_wood"), 9);
  master.Talk("npc_smith");
  Wait(1);
  EXPECT_EQ(master.Has("item_apple"), 3);
}

TEST_F(OnlineTest, HostsRestartReloadsGameForAllFourPlayers) {
  Party party = PlayOnline(Yard(), 4);
  App::Save();
  App::coop()->SendRestart();
  App::StartCoop(App::currentSaveIndex());
  Until("all four players to be ready again",
        [&] { return App::coop()->playerCount() == 4 && App::coop()->allPlayersReady(); });
  UntilShown();
  ExpectAllAlike(party);

  Player& fifth = Join();
  Wait(2);
  EXPECT_TRUE(fifth.Do(&App::isInMainMenu));
  ExpectAllAlike(party);
}

using Doorway = OnlineTest;

TEST_F(Doorway, HeroWhoAgreedToLeaveDoesNotBlockNarrowExit) {
  Cave();
  Party party = PlayOnline(Place(R"("rows": ["#####", "##E##", "#...#", "#.@.#", "#####"],
      "legend": {"E": {"id": "exit", "item": "inter_exit", "location": "level_cave",
                       "BoxCollider": {"_Center": [0, 1, 0.6], "_Size": [1, 2, 0.8]}}},
      "objects": [{"position": [4.25, 1, 7], "layer": "Wall", "BoxCollider": {"_Size": [0.5, 2, 2]}},
                  {"position": [5.75, 1, 7], "layer": "Wall", "BoxCollider": {"_Size": [0.5, 2, 2]}}])"),
                           4);
  Player &host = *party[0], &guest = *party[1];
  guest.Use("exit");
  Wait(1);
  guest.Tap(ControlType::Cancel);
  Wait(1);
  EXPECT_EQ(guest.Do(&App::onUI), OnUIType::None) << "who stays isn't asked again";
  host.WalkTo({5, 0, 5});
  host.Run({0, 1}, 1.5f);
  EXPECT_EQ(App::onUI(), OnUIType::None) << "and is in the way again";

  host.WalkTo({3, 0, 3});
  for (Player* other : party)
    if (other != &host) other->Follow(host);
  Wait(3);
  host.GoThrough("exit");
  for (Player* player : party) EXPECT_EQ(player->locationID(), kCave);
}

TEST_F(Doorway, HeroesWaitingInSamePlaceStayOnGround) {
  Cave();
  Party party = PlayOnline(Place(R"("rows": ["#######", "#E.@..#", "#######"],
      "legend": {"E": {"id": "exit", "item": "inter_exit", "location": "level_cave"}})"),
                           4);
  party[1]->Use("exit");
  for (int other : {2, 3, 0}) party[other]->WalkTo(party[1]->position(), 0.3f);
  float highest = 0;
  for (bool waiting : {true, false}) {  // and when they have decided to stay
    for (int frame = 0; frame < 60; ++frame, Frames())
      for (const Player* player : party) highest = std::max(highest, player->position().y);
    for (Player* player : party)
      if (waiting && player->Do(&App::onUI) == OnUIType::OnExit) player->Tap(ControlType::Cancel);
  }
  EXPECT_LT(highest, 0.1f);
}

TEST_F(Doorway, HeroPushedIntoCornerStaysOnGround) {
  Party party = PlayOnline(Place(R"("rows": ["#######", "#..@..#", "#######"])"), 2);
  party[1]->Run({1, 0}, 2);
  float highest = 0;
  afterFrame = [&] { highest = std::max(highest, party[1]->position().y); };
  party[0]->Run({1, 0}, 5);
  EXPECT_LT(rt::Distance(party[0]->position(), party[1]->position()), 0.2f) << "he can walk through his friend";
  EXPECT_LT(highest, 0.1f);
}

// Each sees the other where he was 150 ms before.
TEST_F(Doorway, HeroesCollidingDespiteLagStayOnGround) {
  Party party = PlayOnline(Place(R"("rows": ["###########", "#....@....#", "###########"])"), 2);
  for (int i : {0, 1}) line(i).delay = 0.075;
  float highest = 0;
  afterFrame = [&] {
    for (const Player* player : party) highest = std::max(highest, player->position().y);
  };
  for (float side : {1, -1, 1, -1}) {
    party[0]->Steer({side, 0});
    party[1]->Run({-side, 0}, 4);
  }
  EXPECT_LT(highest, 0.1f);
}

TEST_F(OnlineTest, HeroesRespawnBesideEachOther) {
  Party party = PlayOnline(Place(R"("rows": ["########", "#......#", "#...T..#", "#......#", "#..@...#", "########"],
      "legend": {"T": {"id": "brazier", "item": "inter_torch"}})"),
                           4);
  Give(*party[0], "item_torch", 1);
  party[0]->Use("brazier");
  for (int guest : {1, 2, 3})
    party[guest]->Do([&] { TQEvents::SendA2A_Die(party[guest]->heroID(), game::DamageType::Hit); });
  Wait(8);
  for (const Player* player : party) {
    EXPECT_TRUE(player->hero().alive());
    EXPECT_LT(player->position().y, 0.1f);
    for (const Player* other : party)
      EXPECT_TRUE(other == player || rt::Distance(other->position(), player->position()) > 0.6f);
  }
}

TEST_P(SharedGame, GuestWhoRunsOnAfterRespawningIsAskedAtExit) {
  const std::string place =
      Place(R"("rows": ["###########", "#.........#", "#e.......@#", "#.........#", "###########"],
    "legend": {"e": {"id": "exit", "item": "inter_exit", "rotation": [0, 90, 0]}})");
  Party party = PlayOnline(place, 3);
  if (GetParam()) MakeLinesBad(3);
  for (Player* guest : {party[1], party[2]}) {
    const int oldView = ViewOf(guest->heroID())->id();
    guest->Do([&] { TQEvents::SendA2A_Die(guest->heroID(), game::DamageType::Hit); });
    guest->Steer({-1, 0});
    Until("the hero to respawn", [&] { return ViewOf(guest->heroID()) && ViewOf(guest->heroID())->id() > oldView; });
    Wait(0.8f);
    for (Player* player : party)
      EXPECT_TRUE(player->Do([&] { return Object(guest->heroID())->IsWalkingTowards({-1, 0, 0}); }));
    guest->Until(
        "the exit's question", [] { return App::onUI() == OnUIType::OnExit; }, 15);
    guest->Rest();
    guest->Press("_ButtonExit");
  }
  party[0]->GoThrough("exit");
}

TEST_F(Doorway, HeroCanPassTwoOthersStandingInDoorway) {
  Party party =
      PlayOnline(Place(R"("rows": ["#######", "#.....#", "#.....#", "###.###", "#.....#", "#..@..#", "#######"])"), 3);
  Player& host = *party[0];
  const rt::Vec3 doorway = host.position() + rt::Vec3{0, 0, 4};
  for (float aside : {-0.5f, 0.5f}) party[aside < 0 ? 1 : 2]->WalkTo(doorway + rt::Vec3{aside, 0, 0}, 0.2f);
  host.Run({0, 1}, 5);
  EXPECT_GT(host.position().z, doorway.z + 1);
}

}  // namespace online_test
