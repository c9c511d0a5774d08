#pragma once

#include "runtime/scene/component.h"
#include "stage/lights/simple_light_manager.h"

namespace rt {
class Canvas;
class Rect;
}  // namespace rt

namespace rpg {

// A component that is updated together with the level, and so not during a pause.
class IUpdatable {
 public:
  virtual void OnUpdate(float dt) = 0;

 protected:
  ~IUpdatable() = default;
};

// The part of the level's controller (Gameplay) that the objects in a level need: the lights, the canvas for their
// signs, and a queue for actions that have to wait until both exist.
class GameplayBase : public rt::Component {
  RT_CLASS(GameplayBase, rt::Component)
 public:
  // Runs `action` in the controller's next frame outside a pause: a level's objects are created before their
  // controller. Drops the action if `gaObject` is destroyed before that.
  using Action = std::function<void(GameplayBase& gameplay)>;
  static void PerformGameAction(rt::Component* gaObject, Action action);
  static void Clean();  // drops the actions that still wait

  // Moves a sign onto the world's canvas, where it keeps its place, and adds `order` to the order of the sign's own
  // canvas, if it has one. False if `ui` is null or the controller hasn't started yet.
  bool InitWorldUI(rt::Rect* ui, int order = 0);

  SimpleLightManager& lightManager() { return m_lightManager; }

  void AddUpdatable(IUpdatable* updatable);  // which must be a component
  void RemoveUpdatable(IUpdatable* updatable);

 protected:
  void SetWorldCanvas(rt::Canvas& worldCanvas);
  void ProcessGameActions();         // actions that are added meanwhile wait for the next call
  void ProcessUpdatables(float dt);  // updates the newest first

 private:
  SimpleLightManager m_lightManager;
  rt::Ref<rt::Canvas> m_worldCanvas;
  std::vector<rt::Ref<IUpdatable>> m_updatables, m_updating;
};

}  // namespace rpg
