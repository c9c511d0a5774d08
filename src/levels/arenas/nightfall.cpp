/*
 * Fades the light between day and night. OnStart keeps the sun's own colour as the day colour;
 * each OnUpdate then moves one darkness value towards the citadel's present state and mixes both
 * the sun's and the ambient colour from it.
 */
#include "levels/arenas/nightfall.h"

#include "foundation/game_time.h"
#include "levels/arenas/level_citadel.h"
#include "levels/shaders.h"
#include "runtime/render/colors.h"
#include "runtime/render/light.h"
#include "runtime/scene/scene_object.h"

RT_DESCRIBE(rpg::Nightfall) {
  RT_EDITOR(_Citadel, _Moon, _Ambient, _Twilight);
}

namespace rpg {

void Nightfall::OnStart() {
  m_sun = Get<rt::Light>();
  if (m_sun) m_daylight = m_sun->_Color;
}

void Nightfall::OnUpdate() {
  if (!m_sun || !_Citadel || !_Citadel->ready()) return;
  // With a twilight of 4 seconds, a frame of 0.02 seconds gives a step of 0.005. At 0 or less the
  // change is complete in one frame.
  const float step = _Twilight > 0 ? vald::GameTime::gameDeltaTime() / _Twilight : 1;
  m_darkness = std::clamp(m_darkness + (_Citadel->isNight() ? step : -step), 0.0f, 1.0f);
  m_sun->_Color = rt::Mix(m_daylight, _Moon, m_darkness);
  Shaders::SetAmbientColor(rt::Mix(_Citadel->_AmbientLightColor, _Ambient, m_darkness));
}

}  // namespace rpg
