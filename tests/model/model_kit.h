#pragma once

#include "data/game_item_manager.h"
#include "game/game.h"
#include "game/location/location.h"
#include "game/storage/interfaces.h"
#include "kit/kit.h"
#include "kit/party.h"

namespace model_test {

using namespace rpg::game;
using rpg::gameitem::GameItem;
using rpg::gameitem::Hero;
using Lines = std::vector<std::string>;

constexpr auto kMain = Hero::BackpackType::Backpack, kChest = Hero::BackpackType::CampChest;

inline std::shared_ptr<GameItem> Make(std::string_view itemID) {
  return rpg::gameitem::GameItemManager::CreateGameItem(itemID);
}

// A game on "level_camp", with small tables (model_kit.cpp has them, and the location). Each peer plays one hero:
// "ann" the master, then "bob" and "cat". What a test does and asks happens on the peer that it has last switched to.
class ModelTest : public testing::Test {
 protected:
  explicit ModelTest(int peers = 1, GameMode mode = GameMode::Single);
  ~ModelTest() override;

  void On(int peer);
  void OnEach(const std::function<void()>& action);

  // --- of the current peer
  Game& game() { return *here().game; }
  Hero& hero(std::string_view heroID = "ann") { return *game().GetHero(heroID); }
  rpg::location::Location& location() { return *game().location(); }
  IDataProviderExt& saves() { return *here().saves; }
  Position PlaceOf(std::string_view loid) { return game().GetHeroTransform(loid)->position; }
  std::string Carried(std::string_view heroID = "ann", Hero::BackpackType type = kMain);  // "wood*3 weapon_club"
  std::string Ground();                                                                   // the drops, written so too
  Lines DropLoids();

  // Lets all events run their course. Gives those that this peer has sent since the last call, and that begin with one
  // of the `starts`.
  Lines Sent(std::initializer_list<std::string_view> starts = {""});
  void Settle() { party.Settle(); }
  void Wait(float seconds);
  Lines TakeLog();

  std::shared_ptr<Hero> NewHero(std::string heroID);  // with a stick for its first weapon
  std::shared_ptr<GameItem> Give(std::string_view itemID, int amount = 1, int slot = Hero::kAnySlot);  // to its hero
  void Hit(std::string_view attacker, std::string target, float damage);  // with poison, which no armour stops
  void Travel(std::string locationID, std::string enterID = {});          // as the application does
  void SaveAndRestart();                                                  // a new model, of nothing but the saved texts
  void Start(std::shared_ptr<Game> game);                                 // takes the place of this peer's model

  kit::CapturedLog log;
  kit::Party party;
  rpg::GlobalParams::Game rules;  // the three difficulties
  Lines takenToHand;              // "ann box"
  bool besieged = false;
  std::shared_ptr<IDataProviderExt> quests;  // the content's graphs, by id

 private:
  class Scene;
  struct Device {
    std::shared_ptr<IDataProviderExt> saves;
    std::shared_ptr<Game> game;
    std::shared_ptr<Scene> scene;
  };
  Device& here() { return m_devices[m_current]; }
  void StartDevice();

  GameMode m_mode;
  std::vector<Device> m_devices;
  int m_current = 0;
  std::optional<rt::Peer::Scope> m_scope;
};

struct CoopTest : ModelTest {
  explicit CoopTest(int peers = 2) : ModelTest(peers, GameMode::Coop) {}
};

struct CouchTest : ModelTest {
  CouchTest();  // "ann" and "bob" on one device
};

}  // namespace model_test
