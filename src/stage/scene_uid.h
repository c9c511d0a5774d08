#pragma once

#include "runtime/scene/component.h"

namespace rpg {

// The loid of an object that is placed in a scene: its id in the location's record.
class SceneUID : public rt::Component {
  RT_CLASS(SceneUID, rt::Component)
 public:
  const std::string& sceneUID() const { return m_sceneUID; }
  bool isValid() const { return IsSceneUIDValid(m_sceneUID); }
  static bool IsSceneUIDValid(std::string_view id) { return !id.empty(); }

 private:
  std::string m_sceneUID;
};

}  // namespace rpg
