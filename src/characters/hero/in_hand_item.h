#pragma once

#include "data/game_item.h"
#include "runtime/scene/scene_object.h"

namespace rt {
class Renderer;
}

// Models of things that a hero has taken out of the backpack to place them. Their templates are named
// "InHandItems/inhand_" and the item id of the placed thing.
namespace rpg::gameobject {

// A trigger of the thing's size, at the place where it would stand. Its colour shows whether there is room.
class LocObjPlaceChecker : public rt::Component {
  RT_CLASS(LocObjPlaceChecker, rt::Component)
 public:
  std::vector<rt::Ref<rt::Renderer>> _Indicators;
  rt::Color _AllowedPlaceColor, _ProhibitedPlaceColor;

  bool CanPlaceHere() const;
  void UpdateAllowance() { SetAllowed(CanPlaceHere()); }

  void OnCreate() override { SetAllowed(true); }
  void OnUpdate() override { UpdateAllowance(); }
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 private:
  void SetAllowed(bool allowed);

  // Solid colliders inside. CanPlaceHere removes those that were destroyed, since they cause no exit event.
  mutable std::vector<rt::Ref<rt::Collider>> m_colliders;
  bool m_allowed = false;
};

class InHandItem : public rt::Component {
  RT_CLASS(InHandItem, rt::Component)
 public:
  const std::shared_ptr<gameitem::GameItem>& gameItem() const { return m_gameItem; }
  void SetGameItem(std::shared_ptr<gameitem::GameItem> gameItem) { m_gameItem = std::move(gameItem); }

 private:
  std::shared_ptr<gameitem::GameItem> m_gameItem;
};

// An item in the hand with a placement preview on the ground ahead of the hero.
class InHandItem_LocObj : public InHandItem {
  RT_CLASS(InHandItem_LocObj, InHandItem)
 public:
  rt::Ref<LocObjPlaceChecker> _PlaceChecker;
  rt::Ref<rt::Transform> _ZoneVisualizer;  // may be missing
  float _DistanceFromHero = 0;
  bool _AllowRotation = false;
  std::string _PlaceEffect;  // resource path; may be empty

  rt::Vec3 placePos, lastAllowedPlacePos;
  rt::Quat placeRot, lastAllowedPlaceRot;
  bool hasAllowedPlace = false;

  const std::string& placeEffect() const { return _PlaceEffect; }
  bool CanPlaceHere() const { return _PlaceChecker->CanPlaceHere(); }
  void SetHeroTransform(rt::Vec3 position, rt::Vec3 forward);  // every frame
  void UpdatePlaceAllowance();

  void OnCreate() override;
  void OnFixedUpdate() override { m_placeChecked = m_placeSet; }
  void OnUpdate() override { UpdatePlaceAllowance(); }
  void OnDestroy() override;

 private:
  bool m_placeSet = false;
  bool m_placeChecked = false;  // a fixed step has updated the checker's contacts since it was moved
};

}  // namespace rpg::gameobject
