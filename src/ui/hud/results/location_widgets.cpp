#include "ui/hud/results/location_widgets.h"

#include "engine/showing.h"
#include "runtime/ui/controls/slider.h"

RT_DESCRIBE(rpg::ui::SurvivalProgress) {
  RT_EDITOR(_Object, _WaveCompete);
}

RT_DESCRIBE(rpg::ui::CitadelDay) {
  RT_EDITOR(_Object, _DayTime);
}

namespace rpg::ui {

void SurvivalProgress::Init() const {
  Show(_Object, true);
  for (auto& mark : _WaveCompete) Show(mark, false);
}

void SurvivalProgress::Update(int completedWaves) const {
  if (completedWaves > 0 && completedWaves <= std::ssize(_WaveCompete)) Show(_WaveCompete[completedWaves - 1], true);
}

void CitadelDay::Update(float time, float duration) const {
  if (!_DayTime) return;
  if (_DayTime->max() != duration) _DayTime->SetRange(0, duration);
  _DayTime->SetValue(time);
}

}  // namespace rpg::ui
