#pragma once

#include "data/game_item.h"
#include "net/coop_object.h"
#include "runtime/scene/scene_object.h"
#include "stage/targets/scene_target.h"

namespace rpg::ev {
struct M2A_Activate;
struct M2A_Transform;
}  // namespace rpg::ev

namespace rt {
class Rect;
}

namespace rpg::game {
class IEvent;
}

namespace rpg::location {
class Behavior;
class Location;
}  // namespace rpg::location

namespace rpg::gameobject {

// The root of whatever stands for a location object in the scene: a hero, a creature, a chest. It reads its location
// object and hears the events addressed to its loid. All that it writes into the model is its own place.
//
//   created -> [SetLOID] -> InitGameItemObject -> Init, once bound and active -> events ... -> OnDestruction
//
// One that is placed in a scene has its loid from a SceneUID beside it:
//   {"rpg.gameobject.GameItemObject": {"_ItemID": "inter_chest"}, "rpg.SceneUID": {"m_sceneUID": "chest1"}}
class GameItemObject : public rt::Component, public gameitem::IGameItemObject, public ICoopObject {
  RT_CLASS(GameItemObject, rt::Component)
 public:
  std::string _ItemID;

  // --- all of this scene, by loid
  static GameItemObject* GetByLOID(std::string_view loid);
  template <class T>
  static T* GetByLOID(std::string_view loid) {
    return dynamic_cast<T*>(GetByLOID(loid));
  }
  static void EnumAllGIOs(const std::function<void(GameItemObject&)>& callback);  // which binds and ends none
  static void Clear();

  // --- binding
  // Without an item it takes that of its location object. When the current location has no such loid it stays unbound,
  // and may be tried again. An error line for one that is bound, or has another loid.
  void InitGameItemObject(std::shared_ptr<gameitem::GameItem> gameItem, std::string_view loid) override;
  void SetLOID(std::string_view loid) override;  // ahead of the binding, once
  void SetGameItem(std::shared_ptr<gameitem::GameItem> gameItem) { m_gameItem = std::move(gameItem); }

  const std::string& itemID() const { return _ItemID; }
  const std::string& loid() const final;
  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  bool initialized() const { return m_locationObject != nullptr; }

  // None until it is bound. From then on they can be read for as long as it lives, also when the model has let them go.
  const location::LocationObject* locationObject() const final { return m_locationObject.get(); }
  location::Behavior* behavior() const { return m_behavior.get(); }
  const SceneTarget& sceneTarget() const { return m_sceneTarget; }  // unset for what can't be hit

  void UpdatePosition() final;  // after a move: tells the location, and takes the sign along
  void ShowUI(bool show);       // an inactive object's sign waits for its activation

  rt::SceneObject& sceneObject() const final { return object(); }
  void OnEnable() final { OnActivated(); }
  void OnDisable() final { OnDeactivated(); }
  void OnDestroy() final { OnDestruction(); }

 protected:
  // An override calls the one of its base.
  virtual void OnActivated();
  virtual void OnDeactivated();
  virtual void OnDestruction();
  virtual void OnGameEvent(const game::IEvent& e);  // see GameEvents::Dispatch
  virtual void Init() {}

  bool isMaster() const { return m_isMaster; }  // when it was bound

  // --- its sign in the world: a health bar, a prompt. It goes when the object does.
  rt::Rect* ui() const { return m_ui.get(); }
  void AttachUI(rt::SceneObject* sign, rt::Transform* anchor, int order);  // the next three in one; nothing for none
  void SetUI(rt::Rect* ui);
  void InitWorldUI(rt::Rect* ui, int order);  // onto the world's canvas, once the level runs; greater orders lie on top
  void UpdateUIPosition();
  rt::Ref<rt::Transform> uiPoint;  // where the sign stands; none: at the object

 private:
  void Initialize();
  void TakePlace();
  void InitOnce();
  void OnTransform(const ev::M2A_Transform& e);
  void OnActivate(const ev::M2A_Activate& e);

  mutable std::string m_loid;
  std::shared_ptr<gameitem::GameItem> m_gameItem;
  rt::Ref<location::Location> m_location;
  std::shared_ptr<const location::LocationObject> m_locationObject;
  std::shared_ptr<location::Behavior> m_behavior;
  SceneTarget m_sceneTarget;
  bool m_isMaster = false, m_initCalled = false;

  rt::Ref<rt::Rect> m_ui;
  bool m_uiShown = false;
};

}  // namespace rpg::gameobject
