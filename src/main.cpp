#include <SDL2/SDL_hints.h>

#include <chrono>
#include <csignal>

#include "app/app.h"
#include "app/command_line.h"
#include "app/data_folder.h"
#include "app/standalone_relay.h"
#include "data/global_params.h"
#include "engine/platform.h"
#include "foundation/log.h"
#include "game/events/game_events.h"
#include "runtime/audio/audio.h"
#include "runtime/core/clock.h"
#include "runtime/core/files.h"
#include "runtime/core/peer.h"
#include "runtime/input/devices.h"
#include "runtime/input/press_trace.h"
#include "runtime/nav/nav_mesh.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "runtime/tree/behavior_tree.h"
#include "shell/build_settings.h"

namespace {

using rpg::CommandLine;
using rpg::GlobalParams;
using Seconds = std::chrono::duration<float>;

volatile std::sig_atomic_t s_endRequested = 0;

// Handles the signals that end the program: the player logs out, the machine is shut down, or a terminal is closed.
void HandleSignals() {
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) std::signal(signal, [](int) { s_endRequested = 1; });
}

// `step` returns the seconds of the next frame.
void Run(const CommandLine& line, auto step) {
  rt::World& world = rt::World::current();
  for (bool started = false; !world.isQuitting() && rt::Clock::current().frame != line.frames;) {
    if (s_endRequested) App::SaveAndQuit();
    world.Frame(step().count());
    if (App::isInMainMenu() && !std::exchange(started, true)) rt::CatchAndLog("--start", [&] { line.StartGame(); });
  }
}

bool RunInRealTime(const CommandLine& line) {
  SDL_SetHint(SDL_HINT_APP_NAME, GlobalParams::gameName.data());  // shown by the system's volume control, for example
  rt::Audio::Open();  // before the window, since its instruments are loaded while that opens
  if (!rt::Graphics::Open({.title = std::string(GlobalParams::gameName)})) {
    rt::LogError("The game needs a display and OpenGL 3.3. With --headless it runs without them.");
    return false;
  }
  if (auto* quill = rt::Resources::Load<rt::Texture>("UI/Menus/Pictures/quill")) rt::Graphics::SetIcon(*quill);
  rt::Devices::current().gamepads.Open();
  Run(line, [last = std::chrono::steady_clock::now()]() mutable {
    auto now = std::chrono::steady_clock::now();
    return Seconds(now - std::exchange(last, now));
  });
  return true;
}

void RunHeadless(const CommandLine& line) {
  // Each frame waits for its bakes: otherwise a bake would take more frames on a faster machine.
  rt::NavMesh::SetWaitForBakes(true);
  Run(line, [] { return Seconds(1 / 60.0f); });
}

bool WritePicture(const std::string& file) {
  if (!rt::Graphics::Open({.offscreen = true})) return false;
  std::string png = rt::Graphics::Screenshot(rt::Graphics::display().width)->ToPng();
  return rt::CatchAndLog("the picture can't be written", [&] { rt::WriteFile(file, png); });
}

}  // namespace

int main(int count, char** words) {
  std::optional<CommandLine> line = CommandLine::Parse({words + 1, words + count});
  if (!line) return 2;
  if (line->help) {
    rt::LogInfo("{}", CommandLine::kUsage);
    return 0;
  }

  rt::Peer peer;
  rt::Peer::Scope running(peer);
  if (line->relay) return rpg::RunStandaloneRelay(line->relayPort) ? 0 : 1;
  if (!line->server.empty()) rpg::BuildSettings::Set("server", line->server);
  if (!vald::engine::Platform::Choose(line->platform)) {
    rt::LogError("there is no platform {}", line->platform);
    return 2;
  }
  rt::SetApplicationName(std::string(GlobalParams::shortGameName));
  rpg::DataFolder folder(line->data, line->usesTemporaryData());
  if (line->seed) rt::SeedRandom(std::uint32_t(*line->seed));
  rpg::game::GameEvents::SetTracing(line->traceEvents);
  *rt::tracesPresses = line->tracePresses;
  rt::BehaviorTree::SetTracing(line->traceTrees);

  HandleSignals();
  rt::World& world = rt::World::current();
  world.LoadScene(GlobalParams::startupSceneName);
  if (!world.loading()) return 1;  // there is no content, which the log says already
  if (line->headless) RunHeadless(*line);
  else if (!RunInRealTime(*line)) return 1;
  if (App::hasFailed()) return 1;

  bool done = line->picture.empty() || WritePicture(line->picture);
  world.Quit();
  vald::LOG::LogF("ended after {0} frames", rt::Clock::current().frame);
  return done ? 0 : 1;
}
