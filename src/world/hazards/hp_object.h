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

// What can be smashed: a barrel, a tree. The model keeps its health; this shows it. Its bar appears at the first blow.
class HPObject : public GameItemObject {
  RT_CLASS(HPObject, GameItemObject)
 public:
  rt::Actions _DamageActions, _DestroyActions;
  bool _ShowHealthbar = false;

  const gameitem::HP* hp() const;  // none for an item of another kind

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;
  virtual void OnDead(const ev::S2S_Dead& e);
  void Spawn(const std::string& itemID, float probability) const;  // in its place, if this is the master

 private:
  void OnDamaged(const ev::S2S_Damaged& e);
  void ShowHealth();
};

// May leave something behind.
class HPSpawnOnDead : public HPObject {
  RT_CLASS(HPSpawnOnDead, HPObject)
 public:
  static constexpr char FORCE_SPAWN_EVENT[] = "notSpawn";

  std::string _SpawnGameItemID;
  float _Probability = 1;
  bool _DoNotSpawn = false;  // until that event comes

  void UI_ForceSpawn();

 private:
  void OnGameEvent(const game::IEvent& e) override;
  void OnDead(const ev::S2S_Dead& e) override;
};

// May let out who lay in it; in the tutorial not before the first hero can stand up to that.
class Grave : public HPObject {
  RT_CLASS(Grave, HPObject)
 public:
  std::string _GameItemID;
  float _Probability = 1;

 private:
  void OnDead(const ev::S2S_Dead& e) override;
};

}  // namespace rpg::gameobject
