#pragma once

#include "characters/hero/hero.h"

namespace rpg::location {
enum class BehaviorType;
}

namespace rpg::gameobject {

// Base of the hero's parts. Each handles one concern, with its data and its states, and reaches the others through
// HeroParts.
class HeroPart {
 public:
  using State = Hero::State;

  HeroPart(Hero& hero, HeroParts& parts) : m_hero(hero), m_parts(parts) {}
  HeroPart(const HeroPart&) = delete;

 protected:
  rt::Vec3 position() const { return m_hero.transform().position(); }
  rt::Vec3 forward() const { return m_hero.transform().forward(); }
  const std::string& loid() const { return m_hero.loid(); }

  // Both ignore the height.
  rt::Vec3 OffsetTo(rt::Vec3 point) const { return Flat(point - position()); }
  rt::Vec3 DirectionTo(rt::Vec3 point) const { return OffsetTo(point).Normalized(); }
  static rt::Vec3 Flat(rt::Vec3 v) { return {v.x, 0, v.z}; }

  static location::BehaviorType BehaviorTypeOf(std::string_view loid);  // None if the location has no such object

  // Validation of what other peers send
  static bool IsSafeFileName(std::string_view name);  // whether the name can safely be the end of a resource path

  Hero& m_hero;
  HeroParts& m_parts;
};

}  // namespace rpg::gameobject
