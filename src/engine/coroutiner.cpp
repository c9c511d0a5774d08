#include "engine/coroutiner.h"

#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(vald::engine::CoroutinerInstance) {}

namespace vald::engine {

namespace {

struct CoroutinerState {
  bool keepInstance = false;
  rt::Ref<CoroutinerInstance> instance;
};
rt::PerPeer<CoroutinerState> s_coroutiner;

rt::Routine RunThenDestroy(CoroutinerInstance& host, rt::Routine routine) {
  rt::RoutineHandle nested = host.Start(std::move(routine));
  co_await rt::Finished(nested);
  rt::Destroy(&host.object());
}

rt::Routine AfterFrames(std::function<void()> action, int frames) {
  if (!action) co_return;
  for (int i = 0; i < frames; ++i) co_await rt::EndOfFrame();
  action();
}

rt::Routine AfterSeconds(std::function<void()> action, float seconds) {
  if (!action) co_return;
  co_await rt::Seconds(seconds);
  action();
}

}  // namespace

rt::RoutineHandle CoroutinerInstance::DestroyWhenComplete(rt::Routine routine) {
  return Start(RunThenDestroy(*this, std::move(routine)));
}

bool Coroutiner::keepInstance() {
  return s_coroutiner->keepInstance;
}

void Coroutiner::SetKeepInstance(bool keep) {
  s_coroutiner->keepInstance = keep;
}

rt::RoutineHandle Coroutiner::StartCoroutine(rt::Routine routine) {
  if (keepInstance()) return StartCoroutineKeepInctance(std::move(routine));
  return StartCoroutineNewInctance(std::move(routine));
}

rt::RoutineHandle Coroutiner::StartCoroutineKeepInctance(rt::Routine routine) {
  if (!s_coroutiner->instance) s_coroutiner->instance = &CreateInstance();
  return s_coroutiner->instance->Start(std::move(routine));
}

rt::RoutineHandle Coroutiner::StartCoroutineNewInctance(rt::Routine routine) {
  return CreateInstance().DestroyWhenComplete(std::move(routine));
}

CoroutinerInstance& Coroutiner::CreateInstance() {
  rt::World& world = rt::World::current();
  rt::SceneObject& host = world.Create("@CoroutinerInstance");
  world.KeepAlive(host);
  return host.Add<CoroutinerInstance>();
}

void Coroutiner::RunInFrames(std::function<void()> action, int inFrames) {
  StartCoroutine(AfterFrames(std::move(action), inFrames));
}

void Coroutiner::RunInSeconds(std::function<void()> action, float seconds) {
  StartCoroutine(AfterSeconds(std::move(action), seconds));
}

}  // namespace vald::engine
