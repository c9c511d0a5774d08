#include <cstdlib>
#include <cstring>

#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

// thornquill [--headless] [--frames N]
int main(int argc, char** argv) {
  int frames = -1;
  for (int i = 1; i < argc; ++i)
    if (!std::strcmp(argv[i], "--frames") && i + 1 < argc) frames = std::atoi(argv[++i]);

  rt::Peer peer;
  rt::Peer::Scope running(peer);
  rt::LogInfo("Thornquill {}", GAME_VERSION);
  rt::World& world = rt::World::current();
  if (auto scenes = rt::World::sceneList(); !scenes.empty())
    world.LoadScene(scenes[0].substr(scenes[0].rfind('/') + 1));
  for (int frame = 0; frame != frames && !world.quitting(); ++frame) world.Frame(1 / 60.0f);
  rt::LogInfo("Ended after {} frames", frames);
  return 0;
}
