/*
 * Starts, steps and ends whole games for tests. Launch boots a fresh peer, then runs frames until
 * the main menu is reached and the loading screen has gone, while Boot stops after the start-up
 * frame. Waiting is counted in frames of game time, not in real time.
 */
#include "kit/application.h"

#include "app/scene_flow.h"
#include "runtime/core/files.h"
#include "runtime/nav/nav_mesh.h"

namespace kit {

void ApplicationTest::Launch(const std::function<void()>& before) {
  Boot(before);
  RunUntil(&App::isInMainMenu);
  RunUntilShown();
}

void ApplicationTest::Boot(const std::function<void()>& before) {
  // The old game has to go before its peer is replaced, and so the scope is dropped before the
  // peer it was made from.
  End();
  m_scope.emplace(m_peer.emplace());
  rt::SetDataFolder(folder.path());
  rt::SeedRandom(1);
  rt::NavMesh::SetWaitForBakes(true);
  log.Clear();
  if (before) before();
  rt::World::current().LoadScene("startup");
  Step();
}

void ApplicationTest::End() {
  m_scope.reset();
  m_peer.reset();
}

void ApplicationTest::Step(int frames, float seconds) {
  while (frames-- > 0) rt::World::current().Frame(seconds);
}

void ApplicationTest::RunUntil(const std::function<bool()>& done) {
  for (int frame = 0; !done(); ++frame) {
    if (frame == 600) throw std::runtime_error("the game has stuck in the scene " + scene());
    Step();
  }
}

void ApplicationTest::RunUntilShown() {
  RunUntil([] { return !App::isLoadingShown() && rt::Clock::current().timeScale == 1; });
}

const std::string& ApplicationTest::scene() {
  return rt::World::current().activeScene().name();
}

}  // namespace kit
