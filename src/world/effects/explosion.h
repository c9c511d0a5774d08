#pragma once

#include "runtime/scene/component.h"

namespace rpg::gameobject {

// The blast of a creature that bursts. Other peers are only told to show it, and their copies end by themselves.
class Explosion : public rt::Component {
  RT_CLASS(Explosion, rt::Component)
 public:
  static Explosion* Create(std::string_view path, rt::Vec3 position, rt::Quat rotation);  // none without the template
  void Explode(float explosionDamage, float explosionRadius, std::string_view exploderLOID);  // once

 private:
  std::string m_path;
  bool m_exploded = false;
};

}  // namespace rpg::gameobject
