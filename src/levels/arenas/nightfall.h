#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Light;
}

namespace rpg {

class Level_Citadel;

// Makes a citadel's nights dark. It belongs on the object of the sun's light. By day, the sun and the level have their
// own colours.
class Nightfall : public rt::Component {
  RT_CLASS(Nightfall, rt::Component)
 public:
  rt::Ref<Level_Citadel> _Citadel;
  rt::Color _Moon, _Ambient;
  float _Twilight = 4;  // seconds from day to night, and back

  void OnStart() override;
  void OnUpdate() override;

 private:
  rt::Ref<rt::Light> m_sun;
  rt::Color m_daylight;
  float m_darkness = 0;  // from 0 by day to 1 at night
};

}  // namespace rpg
