#include "input/input_module.h"

#include "input/input_actions.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::InputModule_InputMap) {
  RT_EDITOR(_InputModule);
}

namespace rpg {

void InputModule_InputMap::OnCreate() {
  rt::World::current().KeepAlive(object());
}

void InputModule_InputMap::SetInputActions(const IInputActions* actions) {
  if (_InputModule->players.empty() || !actions) _InputModule->IgnoreEarlyPresses(rt::PromptDelay::Usual);
  _InputModule->players.clear();
  if (actions) _InputModule->players.push_back(actions->systemID());
  _InputModule->IgnoreHeldDirections();
}

}  // namespace rpg
