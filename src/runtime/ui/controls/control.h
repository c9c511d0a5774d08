#pragma once

#include "runtime/ui/focus.h"
#include "runtime/ui/widget.h"

namespace rt {

class AudioClip;

// Navigation with keys and gamepads: where a move leads from a control.
struct Links {
  RT_STRUCT(Links)
  enum class Mode {
    None,  // moves lead nowhere, and neither automatic links nor a pointer select it
    // Moves lead to the controls below if they are usable, else to the nearest control in that direction, inside the
    // modal group.
    Automatic,
    Explicit,  // moves lead to the controls below, also when those are hidden or disabled
  };
  RT_NESTED_ENUM(Mode, None, Automatic, Explicit)

  Mode mode = Mode::Automatic;
  Ref<Control> up, down, left, right;

  Ref<Control>& operator[](Side side) { return *std::array{&up, &down, &left, &right}[std::size_t(side)]; }
};

// The base of all that can be selected and used. It brightens under the pointer, sinks when pressed and turns grey when
// disabled, with everything below it.
class Control : public Widget, public IHoverHandler, public IPressHandler, public ISelectHandler {
  RT_CLASS(Control, Widget)
 public:
  enum class State { Normal, Hovered, Pressed, Selected, Disabled };

  Links _Links;
  bool _Greys = true;     // false: the control looks the same while it is disabled
  Ref<AudioClip> _Sound;  // plays when a player uses the control, through the nearest audio source above

  bool interactable() const { return _Interactable; }  // the control's own flag
  void SetInteractable(bool interactable);
  bool canBeUsed() const;  // running and interactable, and so are the groups above it
  State state() const { return m_state; }
  void Select();
  Control* FindNeighbour(Side side);

  struct Look {
    float light = 0, grey = 0, pressDepth = 0;
  };
  Look look() const;  // animated towards the look of the state

  virtual void OnStateChanged(State) {}
  virtual void OnMove(Side side);                // while it is selected: selects the neighbour
  virtual bool UsesMove(Side) { return false; }  // whether the control uses this move itself, as a slider does
  // Called while this control or something below it is selected. Returning true uses the press up.
  virtual bool OnCancel() { return false; }

  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(const PointerEvent& event) override;
  void OnPointerExit(const PointerEvent& event) override;
  void OnPointerDown(const PointerEvent& event) override;
  void OnPointerUp(const PointerEvent& event) override;
  void OnSelect() override { RefreshState(); }
  void OnDeselect() override { RefreshState(); }

 protected:
  void PlaySound() const;

 private:
  friend class Group;
  bool isAllowed() const;
  void RefreshState();
  Control* FindNearest(Side side, SceneObject& among);

  bool _Interactable = true;
  State m_state = State::Normal;
  bool m_hovered = false, m_pressed = false;
  Look m_lookBefore, m_lookGoal;
  double m_lookChangedAt = 0;
};

}  // namespace rt
