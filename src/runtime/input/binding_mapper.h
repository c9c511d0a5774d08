#pragma once

#include "runtime/core/signal.h"
#include "runtime/input/controller_map.h"

namespace rt {

class InputPlayer;

// Waits for the player to press something, and binds it. Escape gives up.
class BindingMapper {
 public:
  struct Target {
    InputPlayer* player = nullptr;
    const Controller* controller = nullptr;  // whose map is changed; all of the player's of its type are heard
    std::string category, layout;            // of that map
    int action = -1;
    Direction direction = Direction::Whole;
    std::optional<Binding> replace;
    float timeOut = 0;  // seconds; 0: it waits for ever
  };
  enum class Answer { Ignore, Replace };  // go on waiting, or take the key from the other action
  enum class End { Stopped, Cancelled, TimedOut, Error };

  // False while it is listening, and for a map that is missing or not the user's to change.
  bool Start(Target target);
  void Cancel();
  bool idle() const { return !m_target; }
  void Advance(float seconds);  // once a frame: after the devices, before the players

  std::function<Answer(bool isProtected)> onConflict;  // without it, Replace
  Signal<> onMapped;                                   // comes before the end
  Signal<End> onEnded;

 private:
  ControllerMap* TargetMap() const;
  bool IsDefault(Source key) const;
  bool Bind(Source source, ControllerMap& map);
  void Finish(End end);

  std::optional<Target> m_target;
  float m_waited = 0;
};

}  // namespace rt
