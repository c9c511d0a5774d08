#include <cstdlib>
#include <cstring>

#include "engine/platform.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

// thornquill [--headless] [--frames N] [--platform desktop|android]
int main(int argc, char** argv) {
  int frames = -1;
  const char* platform = "desktop";
  for (int i = 1; i + 1 < argc; ++i) {
    if (!std::strcmp(argv[i], "--frames")) frames = std::atoi(argv[++i]);
    else if (!std::strcmp(argv[i], "--platform")) platform = argv[++i];
  }

  rt::Peer peer;
  rt::Peer::Scope running(peer);
  if (!vald::engine::Platform::Choose(platform)) {
    rt::LogError("there is no platform {}", platform);
    return 1;
  }
  rt::LogInfo("Thornquill {}", GAME_VERSION);
  rt::World& world = rt::World::current();
  if (auto scenes = rt::World::sceneList(); !scenes.empty())
    world.LoadScene(scenes[0].substr(scenes[0].rfind('/') + 1));
  for (int frame = 0; frame != frames && !world.quitting(); ++frame) world.Frame(1 / 60.0f);
  rt::LogInfo("Ended after {} frames", frames);
  return 0;
}
