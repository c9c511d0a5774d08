#include "runtime/ui/group.h"

#include "runtime/core/clock.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/control.h"

namespace rt {

RT_DESCRIBE(rt::Group) {
  RT_EDITOR(_Alpha, _FadeIn, _TakesPointer, _Modal, _Interactable);
  RT_CALL(SetInteractable);
}

void Group::SetInteractable(bool interactable) {
  if (std::exchange(_Interactable, interactable) == interactable) return;
  std::vector<Control*> below = object().GetAllInChildren<Control>(false);
  for (Control* control : below)  // hooks may destroy the controls, but their memory stays
    if (control->alive()) control->RefreshState();
}

void Group::OnEnable() {
  m_shownSince = Clock::current().unscaledTime;
}

float Group::shownAlpha() const {
  if (_FadeIn <= 0) return _Alpha;
  return _Alpha * std::min(float(Clock::current().unscaledTime - m_shownSince) / _FadeIn, 1.0f);
}

}  // namespace rt
