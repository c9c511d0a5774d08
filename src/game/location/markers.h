#pragma once

#include "game/location/behavior.h"

namespace rpg::ev {
struct M2M_Spawned;
struct S2S_Dead;
}  // namespace rpg::ev

// Behaviours of objects without data of their own: drops, named places and spawn points.
namespace rpg::location {

// An item that lies on the ground.
class Drop final : public Behavior {
  RPG_BEHAVIOR(Drop, Behavior, Drop)
 public:
  std::shared_ptr<gameitem::GameItem> dropItem;
  int dropAmount = 0;
  bool showPickedItem = false;
  // The hero who was given it but had no room, or who lost it in dying. When the party leaves a road for good, he gets
  // back what still lies there. Online, nobody else can pick it up while he plays, and only the host while he is away.
  std::string meantFor;
  std::string thrownBy;     // the hero who has thrown it out, until he has walked away from it
  std::string formerGuest;  // in saves of earlier versions: the hero of the guest who has dropped it

  void SetDrop(std::shared_ptr<gameitem::GameItem> item, int amount, bool showPicked);
  bool needSave() const override { return dropItem && dropAmount > 0; }

 private:
  void BeforeWrite();
  void AfterRead();

  std::shared_ptr<gameitem::GameItem> m_storedItem;
  std::string m_storedItemID;
  int m_storedAmount = 0;  // the amount minus 1: so the usual amount isn't saved at all
};

// A named place.
class Dummy final : public Behavior {
  RPG_BEHAVIOR(Dummy, Behavior, Dummy)
 public:
  bool needSave() const override { return false; }
};

// A spawn point. Requests a creature, and remembers it until it dies or is deleted.
class Spawn final : public Behavior {
  RPG_BEHAVIOR(Spawn, Behavior, Spawn)
 public:
  enum class SpawnType { Level, Special };
  RT_NESTED_ENUM(SpawnType, Level, Special)

  std::string spawnID;
  SpawnType spawnType = SpawnType::Level;
  bool spawned = false;
  std::string spawnedLOID;  // known once M2M_Spawned has arrived

  // Requests a creature. The caller must check that the spawn point is free.
  void DoSpawn(int heroLevel) { DoSpawn(heroLevel, position()); }
  void DoSpawn(int heroLevel, game::Position position);

  void OnObjectGone(std::string_view loid) override;
  bool changed() const override { return spawned || !spawnedLOID.empty(); }
  bool needSave() const override { return Behavior::needSave() || !spawnID.empty() || spawnType != SpawnType::Level; }

 private:
  void OnInit(ILocationObjectParams* params) override;
  void OnSpawned(const ev::M2M_Spawned& e);
  void OnDead(const ev::S2S_Dead& e);
};

}  // namespace rpg::location
