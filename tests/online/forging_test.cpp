// A joiner who sends what it likes.

#include <ctime>
#include <iostream>

#include "data/game_item_manager.h"
#include "engine/animation/animator_state.h"
#include "foundation/record_json.h"
#include "foundation/zip.h"
#include "game/events/custom.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "game/identifiers.h"
#include "kit/event_samples.h"
#include "net/bytes_in_use.h"
#include "online_test.h"
#include "runtime/anim/animator.h"
#include "runtime/scene/world.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"
#include "world/effects/net_object.h"
#include "world/hazards/hazards.h"

namespace online_test {

using enum CoopEvents;
using Group = NetServer::ReceiverGroup;

class ForgedEvents : public OnlineTest {
 protected:
  ForgedEvents() {
    Cave();
    party = PlayOnline(Yard(), 3);
    Wait(1);
    victim = party[1]->heroID();
    before = Everything();
  }

  static rt::Value Payload(std::initializer_list<rt::Value> values) {
    ByteStreamBuffer out(1 << 20);
    for (const rt::Value& value : values) out.WriteObject(value);
    return rt::Value::Box(out.CloneData());
  }

  static rt::Value Pack(auto record) { return game::PackedRecord::Pack(record); }

  // Of the two who keep the rules.
  std::vector<std::string> Everything() {
    std::vector<std::string> all;
    for (Player* honest : {party[0], party[1]})
      honest->Do([&] {
        all.push_back(vald::ToJSON(*App::game()));
        all.push_back(vald::ToJSON(honest->hero()));
        all.push_back(fmt::format("{} effects", rt::World::current().All<gameobject::NetObject>().size()));
        for (std::string& line : SharedState()) all.push_back(line);
        for (auto* player : App::coop()->players())
          all.push_back(fmt::format("{} {} {}", player->ready, player->platform, player->params.size()));
        for (const std::string& loid : {victim, party[0]->heroID()})
          all.push_back(fmt::format("at {:.1f}", Object(loid)->transform().position().x));
        gameitem::Hero& hero = honest->hero();
        all.push_back(fmt::format("power-ups {} {} {}", hero.GetArmorPowerUpValue(), hero.GetDamagePowerUpValue(),
                                  hero.GetSpeedPowerUpValue()));
        for (auto* trap : rt::World::current().All<gameobject::Trap>())
          all.push_back(fmt::format("trap {}", int(trap->state())));
      });
    return all;
  }

  void Forge(auto send) {
    party[2]->Do(send);
    Frames(2);
  }

  void ExpectNothingChanged() {
    Wait(1);
    std::vector<std::string> now = Everything();
    ASSERT_EQ(now.size(), before.size());
    for (std::size_t i = 0; i < now.size(); ++i) EXPECT_EQ(now[i], before[i]);
    EXPECT_FALSE(TakeErrors().empty());
    party[1]->Run({0, -1}, 0.3f);
    ExpectAllAlike({party[0], party[1]});
  }

  void Flood(Player& flooder);

  Party party;
  std::string victim;
  std::vector<std::string> before;
};

TEST_F(ForgedEvents, GuestsForgedCoopEventsAreIgnored) {
  int effect =
      party[1]->Do([&] { return App::coop()->SendCreateGameObject("Effects/Hero/still", party[1]->position(), {}); });
  Frames(3);
  before = Everything();
  int mapEvents = 0, actor = ActorOf(*party[1]);
  party[1]->Do([&] { App::coop()->onMapEvent.Add(App::coop(), [&](const NetEvent&) { ++mapEvents; }); });
  std::string hero = vald::ToJSON(party[2]->hero());
  auto place = game::Transformation().Clone();

  const std::pair<CoopEvents, rt::Value> wellFormed[] = {
      {Connect, hero},
      {LoadGame, Payload({hero, "{}", place})},
      {SetGameVariables, "{}"},
      {LoadLevel, Payload({kCave, "", ""})},
      {LoadScene, "intro"},
      {AddHero, Payload({hero, 9, 3, place})},
      {SetNetViewIDs, Payload({victim, 77})},
      {ReadyToPlay, actor},
      {PlayerParams, Payload({actor, "h", 1, "item_key", 5})},
      {CreateGameObject, Payload({"Core/Main", 2 | 4, rt::Vec3(), rt::Quat()})},
      {CreateGameObject, Payload({"Effects/Hero/still", 1 | 8, rt::Vec3(), rt::Quat()})},
      {DestroyGameObject, effect},
      {GameObjectMessage, Payload({effect, "target", rt::Vec3{0, 50, 0.01f}})},
      {Map_SetHeroPos, rt::Vec3()},
      {Map_SetFocusedLevel, "uid"},
      {Map_OpenTreasure, Payload({"level", "uid"})},
      {Map_LoadEncounter, "level_road_encounter"},
      {PlayerPlatform, Payload({actor, "toaster", 2})},
      {CoopEvents::Restart, {}},
  };
  for (auto& [code, value] : wellFormed) Forge([&] { App::server().SendEvent(code, value, Group::Others); });

  const rt::Value nonsense[] = {{}, -1, "x", 1.5f, Payload({}), Payload({-1}), rt::Value::Box(std::vector{1})};
  for (int code = 0; code < 30; ++code)
    Forge([&] {
      for (const rt::Value& value : nonsense) App::server().SendEvent(CoopEvents(code), value, Group::Others);
    });
  ExpectNothingChanged();
  EXPECT_EQ(mapEvents, 0);
}

TEST_F(ForgedEvents, GuestsForgedGameEventsAreIgnored) {
  for (int number = 1; number < 140; ++number)
    Forge([&, type = TQEventType(number)] {
      for (const std::string& receiver : {victim, std::string("chest")})
        App::server().SendGameEvent(Group::Others, receiver, type, kit::SampleData(type));
    });
  ExpectNothingChanged();
}

// Each of these is well formed, and would do harm if it were believed.
TEST_F(ForgedEvents, GuestsPlausibleForgedGameEventsAreIgnored) {
  using enum TQEventType;
  using enum game::DamageType;
  using game::PowerUpType;
  namespace P = TQEvents;
  auto add = [&](std::string_view itemID, float x) { return Add(itemID, party[0]->position() + rt::Vec3{x, 0, -4}); };
  const std::string me = party[2]->heroID(), master = party[0]->heroID(), pet = add("pet_skill_hero_incognito", -6),
                    trap = add("enemy_trap_event", 6), barrel = add("hp_barrel", 3);
  App::settings().game.SetFriendlyKick(false);
  Give(*party[1], "item_bomb", 2);
  party[1]->Do([&] { P::SendA2A_PowerUpArea(victim, {PowerUpType::Armor, "own", 8, true}); });
  Wait(1.5f);
  before = Everything();

  const game::Position there(party[1]->position());
  const auto backpack = gameitem::Hero::BackpackType::Backpack;
  auto dropped = [&](std::string itemID) {
    return Pack(P::ItemDroppedParams{.itemID = std::move(itemID), .amount = 1, .position = there, .downPos = there});
  };
  const std::tuple<TQEventType, std::string, rt::Value> forgeries[] = {
      // In another's name
      {A2A_Hit, victim, Pack(P::HitParams{barrel, Hit, 1e5f})},
      {A2A_Hit, "chest", Pack(P::HitParams{barrel, Hit, 1e5f})},
      {A2A_Dig, victim, there},
      {A2A_Dig, "box", there},
      {A2A_HeroSkillUsed, victim, gameitem::Hero::SkillType::Freeze},
      {A2A_Social, victim, Pack(P::SocialParam{.itemID = "item_wood"})},
      {A2A_ItemUpgraded, victim, Pack(P::SendUpgradeItemParams{victim, "backpack"})},
      {A2A_ItemLoosed, victim, Pack(P::ItemLoosedParams{"item_bomb", 2})},
      {A2A_CustomEvent, victim, Pack(P::CustomEventStringParams{{"potionUsed"}, "item_potion_speed"})},
      {A2M_Interact, victim, "chest"},
      {A2M_TakeToHand, victim, "box"},
      {A2M_TakeToHandFromBackpack, victim, Pack(P::TakeToHandFromBackpackParams{backpack, "item_bomb"})},
      {A2O_ItemEquipped, victim, "weapon_club"},
      // Against another's hero or companion
      {A2A_Hit, me, Pack(P::HitParams{victim, Hit, 30, {5, 0, 0}})},
      {A2A_Hit, "chest", Pack(P::HitParams{victim, Hit, 1e5f})},
      {A2A_Hit, me, Pack(P::HitParams{pet, Hit, 1e5f})},
      {A2A_Die, victim, Fall},
      {A2A_Die, pet, Hit},
      {A2A_Freeze, me, Pack(P::FreezeParams{victim, 1e6f})},
      {A2A_Freeze, me, Pack(P::FreezeParams{pet, 1e6f})},
      {A2A_Heal, victim, Pack(P::HealParam{-50})},
      {A2A_Social, master, Pack(P::SocialParam{.kicked = 91, .kicker = me})},
      {A2M_TakeToHand, me, victim},
      {A2A_PowerUpArea, victim, Pack(P::PowerUpAreaParams{PowerUpType::Armor, "a", -90, true})},
      {A2A_PowerUpArea, victim, Pack(P::PowerUpAreaParams{PowerUpType::Speed, "b", 500, true})},
      {A2A_PowerUpArea, victim, Pack(P::PowerUpAreaParams{PowerUpType::Damage, "c", 3e38f, true})},
      {A2A_PowerUpArea, victim, Pack(P::PowerUpAreaParams{PowerUpType::Armor, "own", 0, false})},
      {A2A_CustomEvent, trap, Pack(P::CustomEventParams{"trap_on"})},
      // A thing that no backpack holds, and names that a drop of his can't have
      {A2O_ItemDropped, NewDropOf(*party[2]), dropped("item_quest_smithhammer")},
      {A2O_ItemDropped, game::UniqueIDGenerator::GenerateID(), dropped("item_wood")},
      {A2O_ItemDropped, victim, dropped("item_wood")},
      {A2O_ItemDropped, NewDropOf(*party[1]), dropped("item_wood")},
      {A2O_ItemDropped, me + "+room:door", dropped("item_wood")},
      // The master's, and a peer's own
      {M2A_GameItemDeleted, "chest", {}},
      {M2A_Transform, victim, game::Transformation().Clone()},
      {M2A_Activate, "lever", false},
      {M2A_OpenLocation, "", "level_woods"},
      {M2A_AddQuestItem, "", "item_quest_smithhammer"},
      {M2A_AddExperience, victim, 5000},
      {M2M_SetQuestVariable, "", Pack(P::SetQuestVariableParams{"kill_final_boss", "true"})},
      {M2M_Drop, "chest", Pack(P::DropParams{"drop_boss", there})},
      {M2M_LoadScene, "", "final1"},
      {M2P_TakeFromBackpack, victim, Pack(P::TakeFromBackpackParams{backpack, "item_bomb", 2})},
      {S2S_DropFromBackpack, victim, Pack(P::DromFromBackpackParams{backpack, 0, 0})},
  };
  for (auto& [type, receiver, data] : forgeries) {
    SCOPED_TRACE(game::IEvent(receiver, type, rt::Value(data)).ToString());
    Forge([&] { App::server().SendGameEvent(Group::Others, receiver, type, rt::Value(data)); });
    Frames(4);
    std::vector<std::string> now = Everything(), changes;
    std::ranges::copy_if(now, std::back_inserter(changes), [&](auto& it) { return !std::ranges::count(before, it); });
    EXPECT_TRUE(now == before) << testing::PrintToString(changes);
    before = now;
  }
  for (Player* honest : {party[0], party[1]}) {
    EXPECT_EQ(honest->machine().Heard(S2S_Frozen) + honest->machine().Heard(M2A_TakenToHand), 0);
    EXPECT_EQ(honest->machine().Heard(A2A_Dig) + honest->machine().Heard(A2A_ItemLoosed), 0);
  }
  ExpectNothingChanged();
}

// What a joiner is trusted with, at its worst.
TEST_F(ForgedEvents, ExtremeNumbersCrashNobody) {
  using enum TQEventType;
  const std::string me = party[2]->heroID();
  game::Position near(party[1]->position()), far{3e38f, 3e38f, -3e38f};
  std::string wolf = Add("enemy_wolf", ShownAt(*party[0], "chest") + rt::Vec3{0, 0, -2});
  Wait(1);
  auto send = [&](TQEventType type, const std::string& receiver, rt::Value data) {
    Forge([&] { App::server().SendGameEvent(Group::Others, receiver, type, std::move(data)); });
  };
  for (game::Position push : {far, game::Position{1e15f, 0, 0}})
    for (const std::string& target : {wolf, me})
      send(A2A_Hit, me, Pack(TQEvents::HitParams{target, game::DamageType::Hit, 1, push}));
  Wait(0.5f);
  send(A2A_Freeze, me, Pack(TQEvents::FreezeParams{wolf, 3e38f}));
  send(A2A_Dig, me, far);
  send(A2A_ItemLoosed, me, Pack(TQEvents::ItemLoosedParams{"item_sc", INT_MAX}));
  for (auto [from, to] : {std::pair(near, near), {near, near}, {far, near}, {near, far}})
    send(A2O_ItemDropped, NewDropOf(*party[2]), Pack(TQEvents::ItemDroppedParams{"item_wood", {}, INT_MAX, from, to}));
  Wait(3);

  for (Player* honest : {party[0], party[1]}) {
    EXPECT_GE(honest->Has("item_wood"), 0);
    EXPECT_LT(rt::Distance(ShownAt(*honest, wolf), honest->position()), 40);
  }
  TakeErrors();
  App::Save();
  LeaveAndReturn();
  ExpectAllAlike({party[0], party[1]});
}

TEST_F(ForgedEvents, GuestCannotChangeCreaturesAnimation) {
  std::string wolf = Add("enemy_wolf", ShownAt(*party[0], "chest") + rt::Vec3{0, 0, -2});
  Wait(0.5f);
  auto told = rt::Value::Box(std::vector<std::int32_t>{ViewOf(wolf)->id(), 111});
  party[2]->Do([&] { App::server().SendEvent(CoopEvents::AnimatorState, told, Group::Others); });
  for (int frame = 0; frame < 4; ++frame) {
    Frames();
    for (Player* honest : {party[0], party[1]})
      honest->Do([&] {
        EXPECT_NE(rpg::AnimatorState::GetStateHash(Object(wolf)->object().GetInChildren<rt::Animator>()), 111);
      });
  }
}

TEST_F(ForgedEvents, GuestCannotTakeOverOrMoveAnothersHero) {
  auto id = std::uint8_t(ViewOf(victim)->id()), me = std::uint8_t(ActorOf(*party[2]));
  const std::pair<int, vald::Bytes> events[] = {
      {201, {id, 0}},                                                                     // asks for it
      {202, {id, 0, me, 0, 0, 0}},                                                        // says that it has it
      {200, {0, 0, 0, 9, id, 0, 0, 0, 0, 32, 66, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 64}},   // x = 40
      {200, {0, 0, 0, 9, 3, 0, 0, 0, 0, 192, 127, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 64}},  // x is no number
      {200, {0, 0, 0, 9, id}},
      {249, {}},
  };
  for (auto& [code, bytes] : events)
    Forge([&] { App::server().relay().RaiseEvent(std::uint8_t(code), bytes, rt::net::Group::Others); });
  ExpectNothingChanged();
}

// A hero stands in the location under its id, and takes what has that id along when it leaves.
TEST_F(ForgedEvents, JoiningHeroWithDuplicateIdGetsNewId) {
  const std::string honest = vald::ToJSON(party[1]->hero()), thing = Add("inter_block", ShownAt(*party[0], "box"));
  Wait(0.5f);
  before = Everything();
  Player& twin = Launch();
  for (const std::string& heroID : {victim, std::string("exit"), thing, NewDropOf(*party[1]),
                                    std::string("npc_royal_smith_shop")}) {  // of another place
    SCOPED_TRACE(heroID);
    twin.Do([&] {
      auto hero = vald::FromJSON<gameitem::Hero>(honest);
      hero->ReplaseInstanceID(heroID);
      App::SaveHero(hero.get(), App::CreateSaveProvider(0).get(), false);
    });
    Rejoin(twin);
    UntilPlaying(twin);
    EXPECT_NE(twin.heroID(), heroID);
    twin.Do(&App::LoadMainMenu);
    Until("the player to leave", [&] { return App::coop()->playerCount() == int(party.size()); });
    Wait(1);
    EXPECT_EQ(Everything(), before);
  }
}

// 12,600 events fit into 34 KB. Whatever they are, the others' pictures go on, and little of it stays.
void ForgedEvents::Flood(Player& flooder) {
  using enum TQEventType;
  namespace P = TQEvents;
  const std::string me = flooder.heroID(), wolf = Add("enemy_wolf", ShownAt(*party[0], "chest") + rt::Vec3{0, 0, -2});
  const game::Position there(party[0]->position() + rt::Vec3{0, 0, -3});
  auto item = gameitem::GameItemManager::CreateGameItem("weapon_club");
  const std::tuple<TQEventType, std::string, rt::Value> floods[] = {
      {A2A_Hit, me, Pack(P::HitParams{wolf, game::DamageType::Hit, 0.001f})},
      {A2A_Heal, me, Pack(P::HealParam{0.001f, "item_potion_heal"})},
      {A2A_Dig, me, there},
      {A2A_PowerUpArea, victim, Pack(P::PowerUpAreaParams{game::PowerUpType::Armor, "area", 1, true})},
      {A2A_ItemLoosed, me, Pack(P::ItemLoosedParams{"item_wood", 1})},
      {A2A_Social, me, Pack(P::SocialParam{.itemID = "item_wood"})},
      {A2O_ItemDropped, "", Pack(P::ItemDroppedParams{{}, item, 1, there, there})},
  };
  // The master's games are full of events, so its word counts for more.
  const bool isMaster = &flooder == party[0];
  const int mostHeard = isMaster ? 7000 : 1500, mostLying = isMaster ? 2000 : 250;
  for (auto& [type, receiver, data] : floods) {
    SCOPED_TRACE(rt::EnumName(type));
    ByteStreamBuffer array(16 << 20);
    for (int i = 0; i < 12'600; ++i)
      NetServer::SerializeGameEvent({receiver.empty() ? NewDropOf(flooder) : receiver, type, rt::Value(data)}, array);
    vald::Bytes packed(array.dataSize() + 1000);
    int size = 0;
    ASSERT_TRUE(vald::Zip::CompressInplace(array.data(), packed, size));

    Wait(12);  // what still waits of the last one has been handled, or has been refused
    std::size_t before = BytesInUse();
    const int heardBefore = party[1]->machine().Heard(type);
    int heard = 0, mostAtOnce = 0;
    for (int i = 0; i < 100; ++i) {
      if (i % 40 == 0)
        flooder.Do([&] {
          App::server().relay().RaiseEvent(2, {packed.data(), std::size_t(size)}, rt::net::Group::Others);
        });
      Frames();
      const int now = party[1]->machine().Heard(type) - heardBefore;
      mostAtOnce = std::max(mostAtOnce, now - std::exchange(heard, now));
    }
    std::size_t memory = BytesInUse() - std::min(before, BytesInUse());
    std::cout << fmt::format("{}: {} MB more; {} were handled\n", rt::EnumName(type), memory >> 20, heard);
    EXPECT_GT(heard, 20);
    EXPECT_LE(heard, mostHeard);
    EXPECT_LE(mostAtOnce, type == A2O_ItemDropped ? 100 : 300);
    EXPECT_LT(memory, 64u << 20);
  }
  TakeErrors();
  EXPECT_TRUE(party[0]->isPlaying() && party[1]->isPlaying());
  EXPECT_LE(Drops(), mostLying);
  App::SaveGame();  // without an error
}

TEST_F(ForgedEvents, EventFloodFromGuestIsLimited) {
  Flood(*party[2]);
}

TEST_F(ForgedEvents, EventFloodFromHostIsLimited) {
  Flood(*party[0]);
}

// --- A master who sends what it likes

class HostileHost : public OnlineTest {
 protected:
  static rt::Value Payload(std::initializer_list<rt::Value> values) {
    ByteStreamBuffer out(1 << 20);
    for (const rt::Value& value : values) out.WriteObject(value);
    return rt::Value::Box(out.CloneData());
  }
};

TEST_F(HostileHost, GuestKeepsOwnHeroIfHostSendsBackAnother) {
  Party party = PlayOnline(Yard(), 1);
  App::server().onPlayerConnected.Add(App::coop(), [](int actor) {  // before the true game can come
    auto place = game::Transformation().Clone();
    rt::Value game = Payload({vald::ToJSON(App::game()->firstHero()), vald::ToJSON(*App::game()), place});
    App::server().SendEvent(LoadGame, game, std::vector{actor});
  });
  Player& guest = Join();
  UntilPlaying(guest);
  std::string saved = guest.Do([] { return App::LoadHeroFromSave(0)->instanceID(); });
  EXPECT_EQ(guest.heroID(), saved);
  EXPECT_NE(guest.heroID(), party[0]->heroID());
  TakeErrors();  // the second game is refused
}

TEST_F(HostileHost, HostCannotSendGuestToMenuOrEmptyScene) {
  Party party = PlayOnline(Yard(), 2);
  for (const char* scene : {"empty", "startup", "MainMenu", "intro"}) {
    App::server().SendEvent(LoadScene, scene, Group::Others);
    App::server().SendEvent(LoadLevel, Payload({scene, "", ""}), Group::Others);
    Wait(0.5f);
    EXPECT_TRUE(party[1]->isPlaying()) << scene;
    EXPECT_EQ(party[1]->locationID(), kPlace);
  }
  EXPECT_EQ(TakeErrors().size(), 8u);
  ExpectAllAlike(party);
}

// The relay makes the next player the master of its room. For a game that is over, he is nobody.
TEST_F(HostileHost, PlayerGetsNoHostRightsWhenHostDisconnects) {
  Party party = PlayOnline(Yard(), 3);
  Player &heir = *party[1], &victim = *party[2];
  Give(victim, "item_wood", 9);
  line(0).cut = true;
  Until(
      "the next player to inherit the room", [&] { return heir.Do([] { return App::server().relay().isMaster(); }); },
      60);
  heir.Do([&] {
    auto all = game::PackedRecord::Pack(
        TQEvents::TakeFromBackpackParams{gameitem::Hero::BackpackType::Backpack, "item_wood", 9});
    App::server().SendGameEvent(Group::Others, victim.heroID(), TQEventType::M2P_TakeFromBackpack, std::move(all));
  });
  Wait(1);
  EXPECT_EQ(victim.Has("item_wood"), 9);
}

}  // namespace online_test
