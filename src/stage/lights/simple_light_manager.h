#pragma once

#include <array>
#include <vector>

#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rpg {

class SimpleLight;
class SimpleLightRanged;

// Fills the shaders' table of lights. Slot 0 is the one light without a range; the others go to the ranged lights whose
// reach comes nearest to a point.
class SimpleLightManager {
 public:
  static constexpr int LIGHT_COUNT = 12;
  // square of the distance that the point must move before the slots are assigned anew
  static constexpr float MIN_CAMERA_SQ_DIST_SORTING = 1;

  SimpleLightManager() { m_rangedLights.reserve(32); }
  void Reinit();                            // switches all lights off, and removes the ranged ones
  static void SetMaxLightCount(int count);  // how many slots the shaders read: 4 to 12

  void AddLight(SimpleLight* l);
  void RemoveLight(SimpleLight* l);
  void ManualUpdate(rt::Vec3 cameraPos);  // call it in every frame

  void SwitchOffAllLights();  // at once, until the next update
  void SetLights() const;     // uploads the table to the shaders

 private:
  struct SLData {
    rt::Ref<SimpleLightRanged> light;
    float range = 0;  // the light's range when it was added
    bool isON = false;
    float sortingDistance = 0;
  };
  void Sort(rt::Vec3 cameraPos);
  void Write(std::size_t slot, const SimpleLight* light, float falloff);

  rt::Ref<SimpleLight> m_light;
  std::vector<SLData> m_rangedLights;
  bool m_needSorting = false;
  rt::Vec3 m_lastSortingCamPos;

  std::array<rt::Vec4, LIGHT_COUNT> m_lightPos{};    // w: 1 / range squared
  std::array<rt::Vec4, LIGHT_COUNT> m_lightColor{};  // colour times intensity
};

}  // namespace rpg
