#pragma once

#include "game/location/location_object.h"
#include "stage/game_item_object.h"

namespace rpg::gameobject {

// Something that can be attacked. To be written: only what the variables of trees need is here.
class SceneTarget {
 public:
  SceneTarget(location::ITarget& target, location::ILocationObject& lo, GameItemObject* gio)
      : gio(gio), m_target(&target), m_loid(lo.loid()) {}

  rt::Ref<GameItemObject> gio;

  const std::string& loid() const { return m_loid; }
  bool alive() const { return gio && m_target && m_target->alive(); }

 private:
  rt::Ref<location::ITarget> m_target;
  std::string m_loid;
};

}  // namespace rpg::gameobject
