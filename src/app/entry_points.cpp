#include "app/entry_points.h"

#include "app/app.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::Startup) {}
RT_DESCRIBE(rpg::Main) {}

namespace rpg {

void Startup::OnCreate() {
  App::Init();
}

void Main::OnCreate() {
  rt::World& world = rt::World::current();
  if (world.All<Main>().size() > 1) {
    rt::LogError("Main already exists");
    return world.DestroyImmediate(&object());
  }
  object().SetName("@main");
  world.KeepAlive(object());
  world.UpdateFirst(*this);
}

void Main::OnUpdate() {
  App::OnBeginFrame();
}

void Main::OnLateUpdate() {
  App::OnEndFrame();
}

void Main::OnApplicationPause(bool paused) {
  App::OnApplicationPause(paused);
}

void Main::OnApplicationQuit() {
  App::OnApplicationQuit();
}

}  // namespace rpg
