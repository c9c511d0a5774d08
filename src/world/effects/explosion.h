#pragma once

#include "runtime/scene/component.h"

namespace rpg::gameobject {

// The explosion of a creature that bursts. The peer that creates it deals the damage; the others only show a copy,
// which ends by itself.
class Explosion : public rt::Component {
  RT_CLASS(Explosion, rt::Component)
 public:
  // Null when the template is missing.
  static Explosion* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation);
  // Only the first call counts.
  void Explode(float explosionDamage, float explosionRadius, std::string_view exploderLOID);

 private:
  std::string m_path;
  bool m_exploded = false;
};

}  // namespace rpg::gameobject
