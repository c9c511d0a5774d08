#pragma once

#include <vector>

#include "runtime/core/type.h"

namespace rt {
class SceneObject;
class Slider;
}  // namespace rt

// The progress of a fight in an arena or a citadel.
namespace rpg::ui {

struct SurvivalProgress {
  RT_STRUCT(SurvivalProgress)

  rt::Ref<rt::SceneObject> _Object;
  std::vector<rt::Ref<rt::SceneObject>> _WaveCompete;  // a mark for each wave

  void Init() const;
  void Update(int completedWaves) const;
};

struct CitadelDay {
  RT_STRUCT(CitadelDay)

  rt::Ref<rt::SceneObject> _Object;
  rt::Ref<rt::Slider> _DayTime;

  void Update(float time, float duration) const;  // seconds of the current day or night
};

}  // namespace rpg::ui
