#pragma once

#include <functional>

union SDL_Event;

namespace rt {

// The one place that takes events from the system: those of the window, keys, mouse and gamepads.
class DeviceEvents {
 public:
  // The listener gets every event, at the start of each frame of this peer, and before any step that joins
  // World::Stage::Devices after this call.
  static void Listen(std::function<void(const SDL_Event&)> listener);
  // Sends an event to the listeners of this peer only, at once. The system's queue is shared by all peers of the
  // process.
  static void Send(const SDL_Event& event);
};

}  // namespace rt
