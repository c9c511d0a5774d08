#pragma once

#include "runtime/core/signal.h"
#include "runtime/input/controller_map.h"

namespace rt {

class InputPlayer;

// Rebinds a key: waits for the player to press a key or button, and binds it to an action. Escape cancels, and so does
// B on a gamepad while a key or a mouse button is awaited.
class BindingMapper {
 public:
  struct Target {
    InputPlayer* player = nullptr;
    // The controller whose map is changed. The press may come from any controller of its type that the player holds.
    const Controller* controller = nullptr;
    std::string category, layout;  // category and layout of that map
    int action = -1;
    Direction direction = Direction::Whole;
    std::optional<Binding> replace;
    float timeOut = 0;  // seconds; 0: it waits for ever
  };
  enum class Answer { Ignore, Replace };  // when the key is taken: wait for another one, or take it from its action
  enum class End { Stopped, Cancelled, TimedOut, Error };

  // Returns false while it is waiting for a press already, and when the map is missing or the user may not change it.
  bool Start(Target target);
  void Cancel();
  bool idle() const { return !m_target; }
  void Advance(float seconds);  // once a frame: after the devices, before the players

  std::function<Answer(bool isProtected)> onConflict;  // unset: Replace
  Signal<> onMapped;                                   // called before onEnded
  Signal<End> onEnded;

 private:
  ControllerMap* TargetMap() const;
  bool IsDefault(Source key) const;
  bool Bind(Source source, ControllerMap& map);
  void Finish(End end);

  std::optional<Target> m_target;
  float m_secondsWaited = 0;
  std::optional<Source> m_pressedBefore;  // the last press on that device before Start
};

}  // namespace rt
