/*
 * Keeps the registered lights and writes them into two arrays, which are uploaded as shader
 * globals. AddLight only marks the list for sorting; the next ManualUpdate sorts it, as it also
 * does once the camera has moved far enough, then fills the slots in list order and uploads them.
 * Positions and colours are read afresh in each update, while the order stays as it was at the
 * last sorting.
 */
#include "stage/lights/simple_light_manager.h"

#include "engine/platform.h"
#include "foundation/log.h"
#include "game/game.h"
#include "runtime/render/graphics.h"
#include "runtime/scene/scene_object.h"
#include "shell/app.h"
#include "stage/lights/simple_light.h"

namespace rpg {

namespace {

int PlatformLightCount() {
  if (!vald::engine::Platform::android() || App::isMultiplayer()) return SimpleLightManager::LIGHT_COUNT;
  return App::game() && game::Game::IsLabyrinthLevel(App::game()->currentLocationID()) ? 10 : 8;
}

}  // namespace

void SimpleLightManager::Reinit() {
  m_rangedLights.clear();
  m_needSorting = false;
  m_lastSortingCamPos = {};
  SwitchOffAllLights();
  SetMaxLightCount(PlatformLightCount());
}

void SimpleLightManager::SetMaxLightCount(int count) {
  rt::Graphics::globals().Set("_LightCount", std::clamp(count, 4, LIGHT_COUNT));
}

void SimpleLightManager::AddLight(SimpleLight* l) {
  if (!l || m_light == l) return;
  if (auto* ranged = dynamic_cast<SimpleLightRanged*>(l)) {
    if (std::ranges::any_of(m_rangedLights, [&](const SLData& data) { return data.light == ranged; })) return;
    // The copied range serves only the sorting; the falloff is worked out from the light's current
    // range.
    m_rangedLights.push_back({.light = ranged, .range = ranged->_Range});
    m_needSorting = true;
  } else if (m_light) {
    vald::LOG::Warning("more then one non-ranged light found");
  } else {
    m_light = l;
  }
}

void SimpleLightManager::RemoveLight(SimpleLight* l) {
  if (m_light == l) m_light = nullptr;
  std::erase_if(m_rangedLights, [&](const SLData& data) { return data.light.get() == l; });
}

void SimpleLightManager::ManualUpdate(rt::Vec3 cameraPos) {
  // Drops lights that were destroyed without unregistering: outside a level they don't know their manager.
  RemoveLight(nullptr);
  if (m_needSorting || (cameraPos - m_lastSortingCamPos).LengthSquared() >= MIN_CAMERA_SQ_DIST_SORTING) Sort(cameraPos);

  Write(0, m_light.get(), 0);
  // Slot 1 takes the first ranged light. With three of them, slots 4 to 11 are cleared.
  for (std::size_t slot = 1; slot < LIGHT_COUNT; ++slot) {
    const SimpleLightRanged* light = slot <= m_rangedLights.size() ? m_rangedLights[slot - 1].light.get() : nullptr;
    // A range of 10 gives a falloff of 0.01. A range of 0 would divide by zero, so its slot stays
    // empty.
    if (light && light->_Range != 0) Write(slot, light, 1 / (light->_Range * light->_Range));
    else Write(slot, nullptr, 0);
  }
  SetLights();
}

void SimpleLightManager::Sort(rt::Vec3 cameraPos) {
  for (SLData& data : m_rangedLights) {
    // The light is used without a null check, which relies on ManualUpdate having dropped the
    // destroyed ones just before.
    data.isON = data.light->on();
    // Measures to the edge of the light's reach: 15 away with range 10 gives 5, which beats 8 away
    // with range 2, which gives 6. It is negative when the camera is within reach.
    data.sortingDistance = (data.light->transform().position() - cameraPos).Length() - data.range;
  }
  // False sorts before true, so the lights that are on come first, whatever their distance.
  std::ranges::sort(m_rangedLights, {}, [](const SLData& data) { return std::pair(!data.isON, data.sortingDistance); });
  m_lastSortingCamPos = cameraPos;
  m_needSorting = false;
}

void SimpleLightManager::Write(std::size_t slot, const SimpleLight* light, float falloff) {
  // Cleared first, so that a light that is off leaves no values from the last frame.
  m_lightPos[slot] = m_lightColor[slot] = {};
  if (!light || !light->on()) return;
  rt::Vec3 at = light->transform().position();
  rt::Color color = light->color();
  float intensity = light->intensity();
  m_lightPos[slot] = {at.x, at.y, at.z, falloff};
  m_lightColor[slot] = {color.r * intensity, color.g * intensity, color.b * intensity, color.a * intensity};
}

void SimpleLightManager::SwitchOffAllLights() {
  m_lightPos = m_lightColor = {};
  SetLights();
}

void SimpleLightManager::SetLights() const {
  static const rt::ShaderProperty lightPosID("_LightsPos"), lightColorID("_LightsColor");
  rt::Graphics::globals().Set(lightPosID, m_lightPos);
  rt::Graphics::globals().Set(lightColorID, m_lightColor);
}

}  // namespace rpg
