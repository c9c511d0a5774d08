#include "runtime/input/device_events.h"

#include <SDL2/SDL.h>

#include <list>

#include "runtime/scene/world.h"

namespace rt {

static PerPeer<std::list<std::function<void(const SDL_Event&)>>> s_listeners;

static void Pump() {
  SDL_Event event;
  while (SDL_WasInit(SDL_INIT_EVENTS) && SDL_PollEvent(&event)) DeviceEvents::Send(event);
}

void DeviceEvents::Listen(std::function<void(const SDL_Event&)> listener) {
  if (s_listeners->empty()) World::current().RegisterStep(World::Stage::Devices, &Pump);
  s_listeners->push_back(std::move(listener));
}

void DeviceEvents::Send(const SDL_Event& event) {
  for (auto& listener : *s_listeners) CatchAndLog("device event", [&] { listener(event); });
}

}  // namespace rt
