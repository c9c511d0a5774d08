#pragma once

#include <deque>

#include "runtime/input/binding_mapper.h"
#include "runtime/input/input_config.h"
#include "runtime/input/input_player.h"

namespace rt {

class UiInputModule;

// Turns the devices of a peer into the actions of its players, at the start of every frame:
//
//   SDL's events → Devices: elements of controllers → each player's maps → the states of its actions
class InputMapping : public Object {
 public:
  static InputMapping& current();

  void Start(InputConfig config);  // once; a default map that is wrong is logged and left out
  const InputConfig& config() const { return m_config; }
  const std::vector<ControllerMap>& defaultMaps() const { return m_defaultMaps; }

  std::deque<InputPlayer>& players() { return m_players; }  // by id
  InputPlayer* FindPlayer(std::string_view name);

  BindingMapper mapper;
  Ref<UiInputModule> uiModule;  // the one that was enabled last

 private:
  void Advance();

  InputConfig m_config;
  std::vector<ControllerMap> m_defaultMaps;
  std::deque<InputPlayer> m_players;
  bool m_started = false;
};

}  // namespace rt
