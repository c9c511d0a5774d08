// Strangers who speak the game's own messages, well formed, and want to take something or to end the game for others.

#include <ctime>
#include <random>

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "foundation/game_time.h"
#include "foundation/record_json.h"
#include "foundation/zip.h"
#include "game/identifiers.h"
#include "game/location/interactable.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "kit/event_samples.h"
#include "levels/actions/actions.h"
#include "net/bytes_in_use.h"
#include "net/coop_pass.h"
#include "online_test.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/quest_system.h"
#include "runtime/net/views.h"
#include "services/social/social.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"
#include "ui/menus/hero_customisation_textures.h"
#include "world/effects/net_object.h"
#include "world/interaction/hero_interaction_object.h"

namespace online_test {

using enum CoopEvents;
using enum TQEventType;
using Group = NetServer::ReceiverGroup;
using Bag = gameitem::Hero::BackpackType;
namespace P = TQEvents;

constexpr std::string_view kToll = R"(
toll:
  talk npc_smith !
    ask: Two logs, and you may pass.
      answer: Here you are.
        pay item_wood 2
      leave: Never.
)";

class Rogues : public OnlineTest {
 protected:
  // A copy of somebody's hero under ids of its own.
  static std::shared_ptr<gameitem::Hero> Twin(Player& of) {
    auto hero = vald::FromJSON<gameitem::Hero>(vald::ToJSON(of.hero()));
    for (gameitem::GameItemInstance* own :
         std::initializer_list<gameitem::GameItemInstance*>{hero.get(), hero->weapon().get(), hero->shield().get()})
      if (own) own->ReplaseInstanceID(game::UniqueIDGenerator::GenerateID());
    return hero;
  }

  // The average processor time, in milliseconds, of a frame of all games, with a call of `send` before each frame.
  // A test compares two such times, since a fixed limit would fail on a slow machine.
  double FrameWhile(const std::function<void()>& send) {
    constexpr int kFrames = 60;
    const std::clock_t start = std::clock();
    for (int i = 0; i < kFrames; ++i) {
      send();
      Frames();
    }
    return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC / kFrames;
  }

  // Measures three times, and gives the least: a busy machine can add half a second to a single frame.
  double LeastOf(const std::function<double()>& measure) {
    double least = INFINITY;
    for (int i = 0; i < 3; ++i) {
      Wait(15);  // so that nothing is refused for what was sent before
      least = std::min(least, measure());
    }
    return least;
  }

  static std::vector<std::string> Belongings(Player& player) {
    std::vector<std::string> all;
    player.Do([&] {
      for (Bag bag : {Bag::Backpack, Bag::CampChest})
        for (game::IBackpackSlot& slot : player.hero().GetBackpack(bag)->slots())
          if (!slot.empty()) all.push_back(fmt::format("{} {} {}", int(bag), slot.item()->itemID(), slot.amount()));
    });
    std::ranges::sort(all);
    return all;
  }

  static void Put(Player& player, Bag bag, std::string_view itemID, int amount) {
    player.Do([&] {
      EXPECT_TRUE(player.hero().PutToBackpack(bag, gameitem::GameItemManager::CreateGameItem(itemID), amount));
    });
  }

  void GoHome(Player& player) {
    player.Tap(ControlType::Pause);
    player.Press("_PauseWindow/Exit");
    player.Until("the main menu", &App::isInMainMenu);
    TakeErrors();
  }

  // Tells the guests that this player has joined, with this hero.
  static void SendHero(const std::shared_ptr<gameitem::Hero>& hero, int playerID, int coopID) {
    ByteStreamBuffer joined(NetServer::kLongestEvent);
    joined.WriteString(vald::ToJSON(hero));
    joined.WriteInt(playerID);
    joined.WriteInt(coopID);
    joined.WriteTransformation(game::Transformation().Clone().get());
    joined.WriteInt(0);
    App::server().SendEvent(AddHero, rt::Value::Box(joined.CloneData()), Group::Others);
  }

  static void Take(Player& from, Bag bag, std::string_view entityID, int amount) {
    P::SendM2P_TakeFromBackpack(from.heroID(), {.type = bag, .entityID = std::string(entityID), .amount = amount});
  }
};

TEST_F(Rogues, HostCanTakeOnlyOfferedItems) {
  Party party = PlayOnline(Yard(kToll), 2);
  Player& guest = *party[1];
  for (Bag bag : {Bag::Backpack, Bag::CampChest})
    for (std::string_view item : {"item_wood", "item_bomb", "weapon_club", "item_torch"}) Put(guest, bag, item, 1);
  Put(guest, Bag::Backpack, "item_wood", 8);
  auto rob = [&] {
    for (Bag bag : {Bag::Backpack, Bag::CampChest}) {
      std::vector<std::string> ids;
      guest.Do([&] {
        for (game::IBackpackSlot& slot : guest.hero().GetBackpack(bag)->slots())
          if (!slot.empty()) ids.push_back(slot.item()->instanceID());
      });
      for (const std::string& id : ids)
        for (int amount : {1, 2, 9}) Take(guest, bag, id, amount);
    }
    Wait(0.5f);
  };
  const std::vector<std::string> before = Belongings(guest);
  rob();
  EXPECT_EQ(Belongings(guest), before);

  // Nor what an answer would cost that the player hasn't chosen, whatever the host shows him.
  std::string answer;
  App::game()->questSystem()->ForeachNode<questsystem::DialogBranchSpeechNode>(
      [&](const questsystem::DialogBranchSpeechNode& node) { answer = answer.empty() ? node.nodeID : answer; });
  auto tell = [&](TQEventType type, rt::Value data) {
    App::server().SendGameEvent("npc_smith", type, std::move(data), ActorOf(guest));
  };
  for (const std::string& start : {std::string("toll.1"), answer}) {
    tell(M2A_DialogStart, game::PackedRecord::Pack(
                              P::StartDialogParams{.heroID = guest.heroID(), .npcID = "npc_smith", .senderID = start}));
    tell(M2A_DialogSetSpeech, game::PackedRecord::Pack(P::DialogSpeechParams{
                                  .actorID = "hero", .text = "toll.nothing", .senderID = answer}));
    Wait(0.5f);
    EXPECT_EQ(guest.Read("_HeroDialog/_Text"), "Here you are.");
    guest.Tap(ControlType::Action);
    Wait(0.5f);
    rob();
    tell(M2A_DialogEnd, {});
    Wait(0.5f);
    EXPECT_EQ(Belongings(guest), before);
  }

  // An honest one gets its price, once.
  guest.Talk("npc_smith");
  Wait(0.5f);
  EXPECT_EQ(guest.Has("item_wood"), 7);
  const std::string lit = Add("inter_torch", guest.position() + rt::Vec3{1, 0, 1});
  Wait(0.5f);
  guest.Use(lit);
  Wait(1);
  EXPECT_EQ(guest.Has("item_torch"), 0);
  const std::vector<std::string> after = Belongings(guest);
  rob();
  EXPECT_EQ(Belongings(guest), after);
  TakeErrors();
}

TEST_F(Rogues, HostCannotGrantUnlimitedExperience) {
  Party party = PlayOnline(Yard(), 2);
  for (int i = 0; i < 100; ++i) P::SendM2A_AddExperience(party[1]->heroID(), i % 2 ? 100'000 : 1500);
  Wait(2);
  EXPECT_LT(party[1]->hero().level(), 10);
  TakeErrors();
}

// The relay drops whoever sends too much: that must be who causes it.
TEST_F(Rogues, RequesterHitsRateLimitNotResponder) {
  Party party = PlayOnline(Yard(), 2);
  const Stranger strangers[] = {Come(), Come()};
  const int master[] = {ActorOf(*party[0])};
  const vald::Bytes whoseIsIt{std::uint8_t(ViewOf(party[0]->heroID())->id()), 0};
  for (int frame = 0; frame < 150; ++frame) {
    for (const Stranger& stranger : strangers)
      stranger.player.Do([&] {
        for (int i = 0; i < 32; ++i) App::server().relay().RaiseEvent(201, whoseIsIt, {}, master);
      });
    Frames();
  }
  EXPECT_TRUE(App::server().inGame());
  TakeErrors();
}

TEST_F(Rogues, HostAnsweringThreeGuestsHitsNoLimit) {
  Party party = PlayOnline(Yard(), 4);
  for (int frame = 0; frame < 150; ++frame) {
    for (Player* guest : {party[1], party[2], party[3]})
      guest->Do([&] {
        for (int i = 0; i < 10; ++i) {  // answered by turns to that player, and to all
          P::SendA2M_PickItem(guest->heroID(), "nothing");
          P::SendA2M_TakeToHand(guest->heroID(), "box");
          P::SendA2M_PickItem(guest->heroID(), "nothing");
          P::SendA2M_DropFromHand(guest->heroID(), "box");
        }
      });
    Frames();
  }
  EXPECT_TRUE(App::server().inGame());
  TakeErrors();
}

// Each use of a brazier saves the game, and a guest may say that it has any number of torches.
TEST_F(Rogues, RepeatedBrazierUseSavesOnlyOccasionally) {
  Party party = PlayOnline(Yard(), 2);
  const std::string brazier = Add("inter_torch", party[1]->position() + rt::Vec3{1, 0, 1});
  int saves = 0;
  for (int frame = 0; frame < 90; ++frame) {
    party[1]->Do([&] {
      for (int i = 0; i < 5; ++i) P::SendA2M_Interact(party[1]->heroID(), brazier);
    });
    P::SendM2A_Interacted(brazier, party[1]->heroID());
    Frames();
    for (Player* player : party) saves += player->Do([] { return App::secondsSinceSave() < 0.01; });
  }
  EXPECT_GT(saves, 1);
  EXPECT_LT(saves, 8);
  TakeErrors();
}

// Each has a face, which takes a quarter of a megabyte.
TEST_F(Rogues, PortraitsOfDepartedStrangersAreFreed) {
  using Faces = ui::HeroCustomisationTextures;
  Party party = PlayOnline(Yard(), 2);
  Stranger stranger = Come();
  auto hero = vald::FromJSON<gameitem::Hero>(vald::ToJSON(party[1]->hero()));
  std::vector<std::string> came;
  for (int visit = 0; visit < 3; ++visit) {
    for (gameitem::GameItemInstance* own :
         std::initializer_list<gameitem::GameItemInstance*>{hero.get(), hero->weapon().get(), hero->shield().get()})
      own->ReplaseInstanceID(game::UniqueIDGenerator::GenerateID());
    came.push_back(hero->instanceID());
    stranger.Say(Connect, vald::ToJSON(*hero));
    Until(
        "his coming", [] { return App::coop()->playerCount() == 3; }, 5);
    EXPECT_TRUE(Faces::GetFullSprite(came.back()));
    stranger.Leave();
    Wait(0.5f);
    stranger.Enter();
    Wait(0.5f);
  }
  for (Player* honest : party)
    honest->Do([&] {
      EXPECT_FALSE(Faces::GetFullSprite(came[0]) || Faces::GetFullSprite(came[1]));
      for (Player* friendly : party) EXPECT_TRUE(Faces::GetFullSprite(friendly->heroID()));
    });
  TakeErrors();
}

// A script may be waiting for somebody to pick the shield up, and the axe was lost by a friend who has fallen.
TEST_F(Rogues, WearingItemWithIdOfDropChangesNothing) {
  Party party = PlayOnline(Place(R"("rows": ["#####", "#.@.#", "#...#", "#.h.#", "#####"],
                                    "legend": {"h": {"id": "shield", "lies": "shield_01"}})"),
                           2);
  auto* axe = App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("weapon_axe"), 1,
                                        game::Position(party[0]->position() + rt::Vec3{2, 0, 0}),
                                        P::DropItemParams::DropType::Other);
  axe->meantFor = party[1]->heroID();
  const std::string lost = App::game()->location()->GetAllLocationObjects().back()->loid();
  for (const std::string& id : {std::string("shield"), lost}) {
    const auto hero = Twin(*party[0]);
    hero->shield()->ReplaseInstanceID(id);
    const Stranger stranger = Come();
    stranger.Say(Connect, vald::ToJSON(*hero));
    Wait(2);
    stranger.Leave();
    Wait(1);
  }
  EXPECT_TRUE(App::game()->location()->Exist("shield"));
  const auto* found = App::game()->location()->GetBehavior<location::Drop>(lost);
  EXPECT_TRUE(found && found->meantFor == party[1]->heroID());
  EXPECT_EQ(Drops(), 2);
  TakeErrors();
}

TEST_F(Rogues, LostItemWaitsForAbsentOwner) {
  Party party = PlayOnline(Yard(), 3);
  Player &owner = *party[1], &thief = *party[2];
  owner.Do(&App::SaveCoop);
  auto* axe = App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("weapon_axe"), 1,
                                        game::Position(thief.position() + rt::Vec3{2, 0, 0}),
                                        P::DropItemParams::DropType::Other);
  axe->meantFor = owner.heroID();
  const std::string lost = App::game()->location()->GetAllLocationObjects().back()->loid();
  owner.Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 2; });
  thief.Do([&] { P::SendA2M_PickItem(thief.heroID(), lost); });
  Wait(1);
  EXPECT_TRUE(App::game()->location()->Exist(lost));
  Rejoin(owner);
  UntilPlaying(owner);
  owner.WalkTo(ShownAt(owner, lost));
  Until("him to have it again", [&] { return owner.Has("weapon_axe") == 1; });
}

// Where the game goes on after a fall is where whoever has lit the fire stood, as its own peer says.
TEST_F(Rogues, SavePositionIsNeverOutsideWorld) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  for (const Player* believer : {&guest, &host}) {
    const std::string brazier = Add("inter_torch", host.position() + rt::Vec3{2, 0, 1});
    const rt::Vec3 fire = host.PlaceOf(brazier);
    App::game()->ClearCurrentLocationSavePos();
    for (int frame = 0; frame < 90; ++frame) {
      believer->Do([&] { Object(guest.heroID())->transform().SetPosition(fire + rt::Vec3{60, -1, 60}); });
      if (frame == 60) P::SendM2A_Interacted(brazier, guest.heroID());
      Frames();
    }
    const game::ITransformation* place = App::game()->GetCurrentLocationSavePos();
    ASSERT_TRUE(place);
    EXPECT_LT(rt::Distance(place->position.asVector(), fire), 2);
  }
  TakeErrors();
}

// The village is saved as its bell is rung, and a lost siege leads back there.
TEST_F(Rogues, SiegeSaveIgnoresGuestBelowWorld) {
  Party party = PlayOnline("level_gloamfen_04", 2);
  Player &host = *party[0], &guest = *party[1];
  const rt::Vec3 bell = host.PlaceOf("siege_bell"), below = bell - rt::kUp * 50;
  P::SendM2A_Activate("siege_bell", true);
  P::SendM2A_Transform(guest.heroID(), game::Transformation(game::Position(bell), game::Rotation::ZERO));
  Wait(1);
  for (int frame = 0; frame < 60; ++frame) {
    guest.Do([&] { Object(guest.heroID())->transform().SetPosition(below); });
    if (frame == 30) guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "siege_bell"); });
    Frames();
  }
  EXPECT_LT(ShownAt(host, guest.heroID()).y, -10) << "or the rest proves nothing";
  EXPECT_GT(host.machine().Heard(M2A_OnInteraction, "siege_bell"), 0);
  const game::ITransformation* place = App::game()->GetCurrentLocationSavePos();
  EXPECT_TRUE(!place || place->position.y > -1);
  TakeErrors();
}

TEST_F(Rogues, OversizedHeroIsRefused) {
  Party party = PlayOnline(Yard(), 2);
  Stranger stranger = Come();
  std::mt19937 chance(1);
  std::string weight(3'800'000, 'a');
  for (char& letter : weight) letter = char('a' + chance() % 26);  // so that nothing packs it
  auto hero = vald::FromJSON<gameitem::Hero>(vald::ToJSON(party[1]->hero()));
  auto club = gameitem::GameItemManager::CreateGameItem<gameitem::Weapon>("weapon_club");
  club->ReplaseInstanceID(weight);
  EXPECT_TRUE(hero->PutToBackpack(Bag::Backpack, club, 1));
  for (int visit = 0; visit < 12; ++visit) {
    hero->ReplaseInstanceID(game::UniqueIDGenerator::GenerateID());
    stranger.Say(Connect, vald::ToJSON(*hero));
    Frames(3);
    stranger.Leave();
    Frames(2);
    stranger.Enter();
    Frames(2);
  }
  EXPECT_EQ(App::coop()->playerCount(), 2);
  EXPECT_TRUE(App::server().inGame());
  TakeErrors();
}

// A friend's hero is known from another evening. Whoever wears something under its id takes it along when he leaves.
TEST_F(Rogues, LeavingPlayerRemovesNoOtherHero) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &bob = *party[1];
  const std::string his = bob.heroID();
  bob.Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 1; });
  const auto thief = Twin(host);
  thief->weapon()->ReplaseInstanceID(his);
  const Stranger stranger = Come();
  stranger.Say(Connect, vald::ToJSON(*thief));
  Until("his coming", [] { return App::coop()->playerCount() == 2; });
  Rejoin(bob);
  UntilPlaying(bob);
  stranger.Leave();
  Until("his leaving", [] { return App::coop()->playerCount() == 2; });
  Wait(1);
  for (Player* player : party)
    EXPECT_TRUE(player->Do([&] { return Object(his) && App::game()->location()->Exist(his); }));
  TakeErrors();
}

TEST_F(Rogues, GuestsMessagesCostOthersLittleTime) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[2];
  const int actor = ActorOf(guest);
  auto carries = [&](const std::function<void(ByteStreamBuffer&)>& fill) {
    ByteStreamBuffer params(NetServer::kLongestEvent);
    params.WriteInt(actor);
    fill(params);
    guest.Do([&] { App::server().SendEvent(PlayerParams, rt::Value::Box(params.CloneData()), Group::Others); });
  };
  auto changesItsMind = [&] {
    for (int message = 0; message < 3; ++message)
      carries([](ByteStreamBuffer& out) {  // one, none, one, none
        for (std::uint8_t amount = 0; out.dataSize() < 60'000; amount = 1 - amount) {
          out.WriteString("a");
          out.WriteByte(amount);
        }
      });
  };
  const double withAnEmptyBackpack = FrameWhile(changesItsMind);
  Wait(15);
  for (int part = 0; part < 7; ++part) {
    carries([&](ByteStreamBuffer& out) {
      for (int i = 0; i < 250; ++i) {
        out.WriteString(fmt::format("{:0190}", part * 250 + i));
        out.WriteByte(1);
      }
    });
    Frames(5);
  }
  Wait(5);
  EXPECT_GT(App::coop()->GetPlayer(guest.heroID())->params.size(), 1700u);
  const double withAFullOne = LeastOf([&] { return FrameWhile(changesItsMind); });
  std::cout << fmt::format("changes of mind: {:.2f} ms a frame, then {:.2f}\n", withAnEmptyBackpack, withAFullOne);
  EXPECT_LT(withAFullOne, 10 * withAnEmptyBackpack);
  Wait(15);

  // A few kilobytes that unpack to one event with a million empty texts.
  vald::Bytes texts(4'000'000, 0);
  texts[0] = std::uint8_t(OnUI);
  ByteStreamBuffer head(100);
  head.WriteObject(rt::Value::Box(std::vector<std::string>(1)));
  std::ranges::copy(head.data(), texts.begin() + 1);
  for (int i = 0; i < 4; ++i) texts[std::size_t(2 + i)] = std::uint8_t(3'900'000 >> (24 - 8 * i));
  vald::Bytes packed(texts.size());
  int size = 0;
  EXPECT_TRUE(vald::Zip::CompressInplace(texts, packed, size));
  packed.resize(std::size_t(size));
  int left = 1;
  auto sendsTexts = [&] {
    guest.Do([&] {
      for (int i = 0; i < 3 && left > 0; ++i, --left)
        App::server().relay().RaiseEvent(2, packed, rt::net::Group::MasterClient);
    });
  };
  const double once = FrameWhile(sendsTexts);
  left = INT_MAX;
  const double always = LeastOf([&] { return FrameWhile(sendsTexts); });
  std::cout << fmt::format("packed texts: once {:.2f} ms a frame, always {:.2f}\n", once, always);
  EXPECT_LT(always, 10 * once);
  TakeErrors();
}

TEST_F(Rogues, NobodyElseCanPlayUnderKnownHeroId) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  const std::string record = vald::ToJSON(bob.hero()), hero = bob.heroID();
  Wait(10);
  bob.Do(&App::SaveCoop);
  bob.Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 1; });

  Stranger thief = Come();
  thief.Say(Connect, record);
  Wait(1);
  const std::vector<CoopEvents> heard = thief.Heard();
  EXPECT_TRUE(std::ranges::count(heard, HeroInUse));
  EXPECT_FALSE(std::ranges::count(heard, LoadGame) || std::ranges::count(heard, Pass));

  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_EQ(bob.heroID(), hero);
  TakeErrors();
}

TEST_F(Rogues, SilentConnectionIsDroppedWithinSeconds) {
  Party party = PlayOnline(Yard(), 1);
  Come();  // and says nothing
  Stranger babbling = Come();
  babbling.Say(Connect, "{}");
  EXPECT_EQ(App::server().relay().otherPlayerCount(), 2);
  line(0) = {.delay = 0.5};  // who asked for it in each frame until then would be taken for a flooder
  Until(
      "their end", [] { return App::server().relay().otherPlayerCount() == 0; }, 15);
  EXPECT_TRUE(App::server().inGame());
  line(0) = {};
  UntilPlaying(Join());
  TakeErrors();
}

TEST_F(Rogues, GuestWhoNeverFinishesJoiningIsDropped) {
  Cave();
  Party party = PlayOnline(Place(R"("rows": ["#######", "#.....#", "#..@..#", "#..e..#", "#######"],
      "legend": {"e": {"id": "exit", "item": "inter_exit", "rotation": [0, 180, 0]}})"),
                           1);
  Player& host = *party[0];
  auto greet = [&] {
    const Stranger stranger = Come();
    stranger.Say(Connect, vald::ToJSON(Twin(host)));
    Until(
        "his hero", [] { return App::coop()->playerCount() == 2; }, 5);
    return stranger;
  };
  auto losesHisPlace = [&] {
    Until(
        "his end", [] { return App::coop()->playerCount() == 1; }, 150);
  };
  greet();
  losesHisPlace();
  // He has played, and doesn't follow to the next location.
  const Stranger stranger = greet();
  stranger.Say(ReadyToPlay, stranger.ActorID());
  Wait(1);
  for (std::string_view place : {kCave, kPlace}) {
    App::LoadLevel(std::string(place), {}, App::State::Game);
    losesHisPlace();
    UntilPlaying(host);
  }
  greet();
  host.Use("exit");
  host.Press("_ExitWindow/_ButtonExit");
  host.Until(
      "the map", [&] { return host.onMap(); }, 70);
  TakeErrors();
}

TEST_F(Rogues, GuestCanLeaveHostWhoRestartsIntoNowhere) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  App::server().SendEvent(CoopEvents::Restart, {}, NetServer::ReceiverGroup::Others);
  Wait(0.5f);
  ByteStreamBuffer game(NetServer::kLongestEvent);
  game.WriteString(vald::ToJSON(*App::game()->firstHero()));
  game.WriteString(vald::ToJSON(*App::game()));
  game.WriteTransformation(game::Transformation().Clone().get());
  App::server().SendEvent(LoadGame, rt::Value::Box(game.CloneData()), NetServer::ReceiverGroup::Others);
  Wait(2);
  GoHome(guest);
}

TEST_F(Rogues, GuestCanLeaveHostWhoIsNeverReady) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const auto leadTo = [&](std::string_view place, std::string_view host) {
    ByteStreamBuffer level(1000);
    for (std::string_view text : {place, std::string_view(), std::string_view()}) level.WriteString(text);
    App::server().SendEvent(LoadLevel, rt::Value::Box(level.CloneData()), Group::Others);
    auto word = [&] { return guest.Sees("Loading/Middle/Word") ? guest.Read("Loading/Middle/Word") : ""; };
    guest.Until(
        "to be told how to leave", [&] { return word() == fmt::format("Waiting for {} (Esc: leave)", host); }, 20);
    guest.Tap(ControlType::Cancel);
    guest.Until("the main menu", &App::isInMainMenu, 5);
    Rejoin(guest);
    UntilPlaying(guest);
  };
  leadTo(kCave, "Ann");
  // Is ready, but never says where on the map the party is.
  afterFrame = [&] { App::server().SendEvent(ReadyToPlay, ActorOf(*party[0]), Group::Others); };
  leadTo(game::Game::mapLocationID, "Ann");
  afterFrame = {};
  SendHero(Twin(*party[0]), 100, 0);  // takes the host's place, and is gone at once
  Wait(1);
  leadTo(kCave, "");
  TakeErrors();
}

// Nobody sees the way out when each loading screen follows the last at once.
TEST_F(Rogues, HostWhoKeepsChangingLocationsLosesGuests) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  double next = 0;
  afterFrame = [&] {
    if (vald::GameTime::realTime() < next) return;
    next = vald::GameTime::realTime() + 15;  // the guest refuses to be led on much faster
    ByteStreamBuffer cave(NetServer::kLongestEvent);
    for (std::string_view text : {kCave, std::string_view(), std::string_view()}) cave.WriteString(text);
    App::server().SendEvent(LoadLevel, rt::Value::Box(cave.CloneData()), Group::Others);
  };
  party[1]->Until("the main menu", &App::isInMainMenu, 240);
  TakeErrors();
}

// The host loses nothing that he had won alone until then, though he hadn't saved it and was talking to somebody.
TEST_F(Rogues, HostCanRestoreGameToStrangersArrival) {
  Party party = PlayOnline(Yard("\na:\n  talk npc_smith\n    hero: Hello.\n    npc: Well met."), 1);
  Player& host = *party[0];
  Give(host, "item_gold", 9);
  host.Use("npc_smith");
  host.Until("the dialogue", [] { return App::game()->questSystem()->IsOnDialog(); });
  UntilPlaying(Join());
  host.hero().TakeFromBackpack(Bag::Backpack, "item_gold", 9);
  App::SaveGame();
  App::LoadMainMenu();
  host.Until("the main menu", &App::isInMainMenu);
  App::RestoreSlot(0, App::GetSlotBackups(0).at(0));
  EXPECT_EQ(App::LoadHeroFromSave(0)->backpack().GetAmount("item_gold"), 9);
}

// A stranger who is patient does his harm late in the evening.
TEST_F(Rogues, OnlinePlayersGetBackupEveryTenMinutes) {
  Party party = PlayOnline(Yard(), 2);
  Wait(500);
  for (Player* player : party) Give(*player, "item_gold", 9);
  Wait(200);
  for (Player* player : party) {
    player->Do([&] {
      player->hero().TakeFromBackpack(Bag::Backpack, "item_gold", 9);
      App::SaveGame();
      App::RestoreSlot(0, App::GetSlotBackups(0).at(0));
      EXPECT_EQ(App::LoadHeroFromSave(0)->backpack().GetAmount("item_gold"), 9);
    });
  }
}

// Otherwise the host could take everything of an evening in its last second.
TEST_F(Rogues, GuestGetsBackupsEvenIfHostSeemsToVanish) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const auto host = App::game()->firstHero();
  for (int minute = 0; minute < 12; ++minute) {
    SendHero(Twin(*party[0]), 100, 0);  // takes the host's place, and is gone in the same frame
    Wait(1);
    SendHero(host, ActorOf(*party[0]), 0);
    Wait(59);
    if (minute == 8) Give(guest, "item_gold", 9);
  }
  guest.Do([&] {
    guest.hero().TakeFromBackpack(Bag::Backpack, "item_gold", 9);
    App::SaveGame();
    App::RestoreSlot(0, App::GetSlotBackups(0).at(0));
    EXPECT_EQ(App::LoadHeroFromSave(0)->backpack().GetAmount("item_gold"), 9);
  });
  TakeErrors();
}

TEST_F(Rogues, GuestCanRestoreHeroFromBeforeRestartingHost) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  Give(guest, "item_apple", 3);
  GoHome(guest);
  const auto saved = guest.Do([] { return App::GetSaveInfo(0)->timeTics; });
  Rejoin(guest);
  for (int i = 0; i < 3; ++i) {
    UntilPlaying(guest);
    guest.Do([&] { guest.hero().TakeFromBackpack(Bag::Backpack, "item_apple", 1); });
    App::server().SendEvent(CoopEvents::Restart, {}, Group::Others);
    Wait(15);
  }
  GoHome(guest);
  guest.Do([&] {
    const std::vector<App::GameSaveInfo> copies = App::GetSlotBackups(0);
    const auto before = std::ranges::find(copies, saved, &App::GameSaveInfo::timeTics);
    ASSERT_NE(before, copies.end());
    App::RestoreSlot(0, *before);
    EXPECT_EQ(App::LoadHeroFromSave(0)->backpack().GetAmount("item_apple"), 3);
  });
  TakeErrors();
}

TEST_F(Rogues, HostIssuesOnePassPerVisit) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto kept = [&] { return guest.Do([&] { return CoopPass::Find(kRoom, guest.heroID()); }); };
  const std::string first = kept();
  EXPECT_EQ(first.size(), 32u);
  for (int i = 0; i < 50; ++i)
    App::server().SendEvent(Pass, fmt::format("{:032}", i), NetServer::ReceiverGroup::Others);
  App::server().SendEvent(Pass, std::string(1 << 20, 'x'), NetServer::ReceiverGroup::Others);
  Wait(1);
  EXPECT_EQ(kept(), first);
  TakeErrors();
}

TEST_F(Rogues, HostCannotGiveImpossibleItems) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::vector<std::string> before = Belongings(guest);
  const std::pair<const char*, int> kJunk[] = {
      {"item_sc", 2'000'000'000}, {"enemy_sexton", 1}, {"inter_registrar", 1}, {"locobj_drop", 1}};
  for (const auto& [itemID, amount] : kJunk) {
    P::SendM2P_PutToBackpack(guest.heroID(), {.type = Bag::Backpack, .itemID = itemID, .amount = amount});
    P::SendM2P_ItemPicked(guest.heroID(), {.itemID = itemID, .amount = amount});
  }
  Wait(1);
  EXPECT_EQ(Belongings(guest), before);
  TakeErrors();
}

// Nobody lets in a hero that weighs too much, so a few such gifts would end its visits for good.
TEST_F(Rogues, GiftsAndFindsCannotBloatHero) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto heavy = [] {
    auto club = gameitem::GameItemManager::CreateGameItem("weapon_club");
    std::string text = vald::ToJSON({rt::TypeOf<P::SharedItem>(), &club}, rt::TypeTags::Every);
    text.replace(text.rfind("{}"), 2, "{\"" + std::string(3800, 'x') + "\":0}");
    EXPECT_TRUE(vald::FromJSON(rt::TypeOf<P::SharedItem>(), &club, text));
    return club;
  };
  for (int i = 0; i < 16; ++i) {
    P::SendM2P_PutToBackpack(guest.heroID(), P::PutToBackpackParams::Create(Bag::Backpack, heavy(), 1, false));
    const std::string find = NewDropOf(guest);
    guest.Do([&] {
      P::SendA2O_ItemDropped(find, {.gameItem = heavy(), .amount = 1, .position = game::Position(guest.position())});
    });
    Wait(0.2f);
    P::SendA2M_PickItem(party[0]->heroID(), find);
  }
  Wait(1);
  for (Player* player : party) EXPECT_LT(player->Do([&] { return vald::ToJSON(player->hero()).size(); }), 16u << 10);
  TakeErrors();
}

// Who knows a hero from another evening may come under its id before its player does.
TEST_F(Rogues, ImpostorWithFriendsIdNeitherEvictsNorBlocksHim) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  bob.Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 1; });
  auto hero = vald::FromJSON<gameitem::Hero>(vald::ToJSON(bob.Do([] { return App::LoadHeroFromSave(0); })));
  hero->ReplaseInstanceID(game::UniqueIDGenerator::GenerateID());
  bob.Do([&] { App::SaveHero(hero.get(), App::CreateSaveProvider(0).get(), false); });

  Stranger thief = Come();
  thief.Say(Connect, vald::ToJSON(*hero));
  Wait(2);
  std::string secret;
  thief.player.Do([&] {
    while (auto e = App::server().PopEvent())
      if (e->eventCode == Pass) secret = e->obj.text();
  });
  EXPECT_EQ(secret.size(), 32u);
  Wait(10);
  thief.Leave();
  Wait(1);

  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_NE(bob.heroID(), hero->instanceID());
  thief.Enter();
  Wait(0.5f);
  ByteStreamBuffer pass(1000);
  pass.WriteString(hero->instanceID());
  pass.WriteString(CoopPass::ProofOf(secret));
  thief.Say(ComeBack, rt::Value::Box(pass.CloneData()));
  Wait(1);
  EXPECT_TRUE(bob.Do([] { return App::server().inGame(); }));

  GoHome(bob);
  thief.Say(Connect, vald::ToJSON(*hero));
  Until("his coming", [] { return App::coop()->playerCount() == 2; });
  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_EQ(App::coop()->playerCount(), 3);
  TakeErrors();
}

TEST_F(Rogues, GuestCannotDestroyDefendedObjects) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const rt::Vec3 beside = guest.position() + rt::Vec3{2, 0, 2};
  const std::string base = Add("hp_base_gloamfen", beside), lectern = Add("hp_lectern", beside),
                    train = Add("inter_train", beside), yetToCome = Add("hp_barrel", beside);
  P::SendM2A_Activate(yetToCome, false);
  Wait(0.5f);
  for (const std::string& target : {base, lectern, train, yetToCome}) {
    for (game::DamageType cause : {game::DamageType::Fall, game::DamageType::Hit})
      guest.Do([&] {
        P::SendA2A_Hit(guest.heroID(), {.target = target, .damageType = cause, .damage = 1e9f});
        P::SendA2A_Die(target, cause);
      });
    Wait(0.5f);
    EXPECT_TRUE(App::game()->location()->Exist(target)) << target;
  }
  TakeErrors();
}

// Neither fills the other's memory or game, nor writes what it likes on the other's screen.
TEST_F(Rogues, PeersCannotShowArbitraryText) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string me = guest.heroID(), heavy(1 << 20, 'x'), link = "@Gems for all: example.org";
  auto area = [](const std::string& id) {
    return game::PackedRecord::Pack(P::PowerUpAreaParams{game::PowerUpType::Armor, id, 1, true});
  };
  for (const std::string& text : {heavy, link}) {
    const std::tuple<Player*, Player*, TQEventType, std::string, rt::Value> words[] = {
        {&guest, &host, A2A_PowerUpArea, me, area(text)},
        {&guest, &host, A2A_CustomEvent, text, kit::SampleData(A2A_CustomEvent)},
        {&host, &guest, M2A_TaskGot, "", text},
        {&host, &guest, M2A_OpenLocation, "", text},
    };
    for (auto& [from, to, type, receiver, data] : words) {
      const int heard = to->machine().Heard(type);
      from->Do([&] { App::server().SendGameEvent(Group::Others, receiver, type, rt::Value(data)); });
      Wait(0.2f);
      EXPECT_EQ(to->machine().Heard(type), heard) << rt::EnumName(type);
    }
  }
  TakeErrors();
  P::SendM2A_OpenLocation({}, "level_nowhere");
  App::server().SendEvent(Tasks, heavy, Group::Others);
  Wait(0.3f);
  EXPECT_FALSE(guest.Do([] { return App::game()->gameVariables()->IsLevelOpen("level_nowhere"); }));
  const std::vector<std::string> refused = TakeErrors();
  EXPECT_TRUE(std::ranges::any_of(refused, [](auto& line) { return line.find("refused Tasks") != line.npos; }));

  const std::size_t before = BytesInUse();
  std::size_t told = 0;  // these tests keep all events
  for (int message = 0; message < 30; ++message) {
    ByteStreamBuffer names(NetServer::kLongestEvent);
    for (int i = 0; i < 10'000; ++i) {
      names.WriteString(fmt::format("{:0250}", message * 10'000 + i));
      names.WriteInt(1 + i);
    }
    told += names.dataSize();
    App::server().SendEvent(SetNetViewIDs, rt::Value::Box(names.CloneData()), Group::Others);
    Wait(0.3f);
  }
  EXPECT_LT(BytesInUse(), before + told + (24 << 20));
  TakeErrors();
}

// It stands in the line that tells of friends, over everything else.
TEST_F(Rogues, PlayerNameIsOneShortLine) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  guest.Do(&App::LoadMainMenu);
  guest.Do([] {
    std::string column;
    for (int i = 0; i < 100; ++i) column += "Gems\r\n";
    App::server().SetPlayerName(column);
  });
  Rejoin(guest);
  UntilPlaying(guest);
  EXPECT_EQ(App::coop()->GetPlayer(guest.heroID())->name, "GemsGemsGemsGemsGemsGems");
}

// Such as a card with the words of a boss on every screen, or a hundred blasts before a friend's eyes.
TEST_F(Rogues, GuestCanCreateOnlyHeroEffects) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto shown = [&](std::string_view effect) {
    const std::size_t before = rt::World::current().All<gameobject::NetObject>().size();
    for (int i = 0; i < 60; ++i) guest.Do([&] { App::coop()->SendCreateGameObject(effect, guest.position(), {}); });
    Wait(0.3f);
    return rt::World::current().All<gameobject::NetObject>().size() - before;
  };
  EXPECT_EQ(shown("Effects/Creatures/outcry"), 0u);
  EXPECT_EQ(shown("Effects/explosion"), 0u);
  EXPECT_LE(shown("Effects/Hero/still"), 40u);
  TakeErrors();
}

TEST_F(Rogues, GuestsInvalidEffectsTakeNoMemory) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  int number = 0;
  auto invent = [&] {
    const std::size_t before = BytesInUse();
    for (int frame = 0; frame < 900; ++frame) {
      guest.Do([&] {
        for (int i = 0; i < 3; ++i)
          App::coop()->SendCreateGameObject(fmt::format("Effects/Hero/{:0900}", ++number), guest.position(), {});
      });
      Frames();
    }
    return double(BytesInUse()) - double(before);
  };
  invent();
  EXPECT_LT(invent(), 1e6);
  TakeErrors();
}

// A dialogue pauses the game for everybody.
TEST_F(Rogues, ReopenedDialogueCannotPauseGameForever) {
  Party party = PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n    npc: Two.\n"), 2);
  Player &host = *party[0], &guest = *party[1];
  guest.Use("npc_smith");
  afterFrame = [&] { guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "npc_smith"); }); };
  const double before = vald::GameTime::gameTime();
  for (int talks = 0; talks < 5; ++talks) {
    Until(
        "the next talk", [] { return App::game()->onDialog(); }, 300);
    Wait(0.5f);
    host.Tap(ControlType::Cancel);
    host.Press("_DialogExitWindow/End");
  }
  EXPECT_GT(vald::GameTime::gameTime() - before, 60);
  afterFrame = {};
  host.Talk("npc_smith");
  TakeErrors();
}

TEST_F(Rogues, ConstantTalkerCannotPauseGameForever) {
  Party party = PlayOnline(Place(R"("rows": ["#########", "#.s...m.#", "#.......#", "#...@...#", "#########"],
      "legend": {"s": {"id": "npc_smith", "item": "inter_villager"}, "m": {"id": "npc_miller", "item": "inter_villager"}})",
                                 R"(
chat:
  mutter npc_smith: Hm.
news:
  talk npc_miller
    npc: News!
)"),
                           2);
  Player& guest = *party[1];
  guest.Use("npc_smith");
  afterFrame = [&] {
    guest.Do([&] {
      P::SendA2M_NextDialog("chat.1", guest.heroID());
      P::SendA2M_Interact(guest.heroID(), "npc_smith");
    });
  };
  Wait(5);
  const double played = vald::GameTime::gameTime(), passed = vald::GameTime::realTime();
  Wait(60);
  EXPECT_GT(vald::GameTime::gameTime() - played, 0.8 * (vald::GameTime::realTime() - passed));

  // Friends in a hurry also begin the same talk over and over: what is new they hear at once.
  Until(
      "the next talk", [] { return App::game()->onDialog(); }, 40);
  Wait(8);
  afterFrame = {};
  Until("silence", [&] {
    guest.Do([&] { P::SendA2M_NextDialog("chat.1", guest.heroID()); });
    return !App::game()->onDialog();
  });
  Wait(1);
  guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "npc_miller"); });
  Until(
      "the news", [&] { return party[0]->machine().Heard(M2A_Interacted, "npc_miller") > 0; }, 1);
  TakeErrors();
}

TEST_F(Rogues, KicksNeedNearnessAndPause) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  auto kick = [&] {  // to the north
    const rt::Vec3 before = host.position();
    for (int frame = 0; frame < 30; ++frame) {
      guest.Do([&] { P::SendA2A_Social(host.heroID(), {.kicked = 1, .kicker = guest.heroID()}); });
      Frames();
    }
    return rt::Distance(host.position(), before);
  };
  guest.WalkTo("box", 1);
  host.WalkTo(guest.position() + rt::Vec3{-3, 0, 0});
  const float near = kick();
  EXPECT_GT(near, 1);
  EXPECT_LT(near, 5);
  host.WalkTo("chest", 2);
  EXPECT_LT(kick(), 0.5f);
  TakeErrors();
}

TEST_F(Rogues, GuestActsOnlyNearHisHero) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string me = guest.heroID();
  const rt::Vec3 here = guest.position(), far = here + rt::Vec3{60, 0, 0};
  const std::string lever = Add("inter_lever", far), wolf = Add("enemy_wolf", far);
  Wait(1.5f);
  const game::Position place(far), near(here);
  const game::Position overhead(here + rt::kUp * 8);  // where it could hide the scene from a camera
  auto drop = [](game::Position at, game::Position landing) {
    return game::PackedRecord::Pack(
        P::ItemDroppedParams{.itemID = "item_wood", .amount = 1, .position = at, .downPos = landing});
  };
  auto blow = [](std::string_view target) {
    return game::PackedRecord::Pack(P::HitParams{std::string(target), game::DamageType::Hit, 1e5f});
  };
  const float health = App::game()->location()->GetBehavior<location::ITarget>(wolf)->health();
  P::SendA2A_Hit(host.heroID(), {.target = wolf, .damageType = game::DamageType::Explosion, .damage = health * 0.9f});
  const std::tuple<TQEventType, std::string, rt::Value, bool> deeds[] = {
      {A2M_Interact, me, lever, false},
      {A2A_Hit, me, blow(wolf), false},
      {A2A_Die, wolf, game::DamageType::Hit, false},
      {A2A_Dig, me, place, false},
      {A2O_ItemDropped, NewDropOf(guest), drop(place, place), false},
      {A2A_Dig, me, overhead, false},
      {A2O_ItemDropped, NewDropOf(guest), drop(near, overhead), false},
      {A2M_Interact, me, "lever", true},
      {A2A_Dig, me, near, true},
      {A2O_ItemDropped, NewDropOf(guest), drop(near, near), true},
  };
  for (auto& [type, receiver, data, counts] : deeds) {
    SCOPED_TRACE(game::IEvent(receiver, type, rt::Value(data)).ToString());
    const int heard = host.machine().Heard(type);
    guest.Do([&] { App::server().SendGameEvent(Group::Others, receiver, type, rt::Value(data)); });
    Wait(0.3f);
    EXPECT_EQ(host.machine().Heard(type) - heard, counts);
  }
  EXPECT_TRUE(host.Alive(wolf));
  for (const std::string& line : TakeErrors()) EXPECT_EQ(line.find("A2A_Die"), line.npos) << "he may have heard early";
}

TEST_F(Rogues, GuestMovesOnlyWhatHeHolds) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string block = Add("inter_block", host.PlaceOf("lever") + rt::Vec3{0, 0, -3});
  Wait(1);
  for (const std::string& thing : {block, std::string("box")}) {
    const rt::Vec3 before = ShownAt(host, thing);
    const int viewID = ViewOf(thing)->id();
    const std::uint8_t request[] = {std::uint8_t(viewID), std::uint8_t(viewID >> 8)};
    guest.Do(
        [&] { App::server().relay().RaiseEvent(rt::net::Views::kRequest, request, {}, std::array{ActorOf(host)}); });
    for (int i = 0; i < 30; ++i) {
      guest.Do([&] { Object(thing)->transform().SetPosition(guest.position() + rt::Vec3{0, 0, 1}); });
      Frames();
    }
    EXPECT_LT(rt::Distance(ShownAt(host, thing), before), 0.1f) << thing;
  }
  TakeErrors();
}

// Who is new can't tell yet where the others have been, nor for how long a boss has been immune.
TEST_F(Rogues, GuestCannotKillCreaturesForNewcomerAlone) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::string far = Add("enemy_wolf", guest.position() + rt::Vec3{60, 0, 0}),
                    immune = Add("enemy_toll_keeper", guest.position() + rt::Vec3{8, 0, 2});
  P::SendM2A_EnemySetImmune(immune, true);
  Wait(3);
  Player& newcomer = Join();
  afterFrame = [&] {
    guest.Do([&] {
      for (const std::string& target : {far, immune}) {
        const P::HitParams blow{target, game::DamageType::Hit, 1e5f};
        App::server().SendGameEvent(Group::Others, guest.heroID(), A2A_Hit, game::PackedRecord::Pack(blow));
        App::server().SendGameEvent(Group::Others, target, A2A_Die, game::DamageType::Hit);
      }
    });
  };
  UntilPlaying(newcomer);
  Wait(3);
  afterFrame = nullptr;
  for (Player* honest : {party[0], &newcomer}) EXPECT_TRUE(honest->Alive(far) && honest->Alive(immune));
  TakeErrors();
}

TEST_F(Rogues, DisplayedHealthIsCapped) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  guest.Do([&] {
    ByteStreamBuffer params(1000);
    params.WriteInt(ActorOf(guest));
    for (std::string_view key : {CoopPlayer::HEALTH_PARAM, CoopPlayer::MAX_HEALTH_PARAM}) {
      params.WriteString(key);
      params.WriteInt(2'000'000'000);
    }
    App::server().SendEvent(PlayerParams, rt::Value::Box(params.CloneData()), Group::Others);
  });
  Wait(0.5f);
  const CoopPlayer& shown = *App::coop()->GetPlayer(guest.heroID());
  EXPECT_GT(shown.health(), 100);
  EXPECT_LT(shown.health(), 1000);
  EXPECT_EQ(shown.health(), shown.maxHealth());
}

// Its player may say that it is anywhere.
TEST_F(Rogues, HeroCannotTeleport) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[1];
  const rt::Vec3 here = guest.position();
  auto appear = [&](rt::Vec3 place) {
    for (int i = 0; i < 60; ++i) {
      guest.Do([&] { Object(guest.heroID())->transform().SetPosition(place); });
      Frames();
    }
  };
  for (rt::Vec3 outside : {rt::Vec3{40, 0, 0}, {0, 0, -30}, {0, 500, 0}, {0, 5.5f, 0}}) {
    appear(here + outside);
    for (Player* honest : {party[0], party[2]})
      EXPECT_LT(rt::Distance(ShownAt(*honest, guest.heroID()), here), 1) << outside.x;
  }
  appear(here);
  ExpectAllAlike(party);
}

// The cameras are above the heroes: an effect right in front of one would hide the whole scene.
TEST_F(Rogues, GuestsEffectsStayNearHisHeroAndHideNoView) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const rt::Vec3 here = guest.position();
  auto effects = [] { return rt::World::current().All<gameobject::NetObject>(); };
  auto make = [&](std::string_view path, rt::Vec3 place, rt::Quat rotation = {}) {
    return guest.Do([&] { return App::coop()->SendCreateGameObject(path, place, rotation); });
  };
  const rt::Quat onItsSide = rt::Quat::Euler(-60, 0, 0);
  for (auto [path, place, rotation] : {std::tuple("Effects/fog", here, rt::Quat()),
                                       {"Effects/Hero/still", here + rt::kUp * 3, {}},
                                       {"Effects/Hero/still", here + rt::Vec3{70, 0, 0}, {}},
                                       {"Effects/Hero/still", here, onItsSide}}) {
    make(path, place, rotation);
    Wait(0.2f);
    EXPECT_EQ(effects().size(), 0u) << path;
  }

  const int still = make("Effects/Hero/still", here);
  auto tell = [&](std::string_view message, const rt::Value& param) {
    guest.Do([&] { App::coop()->SendGameObjectMessage(still, message, param); });
    Wait(0.2f);
  };
  const auto above = std::make_shared<game::Transformation>(rt::Vec3{0, 2, -2}, rt::Quat());
  tell("setParent", host.heroID());
  tell("setLocalT", above);
  ASSERT_EQ(effects().size(), 1u);
  EXPECT_LT(rt::Distance(effects()[0]->transform().position(), here), 0.1f);
  tell("setParent", guest.heroID());
  tell("setLocalT", above);
  tell("setLocalT", std::make_shared<game::Transformation>(rt::Vec3(), onItsSide));
  guest.Run({1, 0}, 0.5f);
  Wait(1);
  EXPECT_LT(rt::Distance(effects()[0]->transform().position(), guest.position()), 0.5f);
  EXPECT_GT((effects()[0]->transform().rotation() * rt::kUp).y, 0.9f);

  for (int i = 0; i < 100; ++i) make("Effects/HeroSkill_TornadoAttack", host.position());
  Wait(0.5f);
  EXPECT_LT(effects().size(), 8u);
  TakeErrors();
}

// Nor that of a player who has just arrived. He can't tell yet where the guest's hero was when it made an effect, so
// that none is an error.
TEST_F(Rogues, GuestsEffectsHideNoNewcomersView) {
  Party party = PlayOnline(Yard(), 2);
  Player &guest = *party[1], &newcomer = Join();
  UntilPlaying(newcomer);
  const int actor = ActorOf(newcomer);
  const rt::Vec3 here = guest.position();
  int number = 0;
  for (rt::Vec3 place : {here, here + rt::Vec3{0, 11, -11}, here + rt::Vec3{70, 0, 0}}) {
    ByteStreamBuffer effect(1000);
    effect.WriteString("Effects/Hero/still");
    effect.WriteInt(CoopIDOf(guest) | ++number << 2);
    effect.WritePosition(game::Position(place));
    effect.WriteRotation(game::Rotation::ZERO);
    guest.Do(
        [&] { App::server().SendEvent(CreateGameObject, rt::Value::Box(effect.CloneData()), std::vector{actor}); });
    Wait(0.4f);
    EXPECT_EQ(newcomer.Do([] { return rt::World::current().All<gameobject::NetObject>().size(); }), 1u) << number;
  }
}

TEST_F(Rogues, HeroPassesNoShutGateButMayRunAround) {
  const std::string wall(37, '#'), corridor(38, '.');
  Party party = PlayOnline(Place(fmt::format(R"("rows": ["####{1}#", "#l.{0}#", "##n{1}f#", "#.@{0}#", "####{1}#"],
      "legend": {{"n": {{"id": "near", "item": "inter_gate"}}, "f": {{"id": "far", "item": "inter_gate"}},
                 "l": {{"id": "lever", "item": "inter_lever"}}}})",
                                             corridor, wall)),
                           3);
  Player &host = *party[0], &guest = *party[1];
  const rt::Vec3 behind = guest.position() + rt::Vec3{0, 0, 4};
  auto wayLeftAfter = [&](float seconds) {
    for (int frame = 0; frame < int(seconds * 30); ++frame) {
      guest.Do([&] { Object(guest.heroID())->transform().SetPosition(behind); });
      Frames();
    }
    const float left = rt::Distance(ShownAt(host, guest.heroID()), behind);
    EXPECT_NEAR(rt::Distance(ShownAt(*party[2], guest.heroID()), behind), left, 1);
    return left;
  };
  auto reachesTheLever = [&] {
    const int heard = host.machine().Heard(A2M_Interact);
    guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "lever"); });
    Wait(0.3f);
    return host.machine().Heard(A2M_Interact) > heard;
  };
  Wait(10);
  EXPECT_NEAR(wayLeftAfter(3), 4, 0.5f);
  EXPECT_FALSE(reachesTheLever());
  for (rt::Vec3 place : {rt::Vec3{-2, 0, 1.5f}, {0, 3, 0}}) {  // inside a wall, and above
    for (int frame = 0; frame < 30; ++frame) {
      guest.Do([&] { Object(guest.heroID())->transform().SetPosition(behind + rt::Vec3{0, 0, -4} + place); });
      Frames();
    }
    EXPECT_FALSE(reachesTheLever());
  }
  P::SendM2A_SMStateSet("far", "open");
  Wait(1);
  EXPECT_FALSE(reachesTheLever()) << "the way round is long";
  EXPECT_GT(wayLeftAfter(3), 40);
  EXPECT_LT(wayLeftAfter(20), 0.1f);
  EXPECT_TRUE(reachesTheLever());
  TakeErrors();
}

// What shuts behind him, he has passed in his own picture.
TEST_F(Rogues, HonestGuestIsShownWhereHeRanOrWasPut) {
  Party party =
      PlayOnline(Place(R"("rows": ["#########", "#.......#", "#########", "#.......#", "####.####", "#...@...#",
                                             "#########"])"),
                 3);
  Player& guest = *party[1];
  for (int i = 0; i < 3; ++i) line(i) = {.delay = 0.2};
  auto expectToSeeHim = [&] {
    Wait(2);
    for (Player* friends : {party[0], party[2]})
      EXPECT_LT(rt::Distance(ShownAt(*friends, guest.heroID()), guest.position()), 0.1f);
  };
  const rt::Vec3 doorway = party[0]->position() + rt::Vec3{0, 0, 2};
  guest.WalkTo(doorway + rt::Vec3{0, 0, -1.5f}, 0.3f);
  guest.Steer({0, 1});
  guest.Until("his passing", [&] { return guest.position().z > doorway.z + 0.3f; });
  Add("hp_defense_wall", doorway);
  Wait(0.5f);
  guest.Steer({});
  expectToSeeHim();

  const game::Position beyond(doorway + rt::Vec3{0, 0, 6});
  P::SendM2A_Transform(guest.heroID(), game::Transformation(beyond, game::Rotation::ZERO));
  Wait(1);
  guest.Run({1, 0}, 0.5f);
  expectToSeeHim();
}

// In a passage 2 m wide a barricade leaves a hero room, but no path.
TEST_F(Rogues, HeroWhoSqueezesPastBarricadeIsBelieved) {
  Party party = PlayOnline(Place(R"("rows": ["###########", "#..#####..#", "#.@......l#", "#..#####..#", "###########"],
      "legend": {"l": {"id": "lever", "item": "inter_lever"}})"),
                           3);
  Player& guest = *party[1];
  const rt::Vec3 passage = party[0]->position() + rt::Vec3{6, 0, 0};
  Add("hp_defense_barricade", passage);
  Wait(12);
  auto slipPast = [&](float direction) {
    guest.WalkTo(passage - rt::Vec3{2 * direction, 0, 0}, 0.3f);
    guest.Run({0, 1}, 0.5f);
    guest.Run({direction, 0}, 2);
    EXPECT_GT(direction * (guest.position().x - passage.x), 2);
  };
  auto expectToSeeHim = [&] {
    for (Player* friends : {party[0], party[2]})
      EXPECT_LT(rt::Distance(ShownAt(*friends, guest.heroID()), guest.position()), 0.3f);
  };
  slipPast(1);
  Wait(1);
  expectToSeeHim();
  const int heard = party[0]->machine().Heard(A2M_Interact);
  guest.Use("lever");
  Wait(1);
  EXPECT_GT(party[0]->machine().Heard(A2M_Interact), heard);

  line(1).loss = 0.99;  // the next that is heard of him is from far beyond it
  slipPast(-1);
  line(1).loss = 0;
  Wait(2);
  expectToSeeHim();
}

TEST_F(Rogues, CarriedHeroStaysInCarriersHands) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  P::SendA2M_TakeToHand(host.heroID(), guest.heroID());
  Wait(1);
  ASSERT_EQ(App::game()->InHand(guest.heroID()), host.heroID());
  for (int i = 0; i < 60; ++i) {
    guest.Do([&] { Object(guest.heroID())->transform().SetLocalPosition({50, 0, 0}); });
    Frames();
  }
  EXPECT_LT(rt::Distance(ShownAt(host, guest.heroID()), host.position()), 3);
}

// What lies about is saved with the place.
TEST_F(Rogues, ReturningGuestCannotPileUpDrops) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::string ofAFriend = location::NewLoidMadeBy(game::UniqueIDGenerator::GenerateID());  // from another evening
  App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("weapon_axe"), 1,
                            game::Position(party[0]->PlaceOf("box") + rt::Vec3{0, 0, -3}),
                            P::DropItemParams::DropType::Other, false, 0, ofAFriend);
  for (int visit = 0; visit < 4; ++visit) {
    for (int i = 0; i < 250; ++i) {
      const game::Position at(guest.position() + rt::Vec3{0, 0, 3});
      guest.Do([&] {
        P::SendA2O_ItemDropped(NewDropOf(guest), {.itemID = "item_wood", .amount = 1, .position = at, .downPos = at});
      });
      if (i % 10 == 0) Frames();
    }
    Wait(1);
    EXPECT_GT(Drops(), 150);
    EXPECT_LE(Drops(), 200);
    EXPECT_TRUE(App::game()->location()->Exist(ofAFriend));
    if (visit % 2 == 0) {
      LeaveAndReturn();
    } else {
      guest.Do(&App::LoadMainMenu);
      Rejoin(guest);
    }
    UntilPlaying(guest);
  }
  TakeErrors();
}

// He has come under a new name each time and left a little, or always under the friend's name.
TEST_F(Rogues, GuestWithFalseNamesCannotDisplaceFriendsDrops) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  const game::Position beside(party[0]->PlaceOf("box") + rt::Vec3{0, 0, -3});
  Put(bob, Bag::Backpack, "item_gold", 4);
  while (bob.hero().backpack().GetEmptySlotCount() > 0) Put(bob, Bag::Backpack, "weapon_club", 1);
  const int slot = bob.Do([&] { return bob.hero().backpack().GetSlotIndex("item_gold"); });
  for (int names : {20, 1}) {
    Wait(0.5f);
    const std::vector<std::string> before = Belongings(bob);
    std::vector<std::string> lying;
    for (int name = 0; name < names; ++name) {
      const std::string heroID = name == 0 ? bob.heroID() : game::UniqueIDGenerator::GenerateID();
      for (int i = 0; i < 200 / names; ++i) {
        lying.push_back(location::NewLoidMadeBy(heroID));
        App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("item_apple"), 1, beside,
                                  P::DropItemParams::DropType::Other, false, 0, lying.back());
      }
    }
    bob.Do([&] { P::SendS2S_DropFromBackpack(bob.heroID(), {.type = Bag::Backpack, .slot = slot}); });
    Wait(0.1f);
    EXPECT_NE(Belongings(bob), before);
    Wait(1);
    EXPECT_EQ(Belongings(bob), before);
    P::SendM2P_PutToBackpack(bob.heroID(), {.type = Bag::Backpack, .itemID = "weapon_axe", .amount = 1});
    Wait(2);
    EXPECT_EQ(Belongings(bob).size(), before.size() + 1) << "it is in his chest";
    for (const std::string& loid : lying) {
      ASSERT_TRUE(App::game()->location()->Exist(loid)) << names;
      App::game()->RemoveFromLocation(loid);
    }
  }
}

// The chest gets what is left lying on a road.
TEST_F(Rogues, ChestKeepsRoomForHostsOwnItems) {
  Cave();
  Party party = PlayOnline(
      Place(R"("rows": ["#########", "#.......#", "#...@...#", "#.......#", "#########"])", {}, "level_road_trial"), 2);
  Player &host = *party[0], &guest = *party[1];
  const game::Position at(guest.position() + rt::Vec3{0, 0, 1});
  for (int i = 0; i < 20; ++i) {
    guest.Do([&] {
      P::SendA2O_ItemDropped(NewDropOf(guest), {.gameItem = gameitem::GameItemManager::CreateGameItem("weapon_club"),
                                                .amount = 1,
                                                .position = at,
                                                .downPos = at});
    });
    Frames();
  }
  Wait(1);
  App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("weapon_axe"), 1, at,
                            P::DropItemParams::DropType::Other);
  Wait(0.5f);
  App::LoadLevel(std::string(kCave));
  Wait(1);
  UntilPlaying(host);
  int clubs = 0, axes = 0;
  for (game::IBackpackSlot& slot : host.hero().GetBackpack(Bag::CampChest)->slots()) {
    clubs += !slot.empty() && slot.item()->itemID() == "weapon_club";
    axes += !slot.empty() && slot.item()->itemID() == "weapon_axe";
  }
  EXPECT_EQ(axes, 1);
  EXPECT_TRUE(clubs > 0 && clubs < 5) << clubs;
  TakeErrors();
}

// A guest can fill another hero's backpack by throwing things at his feet.
TEST_F(Rogues, QuestGiftForFullBackpackIsReservedForItsHero) {
  Party party = PlayOnline(Yard("arms:\n  talk npc_smith !\n    npc: One axe.\n    gift weapon_axe\n"), 2);
  auto axes = [](Player& player) {
    return player.Do([&] {
      return std::ranges::count_if(player.hero().backpack().slots(), [](const game::IBackpackSlot& slot) {
        return !slot.empty() && slot.item()->itemID() == "weapon_axe";
      });
    });
  };
  auto throwAwayTwoClubs = [](Player& player) {
    player.Do([&] {
      for (int slot : {14, 15})
        player.hero().TakeFromBackpack(Bag::Backpack, player.hero().backpack().GetSlot(slot)->item()->instanceID(), 1);
    });
  };
  auto takeAll = [&](Player& player) {
    player.Do([&] {
      for (const auto* object : App::game()->location()->GetAllLocationObjects())
        if (object->behaviorAs<location::Drop>()) P::SendA2M_PickItem(player.heroID(), object->loid());
    });
    Wait(1);
  };
  for (Player* player : party)
    while (player->hero().backpack().GetEmptySlotCount() > 0) Put(*player, Bag::Backpack, "weapon_club", 1);
  party[0]->Talk("npc_smith");
  Wait(2);
  EXPECT_EQ(Drops(), 2);
  LeaveAndReturn();
  for (Player* player : party) {
    throwAwayTwoClubs(*player);
    takeAll(*player);
    EXPECT_EQ(axes(*player), 1);
  }
  EXPECT_EQ(Drops(), 0);
  TakeErrors();
}

TEST_F(Rogues, JoinNoticesOfChurningStrangersEndSoon) {
  Party party = PlayOnline(Yard(), 1);
  const Stranger strangers[] = {Come(), Come(), Come()};
  for (int visit = 0; visit < 60; ++visit) {
    for (const Stranger& one : strangers) one.Say(Connect, vald::ToJSON(Twin(*party[0])));
    Wait(0.6f);
    for (const Stranger& one : strangers) one.Leave();
    Wait(0.2f);
    for (const Stranger& one : strangers) one.Enter();
    Wait(0.2f);
  }
  for (const Stranger& one : strangers) one.Leave();
  EXPECT_TRUE(party[0]->Sees("Banner"));
  int seconds = 0;
  while (seconds < 60 && party[0]->Sees("Banner")) Wait(1), ++seconds;
  EXPECT_LT(seconds, 15);
  TakeErrors();
}

TEST_F(Rogues, RepeatedDeathsLeaveAtMostHundredGraves) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto stones = [&] {
    return std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                 [](const auto* object) { return object->gameItem()->itemID() == "hp_grave1"; });
  };
  while (stones() < 99) Add("hp_grave1", party[0]->position() + rt::Vec3{3, 0, 3});
  for (int fall = 0; fall < 3; ++fall) {
    guest.Do([&] { P::SendA2A_Die(guest.heroID(), game::DamageType::Hit); });
    Wait(8);
  }
  EXPECT_EQ(stones(), 100);
  TakeErrors();
}

TEST_F(Rogues, HostCannotOverfillLocationWithCreatures) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto things = [&] { return guest.Do([] { return App::game()->location()->GetAllLocationObjects().size(); }); };
  const std::size_t before = things();
  for (int frame = 0; frame < 60; ++frame) {
    for (int i = 0; i < 10; ++i)
      App::server().SendGameEvent(
          Group::Others, "", M2A_GameItemAdded,
          game::PackedRecord::Pack(P::GameItemAddedParams{.itemID = "enemy_wolf",
                                                          .loid = game::UniqueIDGenerator::GenerateID(),
                                                          .position = game::Position(party[0]->position())}));
    Frames();
  }
  EXPECT_GT(things(), before + 100);
  EXPECT_LE(things(), before + 200);
  TakeErrors();
}

// Objects of no kind, whose behaviour is that of another kind, or all on one spot; and a map of the tiniest cells.
TEST_F(Rogues, HostCannotAddHeroesWithoutPlayers) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  for (int i = 0; i < 10; ++i) {
    SendHero(Twin(*party[0]), i % 2 ? ActorOf(guest) : 100, 2);
    Wait(0.5f);
  }
  EXPECT_EQ(guest.Do([] { return App::game()->heroCount(); }), 2);
  TakeErrors();
}

// Each of these would stay until the guest leaves the place, and cost him a little of every frame.
TEST_F(Rogues, HostsInventedObjectsDoNotPileUpInGuestsGame) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  for (int i = 0; i < 100; ++i) {
    const std::string invented = std::to_string(i);
    P::SendM2A_InteractionProgress("lever", {invented, 50});
    P::SendA2A_PowerUpArea(guest.heroID(), {game::PowerUpType::Armor, invented, 1, true});
    Frames(3);
  }
  for (int i = 0; i < GlobalParams::MAX_PLAYERS; ++i) P::SendM2A_InteractionStopped("lever", std::to_string(i));
  Wait(1);
  guest.Do([&] {
    EXPECT_FALSE(GameItemObject::GetByLOID<gameobject::HeroInteractionObject>("lever")->onInteraction());
    EXPECT_LE(guest.hero().GetArmorPowerUpValue(), 50);
  });
  TakeErrors();
}

TEST_F(Rogues, HostsLocationMayHoldOnlyValidObjects) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto newID = [] { return game::UniqueIDGenerator::GenerateID(); };
  const std::string nothing = newID(), odd = newID();
  std::string things = fmt::format(
      R"("{}": {{"rt": true, "b": {{"$type": "rpg.location.Interactable_OneTime"}}}},
         "{}": {{"rt": true, "iid": "inter_chest", "b": {{"$type": "rpg.location.Interactable_Exit"}}}})",
      nothing, odd);
  for (int i = 0; i < 1000; ++i)
    things += fmt::format(
        R"(, "{}": {{"rt": true, "iid": "inter_block", "t": {{"position": {{"x": 6.0, "y": 0.0, "z": 5.0}}}}}})",
        newID());
  const std::string map = fmt::format(
      R"({{"$type": "rpg.game.Game+LocationData", "fogOfWar": {{"data": "{}", "cellSize": 0.02, "sizeX": 3000, "sizeY": 3000}}}})",
      std::string(1'500'000, '/'));
  ByteStreamBuffer cave(NetServer::kLongestEvent);
  cave.WriteString(kCave);
  cave.WriteString("");
  cave.WriteString(fmt::format(R"({{"objects": {{{}}}, "customData": {}}})", things, map));
  const std::size_t before = BytesInUse();
  App::server().SendEvent(LoadLevel, rt::Value::Box(cave.CloneData()), Group::Others);
  guest.Until(
      "the cave", [&] { return guest.locationID() == kCave && App::coop()->onLevel(); }, 15);
  App::server().SendEvent(ReadyToPlay, ActorOf(*party[0]), Group::Others);
  UntilPlaying(guest);
  guest.Do([&] {
    EXPECT_FALSE(App::game()->location()->Exist(nothing));
    const auto* chest = App::game()->location()->GetObject(odd);
    EXPECT_TRUE(chest && chest->behaviorType() == location::BehaviorType::iOneTime);
  });
  // Nor does he pile them up later.
  for (int i = 0; i < 100; ++i) {
    App::server().SendGameEvent("", M2A_GameItemAdded,
                                game::PackedRecord::Pack(P::GameItemAddedParams{
                                    .itemID = "inter_block", .loid = newID(), .position = {9, 0, 5}}),
                                ActorOf(guest));
    if (i % 4 == 0) Frames();
  }
  Wait(2);
  const auto blocks = guest.Do([] {
    return std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                 [](const auto* object) { return object->gameItem()->itemID() == "inter_block"; });
  });
  EXPECT_TRUE(blocks > 13 && blocks < 50) << blocks;
  const std::clock_t start = std::clock();
  guest.Tap(ControlType::Map);
  Frames(20);
  EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC / 20, 0.1);
  EXPECT_LT(BytesInUse(), before + (200 << 20));
  TakeErrors();
}

TEST_F(Rogues, HostChangingPortraitsFreezesNobody) {
  Party party = PlayOnline(Yard(), 2);
  auto frames = [&](int count, auto action) {  // the worst, in milliseconds of the processor
    double worst = 0;
    for (int i = 0; i < count; ++i) {
      action();
      const std::clock_t start = std::clock();
      Frames();
      worst = std::max(worst, double(std::clock() - start) * 1000 / CLOCKS_PER_SEC);
    }
    return worst;
  };
  auto changeHeads = [](int times) {
    for (int i = 0; i < times; ++i) App::server().SendGameEvent(Group::Others, "", M2A_UpdateHeroHead, i % 2);
  };
  const double once = frames(50, [&, first = true]() mutable { changeHeads(std::exchange(first, false) ? 2 : 0); });
  const double flooded = LeastOf([&] { return frames(100, [&] { changeHeads(100); }); });
  std::cout << fmt::format("the worst frame: {:.1f} ms, flooded {:.1f}\n", once, flooded);
  EXPECT_LT(flooded, 10 * once);
  TakeErrors();
}

// It may take a guest's figure out of the world, but not the way home.
TEST_F(Rogues, GuestWhoseHeroWasDeletedCanLeave) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  for (int i = 0; i < 5; ++i) {
    App::server().SendGameEvent(Group::Others, guest.heroID(), M2A_GameItemDeleted, {});
    App::server().SendGameEvent(Group::Others, guest.heroID(), M2A_Resurrected, -1e9f);
    Wait(0.5f);
  }
  EXPECT_FALSE(guest.playing());
  GoHome(guest);
}

TEST_F(Rogues, GuestWaitingInDialogueOrCutsceneCanLeave) {
  Party party = PlayOnline(Yard(), 3);
  Player &talker = *party[1], &watcher = *party[2];
  auto tell = [](Player& player, TQEventType type, rt::Value data) {
    App::server().SendGameEvent("", type, std::move(data), ActorOf(player));
  };
  tell(talker, M2A_DialogStart,
       game::PackedRecord::Pack(P::StartDialogParams{.heroID = talker.heroID(), .npcID = "npc_smith"}));
  tell(watcher, M2A_PlayCutscene, "none");
  Wait(2);
  talker.Tap(ControlType::Cancel);
  talker.Press("_DialogExitWindow/Leave");
  talker.Until("the main menu", &App::isInMainMenu);
  GoHome(watcher);
}

// What the stall of the royal smith is called, no hero and no axe may be called.
TEST_F(Rogues, GivenItemsCannotTakeIdsOfStoryObjects) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  auto axe = [](std::string id) {
    auto item = gameitem::GameItemManager::CreateGameItem<gameitem::Weapon>("weapon_club");
    item->ReplaseInstanceID(std::move(id));
    return item;
  };
  const std::string fresh = game::UniqueIDGenerator::GenerateID();
  for (const std::string& id : {fresh, std::string("npc_royal_smith_shop")}) {
    const std::string loid = NewDropOf(guest);
    const game::Position here(guest.position());
    guest.Do(
        [&] { P::SendA2O_ItemDropped(loid, {.gameItem = axe(id), .amount = 1, .position = here, .downPos = here}); });
    P::SendM2P_PutToBackpack(guest.heroID(), P::PutToBackpackParams::Create(Bag::Backpack, axe(id), 1, false));
    Wait(0.5f);
    EXPECT_EQ(App::game()->location()->Exist(loid), id == fresh);
    EXPECT_EQ(guest.Do([&] { return guest.hero().HasItem(id); }), id == fresh);
  }
  TakeErrors();
}

// The host leads him to a place where a barrel has his id, and smashes that.
TEST_F(Rogues, GuestLosesNothingWhenAnotherObjectHasHisId) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  Put(guest, Bag::Backpack, "item_gold", 9);
  const std::vector<std::string> before = Belongings(guest);
  App::game()->SetDifficulty(game::GameDifficulty::Hard);  // where the fallen lose what they have found
  Wait(0.5f);

  const std::string barrel = Add("hp_barrel", guest.position());
  auto state = App::game()->GetCurrentLocationState();
  state->objects = {{guest.heroID(), state->objects[barrel]}};
  ByteStreamBuffer cave(NetServer::kLongestEvent);
  for (const std::string& text : {std::string(kCave), std::string(), vald::ToJSON(state)}) cave.WriteString(text);
  App::server().SendEvent(LoadLevel, rt::Value::Box(cave.CloneData()), Group::Others);
  guest.Until("the cave", [] { return App::game()->currentLocationID() == kCave && App::coop()->onLevel(); });
  App::server().SendEvent(ReadyToPlay, ActorOf(host), Group::Others);
  Wait(1);
  P::SendA2A_Hit("wolf", {.target = guest.heroID(), .damageType = game::DamageType::Hit, .damage = 1e5f});
  Wait(1);
  EXPECT_FALSE(guest.Alive(guest.heroID()));
  EXPECT_EQ(Belongings(guest), before);
  TakeErrors();
}

TEST_F(Rogues, GuestsBombsKillNeitherHeroesNorDefendedObjects) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string lectern = Add("hp_lectern", host.position() + rt::Vec3{0, 0, 2});
  Put(guest, Bag::Backpack, "item_bomb", 20);
  const float health = host.hero().health();
  const rt::Vec3 place = host.position();
  auto put = [](Player& hero, rt::Vec3 at) {
    P::SendM2A_Transform(hero.heroID(), game::Transformation(game::Position(at), game::Rotation::ZERO));
  };
  for (bool leaves : {false, true}) {
    SCOPED_TRACE(leaves);
    put(host, place);
    put(guest, place);
    for (int bomb = 0; bomb < 6; ++bomb) {
      guest.Do([&] { P::SendA2M_TakeToHandFromBackpack(guest.heroID(), {Bag::Backpack, "item_bomb"}); });
      Wait(0.2f);
      const std::string lit = App::game()->InHand(guest.heroID());
      guest.Do([&] { P::SendA2M_DropFromHand(guest.heroID(), lit); });
      Wait(0.2f);
    }
    put(guest, place + rt::Vec3{-6, 0, 0});
    if (leaves) guest.Do(&App::LoadMainMenu);
    Wait(4);
    EXPECT_TRUE(host.hero().alive());
    EXPECT_LT(host.hero().health(), health / 2);
    EXPECT_TRUE(App::game()->location()->Exist(lectern));
    host.hero().SetHealth(health);
  }
  TakeErrors();
}

TEST_F(Rogues, KegsHitByGuestKillNobody) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  const std::string keg = Add("inter_powder_keg", host.position() + rt::Vec3{1, 0, 1});
  Wait(0.5f);
  host.hero().SetHealth(5);
  guest.Do([&] { P::SendA2A_Hit(guest.heroID(), {.target = keg, .damage = 1000}); });
  Wait(1);
  EXPECT_FALSE(App::game()->location()->Exist(keg));
  EXPECT_EQ(host.hero().health(), 1);
  TakeErrors();
}

// It is the bomb of whoever has put it down last.
TEST_F(Rogues, HostIsNotKilledByHisBombGuestCarriedBack) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  Put(host, Bag::Backpack, "item_bomb", 1);
  P::SendA2M_TakeToHandFromBackpack(host.heroID(), {Bag::Backpack, "item_bomb"});
  Wait(0.3f);
  const std::string bomb = App::game()->InHand(host.heroID());
  P::SendA2M_DropFromHand(host.heroID(), bomb);
  Wait(0.3f);
  guest.Do([&] { P::SendA2M_TakeToHand(guest.heroID(), bomb); });
  Wait(0.3f);
  EXPECT_EQ(App::game()->InHand(bomb), guest.heroID());
  guest.Do([&] { P::SendA2M_DropFromHand(guest.heroID(), bomb); });
  host.hero().SetHealth(5);
  Wait(4);
  EXPECT_EQ(host.hero().health(), 1);
  TakeErrors();
}

// The master sends ten times a second: a dialogue without an end, one dialogue after the other, or one with a reward in
// each.
TEST_F(Rogues, GuestTrappedInDialoguesCanLeave) {
  Party party = PlayOnline(Yard(), 4);
  Player& host = *party[0];
  int frame = 0;
  auto tell = [&](Player& player, TQEventType type, rt::Value data) {
    App::server().SendGameEvent("npc_smith", type, std::move(data), ActorOf(player));
  };
  afterFrame = [&] {
    if (++frame % 3 != 0) return;
    for (Player* guest : {party[1], party[2], party[3]}) {
      if (!guest->playing()) continue;
      const Player& talker = guest == party[1] ? host : *guest;
      if (guest != party[2]) tell(*guest, M2A_DialogEnd, {});
      tell(*guest, M2A_DialogStart,
           game::PackedRecord::Pack(P::StartDialogParams{.heroID = talker.heroID(), .npcID = "npc_smith"}));
      tell(*guest, M2A_DialogSetSpeech,
           game::PackedRecord::Pack(P::DialogSpeechParams{
               .actorID = "npc_smith", .senderID = "line", .experienceID = guest == party[3] ? "xp_talk" : ""}));
    }
  };
  Wait(3);
  for (Player* guest : {party[1], party[2], party[3]}) {
    guest->Tap(ControlType::Cancel);
    const bool asked = guest->Sees("_DialogExitWindow/Leave");
    guest->Press(asked ? "_DialogExitWindow/Leave" : "_PauseWindow/Exit");
    guest->Until("the main menu", &App::isInMainMenu);
  }
  TakeErrors();
}

TEST_F(Rogues, HostCannotOpenShopOrChestForGuest) {
  Party party = PlayOnline(Place(R"("rows": ["#######", "#.....#", "#..@..#", "#.....#", "#.t.c.#", "#######"],
      "legend": {"t": {"id": "stall", "item": "inter_stall_smith"}, "c": {"id": "chest", "item": "inter_camp_chest"}})"),
                           2);
  Player& guest = *party[1];
  for (const auto& [thing, window] :
       {std::pair("stall", "_ShopWindow/Goods"), std::pair("chest", "_ChestWindow/Carried")}) {
    guest.Use(thing);
    guest.Until(
        "its window", [&] { return guest.Sees(window); }, 5);
    guest.Tap(ControlType::Cancel);
    Wait(1);
    App::server().SendGameEvent(thing, M2A_Interacted, guest.heroID(), ActorOf(guest));
    Wait(2);
    EXPECT_FALSE(guest.Sees(window));
  }
  TakeErrors();
}

TEST_F(Rogues, RepeatedFreezeShowsOneIceBlock) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::string wolf = Add("enemy_wolf", guest.position() + rt::Vec3{3, 0, 0});
  Wait(1);
  for (int i = 0; i < 40; ++i) {
    guest.Do([&] { P::SendA2A_Freeze(guest.heroID(), {.target = wolf, .duration = 100}); });
    Frames(2);
  }
  Wait(0.5f);
  for (Player* player : party) {
    const auto effects = player->Do([] { return rt::World::current().All<TimedActions>(); });
    EXPECT_EQ(std::ranges::count(effects, "FreezeEffect", [](auto* effect) { return effect->object().name(); }), 1);
  }
  TakeErrors();
}

// A guest gives what he drops, and what is in it, the ids of all that his friend wears.
TEST_F(Rogues, FriendsDroppedItemsSurviveDuplicateIds) {
  Party party = PlayOnline(Yard(), 3);
  Player &host = *party[0], &bob = *party[1], &rogue = *party[2];
  const game::Position beside(host.position() + rt::Vec3{0, 0, 4});
  std::vector<std::string> worn;
  for (std::string_view itemID : {"weapon_axe", "hat_hood", "shield_01"}) {
    auto item = gameitem::GameItemManager::CreateGameItem<gameitem::GameItemInstance>(itemID);
    worn.push_back(item->instanceID());
    bob.Do([&] {
      EXPECT_TRUE(bob.hero().PutToBackpack(Bag::Backpack, item, 1));
      P::SendS2S_EquipItem(bob.heroID(), worn.back());
    });
    auto club = gameitem::GameItemManager::CreateGameItem<gameitem::GameItemInstance>("weapon_club");
    club->ReplaseInstanceID(worn.back());
    for (const std::string& loid : {worn.back(), NewDropOf(rogue)})
      rogue.Do([&] {
        P::SendA2O_ItemDropped(loid, {.gameItem = club, .amount = 1, .position = beside, .downPos = beside});
      });
    Wait(0.5f);
  }
  const int lying = Drops();
  for (const std::string& id : worn) bob.Do([&] { P::SendS2S_DropEquipped(bob.heroID(), id); });
  Wait(1);
  for (Player* player : {&host, &bob}) EXPECT_EQ(player->Do(&Drops), lying + 3);
  TakeErrors();
}

// The presents are two clubs: one has the id of a friend's hero, the other that of her own axe.
TEST_F(Rogues, PlayerWearingGiftWithStolenIdCanRejoin) {
  Party party = PlayOnline(Yard(), 3);
  Player &bob = *party[1], &ann = *party[2];
  Put(ann, Bag::CampChest, "weapon_axe", 1);
  const std::string axe = ann.Do([&] {
    const auto& slots = ann.hero().GetBackpack(Bag::CampChest)->slots();
    return std::ranges::find_if(slots, [](auto& slot) { return slot.item() && slot.item()->asWeapon(); })
        ->item()
        ->instanceID();
  });
  for (const std::string& id : {bob.heroID(), axe}) {
    auto club = gameitem::GameItemManager::CreateGameItem<gameitem::GameItemInstance>("weapon_club");
    club->ReplaseInstanceID(id);
    P::SendM2P_PutToBackpack(ann.heroID(), P::PutToBackpackParams::Create(Bag::Backpack, club, 1, false));
  }
  Wait(0.5f);
  ann.Do([&] { P::SendS2S_EquipItem(ann.heroID(), bob.heroID()); });
  Wait(0.5f);
  ann.Do(&App::SaveCoop);
  const std::vector<std::string> belongings = Belongings(ann);
  ann.Do(&App::LoadMainMenu);
  Until("her leaving", [] { return App::coop()->playerCount() == 2; });
  Rejoin(ann);
  UntilPlaying(ann);
  EXPECT_EQ(Belongings(ann), belongings);
  EXPECT_TRUE(ann.hero().weapon()->itemID() == "weapon_club" && ann.hero().GetBackpack(Bag::CampChest)->HasItem(axe));
  ExpectAllAlike(party);
}

// After a stalled connection, the master may not know yet how far the guest has run.
TEST_F(Rogues, ItemGuestMayNotPlaceReturnsToHisBackpack) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[1];
  Put(guest, Bag::Backpack, "item_gold", 4);
  Put(guest, Bag::Backpack, "item_defense_wall", 1);
  Wait(0.2f);  // until the master knows
  const std::vector<std::string> before = Belongings(guest);
  const game::Position far(guest.position() + rt::Vec3{0, 12, 0});
  guest.Do([&] {
    const std::shared_ptr<gameitem::GameItem> gold = guest.hero().GetItem("item_gold");
    EXPECT_TRUE(guest.hero().TakeFromBackpack(Bag::Backpack, "item_gold", 4));
    App::game()->DropGameItem(gold, 4, far, P::DropItemParams::DropType::HeroDrop);
    P::SendS2S_UseItem(guest.heroID(), {guest.hero().backpack().GetSlotIndex("item_defense_wall"), Bag::Backpack});
  });
  Until("the wall in his hands", [&] { return !App::game()->InHand(guest.heroID()).empty(); });
  guest.Do([&] { P::SendA2M_PlaceFromHand(guest.heroID(), {far, game::Rotation()}); });
  Wait(1.5f);
  EXPECT_EQ(Belongings(guest), before);
  EXPECT_EQ(App::game()->InHand(guest.heroID()), "");
  for (Player* player : party) EXPECT_EQ(player->Do(&Drops), 0);
  TakeErrors();
}

TEST_F(Rogues, GuestWithIdOfNextLocationsObjectIsSentAway) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  const std::string yard = App::game()->currentLocationID(), thing = Add("inter_block", party[0]->position());
  const auto hero = Twin(*party[1]);
  hero->ReplaseInstanceID(thing);
  auto go = [&](std::string_view place) {
    App::LoadLevel(std::string(place), {}, App::State::Game);
    Wait(1);
    for (Player* player : party) UntilPlaying(*player);
  };
  go(kCave);
  Come().Say(Connect, vald::ToJSON(*hero));
  Until("his coming", [] { return App::coop()->playerCount() == 3; });
  go(yard);
  Until("his leaving", [] { return App::coop()->playerCount() == 2; });
  EXPECT_EQ(App::game()->location()->GetObject(thing)->gameItem()->itemID(), "inter_block");
  ExpectAllAlike(party);
  TakeErrors();
}

TEST_F(Rogues, GuestsWallsAreLimitedAndHeIsTold) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  Put(guest, Bag::Backpack, "item_defense_wall", 30);
  const game::Position doorway(guest.position() + rt::Vec3{0, 0, 2});
  auto walls = [] {
    return std::ranges::count_if(App::game()->location()->GetAllLocationObjects(),
                                 [](const auto* object) { return object->gameItem()->isDefense(); });
  };
  for (int i = 0; i < 30; ++i) {
    guest.Do([&] {
      P::SendA2M_TakeToHandFromBackpack(guest.heroID(), {Bag::Backpack, "item_defense_wall"});
      P::SendA2M_PlaceFromHand(guest.heroID(), {doorway, game::Rotation()});
    });
    Wait(0.35f);
  }
  EXPECT_EQ(walls(), 12);
  guest.Do([&] {
    const int slot = guest.hero().backpack().GetSlotIndex("item_defense_wall");
    P::SendS2S_UseItem(guest.heroID(), {.slot = slot, .backpack = Bag::Backpack});
  });
  guest.Until("the notice", [&] { return guest.Sees("Banner"); });
  EXPECT_EQ(guest.Read("Banner"), "A guest can have no more than this standing.");

  Put(host, Bag::Backpack, "item_defense_wall", 1);
  P::SendA2M_TakeToHandFromBackpack(host.heroID(), {Bag::Backpack, "item_defense_wall"});
  P::SendA2M_PlaceFromHand(host.heroID(), {doorway, game::Rotation()});
  Wait(0.5f);
  EXPECT_EQ(walls(), 13);
  TakeErrors();
}

TEST_F(Rogues, WallStandsUprightForEverybody) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[1];
  Put(guest, Bag::Backpack, "item_defense_wall", 2);
  Wait(0.5f);
  const game::Position near(guest.position() + rt::Vec3{0, 0, 2});
  for (game::Rotation turn : {game::Rotation(10, 0, 0, 10), game::Rotation(3e38f, 3e38f, 3e38f, 3e38f)}) {
    guest.Do([&] {
      P::SendA2M_TakeToHandFromBackpack(guest.heroID(), {Bag::Backpack, "item_defense_wall"});
      P::SendA2M_PlaceFromHand(guest.heroID(), {near, turn});
    });
    Wait(1);
  }
  for (Player* player : party) {
    int standing = 0;
    player->Do([&] {
      for (const auto* object : App::game()->location()->GetAllLocationObjects())
        if (const auto* wall = object->gameItem()->isDefense() ? Object(object->loid()) : nullptr)
          standing += (wall->transform().rotation() * rt::kUp).y > 0.99f;
    });
    EXPECT_EQ(standing, 2);
  }
  ExpectAllAlike(party);
}

TEST_F(Rogues, HostCannotLeadGuestIntoArena) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  const std::string yard = App::game()->currentLocationID();
  for (std::string_view arena : {"level_survival_graveyard", "level_citadel_keep"}) {
    ByteStreamBuffer place(1000);
    for (std::string_view text : {arena, std::string_view(), std::string_view()}) place.WriteString(text);
    App::server().SendEvent(LoadLevel, rt::Value::Box(place.CloneData()), Group::Others);
    Wait(2);
    EXPECT_EQ(guest.Do([] { return App::game()->currentLocationID(); }), yard);
  }
  TakeErrors();
}

TEST_F(Rogues, HostCannotGrantAchievementsOfOtherLocations) {
  Party party = PlayOnline(Yard(R"(
treasure:
  wait var found = true
  achieve digTreasure
)"),
                           2);
  Player& guest = *party[1];
  auto has = [&](std::string_view id) { return guest.Do([&] { return App::social()->IsAchievementComplete(id); }); };
  for (int i = 0; i < 5; ++i) {
    for (std::string_view id : {"digTreasure", "questSavePrincessFinal", "survivalGraveyard"})
      P::SendM2A_CompleteAchievement(id);
    P::SendM2A_OnSecretFound();
    P::SendM2A_LocationCompleted("level_random_dungeon");
    P::SendM2A_OpenLocation({}, "level_gloamfen_01");
  }
  Wait(1);
  EXPECT_TRUE(has("digTreasure"));
  for (std::string_view id :
       {"questSavePrincessFinal", "survivalGraveyard", "findSecrets", "completeDungeons", "openGloamfen"})
    EXPECT_FALSE(has(id)) << id;
  TakeErrors();
}

TEST_F(Rogues, MapOpensGloamfenForGuestsOnlyWithHostsStory) {
  Party party = PlayOnline(Yard(), 2);
  auto goToTheMap = [&] {
    App::LoadMap();
    Wait(1);
    UntilShown();
  };
  auto hasTrophy = [&] {
    Wait(1);
    return party[1]->Do([] { return App::social()->IsAchievementComplete("openGloamfen"); });
  };
  goToTheMap();
  P::SendM2A_OpenLocation({}, "level_gloamfen_01");
  EXPECT_FALSE(hasTrophy());
  App::game()->gameVariables()->SetGlobalQuestVariable("goblin_boss_kill", "true");
  goToTheMap();
  EXPECT_TRUE(hasTrophy());
}

TEST_F(Rogues, KilledGuestKeepsCoinsForItemsHeBrought) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  App::game()->SetDifficulty(game::GameDifficulty::Hard);  // where the fallen lose what they have found
  Put(guest, Bag::Backpack, "item_gold", 4);
  guest.Do([] { App::game()->SaveCurrentLocationState(); });  // now it counts as brought along
  auto sell = [&] {
    guest.Do([&] { P::SendS2S_SellItem(guest.heroID(), {"item_gold", "smith", 4}); });
    Wait(0.3f);
    return guest.Has("item_sc");
  };
  const int own = sell();
  EXPECT_GT(own, 0);
  Put(guest, Bag::Backpack, "item_gold", 4);
  EXPECT_EQ(sell(), 2 * own);
  P::SendA2A_Hit("wolf", {.target = guest.heroID(), .damageType = game::DamageType::Fire, .damage = 1e5f});
  Wait(1);
  EXPECT_EQ(guest.Has("item_sc"), own);
  TakeErrors();
}

TEST_F(Rogues, GuestLedFromPlaceToPlaceCanLeave) {
  const std::string places[] = {Cave(), Yard()};
  Party party = PlayOnline(places[1], 2);
  Player& guest = *party[1];
  int frame = 0;
  afterFrame = [&] {
    if (++frame % 30 != 0) return;
    ByteStreamBuffer level(1000);
    level.WriteString(places[frame / 30 % 2]);
    level.WriteString({});
    level.WriteString({});
    App::server().SendEvent(LoadLevel, rt::Value::Box(level.CloneData()), Group::Others);
  };
  Wait(20);
  for (int tries = 0; tries < 2; ++tries) guest.Until("a moment's rest", [&] { return guest.playing(); }), Wait(1);
  GoHome(guest);
}

// Otherwise the next player who talks to that villager would find him in the middle of a dialogue.
TEST_F(Rogues, GuestAnswersOnlyCharacterHeTalksTo) {
  Party party =
      PlayOnline(Place(R"("rows": ["#############", "#.s.......f.#", "#...........#", "#...@.......#", "#############"],
      "legend": {"s": {"id": "npc_smith", "item": "inter_villager"}, "f": {"id": "npc_far", "item": "inter_villager"}})",
                       R"(
near:
  talk npc_smith
    npc: One.
    npc: Two.
far:
  talk npc_far
    npc: Three.
    npc: Four.
    npc: Five.
)"),
                 2);
  Player &host = *party[0], &guest = *party[1];
  std::string farTalk;
  App::game()->questSystem()->ForeachNode<questsystem::DialogStartNode>([&](const questsystem::DialogStartNode& start) {
    if (start.npcID == "npc_far") farTalk = start.nodeID;
  });
  ASSERT_FALSE(farTalk.empty());
  guest.Use("npc_smith");
  Wait(0.5f);
  guest.Do([&] { P::SendA2M_NextDialog(farTalk, guest.heroID()); });
  Wait(0.5f);
  guest.Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 1; });
  TakeErrors();
  host.Use("npc_far");
  Wait(0.5f);
  EXPECT_EQ(host.Read("_NPCDialog/_Text"), "Three.");
  host.Listen();
  EXPECT_FALSE(App::game()->onDialog());
}

// The second answer would end the flow behind the first.
TEST_F(Rogues, QuestionTakesOnlyOneAnswer) {
  Party party = PlayOnline(Yard(R"(
bill:
  talk npc_smith
    ask: A present?
      answer: Something to wear.
        gift item_cloth
      answer: Something to eat.
        gift item_apple
      leave: Later.
        goto bill
    npc: The next one costs money.
  set served = true
)"),
                           2);
  Player &host = *party[0], &guest = *party[1];
  std::vector<std::string> answers, gifts;
  App::game()->questSystem()->ForeachNode([&](const questsystem::Node& node) {
    if (dynamic_cast<const questsystem::DialogBranchSpeechNode*>(&node)) answers.push_back(node.nodeID);
    if (dynamic_cast<const questsystem::DialogGiveItemsNode*>(&node)) gifts.push_back(node.nodeID);
  });
  guest.Use("npc_smith");
  Wait(0.5f);
  for (const auto& all : {answers, answers, gifts}) {
    guest.Do([&] {
      for (const std::string& id : all) P::SendA2M_NextDialog(id, guest.heroID());
    });
    Wait(0.5f);
  }
  EXPECT_EQ(host.Has("item_cloth"), 1);
  EXPECT_EQ(host.Has("item_apple"), 0);
  guest.Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 1; });
  host.Talk("npc_smith");
  Wait(0.5f);
  EXPECT_EQ(App::game()->gameVariables()->GetGlobalQuestVariable("served"), "true");
  TakeErrors();
}

// To open a chest takes a moment, in which nobody else can. Two guests who begin by turns would never let go.
TEST_F(Rogues, UsingObjectRepeatedlyDoesNotBlockOthers) {
  Party party = PlayOnline(Yard(), 3);
  Player& host = *party[0];
  for (Player* player : party) player->WalkTo("chest", 1.5f);
  int frame = 0;
  afterFrame = [&] {
    if (++frame % 7) return;
    for (Player* guest : {party[1], party[2]})
      guest->Do([&] {
        P::SendA2M_StopInteraction(guest->heroID(), "chest");
        P::SendA2M_Interact(guest->heroID(), "chest");
      });
  };
  Wait(1);
  const int before = host.machine().Heard(M2A_Interacted);
  for (int tries = 0; tries < 4 && host.machine().Heard(M2A_Interacted) == before; ++tries) {
    host.Face("chest");
    host.Hold(ControlType::Action);
    Wait(1.2f);
    host.Release(ControlType::Action);
    Frames(3);
  }
  afterFrame = nullptr;
  EXPECT_GT(host.machine().Heard(M2A_Interacted), before);
  TakeErrors();
}

TEST_F(Rogues, ReleasedBoxCannotBeMovedAnyMore) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &guest = *party[1];
  guest.Use("box");
  Wait(0.5f);
  guest.Tap(ControlType::Action);
  auto moveTo = [&](rt::Vec3 place) {
    for (int i = 0; i < 60; ++i) {
      guest.Do([&] { Object("box")->transform().SetPosition(place); });
      Frames();
    }
  };
  Wait(0.5f);
  moveTo(guest.position() + rt::kUp * 8);  // while it flies he decides where, but not before the others' cameras
  EXPECT_LT(ShownAt(host, "box").y, 3);
  Wait(4);
  ASSERT_EQ(App::game()->InHand(guest.heroID()), "");
  const rt::Vec3 before = ShownAt(host, "box");
  moveTo(before + rt::Vec3{0, 2, 2});
  EXPECT_LT(rt::Distance(ShownAt(host, "box"), before), 0.1f);
  TakeErrors();
}

// The game of whoever has let a thing go says where it lands.
class ThrownThings : public Rogues {
 protected:
  static constexpr rt::Vec3 kBehindAWall{7, 0, 0}, kInTheRock{0, 0, -1.9f};

  void SetUp() override {
    party = PlayOnline(
        Place(R"("rows": ["#############", "#..k..#.....#", "#.....#.....#", "#.@.b.G.....#", "#############"],
        "legend": {"b": {"id": "box", "item": "inter_box"}, "k": {"id": "block", "item": "inter_block"},
                   "G": {"id": "gate", "item": "inter_gate", "rotation": [0, 90, 0]}})"),
        3);
  }
  void TearDown() override { TakeErrors(); }

  void Throw(const std::string& thing, rt::Vec3 landing) {
    guest().Use(thing);
    Wait(0.5f);
    guest().Tap(ControlType::Action);
    for (int frame = 0; frame < 60; ++frame) {
      guest().Do([&] { Object(thing)->transform().SetPosition(landing); });
      Frames();
    }
    EXPECT_LT(rt::Distance(ShownAt(host(), thing), landing), 2) << "or the rest proves nothing";
  }
  void ExpectInReach(const std::string& thing) {
    for (Player* player : party) EXPECT_LT(rt::Distance(ShownAt(*player, thing), ShownAt(host(), thing)), 0.1f);
    EXPECT_NEAR(ShownAt(host(), thing).y, 0, 0.1f);
    host().Use(thing);
    Wait(0.5f);
    EXPECT_EQ(App::game()->InHand(thing), host().heroID());
    host().Tap(ControlType::Action);
    Wait(1);
  }

  Player& host() { return *party[0]; }
  Player& guest() { return *party[1]; }
  Party party;
};

TEST_F(ThrownThings, ReturnWithinReach) {
  const std::tuple<const char*, std::string, rt::Vec3> cases[] = {{"behind a wall", "box", kBehindAWall},
                                                                  {"in the rock", "box", kInTheRock},
                                                                  {"in the air", "box", {0, 2.3f, 0}},
                                                                  {"under the ground", "box", {0, -6, 0}},
                                                                  {"behind a wall", "block", kBehindAWall}};
  for (const auto& [where, thing, offset] : cases) {
    SCOPED_TRACE(thing + " " + where);
    Throw(thing, guest().PlaceOf(thing) + offset);
    Wait(6);
    ExpectInReach(thing);
  }
}

TEST_F(ThrownThings, AreNeverSavedOutOfReach) {
  const rt::Vec3 home = guest().PlaceOf("box");
  auto savedOffTheWay = [&] {
    App::SaveCurrentLocationState();
    return home.z - App::game()->location()->GetObject("box")->transform().position.z;
  };
  Throw("box", home + kInTheRock);
  EXPECT_LT(savedOffTheWay(), 0.6f);
  Wait(0.5f);
  guest().Do([&] { P::SendA2M_TakeToHand(guest().heroID(), "box"); });
  Wait(0.5f);
  ASSERT_EQ(App::game()->InHand("box"), guest().heroID());
  EXPECT_LT(savedOffTheWay(), 0.6f);
}

TEST_F(ThrownThings, StayReachableWhenGuestHoldingThemThroughGateLeaves) {
  const rt::Vec3 gate = guest().PlaceOf("gate");
  guest().Use("box");
  guest().WalkTo(gate + rt::Vec3{-1.2f, 0, 0}, 0.3f);
  guest().Run({1, 0}, 0.5f);
  for (int frame = 0; frame < 60; ++frame) {
    guest().Do([&] { Object(guest().heroID())->transform().SetPosition(gate - rt::Vec3{0.2f, 0, 0}); });
    Frames();
  }
  EXPECT_GT(ShownAt(host(), "box").x, gate.x) << "or the rest proves nothing";
  Close(guest().machine());
  party.erase(party.begin() + 1);
  Wait(12);
  EXPECT_LT(ShownAt(host(), "box").x, gate.x);
  ExpectInReach("box");
}

// The ground that is nearest to him is then the one behind the gate.
TEST_F(ThrownThings, CannotBePassedThroughShutGate) {
  const rt::Vec3 gate = guest().PlaceOf("gate");
  auto standInIt = [&](std::string_view thrown) {
    for (int frame = 0; frame < 60; ++frame) {
      guest().Do([&] {
        Object(guest().heroID())->transform().SetPosition(gate);
        if (!thrown.empty()) Object(thrown)->transform().SetPosition(gate + rt::Vec3{3, 0, 0});
      });
      Frames();
    }
    EXPECT_GT(ShownAt(host(), guest().heroID()).x, gate.x) << "or the rest proves nothing";
  };
  guest().Use("box");
  guest().WalkTo(gate + rt::Vec3{-1.2f, 0, 0}, 0.3f);
  standInIt("");
  guest().Do([&] { P::SendA2M_DropFromHand(guest().heroID(), "box"); });
  standInIt("box");
  EXPECT_GT(ShownAt(host(), "box").x, gate.x + 2) << "or the rest proves nothing";
  Wait(6);
  EXPECT_LT(ShownAt(host(), "box").x, gate.x);

  guest().Do(&App::SaveCoop);
  standInIt("");
  guest().Do(&App::LoadMainMenu);
  Until("his leaving", [] { return App::coop()->playerCount() == 2; });
  UntilShown();
  Rejoin(guest());
  UntilPlaying(guest());
  EXPECT_LT(ShownAt(host(), guest().heroID()).x, gate.x);
  ExpectInReach("box");
}

TEST_F(ThrownThings, StayWherePutDownAtShutGate) {
  guest().Use("box");
  guest().WalkTo(guest().PlaceOf("gate") + rt::Vec3{-1.2f, 0, 0}, 0.2f);
  guest().Run({1, 0}, 0.5f);
  guest().Tap(ControlType::Action);
  Wait(1);
  const rt::Vec3 landed = ShownAt(host(), "box");
  Wait(12);
  EXPECT_LT(rt::Distance(ShownAt(host(), "box"), landed), 0.01f);
}

// While the host loads a place, it has no walls yet, and the guests still stand where they were in the last one.
TEST_F(Rogues, GuestReachesNothingWhileHostLoads) {
  const std::string next =
      Place(R"("rows": ["############", "#...##.....#", "#.l.##..@..#", "#...##.....#", "############"],
                                    "legend": {"l": {"id": "shut_off", "item": "inter_lever"}})");
  Party party = PlayOnline(Cave(), 2);
  Player& guest = *party[1];
  afterFrame = [&, me = guest.heroID(), actor = ActorOf(guest)] {
    guest.Do([&] {
      App::server().SendEvent(ReadyToPlay, actor, Group::Others);
      App::server().SendGameEvent(Group::Others, me, A2M_Interact, std::string("shut_off"));
    });
  };
  App::LoadLevel(next);
  for (Player* player : party)
    player->Until("the next place", [&] { return player->playing() && player->locationID() == next; });
  Wait(1);
  afterFrame = {};
  EXPECT_FALSE(App::game()->location()->GetBehavior<location::Interactable>("shut_off")->changed());
  TakeErrors();
}

TEST_F(Rogues, TreasureCannotBeDugIntoRock) {
  Party party = PlayOnline(Place(R"("rows": ["#####", "#@..#", "#..t#", "#####"],
                                    "legend": {"t": {"id": "hoard", "item": "inter_treasure", "drop": "drop_chest"}})"),
                           2);
  Player& guest = *party[1];
  const rt::Vec3 hoard = guest.PlaceOf("hoard");
  guest.WalkTo(hoard);
  guest.Do([&] { P::SendA2A_Dig(guest.heroID(), game::Position(hoard + rt::Vec3{4, -6, 0})); });
  Wait(1);
  EXPECT_GT(Drops(), 0);
  for (const auto* object : App::game()->location()->GetAllLocationObjects())
    if (object->behaviorAs<location::Drop>()) {
      EXPECT_LT(rt::Distance(object->transform().position.asVector(), hoard), 3);
    }
}

TEST_F(Rogues, HostClaimingEveryIdIsTakenEndsNoGame) {
  PlayOnline(Yard(), 1);
  Player& joiner = Join();
  for (int i = 0; i < 30; ++i) {
    App::server().SendEvent(HeroInUse, {}, Group::Others);
    App::server().SendEvent(Pass, "secret", Group::Others);
    Frames();
  }
  UntilPlaying(joiner);
  TakeErrors();
}

}  // namespace online_test
