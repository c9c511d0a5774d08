#pragma once

#include "runtime/scene/component.h"

namespace rpg {

class GameplayBase;
namespace gameitem {
class GameItem;
}

// The base of components that need the in-level controller, and may be made before it. One that is an IUpdatable is
// stepped by it while it is enabled. An override of a callback calls the one here.
class GameplayObject : public rt::Component {
  RT_CLASS(GameplayObject, rt::Component)
 public:
  void SetGameplay(GameplayBase& gameplay);                                           // the first call counts
  GameplayBase* gameplay() const { return m_gameplay.get(); }                         // none until then
  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }  // of a GameItemObject beside it

  void OnCreate() override;
  void OnEnable() override { AddUpdatable(); }
  void OnDisable() override { RemoveUpdatable(); }

 protected:
  virtual void OnSetGameplay() = 0;
  void AddUpdatable();
  void RemoveUpdatable();

 private:
  rt::Ref<GameplayBase> m_gameplay;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
};

}  // namespace rpg
