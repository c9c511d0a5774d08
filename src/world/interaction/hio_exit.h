#pragma once

#include "world/interaction/hio_kinds.h"

namespace rpg::gameobject {

// The exit of a location, a box. A hero who walks out through it is asked whether to leave: each entry that HIO_Trigger
// reports brings up the question. A hero who has declined is asked again after walking further out, but neither on the
// way back in nor when foes push him.
class HIO_Exit : public HIO_Trigger {
  RT_CLASS(HIO_Exit, HIO_Trigger)
 public:
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 private:
  struct Visitor {
    rt::Ref<GameItemObject> gio;
    rt::Vec3 outward;  // the exit's outward direction in the box's space: away from the side where the hero entered
    float lastAskedDistance = 0;  // how far out the hero was when last asked, or when he last didn't walk out
    bool inside = true;           // false: has left the box, but is still tracked
  };
  rt::Vec3 OffsetFromCenter(const GameItemObject& gio) const;  // relative to the box's centre, in its space
  rt::Vec3 ExitDirection(const GameItemObject& gio) const;
  bool HasLeft(const Visitor& visitor) const;

  std::vector<Visitor> m_visitors;
};

}  // namespace rpg::gameobject
