#pragma once

#include "runtime/core/signal.h"
#include "runtime/scene/actions.h"
#include "runtime/ui/controls/control.h"

namespace rt {

class Image;

// Horizontal. Left and right change the value, unless an explicit link leads there. Disabled, it is a progress bar.
class Slider : public Control, public IDragHandler {
  RT_CLASS(Slider, Control)
 public:
  Ref<Image> _Filled;
  Ref<Rect> _Handle;  // a free child
  Actions _OnChange;
  Signal<float> onChange;

  float value() const { return _Value; }
  float min() const { return _Min; }
  float max() const { return _Max; }
  // A change runs the handlers at once, also one by clamping.
  void SetValue(float value);
  void SetRange(float min, float max);
  void SetWhole(bool whole);

  void OnLaidOut() override;
  bool UsesMove(Side side) override;
  void OnMove(Side side) override;
  void OnPointerDown(const PointerEvent& event) override;
  void OnDrag(const PointerEvent& event) override;

 private:
  float travel() const;
  float _Value = 0, _Min = 0, _Max = 1;
  bool _Whole = false;
};

}  // namespace rt
