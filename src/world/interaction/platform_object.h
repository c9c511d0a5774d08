#pragma once

#include "world/interaction/hio_kinds.h"
#include "world/interaction/item_flight.h"

namespace rpg::gameobject {

// A trigger that pulls one item of its type onto its landing point. It reports the item as entered when that has
// landed.
class PlatformObject : public HIO_Trigger {
  RT_CLASS(PlatformObject, HIO_Trigger)
 public:
  enum class ItemState { No, Fly, Lay };

  rt::Ref<rt::Transform> _LandingPoint;
  float _FlySpeed = 0;
  bool _OrientItem = false;  // also turns the item like the landing point
  HIO_PlatformItem::PlatformItemType _PlatformItemType{};

  HIO_PlatformItem* item() const { return m_flight.item(); }  // null: the platform is free
  void SetItem(HIO_PlatformItem& item);
  void SetLay();
  void ExitPlatform();

  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerStay(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 protected:
  void Init() override;
  void OnGameEvent(const game::IEvent& e) override;

 private:
  bool Accepts(const HIO_PlatformItem& item) const;
  const rt::Transform& landing() const { return _LandingPoint ? *_LandingPoint : transform(); }

  ItemFlight m_flight;
  rt::Quat m_flyStartRot;
  ItemState m_itemState = ItemState::No;
};

}  // namespace rpg::gameobject
