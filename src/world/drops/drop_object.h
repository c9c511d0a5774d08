#pragma once

#include "stage/game_item_object.h"

class AutoEffect;
namespace rt {
class Renderer;
class SphereCollider;
class Text;
}  // namespace rt

namespace rpg::gameobject {

// An item that lies on the ground until a hero picks it up.
class DropObject : public GameItemObject {
  RT_CLASS(DropObject, GameItemObject)
 public:
  std::string _DropItemID;
  bool _ShowPickedItem = false;
  rt::Ref<rt::Renderer> _IconRenderer;
  rt::Ref<AutoEffect> _PickEffect;
  rt::Ref<rt::SphereCollider> _PickTrigger;
  rt::Ref<rt::Text> _AmountText;  // shown for a stack of two or more
  rt::Ref<rt::Transform> _UIPoint;

  const std::string& dropItemID() const { return _DropItemID; }
  bool showPickedItem() const { return _ShowPickedItem; }

  bool pickable() const { return m_pickable; }
  void SetPickable(bool pickable);
  void SetDrop(const gameitem::GameItem* item, int amount);

  void OnUpdate() override;

 protected:
  void Init() override;

 private:
  template <class Picked>
  void OnItemPicked(const Picked& e);
  void WatchThrower();

  bool m_pickable = false;
};

// The scene object of a resource item. Adds nothing to its base.
class ResourceObject : public GameItemObject {
  RT_CLASS(ResourceObject, GameItemObject)
};

}  // namespace rpg::gameobject
