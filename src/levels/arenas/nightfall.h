#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Light;
}

namespace rpg {

class Level_Citadel;

// Beside a citadel's sun: its nights are dark. By day the sun and the level keep their own colours.
class Nightfall : public rt::Component {
  RT_CLASS(Nightfall, rt::Component)
 public:
  rt::Ref<Level_Citadel> _Citadel;
  rt::Color _Moon, _Ambient;
  float _Twilight = 4;  // seconds

  void OnStart() override;
  void OnUpdate() override;

 private:
  rt::Ref<rt::Light> m_sun;
  rt::Color m_daylight;
  float m_darkness = 0;  // to 1
};

}  // namespace rpg
