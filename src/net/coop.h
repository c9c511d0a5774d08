#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/core/signal.h"

namespace rpg {

class ICoopObject;
class NetServer;
namespace gameitem {
class Hero;
}

// An online game. To be written: only what others call is here, and it answers as for a player who is alone.
class Coop {
 public:
  struct Player {
    int coopID = 0;   // 0 to 3
    int actorID = 0;  // at the relay
    std::string name;
    bool agreedToExit = false;
    int health() const { return 0; }  // as its peer reports them
    int maxHealth() const { return 0; }
    int GetItemAmount(std::string_view /*itemID*/) const { return 0; }
  };
  using IPlayer = Player;

  rt::Signal<const IPlayer&> onPlayerReady;

  void Init(NetServer& /*server*/, std::shared_ptr<gameitem::Hero> /*hero*/) {}
  void Destroy() {}
  void InitEvents() {}  // again after every clean-up of the bus
  void ManualUpdate() {}
  void SendChangedHeroParams() {}

  const IPlayer& player() const { return m_player; }
  std::vector<const IPlayer*> players() const { return {&m_player}; }
  void AgreeToExit(bool agree) { m_player.agreedToExit = agree; }
  void SendRestart() {}
  const IPlayer* GetPlayer(std::string_view /*heroID*/) const { return nullptr; }
  void TransferOwnership(std::string_view /*loid*/, std::string_view /*heroID*/) {}
  void InitGameItemObject(ICoopObject& /*gio*/) {}
  void DeinitGameItemObject(ICoopObject& /*gio*/) {}

  // A change of scene, in its order
  void OnLoadLevel(std::string_view /*locationID*/, std::string_view /*enterID*/) {}
  void OnLoadScene(std::string_view /*sceneName*/) {}
  void ClearLocationData() {}
  void OnLocationLoaded() {}
  void OnReadyToPlay() {}
  bool allPlayersReady() const { return true; }
  bool masterReady() const { return true; }

 private:
  Player m_player;
};

}  // namespace rpg
