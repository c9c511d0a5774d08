// One evening of four players, from the lobby to a dungeon: in one process, on good and on bad lines, and as four
// processes over sockets on 127.0.0.1. With WHOLE_JOURNEY=1 each goes on until the dungeon is cleared; SEED=n gives
// another evening.

#include <fmt/ranges.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <sstream>
#include <thread>

#include "data/game_item_manager.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/tq_event_names.h"
#include "game/location/markers.h"
#include "online_test.h"
#include "runtime/core/files.h"
#include "runtime/net/sockets.h"
#include "runtime/scene/world.h"
#include "shell/build_settings.h"

namespace online_test {

namespace {

constexpr std::string_view kArchive = "level_random_dungeon";
constexpr std::string_view kShell = "item_shell";  // nothing drops it, so each can be accounted for
constexpr int kSeats = 4;

constexpr std::string_view kPlan = R"(
  "rows": ["#############",
           "#.s...m.....#",
           "#...........#",
           "#...........#",
           "#....@......#",
           "#..........E#",
           "#############"],
  "legend": {"s": {"id": "npc_smith", "item": "inter_villager"}, "m": {"id": "stall", "item": "inter_stall"},
             "E": {"id": "exit", "item": "inter_exit"}})";

constexpr std::string_view kScript = R"(
errand:
  talk npc_smith !
    npc: Four of you, and not one hammer.
    gift item_shell 3
  set errand = given
  open level_camp
  open level_woods
  open level_random_dungeon
  quest npc_smith
    task "Find the hammer": has item_quest_smithhammer
)";

std::vector<std::string> LinesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream in(text);
  for (std::string line; std::getline(in, line);) lines.push_back(line);
  return lines;
}

}  // namespace

// The test is the master, in seat 0. It reaches the others only by orders in words, so they may sit anywhere.
class Journey : public OnlineTest {
 protected:
  Journey() { Place(kPlan, kScript, game::Game::tutorialLocationID); }

  virtual void Seat() = 0;                                           // one more guest, in the main menu
  virtual std::string Tell(int seat, const std::string& order) = 0;  // until it has been carried out

  // --- what any player can be told
  std::string Obey(Player& player, const std::string& order) {
    rt::Peer::Scope scope(player.machine().peer());
    std::string verb = order.substr(0, order.find(' ')), what = order.substr(std::min(verb.size() + 1, order.size()));
    if (verb == "hero") return player.heroID();
    if (verb == "has") return std::to_string(player.Has(what));
    if (verb == "where") return player.onMap() ? "map" : player.isPlaying() ? player.locationID() : "";
    if (verb == "state") return fmt::format("{}", fmt::join(SharedState(), "\n"));
    if (verb == "progress") return Progress();

    if (verb == "join") JoinThroughTheLobby(player, what);
    else if (verb == "follow") player.Follow(what);
    else if (verb == "rest") LetGo(player);
    else if (verb == "talk") player.Talk(what);
    else if (verb == "sell") Sell(player, what);
    else if (verb == "drop") Drop(player, what);
    else if (verb == "pickup") player.PickUpAll(30);
    else if (verb == "arm") Arm(player);
    else if (verb == "leave") AgreeToLeave(player);
    else ADD_FAILURE() << "no such order: " << order;
    return {};
  }

  static std::string Progress() {
    game::GameVariables& variables = *App::game()->gameVariables();
    std::string text =
        variables.GetGlobalQuestVariable("errand") + variables.GetGlobalQuestVariable("smithhammer_found");
    for (std::string_view id : {std::string_view("level_woods"), kArchive})
      text += fmt::format(" {} {}", variables.IsLevelOpen(id), variables.IsLevelCompleted(id));
    return text;
  }

  void JoinThroughTheLobby(Player& player, const std::string& name) {
    App::server().SetPlayerName(name);
    EnterLobby(player);
    player.Until("the room in the list", [&] { return player.Sees("Room/_PasswordLocked"); });
    player.Press("_Coop/Room");
    Type(player, "EnterPassword/_Password", "quill");
    for (const char* button : {"EnterPassword/_ButtonSubmit", "_SelectHeroWindow/New", "Done"}) player.Press(button);
  }

  static void LetGo(Player& player) {
    player.Rest();
    if (App::onUI() == OnUIType::OnShop) player.Tap(ControlType::Cancel);  // a blow beside the stall has opened it
  }

  static void Sell(Player& player, const std::string& itemID) {
    player.Use("stall");
    player.Until("the shop window", [] { return App::onUI() == OnUIType::OnShop; });
    player.Wait(0.5f);  // a player needs this long to read it
    while (!player.Sees(itemID + "/Sell")) player.Tap(ControlType::TabLeft), player.Wait(0.2f);
    player.Press(itemID + "/Sell");
    player.Wait(0.2f);
    if (player.Sees("Confirm")) player.Press("Confirm");
    player.Wait(0.2f);
    player.Tap(ControlType::Cancel);
    player.Until("the shop window to close", [] { return App::onUI() == OnUIType::None; });
  }

  static void Drop(Player& player, const std::string& itemID) {
    TQEvents::SendS2S_DropFromBackpack(player.heroID(), {.type = gameitem::Hero::BackpackType::Backpack,
                                                         .slot = player.hero().backpack().GetSlotIndex(itemID)});
  }

  static void Arm(Player& player) {
    auto club = gameitem::GameItemManager::CreateGameItem("weapon_club");
    App::game()->PutToBackpack(player.heroID(), club, 1);
    App::game()->PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("item_potion_heal"), 20);
    TQEvents::SendS2S_EquipItem(player.heroID(), club->instanceID());
  }

  static void AgreeToLeave(Player& player) {
    player.Use("exit");
    if (player.Sees("_RateUsWindow/Later")) player.Press("_RateUsWindow/Later");
    player.Press("_ButtonExit");
  }

  // --- the master's view
  std::string Ask(int seat, const std::string& order) { return seat ? Tell(seat, order) : Obey(*master, order); }
  int Has(int seat, std::string_view itemID) { return std::stoi(Ask(seat, fmt::format("has {}", itemID))); }

  void UntilAllAre(std::string_view place) {
    for (int seat = 0; seat < kSeats; ++seat)
      Until(
          place, [&] { return Ask(seat, "where") == place; }, kPatience);
  }

  // A new scene brings the master's progress along.
  void Arrive(std::string_view place) {
    UntilAllAre(place);
    for (int seat = 1; seat < kSeats; ++seat) EXPECT_EQ(Ask(seat, "progress"), Ask(0, "progress")) << place;
    Rest(place);
  }

  // What is under way may take its time, but must end the same everywhere.
  void Rest(std::string_view after) {
    SCOPED_TRACE(after);
    for (int seat = 0; seat < kSeats; ++seat) Ask(seat, "rest");
    Wait(1);
    for (int seat = 1; seat < kSeats; ++seat) {
      std::string theirs, ours;
      for (int tries = 0; tries < 16 && (theirs = Ask(seat, "state")) != (ours = Ask(0, "state")); ++tries) Wait(0.5f);
      std::vector<std::string> differing;
      std::ranges::set_symmetric_difference(LinesOf(theirs), LinesOf(ours), std::back_inserter(differing));
      EXPECT_TRUE(differing.empty()) << fmt::format("seat {}:\n{}", seat, fmt::join(differing, "\n"));
    }

    int found = 0;
    for (int seat = 0; seat < kSeats; ++seat) {
      int held = Has(seat, kShell);
      auto known = [&] { return App::coop()->GetPlayer(Ask(seat, "hero"))->GetItemAmount(kShell); };
      for (int tries = 0; tries < 8 && known() != (seat ? held : 0); ++tries)
        Wait(0.25f);  // the news may be on its way
      EXPECT_EQ(known(), seat ? held : 0);
      found += held;
    }
    if (App::game()->onLocation())
      for (auto& [loid, object] : App::game()->location()->objects)
        if (auto* drop = object->behaviorAs<location::Drop>(); drop && drop->dropItem->itemID() == kShell)
          found += drop->dropAmount;
    EXPECT_EQ(found, shells);
  }

  void Gather() {
    for (int seat = 1; seat < kSeats; ++seat) Tell(seat, "follow " + master->heroID());
  }

  // The others come along: standing still, they might wall it in.
  void Lead(int leader, const std::string& order) {
    for (int seat = 0; seat < kSeats; ++seat)
      if (seat != leader) Ask(seat, "follow " + Ask(leader, "hero"));
    Ask(leader, order);
  }

  void Leave() {
    for (int seat = 1; seat < kSeats; ++seat) Lead(seat, "leave");
    master->GoThrough("exit");
    Arrive("map");
  }

  // --- the evening
  static bool whole() { return std::getenv("WHOLE_JOURNEY"); }

  void GoOn() {
    ShareAndTrade();
    DieAndRise();
    Leave();
    Travel();
    if (whole()) ClearTheDungeon();
  }

  void OpenRoom() {
    App::server().SetPlayerName("Ann");
    EnterLobby(*master);
    for (const char* button : {"_ButtonCreateCoopGame", "_CoopSelectSaveWindow/New", "Done", "Next"})
      master->Press(button);
    Type(*master, "CreateGame/_GameName", "Ann's errand");
    Type(*master, "CreateGame/_Password", "quill");
    master->Press("_ButtonCreateGame");
    UntilPlaying(*master);
  }

  void JoinInAFight() {
    for (int seat = 1; seat < kSeats; ++seat) Seat();
    Tell(1, "join Bob"), Tell(2, "join Cy");
    Until(
        "three players to be ready", [] { return App::coop()->playerCount() == 3 && App::coop()->allPlayersReady(); },
        kPatience);
    for (int seat : {0, 1, 2}) Ask(seat, "arm"), Ask(seat, "follow " + master->heroID());

    Tell(3, "join Di");
    auto keepFighting = [&] {
      for (int i = master->Nearest("enemy_wolf").empty() ? 3 : 0; i > 0; --i)
        Add("enemy_wolf", master->PlaceOf("stall") + rt::Vec3{-float(i), 0, -7});
      return App::coop()->playerCount() == kSeats && App::coop()->allPlayersReady();
    };
    Until("the fourth player to join", keepFighting, kPatience);
    UntilAllAre(game::Game::tutorialLocationID);
    Tell(3, "arm");
    Gather();
    master->Fight(30);
    Rest("the fight");
  }

  void ShareAndTrade() {
    Lead(3, "talk npc_smith");
    shells += 3 * kSeats;
    Rest("the talk");
    EXPECT_EQ(Has(3, kShell), 3);

    Lead(3, fmt::format("sell {}", kShell));
    shells -= 1;
    Rest("the sale");

    // All four run for what one gives away, and for more.
    Tell(3, fmt::format("drop {}", kShell));
    for (int i = 0; i < 6; ++i, ++shells)
      App::game()->DropGameItem(gameitem::GameItemManager::CreateGameItem(kShell), 1,
                                game::Position(master->PlaceOf("stall") + rt::Vec3{0, 0, -4}),
                                game::Game::DropType::Chest);
    Gather();
    master->PickUpAll(30);
    Rest("the scramble");
  }

  // What one has found since coming here falls to the ground.
  void DieAndRise() {
    std::string victim = Ask(2, "hero");
    auto gift = TQEvents::PutToBackpackParams::Create(gameitem::Hero::BackpackType::Backpack,
                                                      gameitem::GameItemManager::CreateGameItem(kShell), 5, false);
    TQEvents::SendM2P_PutToBackpack(victim, gift);
    shells += 5;
    TQEvents::SendA2A_Hit("stall", {.target = victim, .damageType = game::DamageType::Hit, .damage = 1e5f});
    Until("the hero to respawn", [&] { return machine().Heard(TQEventType::M2A_Resurrected, victim) > 0; });
    Rest("the death");
    Lead(2, "pickup");  // only he can
    for (auto& hero : App::game()->heroes()) TQEvents::SendM2A_AddExperience(hero->instanceID(), 4500);
    Rest("the spoils");
  }

  void Travel() {
    while (!master->TravelUntilStopped(kArchive)) {
      Wait(5);
      if (master->onMap()) continue;  // a treasure is passed by
      UntilPlaying(*master);
      Arrive(master->locationID());
      Gather();
      master->Listen();
      master->WalkTo("exit", 5);
      master->Fight();
      Leave();
    }
    master->ChooseOnMap(kArchive);
    Arrive(kArchive);
  }

  // Who falls into a chasm rises at the entrance, and sets out again.
  void Reach(const std::string& loid, int lives = 4) {
    try {
      master->Use(loid);
    } catch (const std::runtime_error&) {
      if (master->hero().alive() || lives == 1) throw;
      Wait(5);
      Reach(loid, lives - 1);
    }
  }

  void ClearTheDungeon() {
    auto find = [](auto wanted) {
      auto& objects = App::game()->location()->objects;
      return std::ranges::find_if(objects, [&](auto& entry) { return wanted(entry.first); })->first;
    };
    std::string chest = find([](const std::string& loid) { return loid.ends_with(":key"); });
    for (const std::string& goal : {chest, master->Nearest("inter_archive_door"), std::string("hammer_chest")}) {
      Gather();
      Reach(goal);
      master->PickUpAll(4);
      master->Fight();
      Rest(goal);
    }
    for (int seat = 0; seat < kSeats; ++seat) EXPECT_EQ(Has(seat, "item_quest_smithhammer"), 1);
    Leave();
    EXPECT_TRUE(App::game()->gameVariables()->IsLevelCompleted(kArchive));
  }

  static constexpr float kPatience = 300;
  Player* master = nullptr;
  int shells = 0;  // in the world
};

class JourneyInMemory : public Journey, public testing::WithParamInterface<bool> {
 protected:
  void Seat() override {
    Plug(party.emplace_back(&Launch())->machine());
    if (GetParam()) MakeLinesBad(party.size());
  }
  std::string Tell(int seat, const std::string& order) override { return Obey(*party.at(std::size_t(seat)), order); }

  Party party;
};

TEST_P(JourneyInMemory, GameStateMatchesForAllFourPlayers) {
  if (const char* other = std::getenv("SEED")) seed = std::uint32_t(std::atoi(other));
  if (!GetParam() && !whole()) GTEST_SKIP() << "the bad lines go the same way";
  Seat();
  master = party[0];
  OpenRoom();
  JoinInAFight();
  GoOn();
}
INSTANTIATE_TEST_SUITE_P(, JourneyInMemory, testing::Bool(),
                         [](auto& it) { return it.param ? "OnBadLines" : "OnGoodLines"; });

// A guest finds its orders in a file, and answers by another.
class JourneyOverSockets : public Journey {
 protected:
  // Its time passes at most three times as fast as the sockets'.
  Player& Begin(const std::string& relay) {
    Player& player = Launch();
    BuildSettings::Set("server", relay);
    rt::World::current().RegisterStep(rt::World::Stage::Draw,
                                      [] { std::this_thread::sleep_for(std::chrono::milliseconds(10)); });
    return player;
  }

  void Seat() override {
    std::string command = fmt::format(
        "GUEST_RELAY={} GUEST_POST='{}' /proc/{}/exe --gtest_also_run_disabled_tests "
        "--gtest_filter=JourneyOverSockets.DISABLED_Guest >&2",
        address, PostOf(int(guests.size()) + 1), getpid());
    guests.emplace_back(popen(command.c_str(), "r"), &pclose);
  }

  std::string Tell(int seat, const std::string& order) override {
    rt::WriteFile(PostOf(seat) + ".order", order);
    return Await(PostOf(seat) + ".answer");
  }

  std::string PostOf(int seat) { return fmt::format("{}/guest{}", machine().folder(), seat); }

  std::string Await(const std::string& file) {
    Until(
        file, [&] { return rt::IsFile(file); }, kPatience);
    std::string text = rt::ReadFile(file);
    std::filesystem::remove(file);
    return text;
  }

  std::string address;
  std::vector<std::unique_ptr<FILE, int (*)(FILE*)>> guests;
};

// Not a test of its own: the next one starts it three times.
TEST_F(JourneyOverSockets, DISABLED_Guest) {
  const char *relay = std::getenv("GUEST_RELAY"), *post = std::getenv("GUEST_POST");
  if (!relay || !post) GTEST_SKIP();
  seed = std::uint32_t(getpid());
  Player& player = Begin(relay);
  for (std::string order; (order = Await(fmt::format("{}.order", post))) != "end";)
    rt::WriteFile(fmt::format("{}.answer", post), Obey(player, order));
}

TEST_F(JourneyOverSockets, GameStateMatchesForAllFourPlayers) {
  master = &Begin({});
  auto relay = rt::net::Sockets().StartRelay({"127.0.0.1", 0}, {BuildSettings::Get("relayApplicationID")});
  address = fmt::format("127.0.0.1:{}", relay->port());
  BuildSettings::Set("server", address);
  EXPECT_NO_THROW({  // the guests are sent home in any case
    OpenRoom();
    JoinInAFight();
    whole() ? GoOn() : Leave();
  });
  for (int seat = 1; seat < kSeats; ++seat) rt::WriteFile(PostOf(seat) + ".order", "end");
  for (auto& guest : guests) EXPECT_EQ(pclose(guest.release()), 0);
}

}  // namespace online_test
