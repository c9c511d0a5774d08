#pragma once

#include <ctime>

#include "data/equipment.h"
#include "data/game_item_manager.h"
#include "foundation/record_json.h"
#include "game/identifiers.h"
#include "online_test.h"

namespace online_test {

using enum CoopEvents;
using enum TQEventType;
using Group = NetServer::ReceiverGroup;
using Bag = gameitem::Hero::BackpackType;
namespace P = TQEvents;

// Strangers who speak the game's own messages, well formed, and want to take something or to end the game for others.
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
    ByteStreamBuffer joined(NetServer::kMaxEventSize);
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

}  // namespace online_test
