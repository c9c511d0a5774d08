/*
 * Keeps a number within a range and shows it by a handle and a filled image. Moves and drags
 * become values for SetValue, which rounds, clamps, places the parts and calls the handlers on a
 * change. OnDrag reverses what OnLaidOut does: one turns a position along the handle's travel into
 * a value, the other a value into a position.
 */
#include "runtime/ui/controls/slider.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"

namespace rt {

RT_DESCRIBE(rt::Slider) {
  RT_EDITOR(_Value, _Min, _Max, _Whole, _Filled, _Handle, _OnChange);
  RT_CALL(SetValue);
}

void Slider::SetValue(float value) {
  if (std::isnan(value)) return;
  // Clamps after rounding, so a whole slider can still stop at a fractional limit. If the limits
  // are crossed, _Min wins.
  value = std::max(_Min, std::min(_Whole ? std::round(value) : value, _Max));
  bool changed = std::exchange(_Value, value) != value;
  // Also needed for an unchanged value, since a new range moves the handle.
  OnLaidOut();
  if (!changed) return;
  _OnChange.Invoke();
  onChange(value);
}

void Slider::SetRange(float min, float max) {
  _Min = min;
  _Max = max;
  SetValue(_Value);
}

void Slider::SetWhole(bool whole) {
  _Whole = whole;
  SetValue(_Value);
}

float Slider::travel() const {
  return rect().sizeAtLastLayout().x - (_Handle ? _Handle->sizeAtLastLayout().x : 0);
}

void Slider::OnLaidOut() {
  float share = _Max > _Min ? (_Value - _Min) / (_Max - _Min) : 0;
  float x = (share - 0.5f) * travel(), width = rect().sizeAtLastLayout().x;
  if (_Handle) _Handle->transform().SetLocalPosition({x, 0, 0});
  // Fills up to the handle's middle: at a width of 100 with a handle of 20, the greatest value
  // gives x = 40 and an amount of 0.9.
  if (_Filled) _Filled->_Amount = width > 0 ? x / width + 0.5f : share;
}

bool Slider::UsesMove(Side side) {
  bool linked = _Links.mode == Links::Mode::Explicit && _Links[side];
  return (side == Side::Left || side == Side::Right) && !linked && canBeUsed();
}

void Slider::OnMove(Side side) {
  if (!UsesMove(side)) return Control::OnMove(side);
  float step = _Whole ? 1 : (_Max - _Min) / 10;
  SetValue(_Value + (side == Side::Right ? step : -step));
}

void Slider::OnPointerDown(const PointerEvent& event) {
  Control::OnPointerDown(event);
  OnDrag(event);
}

void Slider::OnDrag(const PointerEvent& event) {
  std::optional<Vec2> at = rect().FromScreen(event.position);
  if (at && canBeUsed() && travel() > 0) SetValue(Lerp(_Min, _Max, at->x / travel() + 0.5f));
}

}  // namespace rt
