#pragma once

#include "runtime/scene/component.h"

namespace rpg {

class GameplayBase;
namespace gameitem {
class GameItem;
}

// The base of components that need the level's controller, and may be created before it. If a derived class is an
// IUpdatable, the controller updates it while it is enabled. Overrides of callbacks must call the ones here.
class GameplayObject : public rt::Component {
  RT_CLASS(GameplayObject, rt::Component)
 public:
  void SetGameplay(GameplayBase& gameplay);                    // only the first call counts
  GameplayBase* gameplay() const { return m_gameplay.get(); }  // null until then
  // the item of the GameItemObject on the same object; may be null
  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }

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
