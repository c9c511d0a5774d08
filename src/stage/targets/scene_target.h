#pragma once

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rpg::location {
class ITarget;
class LocationObject;
}  // namespace rpg::location

namespace rpg::gameobject {

class GameItemObject;

// A reference to something that can be attacked. It is cheap to copy, and may be kept for any time: once its object is
// gone it is no longer alive, but still knows the object's loid and last position.
//
//   if (m_target) FlyTo(m_target.GetTargetPosition());
class SceneTarget {
 public:
  using SharedObject = std::shared_ptr<const location::LocationObject>;

  SceneTarget() = default;  // unset: never alive, without a loid, at the origin
  // Unset if the object can't be targeted. `gio` defaults to the scene object with the same loid.
  explicit SceneTarget(SharedObject lo, GameItemObject* gio = nullptr) { Reset(std::move(lo), gio); }
  void Reset(SharedObject lo, GameItemObject* gio = nullptr);

  location::ITarget* target() const { return m_target.get(); }  // null if unset
  const location::LocationObject* lo() const { return m_lo.get(); }
  GameItemObject* gio() const { return m_gio.get(); }
  const std::string& loid() const;
  float radius() const;
  int layer() const;  // the layer of the target's scene object; 0 without one

  bool alive() const;  // the target is alive in the model, and its scene object exists
  explicit operator bool() const { return alive(); }
  // Dead or hidden. Hiding an object causes no OnTriggerExit, and showing it again causes a new OnTriggerEnter.
  bool isGone() const;

  rt::Vec3 GetPosition() const;  // of the location object
  // the point to aim at: one radius above the position
  rt::Vec3 GetTargetPosition() const { return GetPosition() + m_targetShift; }

  bool operator==(const SceneTarget& other) const { return m_target == other.m_target; }

 private:
  std::shared_ptr<location::ITarget> m_target;
  SharedObject m_lo;
  rt::Ref<GameItemObject> m_gio;
  rt::Vec3 m_targetShift;
};

}  // namespace rpg::gameobject

template <>
struct std::hash<rpg::gameobject::SceneTarget> {
  std::size_t operator()(const rpg::gameobject::SceneTarget& target) const noexcept {
    return std::hash<const void*>()(target.target());
  }
};
