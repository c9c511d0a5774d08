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

// The component at the root of everything that represents a location object in the scene: a hero, a creature, a chest.
// It reads its location object, and receives the events for its loid. All that it changes in the model is its own
// position.
//
//   created -> [SetLOID] -> InitGameItemObject -> Init, once bound and active -> events ... -> OnDestruction
//
// An object that is placed in a scene has its loid from a SceneUID beside this component:
//   {"rpg.gameobject.GameItemObject": {"_ItemID": "inter_chest"}, "rpg.SceneUID": {"m_sceneUID": "chest1"}}
class GameItemObject : public rt::Component, public gameitem::IGameItemObject, public ICoopObject {
  RT_CLASS(GameItemObject, rt::Component)
 public:
  std::string _ItemID;

  // --- all objects of this scene, by loid
  static GameItemObject* GetByLOID(std::string_view loid);
  template <class T>
  static T* GetByLOID(std::string_view loid) {
    return dynamic_cast<T*>(GetByLOID(loid));
  }
  // `callback` may neither bind nor destroy a GameItemObject.
  static void EnumAllGIOs(const std::function<void(GameItemObject&)>& callback);
  static void Clear();

  // --- binding
  // Binds it to the location object with this loid. Without an item, it takes the location object's. If the current
  // location has no such loid, it stays unbound, and this may be called again. If it is bound already or has another
  // loid, this only logs an error.
  void InitGameItemObject(std::shared_ptr<gameitem::GameItem> gameItem, std::string_view loid) override;
  void SetLOID(std::string_view loid) override;  // before the binding, at most once
  void SetGameItem(std::shared_ptr<gameitem::GameItem> gameItem) { m_gameItem = std::move(gameItem); }

  const std::string& itemID() const { return _ItemID; }
  const std::string& loid() const final;
  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  bool initialized() const { return m_locationObject != nullptr; }

  // Null until this component is bound. From then on the location object and its behaviour stay valid as long as this
  // component lives, even if the model has removed them.
  const location::LocationObject* locationObject() const final { return m_locationObject.get(); }
  location::Behavior* behavior() const { return m_behavior.get(); }
  const SceneTarget& sceneTarget() const { return m_sceneTarget; }  // unset if the object can't be hit

  virtual bool IsWalkingTowards(rt::Vec3) const { return false; }  // see Hero
  // Whether a cloud of ink covers the object in the frame in which it appears or disappears.
  virtual bool hasInkCloud() const { return false; }
  void Activate(bool active) final;

  void UpdatePosition() final;  // call it after moving the object: updates the location object, and moves the sign
  void ShowUI(bool show);       // an inactive object's sign appears only when the object is activated

  rt::SceneObject& sceneObject() const final { return object(); }
  void OnEnable() final { OnActivated(); }
  void OnDisable() final { OnDeactivated(); }
  void OnDestroy() final { OnDestruction(); }

 protected:
  // An override must call its base's.
  virtual void OnActivated();
  virtual void OnDeactivated();
  virtual void OnDestruction();
  virtual void OnGameEvent(const game::IEvent& e);  // see GameEvents::Dispatch
  virtual void Init() {}

  bool isMaster() const { return m_isMaster; }  // whether this peer was the master when the object was bound

  // --- its sign in the world: a health bar, a prompt. It is destroyed with the object.
  rt::Rect* ui() const { return m_ui.get(); }
  // Does all that the next three do, and nothing if `sign` is null.
  void AttachUI(rt::SceneObject* sign, rt::Transform* anchor, int order);
  void SetUI(rt::Rect* ui);
  // Moves `ui` onto the world's canvas, once the level runs. Greater orders lie on top.
  void InitWorldUI(rt::Rect* ui, int order);
  void UpdateUIPosition();
  rt::Ref<rt::Transform> uiPoint;  // where the sign stands; null: at the object

 private:
  void Initialize();
  void ApplyModelTransform();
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
