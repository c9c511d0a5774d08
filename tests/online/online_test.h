#pragma once

#include "game/events/all_events.h"
#include "game/game.h"
#include "game/location/location.h"
#include "kit/play_test.h"
#include "kit/shared_state.h"
#include "net/coop.h"
#include "net/net_server.h"
#include "runtime/net/view.h"
#include "stage/game_item_object.h"

namespace online_test {

using namespace rpg;
using game::TQEventType;
namespace TQEvents = game::TQEvents;
using gameobject::GameItemObject;
using kit::Hands, kit::Player, kit::SharedState;
using Party = std::vector<Player*>;

constexpr std::string_view kRoom = "room";  // in which the players of PlayOnline meet

// A line into the room, with nobody's hero behind it.
struct Stranger {
  Player& player;

  void Enter() const;
  void Leave() const;
  int ActorID() const;  // 0: out of the room
  void Say(CoopEvents code, const rt::Value& value) const;
  std::vector<CoopEvents> Heard() const;  // since the last call
};

// The test's own code runs as the master.
class OnlineTest : public kit::PlayTest {
 protected:
  OnlineTest();  // adds the effect "Effects/Hero/still", which never ends by itself

  // 11 by 7 cells; a chest, a lever and a smith along the north wall, and a box to carry.
  std::string Yard(std::string_view script = {});
  static constexpr std::string_view kCave = "level_cave";
  std::string Cave();
  std::string EngineYard();  // with a "train" on its line

  void UntilPlaying(Player& player);
  Stranger Come();                         // one more, into the room
  void MakeLinesBad(std::size_t players);  // 150 ms from peer to peer, jitter, and 5 % loss

  void EnterLobby(Player& player);  // of the local network, from the main menu
  static void Type(Player& player, std::string_view path, std::string_view text);

  void ExpectAllAlike(const Party& party);

  static GameItemObject* Object(std::string_view loid) { return GameItemObject::GetByLOID(loid); }
  static rt::net::View* ViewOf(std::string_view loid);
  static rt::Vec3 ShownAt(Player& viewer, const std::string& loid);
  static std::string Add(std::string_view itemID, rt::Vec3 place);  // to the location; gives its loid
  static void Give(Player& player, std::string_view itemID, int amount, int slot = -1);
  static int Drops();                            // that lie about
  static std::string NewDropOf(Player& player);  // a loid, like the player's own game chooses them
  static int ActorOf(Player& player);
  static int CoopIDOf(Player& player);
};

}  // namespace online_test
