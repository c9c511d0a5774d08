// Rogues: joining and leaving, and the saves that remain.

#include <random>

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "foundation/game_time.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "kit/event_samples.h"
#include "net/coop_pass.h"
#include "quests/quest_system.h"
#include "rogues.h"
#include "shell/saves/saves.h"
#include "shell/saves/slot_backups.h"

namespace online_test {

using RogueVisits = Rogues;

TEST_F(RogueVisits, HeroWithExcessiveDataIsRefused) {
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

TEST_F(RogueVisits, StrangerCannotJoinAsHeroOfAbsentPlayer) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  const std::string record = vald::ToJSON(bob.hero()), hero = bob.heroID();
  Wait(10);
  bob.Do(&App::SaveCoop);
  bob.Do(&App::LoadMainMenu);
  Until("the player to leave", [] { return App::coop()->playerCount() == 1; });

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

// A stranger who knows a hero's id from another evening may join with it before the hero's player does.
TEST_F(RogueVisits, ImpostorWithStolenHeroIdCannotLockOutOwner) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  bob.Do(&App::LoadMainMenu);
  Until("the player to leave", [] { return App::coop()->playerCount() == 1; });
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
  Until("the player to join", [] { return App::coop()->playerCount() == 2; });
  Rejoin(bob);
  UntilPlaying(bob);
  EXPECT_EQ(App::coop()->playerCount(), 3);
  TakeErrors();
}

TEST_F(RogueVisits, HostCannotReplaceGuestsRejoinPass) {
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

TEST_F(RogueVisits, GuestJoinsDespiteFalseClaimsThatHeroIsInUse) {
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

TEST_F(RogueVisits, SilentConnectionIsDroppedWithinSeconds) {
  Party party = PlayOnline(Yard(), 1);
  Come();  // and says nothing
  Stranger babbling = Come();
  babbling.Say(Connect, "{}");
  EXPECT_EQ(App::server().relay().otherPlayerCount(), 2);
  line(0) = {.delay = 0.5};  // who asked for it in each frame until then would be taken for a flooder
  Until(
      "the silent connections to be dropped", [] { return App::server().relay().otherPlayerCount() == 0; }, 15);
  EXPECT_TRUE(App::server().inGame());
  line(0) = {};
  UntilPlaying(Join());
  TakeErrors();
}

TEST_F(RogueVisits, GuestWhoNeverFinishesJoiningIsDropped) {
  Cave();
  Party party = PlayOnline(Place(R"("rows": ["#######", "#.....#", "#..@..#", "#..e..#", "#######"],
      "legend": {"e": {"id": "exit", "item": "inter_exit", "rotation": [0, 180, 0]}})"),
                           1);
  Player& host = *party[0];
  auto greet = [&] {
    const Stranger stranger = Come();
    stranger.Say(Connect, vald::ToJSON(Twin(host)));
    Until(
        "the stranger's hero", [] { return App::coop()->playerCount() == 2; }, 5);
    return stranger;
  };
  auto losesHisPlace = [&] {
    Until(
        "the stranger to be dropped", [] { return App::coop()->playerCount() == 1; }, 150);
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

TEST_F(RogueVisits, GuestIsDroppedIfObjectInNextLocationHasHisId) {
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
  Until("the player to join", [] { return App::coop()->playerCount() == 3; });
  go(yard);
  Until("the player to leave", [] { return App::coop()->playerCount() == 2; });
  EXPECT_EQ(App::game()->location()->GetObject(thing)->gameItem()->itemID(), "inter_block");
  ExpectAllAlike(party);
  TakeErrors();
}

// A friend's hero is known from another evening. Whoever wears something under its id takes it along when he leaves.
TEST_F(RogueVisits, LeavingPlayerRemovesNoOtherHero) {
  Party party = PlayOnline(Yard(), 2);
  Player &host = *party[0], &bob = *party[1];
  const std::string his = bob.heroID();
  bob.Do(&App::LoadMainMenu);
  Until("the player to leave", [] { return App::coop()->playerCount() == 1; });
  const auto thief = Twin(host);
  thief->weapon()->ReplaseInstanceID(his);
  const Stranger stranger = Come();
  stranger.Say(Connect, vald::ToJSON(*thief));
  Until("the player to join", [] { return App::coop()->playerCount() == 2; });
  Rejoin(bob);
  UntilPlaying(bob);
  stranger.Leave();
  Until("the player to leave", [] { return App::coop()->playerCount() == 2; });
  Wait(1);
  for (Player* player : party)
    EXPECT_TRUE(player->Do([&] { return Object(his) && App::game()->location()->Exist(his); }));
  TakeErrors();
}

TEST_F(RogueVisits, GuestCanLeaveAfterFakeRestart) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  App::server().SendEvent(CoopEvents::Restart, {}, NetServer::ReceiverGroup::Others);
  Wait(0.5f);
  ByteStreamBuffer game(NetServer::kMaxEventSize);
  game.WriteString(vald::ToJSON(*App::game()->firstHero()));
  game.WriteString(vald::ToJSON(*App::game()));
  game.WriteTransformation(game::Transformation().Clone().get());
  App::server().SendEvent(LoadGame, rt::Value::Box(game.CloneData()), NetServer::ReceiverGroup::Others);
  Wait(2);
  GoHome(guest);
}

TEST_F(RogueVisits, GuestCanLeaveHostWhoIsNeverReady) {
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
TEST_F(RogueVisits, GuestReturnsToMenuIfHostKeepsChangingLocations) {
  Cave();
  Party party = PlayOnline(Yard(), 2);
  double next = 0;
  afterFrame = [&] {
    if (vald::GameTime::realTime() < next) return;
    next = vald::GameTime::realTime() + 15;  // the guest refuses to be led on much faster
    ByteStreamBuffer cave(NetServer::kMaxEventSize);
    for (std::string_view text : {kCave, std::string_view(), std::string_view()}) cave.WriteString(text);
    App::server().SendEvent(LoadLevel, rt::Value::Box(cave.CloneData()), Group::Others);
  };
  party[1]->Until("the main menu", &App::isInMainMenu, 240);
  TakeErrors();
}

// It may take a guest's figure out of the world, but not the way home.
TEST_F(RogueVisits, GuestWhoseHeroWasDeletedCanLeave) {
  Party party = PlayOnline(Yard(), 2);
  Player& guest = *party[1];
  for (int i = 0; i < 5; ++i) {
    App::server().SendGameEvent(Group::Others, guest.heroID(), M2A_GameItemDeleted, {});
    App::server().SendGameEvent(Group::Others, guest.heroID(), M2A_Resurrected, -1e9f);
    Wait(0.5f);
  }
  EXPECT_FALSE(guest.isPlaying());
  GoHome(guest);
}

TEST_F(RogueVisits, GuestWaitingInDialogueOrCutsceneCanLeave) {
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

// The master sends ten times a second: a dialogue without an end, one dialogue after the other, or one with a reward in
// each.
TEST_F(RogueVisits, GuestTrappedInDialoguesCanLeave) {
  Party party = PlayOnline(Yard(), 4);
  Player& host = *party[0];
  int frame = 0;
  auto tell = [&](Player& player, TQEventType type, rt::Value data) {
    App::server().SendGameEvent("npc_smith", type, std::move(data), ActorOf(player));
  };
  afterFrame = [&] {
    if (++frame % 3 != 0) return;
    for (Player* guest : {party[1], party[2], party[3]}) {
      if (!guest->isPlaying()) continue;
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

TEST_F(RogueVisits, GuestCanLeaveWhileHostKeepsChangingLocations) {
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
  for (int tries = 0; tries < 2; ++tries)
    guest.Until("the guest to be in a location", [&] { return guest.isPlaying(); }), Wait(1);
  GoHome(guest);
}

TEST_F(RogueVisits, HostCannotLeadGuestIntoArena) {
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

// The host loses nothing that he had won alone until then, though he hadn't saved it and was talking to somebody.
TEST_F(RogueVisits, HostCanRestoreGameFromBeforeStrangerJoined) {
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
TEST_F(RogueVisits, OnlinePlayersGetBackupEveryTenMinutes) {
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
TEST_F(RogueVisits, GuestGetsBackupsEvenIfHostFakesLeaving) {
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

TEST_F(RogueVisits, GuestCanRestoreItemsLostInRepeatedRestarts) {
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

// Where the game goes on after a fall is where whoever has lit the fire stood, as its own peer says.
TEST_F(RogueVisits, SavePositionIsNeverOutsideWorld) {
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
TEST_F(RogueVisits, GuestBelowGroundCannotSetSiegeSavePosition) {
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

}  // namespace online_test
