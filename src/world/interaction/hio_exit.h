#pragma once

#include "world/interaction/hio_kinds.h"

namespace rpg::gameobject {

// The way out of a location, a box. A hero who walks out through it is asked whether he means it: each crossing that
// HIO_Trigger reports asks. Who has stayed is asked again when he goes on, and nobody is on the way back in.
class HIO_Exit : public HIO_Trigger {
  RT_CLASS(HIO_Exit, HIO_Trigger)
 public:
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;
  void OnUpdate() override;

 private:
  struct Visitor {
    rt::Ref<GameItemObject> gio;
    rt::Vec3 out;        // from the side that he came in by, along the box
    float asked = 0;     // how far out he was then, or when he last faced elsewhere
    bool inside = true;  // the box; behind it he is a visitor still
  };
  rt::Vec3 PlaceOf(const GameItemObject& gio) const;  // from the middle of the box, along its sides
  rt::Vec3 WayOut(const GameItemObject& gio) const;
  bool HasLeft(const Visitor& visitor) const;

  std::vector<Visitor> m_visitors;
};

}  // namespace rpg::gameobject
