// Rogues: too much of anything, and dialogues that hold the others up.

#include <ctime>

#include "data/equipment.h"
#include "foundation/game_time.h"
#include "foundation/record_json.h"
#include "foundation/zip.h"
#include "game/identifiers.h"
#include "game/location/interactable.h"
#include "kit/event_samples.h"
#include "net/bytes_in_use.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/quest_system.h"
#include "rogues.h"
#include "shell/saves/saves.h"
#include "ui/menus/hero_customisation_textures.h"
#include "world/interaction/hero_interaction_object.h"

namespace online_test {

using RogueFloods = Rogues;

// The relay drops whoever sends too much: that must be who causes it.
TEST_F(RogueFloods, HostAnsweringRequestFloodStaysConnected) {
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

TEST_F(RogueFloods, HostAnsweringThreeBusyGuestsStaysConnected) {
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

TEST_F(RogueFloods, GuestsHugeMessagesDoNotStallOthersFrames) {
  Party party = PlayOnline(Yard(), 3);
  Player& guest = *party[2];
  const int actor = ActorOf(guest);
  auto carries = [&](const std::function<void(ByteStreamBuffer&)>& fill) {
    ByteStreamBuffer params(NetServer::kMaxEventSize);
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

// Each use of a brazier saves the game, and a guest may say that it has any number of torches.
TEST_F(RogueFloods, RepeatedUseOfSavePointSavesOnlyOccasionally) {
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
TEST_F(RogueFloods, PortraitsOfDepartedStrangersAreFreed) {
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
        "the stranger to join", [] { return App::coop()->playerCount() == 3; }, 5);
    EXPECT_TRUE(Faces::GetFullSprite(came.back()));
    stranger.Leave();
    Until(
        "the guest to leave", [] { return App::coop()->playerCount() == 2; }, 5);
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

TEST_F(RogueFloods, ConstantPortraitChangesDoNotStallFrames) {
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

TEST_F(RogueFloods, JoinNoticesEndSoonAfterStrangersStopRejoining) {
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

TEST_F(RogueFloods, RepeatedDeathsLeaveAtMostHundredGraves) {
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

TEST_F(RogueFloods, HostCannotOverfillLocationWithCreatures) {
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
TEST_F(RogueFloods, HostCannotAddHeroesWithoutPlayers) {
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
TEST_F(RogueFloods, HostsInventedPowerUpsDoNotPileUpOnGuest) {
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

TEST_F(RogueFloods, GuestIgnoresInvalidObjectsInHostsLocation) {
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
  ByteStreamBuffer cave(NetServer::kMaxEventSize);
  cave.WriteString(kCave);
  cave.WriteString("");
  cave.WriteString(fmt::format(R"({{"objects": {{{}}}, "customData": {}}})", things, map));
  const std::size_t before = BytesInUse();
  App::server().SendEvent(LoadLevel, rt::Value::Box(cave.CloneData()), Group::Others);
  guest.Until(
      "the guest to load the cave", [&] { return guest.locationID() == kCave && App::coop()->onLevel(); }, 15);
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

// Neither fills the other's memory or game, nor writes what it likes on the other's screen.
TEST_F(RogueFloods, PeersCannotShowArbitraryText) {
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
    ByteStreamBuffer names(NetServer::kMaxEventSize);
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
TEST_F(RogueFloods, PlayerNameIsOneShortLine) {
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

// A dialogue pauses the game for everybody.
TEST_F(RogueFloods, ReopenedDialogueCannotPauseGameForever) {
  Party party = PlayOnline(Yard("chat:\n  talk npc_smith\n    npc: One.\n    npc: Two.\n"), 2);
  Player &host = *party[0], &guest = *party[1];
  guest.Use("npc_smith");
  afterFrame = [&] { guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "npc_smith"); }); };
  const double before = vald::GameTime::gameTime();
  for (int talks = 0; talks < 5; ++talks) {
    Until(
        "the next dialogue", [] { return App::game()->onDialog(); }, 300);
    Wait(0.5f);
    host.Tap(ControlType::Cancel);
    host.Press("_DialogExitWindow/End");
  }
  EXPECT_GT(vald::GameTime::gameTime() - before, 60);
  afterFrame = {};
  host.Talk("npc_smith");
  TakeErrors();
}

TEST_F(RogueFloods, GuestWhoKeepsTalkingCannotPauseGameForever) {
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
      "the next dialogue", [] { return App::game()->onDialog(); }, 40);
  Wait(8);
  afterFrame = {};
  Until("the dialogue to end", [&] {
    guest.Do([&] { P::SendA2M_NextDialog("chat.1", guest.heroID()); });
    return !App::game()->onDialog();
  });
  Wait(1);
  guest.Do([&] { P::SendA2M_Interact(guest.heroID(), "npc_miller"); });
  Until(
      "the miller to tell his news", [&] { return party[0]->machine().Heard(M2A_Interacted, "npc_miller") > 0; }, 1);
  TakeErrors();
}

TEST_F(RogueFloods, HostCannotOpenShopOrChestForGuest) {
  Party party = PlayOnline(Place(R"("rows": ["#######", "#.....#", "#..@..#", "#.....#", "#.t.c.#", "#######"],
      "legend": {"t": {"id": "stall", "item": "inter_stall_smith"}, "c": {"id": "chest", "item": "inter_camp_chest"}})"),
                           2);
  Player& guest = *party[1];
  for (const auto& [thing, window] :
       {std::pair("stall", "_ShopWindow/Goods"), std::pair("chest", "_ChestWindow/Carried")}) {
    guest.Use(thing);
    guest.Until(
        "the window to open", [&] { return guest.Sees(window); }, 5);
    guest.Tap(ControlType::Cancel);
    Wait(1);
    App::server().SendGameEvent(thing, M2A_Interacted, guest.heroID(), ActorOf(guest));
    Wait(2);
    EXPECT_FALSE(guest.Sees(window));
  }
  TakeErrors();
}

// Otherwise the next player who talks to that villager would find him in the middle of a dialogue.
TEST_F(RogueFloods, GuestAnswersOnlyCharacterHeTalksTo) {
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
  Until("the guest to leave", [] { return App::coop()->playerCount() == 1; });
  TakeErrors();
  host.Use("npc_far");
  Wait(0.5f);
  EXPECT_EQ(host.Read("_NPCDialog/_Text"), "Three.");
  host.Listen();
  EXPECT_FALSE(App::game()->onDialog());
}

// The second answer would end the flow behind the first.
TEST_F(RogueFloods, DialogueQuestionAcceptsOnlyOneAnswer) {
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
  Until("the guest to leave", [] { return App::coop()->playerCount() == 1; });
  host.Talk("npc_smith");
  Wait(0.5f);
  EXPECT_EQ(App::game()->gameVariables()->GetGlobalQuestVariable("served"), "true");
  TakeErrors();
}

}  // namespace online_test
