#include <SDL2/SDL_scancode.h>
#include <benchmark/benchmark.h>

#include "input/action_set.h"
#include "input/game_input.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/input/devices.h"
#include "runtime/input/input_player.h"
#include "runtime/scene/world.h"

using rpg::GameInput;

static float AskEverything(const rpg::IInputActions& input, std::span<const rpg::ControlType> buttons) {
  float sum = input.move().axes().x + input.view().axes().x + input.verticalScroll().value();
  for (rpg::ControlType button : buttons) {
    const rpg::IInputAction& action = *input.GetInputAction(button);
    sum += float(action.pressed() + action.down() + action.up() + action.repeated());
  }
  return sum;
}

// A frame in which keys and four pads stir, and five players are asked all that they can answer: under 20 microseconds.
// As the reference, a frame of a world without input.
static void FivePlayers(benchmark::State& state, bool withInput) {
  rt::LogSink::SetQuiet(true);
  rt::Peer peer;
  rt::Peer::Scope scope(peer);
  std::vector<rpg::ControlType> buttons;
  std::vector<rt::Controller> pads(4, rt::Controller(rt::ControllerType::Joystick, 0));
  if (withInput) {
    GameInput::Init();
    for (auto& [name, number] : rt::TypeOf<rpg::ControlType>().enumerators)
      if (GameInput::singlePlayerInput()->GetInputAction(rpg::ControlType(number)))
        buttons.emplace_back(rpg::ControlType(number));
    for (std::size_t i = 0; i < pads.size(); ++i)
      for (std::size_t set : {std::size_t(0), i + 1}) GameInput::inputActions()[set]->player.Add(pads[i]);
  }

  float value = 0;
  for (auto _ : state) {
    if (withInput) {
      rt::Devices::current().keyboard.Set(SDL_SCANCODE_W, value = 1 - value);
      for (rt::Controller& pad : pads) {
        pad.Set(0, value);
        pad.Advance();
      }
    }
    rt::World::current().Frame(1 / 60.0f);
    for (auto& set : GameInput::inputActions())
      if (set.get() != GameInput::singlePlayerInput()) benchmark::DoNotOptimize(AskEverything(*set, buttons));
  }
}
BENCHMARK_CAPTURE(FivePlayers, asked, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FivePlayers, empty_frame, false)->Unit(benchmark::kMicrosecond);
