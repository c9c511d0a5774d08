#pragma once

#include "runtime/scene/component.h"
#include "stage/lights/simple_light_manager.h"

namespace rt {
class Canvas;
class Rect;
}  // namespace rt

namespace rpg {

// What is stepped with the level, and so not in a pause.
class IUpdatable {
 public:
  virtual void OnUpdate(float dt) = 0;

 protected:
  ~IUpdatable() = default;
};

// As much of the in-level controller (Gameplay) as the things in a level need: the lights, the canvas for their signs,
// and a moment at which both are there.
class GameplayBase : public rt::Component {
  RT_CLASS(GameplayBase, rt::Component)
 public:
  // A level's objects are made before its controller. What needs that waits for its start, or for its next frame
  // outside a pause, and is dropped when the owner ends before.
  using Action = std::function<void(GameplayBase& gameplay)>;
  static void PerformGameAction(rt::Component* gaObject, Action action);
  static void Clean();  // forgets the actions that wait

  // Moves a sign onto the world's canvas, keeping its place, and adds `order` to that of its own canvas if it has one.
  // False for none, and before the controller has started.
  bool InitWorldUI(rt::Rect* ui, int order = 0);

  SimpleLightManager& lightManager() { return m_lightManager; }

  void AddUpdatable(IUpdatable* updatable);  // a component
  void RemoveUpdatable(IUpdatable* updatable);

 protected:
  void SetWorldCanvas(rt::Canvas& worldCanvas);
  void ProcessGameActions();         // what they queue waits for the next call
  void ProcessUpdatables(float dt);  // the newest first

 private:
  SimpleLightManager m_lightManager;
  rt::Ref<rt::Canvas> m_worldCanvas;
  std::vector<rt::Ref<IUpdatable>> m_updatables, m_walked;
};

}  // namespace rpg
