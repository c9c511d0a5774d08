#pragma once

#include "runtime/scene/actions.h"
#include "stage/game_item_object.h"

namespace rpg::ev {
struct S2S_Damaged;
struct S2S_Dead;
}  // namespace rpg::ev

namespace rpg::gameitem {
class HP;
}

namespace rpg::gameobject {

// Something that can be smashed: a barrel, a tree. The model holds its health; this shows it. The health bar appears at
// the first hit.
class HPObject : public GameItemObject {
  RT_CLASS(HPObject, GameItemObject)
 public:
  rt::Actions _DamageActions, _DestroyActions;
  bool _ShowHealthbar = false;

  const gameitem::HP* hp() const;  // null for an item of another type

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  virtual void OnDead(const ev::S2S_Dead& e);
  void Spawn(const std::string& itemID, float probability) const;  // at this object's position; only on the master

 private:
  void OnDamaged(const ev::S2S_Damaged& e);
  void ShowHealth();
};

// May spawn an item when it is destroyed.
class HPSpawnOnDead : public HPObject {
  RT_CLASS(HPSpawnOnDead, HPObject)
 public:
  static constexpr char FORCE_SPAWN_EVENT[] = "notSpawn";

  std::string _SpawnGameItemID;
  float _Probability = 1;
  bool _DoNotSpawn = false;  // no spawn until FORCE_SPAWN_EVENT arrives

  void UI_ForceSpawn();

 private:
  void OnGameEvent(const game::IEvent& e) override;
  void OnDead(const ev::S2S_Dead& e) override;
};

// May release a creature when it is destroyed. In the tutorial it doesn't before the first hero has reached level 3.
class Grave : public HPObject {
  RT_CLASS(Grave, HPObject)
 public:
  std::string _GameItemID;
  float _Probability = 1;

 private:
  void OnDead(const ev::S2S_Dead& e) override;
};

}  // namespace rpg::gameobject
