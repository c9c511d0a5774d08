#pragma once

#include "characters/hero/hero.h"

namespace rpg::location {
enum class BehaviorType;
}

namespace rpg::gameobject {

// One concern of a hero, with its data and its states. All of them know each other, through HeroParts.
class HeroPart {
 public:
  using State = Hero::State;

  HeroPart(Hero& hero, HeroParts& parts) : m_hero(hero), m_parts(parts) {}
  HeroPart(const HeroPart&) = delete;

 protected:
  rt::Vec3 position() const { return m_hero.transform().position(); }
  rt::Vec3 forward() const { return m_hero.transform().forward(); }
  const std::string& loid() const { return m_hero.loid(); }

  // Both on the ground
  rt::Vec3 OffsetTo(rt::Vec3 point) const { return Flat(point - position()); }
  rt::Vec3 DirectionTo(rt::Vec3 point) const { return OffsetTo(point).Normalized(); }
  static rt::Vec3 Flat(rt::Vec3 v) { return {v.x, 0, v.z}; }

  static location::BehaviorType KindOf(std::string_view loid);  // None for what the location lacks

  // For what other peers say
  static bool IsPlainName(std::string_view name);  // it may end a path of content

  Hero& m_hero;
  HeroParts& m_parts;
};

}  // namespace rpg::gameobject
