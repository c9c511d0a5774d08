#include <chrono>
#include <thread>

#include "app/command_line.h"
#include "app/lone_relay.h"
#include "data/global_params.h"
#include "engine/platform.h"
#include "foundation/log.h"
#include "game/events/game_events.h"
#include "runtime/audio/audio.h"
#include "runtime/core/clock.h"
#include "runtime/core/files.h"
#include "runtime/core/peer.h"
#include "runtime/input/devices.h"
#include "runtime/nav/nav_mesh.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/scene/world.h"
#include "shell/build_settings.h"

namespace {

using rpg::CommandLine;
using rpg::GlobalParams;

constexpr std::chrono::duration<float> kFrame(1 / 60.0f);

bool GoesOn(const CommandLine& line) {
  return !rt::World::current().quitting() && rt::Clock::current().frame != line.frames;
}

void RunInRealTime(const CommandLine& line) {
  bool shown = rt::Graphics::Open({.title = std::string(GlobalParams::gameName), .frameCap = 240});
  rt::Audio::Open();
  if (shown) rt::Devices::current().gamepads.Open();
  for (auto last = std::chrono::steady_clock::now(); GoesOn(line);) {
    if (!shown) std::this_thread::sleep_until(last + kFrame);  // no window sets the pace
    auto now = std::chrono::steady_clock::now();
    rt::World::current().Frame(std::chrono::duration<float>(now - std::exchange(last, now)).count());
  }
}

void RunHeadless(const CommandLine& line) {
  rt::NavMesh::SetExact(true);  // or a bake would take more frames the faster they come
  while (GoesOn(line)) rt::World::current().Frame(kFrame.count());
}

bool WritePicture(const std::string& file) {
  if (!rt::Graphics::Open({.offscreen = true})) return false;
  std::string png = rt::Graphics::Screenshot(rt::Graphics::display().width)->ToPng();
  return rt::Guarded("the picture can't be written", [&] { rt::WriteFile(file, png, rt::Previous::Drop); });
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
  if (line->relay) return rpg::RunLoneRelay(line->relayPort) ? 0 : 1;
  if (!line->server.empty()) rpg::BuildSettings::Set("server", line->server);
  if (!vald::engine::Platform::Choose(line->platform)) {
    rt::LogError("there is no platform {}", line->platform);
    return 2;
  }
  rt::SetApplicationName(std::string(GlobalParams::shortGameName));
  if (line->seed) rt::SeedRandom(std::uint32_t(*line->seed));
  rpg::game::GameEvents::SetTracing(line->traceEvents);

  rt::World& world = rt::World::current();
  world.LoadScene(GlobalParams::startupSceneName);
  if (!world.loading()) return 1;  // there is no content; the log says so
  if (line->headless) RunHeadless(*line);
  else RunInRealTime(*line);

  bool done = line->picture.empty() || WritePicture(line->picture);
  world.Quit();
  vald::LOG::LogF("ended after {0} frames", rt::Clock::current().frame);
  return done ? 0 : 1;
}
