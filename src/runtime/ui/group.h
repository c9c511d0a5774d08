#pragma once

#include "runtime/ui/widget.h"

namespace rt {

// Its settings apply to all elements on and below its object.
class Group : public Widget {
  RT_CLASS(Group, Widget)
 public:
  float _Alpha = 1;
  float _FadeIn = 0;          // seconds, at every activation
  bool _TakesPointer = true;  // false: the pointer goes through
  bool _Modal = false;        // no pointer reaches what lies under it, and automatic links stay inside

  bool interactable() const { return _Interactable; }
  void SetInteractable(bool interactable);
  float shownAlpha() const;

  void OnEnable() override;

 private:
  bool _Interactable = true;
  double m_shownSince = 0;
};

}  // namespace rt
