#pragma once

#include "runtime/core/signal.h"
#include "runtime/input/controller.h"

union SDL_Event;

namespace rt {

// The pads of a peer: those that are plugged in, and those that were.
class Gamepads {
 public:
  Gamepads();
  ~Gamepads();

  // From now on the machine's gamepads are used, too. Tests don't call this, so that real gamepads can't disturb them.
  void Open();
  void Read(const SDL_Event& event);

  const std::vector<Controller*>& connected() const { return m_connected; }  // in the order of plugging in
  Controller* Find(int id) const;                                            // among the connected ones, or null

  Signal<Controller&> onConnected, onDisconnecting;

 private:
  struct Pad;
  void Connect(int deviceIndex);
  void Disconnect(Pad& pad);
  Pad& FindOrAddPad(const std::string& model, const std::string& port);
  Pad* FindByInstance(int instance);

  std::vector<std::unique_ptr<Pad>> m_pads;  // by id
  std::vector<Controller*> m_connected;
  bool m_open = false;
};

}  // namespace rt
