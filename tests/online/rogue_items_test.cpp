// Rogues: what strangers give, take and lay down, and whose id it has.

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "game/location/markers.h"
#include "game/location/object_makers.h"
#include "kit/event_samples.h"
#include "quests/nodes/dialog_nodes.h"
#include "quests/quest_system.h"
#include "rogues.h"
#include "shell/saves/saves.h"

namespace online_test {

constexpr std::string_view kToll = R"(
toll:
  talk npc_smith !
    ask: Two logs, and you may pass.
      answer: Here you are.
        pay item_wood 2
      leave: Never.
)";

using RogueItems = Rogues;

TEST_F(RogueItems, HostCanTakeOnlyItemsOfferedByGuest) {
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

TEST_F(RogueItems, HostCannotGiveImpossibleItems) {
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
TEST_F(RogueItems, ReceivedItemsCannotMakeHeroDataTooLarge) {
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

TEST_F(RogueItems, LostItemWaitsForAbsentOwner) {
  Party party = PlayOnline(Yard(), 3);
  Player &owner = *party[1], &thief = *party[2];
  owner.Do(&App::SaveCoop);
  auto* axe = App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem("weapon_axe"), 1,
                                        game::Position(thief.position() + rt::Vec3{2, 0, 0}),
                                        P::DropItemParams::DropType::Other);
  axe->meantFor = owner.heroID();
  const std::string lost = App::game()->location()->GetAllLocationObjects().back()->loid();
  owner.Do(&App::LoadMainMenu);
  Until("the guest to leave", [] { return App::coop()->playerCount() == 2; });
  thief.Do([&] { P::SendA2M_PickItem(thief.heroID(), lost); });
  Wait(1);
  EXPECT_TRUE(App::game()->location()->Exist(lost));
  Rejoin(owner);
  UntilPlaying(owner);
  owner.WalkTo(ShownAt(owner, lost));
  Until("the owner to have the axe again", [&] { return owner.Has("weapon_axe") == 1; });
}

// Drops are saved with their location, so there mustn't be more after every visit.
TEST_F(RogueItems, GuestsDroppedItemsStayLimitedOverSeveralVisits) {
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
TEST_F(RogueItems, GuestWithFalseIdsCannotMakeFriendLoseItems) {
  Party party = PlayOnline(Yard(), 2);
  Player& bob = *party[1];
  const game::Position beside(party[0]->PlaceOf("box") + rt::Vec3{0, 0, -3});
  Put(bob, Bag::Backpack, "item_gold", 4);
  for (Bag bag : {Bag::Backpack, Bag::CampChest})
    while (bob.hero().GetBackpack(bag)->GetEmptySlotCount() > 0) Put(bob, bag, "weapon_club", 1);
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
    EXPECT_EQ(Belongings(bob).size(), before.size() + 1) << "his chest has got larger";
    for (const std::string& loid : lying) {
      ASSERT_TRUE(App::game()->location()->Exist(loid)) << names;
      App::game()->RemoveFromLocation(loid);
    }
  }
}

// The chest gets what is left lying on a road.
TEST_F(RogueItems, GuestsDropsLeaveRoomForHostsItemsInCampChest) {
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
TEST_F(RogueItems, OnlyRecipientCanPickUpQuestGiftThatDidNotFit) {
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

// The host leads him to a place where a barrel has his id, and smashes that.
TEST_F(RogueItems, GuestLosesNothingWhenAnotherObjectHasHisId) {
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
  ByteStreamBuffer cave(NetServer::kMaxEventSize);
  for (const std::string& text : {std::string(kCave), std::string(), vald::ToJSON(state)}) cave.WriteString(text);
  App::server().SendEvent(LoadLevel, rt::Value::Box(cave.CloneData()), Group::Others);
  guest.Until("the guest to load the cave",
              [] { return App::game()->currentLocationID() == kCave && App::coop()->onLevel(); });
  App::server().SendEvent(ReadyToPlay, ActorOf(host), Group::Others);
  Wait(1);
  P::SendA2A_Hit("wolf", {.target = guest.heroID(), .damageType = game::DamageType::Hit, .damage = 1e5f});
  Wait(1);
  EXPECT_FALSE(guest.Alive(guest.heroID()));
  EXPECT_EQ(Belongings(guest), before);
  TakeErrors();
}

// A guest gives what he drops, and what is in it, the ids of all that his friend wears.
TEST_F(RogueItems, FriendsDroppedItemsSurviveDuplicateIds) {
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
TEST_F(RogueItems, PlayerWearingGiftWithStolenIdCanRejoin) {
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
  Until("the guest to leave", [] { return App::coop()->playerCount() == 2; });
  Rejoin(ann);
  UntilPlaying(ann);
  EXPECT_EQ(Belongings(ann), belongings);
  EXPECT_TRUE(ann.hero().weapon()->itemID() == "weapon_club" && ann.hero().GetBackpack(Bag::CampChest)->HasItem(axe));
  ExpectAllAlike(party);
}

// After a stalled connection, the master may not know yet how far the guest has run.
TEST_F(RogueItems, RefusedDropReturnsToGuestsBackpack) {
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
  Until("the wall in the guest's hands", [&] { return !App::game()->InHand(guest.heroID()).empty(); });
  guest.Do([&] { P::SendA2M_PlaceFromHand(guest.heroID(), {far, game::Rotation()}); });
  Wait(1.5f);
  EXPECT_EQ(Belongings(guest), before);
  EXPECT_EQ(App::game()->InHand(guest.heroID()), "");
  for (Player* player : party) EXPECT_EQ(player->Do(&Drops), 0);
  TakeErrors();
}

TEST_F(RogueItems, KilledGuestLosesOnlyCoinsFromFoundItems) {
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

// A script may be waiting for somebody to pick the shield up, and the axe was lost by a friend who has fallen.
TEST_F(RogueItems, ItemOnGroundSurvivesStrangersItemWithSameId) {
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

// The story has an object with the id of the royal smith's stall: no hero and no axe may take that id.
TEST_F(RogueItems, ItemsWithIdsOfStoryObjectsAreRefused) {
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

TEST_F(RogueItems, LootLandsBesideTreasureThatGuestDigsUp) {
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

}  // namespace online_test
