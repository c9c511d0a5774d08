/*
 * Owns the objects of all scenes and runs their components through each frame. Make creates an
 * object, Link gives it a place in the tree, and Refresh brings the components' callbacks in line
 * with what is active and enabled. End runs the closing callbacks and QueueFree takes the object
 * out, but the memory of scene objects stays in `toFree` until late in the frame, as their
 * handlers may still be running. Frame fixes the order of it all: scene changes come first, queued
 * destruction after the updates, drawing last.
 */
#include "runtime/scene/world.h"

#include <deque>
#include <unordered_map>

#include "runtime/core/clock.h"
#include "runtime/core/files.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/component_list.h"
#include "runtime/scene/copier.h"
#include "runtime/scene/resources.h"

namespace rt {

struct World::Data {
  std::vector<std::unique_ptr<Scene>> scenes;             // the active one, then that of the persistent objects
  // Each object's `m_slot` is its index here, so QueueFree can remove it without a search.
  std::vector<std::unique_ptr<SceneObject>> objects;      // templates too, in no order
  std::unordered_map<const Type*, ComponentList> byType;  // components in scenes, by their class and each of its bases
  std::uint32_t objectCount = 0, componentCount = 0;
  Copier copier;
  std::vector<Component*> scratch;  // scratch memory of Refresh, empty between calls
  std::optional<std::vector<std::string>> layers;

  // The frame
  ComponentList fixedUpdates, updates, lateUpdates;  // enabled ones
  ComponentList routines;
  Ref<Component> first;
  // May hold a component twice, if it was disabled and enabled again before its start; `m_started`
  // lets OnStart run just once.
  std::vector<Ref<Component>> toStart;
  // A deque doesn't move its elements when it grows at the end, so the running function stays in
  // place.
  std::deque<std::pair<Stage, std::function<void()>>> steps;  // a step may register another
  // Time that has passed but hasn't been used up by fixed steps.
  float fixedTime = 0;

  // Destruction
  std::vector<Ref<Object>> toDestroy;
  std::vector<std::pair<double, Ref<Object>>> timedDestructions;
  // Destroyed objects, freed at the end of the frame: their handlers may still be running.
  std::vector<std::unique_ptr<Object>> toFree;
  std::string nextScene;  // the path of the scene to load
  bool quitting = false, paused = false;
};

static PerPeer<World> s_world;
World& World::current() {
  return *s_world;
}

World::World() : m_data(std::make_unique<Data>()) {
  m_data->scenes.push_back(std::make_unique<Scene>());
  m_data->scenes.push_back(std::make_unique<Scene>());
  Peer::current().AddExitHandler([this] {
    // Ends the active scene's roots before the persistent ones. Both lists are read anew on every
    // pass, because a handler may add roots.
    auto &roots = activeScene().m_roots, &persistentRoots = m_data->scenes.back()->m_roots;
    while (!roots.empty() || !persistentRoots.empty()) End(*(roots.empty() ? persistentRoots : roots).back());
    m_data->toFree.clear();
  });
}

World::~World() = default;

// --- objects

SceneObject& World::Make(Scene* scene) {
  SceneObject& object = *m_data->objects.emplace_back(new SceneObject);
  object.m_slot = std::uint32_t(m_data->objects.size() - 1);
  object.m_id = ++m_data->objectCount;
  object.m_scene = scene;
  return object;
}

// Expects a transform that is in no list: it isn't removed from an earlier parent. A root without
// a scene, such as a template's, is listed nowhere.
void World::Link(Transform& transform, Transform* parent) {
  transform.m_parent = parent;
  transform.MarkTreeChanged();
  if (parent) parent->m_children.push_back(&transform);
  else if (Scene* scene = transform.object().m_scene) scene->m_roots.push_back(&transform.object());
}

// Looks in the list that Link chose, so the object's scene mustn't change between the two calls.
void World::Unlink(Transform& transform) {
  transform.MarkTreeChanged();
  if (transform.m_parent) std::erase(transform.m_parent->m_children, &transform);
  else if (Scene* scene = transform.object().m_scene) std::erase(scene->m_roots, &transform.object());
  transform.m_parent = nullptr;
}

void World::Attach(SceneObject& object, std::unique_ptr<Component> component) {
  object.m_transform.MarkTreeChanged();
  component->m_object = &object;
  component->m_creationOrder = ++m_data->componentCount;
  if (object.m_scene) Register(*component, true);
  object.m_components.push_back(std::move(component));
}

// Enters the component under its own class and each base below Object: a SplineCursor is found as
// a SplineCursor and as a Component.
void World::Register(Component& component, bool known) {
  for (const Type* type = &component.type(); type != &Object::StaticType(); type = type->base)
    known ? m_data->byType[type].Add(component) : m_data->byType[type].Remove(component);
}

void World::SetScene(SceneObject& root, Scene* scene) {
  root.Visit([&](SceneObject& object) {
    // True only when the object enters or leaves scenes altogether. Moving from one scene to
    // another keeps its registration.
    if (!object.m_scene != !scene)
      for (auto& component : object.m_components) Register(*component, scene && component->alive());
    object.m_scene = scene;
    return false;
  });
}

// Clears the caller's `parent` if it is no longer alive, so the following Link makes the object a
// root of the active scene.
Scene* World::SceneForChild(Transform*& parent) {
  if (parent && !parent->alive()) parent = nullptr;
  return parent ? parent->object().m_scene : &activeScene();
}

SceneObject& World::Create(std::string name, Transform* parent) {
  SceneObject& object = Make(SceneForChild(parent));
  Link(object.m_transform, parent);
  object.m_name = std::move(name);
  Refresh(object);
  return object;
}

SceneObject* World::Copy(const SceneObject& original, Transform* parent, bool keepWorldTransform) {
  if (!original.alive()) return nullptr;
  SceneObject& copy = m_data->copier.Copy(*this, original, SceneForChild(parent));
  Link(copy.m_transform, parent);
  const Transform& place = original.transform();
  // Must follow Link, because the world transform depends on the parent.
  if (keepWorldTransform) copy.m_transform.SetWorld(place.position(), place.rotation(), place.scale());
  return ActivateCopy(copy);
}

SceneObject* World::Copy(const SceneObject& original, Vec3 position, Quat rotation, Transform* parent) {
  if (!original.alive()) return nullptr;
  SceneObject& copy = m_data->copier.Copy(*this, original, SceneForChild(parent));
  Link(copy.m_transform, parent);
  copy.m_transform.SetPlace(position, rotation);
  return ActivateCopy(copy);
}

// A callback may destroy the copy while it is being activated; callers then get null.
SceneObject* World::ActivateCopy(SceneObject& copy) {
  Refresh(copy);
  return copy.alive() ? &copy : nullptr;
}

// --- callbacks

void World::Refresh(std::span<SceneObject* const> roots) {
  // Handlers may destroy some of these components, but m_data->toFree keeps their memory.
  std::vector<Component*> changed = std::move(m_data->scratch);
  // This pass only collects, so no handler can change the tree during the visit. After it, all
  // OnCreate calls come before the first OnEnable.
  for (SceneObject* root : roots)
    root->Visit([&](SceneObject& object) {
      // Uses the parent's recorded state, so parents have to be visited before their children.
      object.m_activeAtRefresh =
          object.m_scene && object.m_active && (!object.parent() || object.parent()->m_activeAtRefresh);
      // On an active object, picks components not yet created or whose last enable callback
      // disagrees with `m_enabled`; on an inactive one, those still enabled or with routines to
      // stop.
      for (auto& component : object.m_components)
        if (object.m_activeAtRefresh ? !component->m_created || component->m_enableCalled != component->m_enabled
                                     : component->m_enableCalled || !component->m_routines.empty())
          changed.push_back(component.get());
      return false;
    });
  for (Component* component : changed) {
    // Checks the state again, since an earlier handler in this loop may have ended the component
    // or deactivated its object.
    if (component->m_created || component->m_ending || !component->m_object->m_activeAtRefresh) continue;
    // Set before the call, so that a nested Refresh doesn't create the component twice.
    component->m_created = true;
    CatchAndLog(component->type().name, [&] { component->OnCreate(); });
  }
  for (Component* component : changed) {
    if (!component->m_object->m_activeAtRefresh) component->StopRoutines();
    if (component->m_object->m_activeAtRefresh && component->m_enabled) Enable(*component);
    else Disable(*component);
  }
  changed.clear();
  // While the vector was moved out, a nested Refresh worked with one of its own. Returning it
  // cleared lets the next call reuse its memory.
  m_data->scratch = std::move(changed);
}

void World::Enable(Component& component) {
  if (component.m_enableCalled || component.m_ending) return;
  // Set before OnEnable, so that a handler which leads back here doesn't enable the component
  // twice.
  component.m_enableCalled = true;
  std::uint32_t callbacks = component.type().callbacks;
  if (callbacks & kFixedUpdate) m_data->fixedUpdates.Add(component);
  if (callbacks & kUpdate) m_data->updates.Add(component);
  if (callbacks & kLateUpdate) m_data->lateUpdates.Add(component);
  if (!component.m_started) m_data->toStart.emplace_back(&component);
  CatchAndLog(component.type().name, [&] { component.OnEnable(); });
}

void World::Disable(Component& component) {
  if (!component.m_enableCalled) return;
  component.m_enableCalled = false;
  m_data->fixedUpdates.Remove(component);
  m_data->updates.Remove(component);
  m_data->lateUpdates.Remove(component);
  CatchAndLog(component.type().name, [&] { component.OnDisable(); });
}

// --- destruction

void World::End(Component& component) {
  // Marks the component first: a handler that destroys it again returns here.
  if (std::exchange(component.m_ending, true)) return;
  Disable(component);
  // Components of templates, which have no scene, get no OnDestroy.
  if (component.m_object->m_scene) CatchAndLog(component.type().name, [&] { component.OnDestroy(); });
  component.StopRoutines();
  m_data->routines.Remove(component);
  Register(component, false);
  component.EndLife();
  component.transform().MarkTreeChanged();
}

void World::End(SceneObject& root) {
  if (!root.alive()) return;
  root.m_active = false;
  Refresh(root);  // disables all below before any of them is destroyed

  // Repeats until nothing is left: handlers may add objects below it, take some away, or destroy it themselves.
  std::vector<Component*> left;
  do {
    left.clear();
    root.Visit([&](SceneObject& object) {
      for (auto& component : object.m_components)
        if (!component->m_ending) left.push_back(component.get());
      return false;
    });
    // A handler may have moved an object out of this tree since the list was made; its components
    // are spared.
    for (Component* component : left)
      if (component->transform().IsChildOf(root.m_transform)) End(*component);
  } while (!left.empty());
  // A handler may have ended the root itself. That nested call has then unlinked and queued
  // everything already.
  if (!root.alive()) return;

  Unlink(root.m_transform);
  // Has to be read before QueueFree clears the scene.
  const bool mayRun = root.m_scene;
  const auto before = std::ptrdiff_t(m_data->toFree.size());
  root.Visit([&](SceneObject& object) { return QueueFree(object), false; });
  if (!mayRun)  // templates run no handlers, so nothing uses their memory any more
    m_data->toFree.erase(m_data->toFree.begin() + before, m_data->toFree.end());
}

void World::QueueFree(SceneObject& object) {
  object.m_transform.EndLife();
  object.EndLife();
  object.m_scene = nullptr;
  object.m_activeAtRefresh = false;
  auto& objects = m_data->objects;
  // Fills the gap with the last object: when slot 1 of 5 is freed, the object from slot 4 takes
  // slot 1 and the list shrinks to 4. For the last object itself this changes nothing.
  objects.back()->m_slot = object.m_slot;
  std::swap(objects[object.m_slot], objects.back());
  m_data->toFree.push_back(std::move(objects.back()));
  objects.pop_back();
}

// Only queues the object; its handlers run in DestroyQueued, or after `delay` seconds of the
// clock's time in the first such call.
void World::Destroy(Object* object, float delay) {
  if (!object || !object->alive()) return;
  if (delay > 0) {
    m_data->timedDestructions.emplace_back(Clock::current().time + delay, object);
    return;
  }
  if (auto* whole = dynamic_cast<SceneObject*>(object)) {
    whole->m_destroyed = true;
    whole->m_transform.MarkTreeChanged();
  }
  m_data->toDestroy.emplace_back(object);
}

void World::DestroyImmediate(Object* object) {
  if (!object || !object->alive()) return;
  if (auto* whole = dynamic_cast<SceneObject*>(object)) return End(*whole);
  auto* component = dynamic_cast<Component*>(object);
  if (!component) return;
  // Destroys the whole object with its transform: it can't exist without one.
  if (component == &component->transform()) return End(component->object());
  End(*component);
  auto& components = component->m_object->m_components;
  for (auto& owned : components)
    if (owned.get() == component) {
      // Keeps the memory until `toFree` is cleared, since the component may be destroying itself
      // from its own handler.
      m_data->toFree.push_back(std::move(owned));
      std::erase(components, nullptr);
      return;
    }
}

void World::DestroyQueued() {
  double now = Clock::current().time;
  // Entries are in no order of time, so each is checked. Those that are due move to the common
  // queue.
  std::erase_if(m_data->timedDestructions, [&](auto& entry) {
    if (entry.first > now) return false;
    m_data->toDestroy.push_back(std::move(entry.second));
    return true;
  });
  // Each pass takes the whole queue and leaves an empty one, so handlers can queue more while it
  // runs; the loop ends when they add nothing.
  while (!m_data->toDestroy.empty())
    for (auto& object : std::exchange(m_data->toDestroy, {})) DestroyImmediate(object.get());
}

// Applies to the whole tree that contains the object, not just to the object.
void World::KeepAlive(SceneObject& object) {
  SceneObject& root = object.transform().root().object();
  Scene* persistentScene = m_data->scenes.back().get();
  if (!root.m_scene || root.m_scene == persistentScene) return;
  // The order matters: Unlink needs the old scene to find the list, and Link the new one.
  Unlink(root.m_transform);
  SetScene(root, persistentScene);
  Link(root.m_transform, nullptr);
}

// --- scenes

static std::vector<std::string> ToTexts(const Json* list) {
  // An element that isn't text becomes an empty string instead of being left out, because
  // LayerNumber counts positions: in ["A", 5, "B"], B stays number 2.
  std::vector<std::string> result;
  if (auto* elements = list ? list->GetIf<Json::Array>() : nullptr)
    for (const Json& element : *elements)
      result.push_back(element.GetIf<std::string>() ? *element.GetIf<std::string>() : "");
  return result;
}

std::vector<std::string> World::sceneList() {
  Json list = Resources::ReadJson("scenes.json");
  return ToTexts(&list);
}

// Only notes the path; the change comes at the start of the next frame. A later successful call
// before then replaces it.
void World::LoadScene(std::string_view name) {
  std::vector<std::string> paths = sceneList();
  auto found = std::ranges::find(paths, name, BaseName);
  if (found == paths.end()) return LogError("there is no scene {}", name);
  m_data->nextScene = *found;
}

bool World::loading() const {
  return !m_data->nextScene.empty();
}
Scene& World::activeScene() {
  return *m_data->scenes.front();
}
const std::vector<std::unique_ptr<Scene>>& World::scenes() const {
  return m_data->scenes;
}

void World::ChangeScene() {
  std::string path = std::exchange(m_data->nextScene, {});
  if (path.empty()) return;
  // Loads before anything is ended, so the current scene goes on if this fails. The path is
  // already cleared, so it isn't tried again.
  auto* content = Resources::Load<SceneAsset>(path);
  if (!content) return LogError("the scene {} can't be loaded", path);
  Scene& scene = activeScene();
  while (!scene.m_roots.empty()) End(*scene.m_roots.front());
  scene.m_name = BaseName(path);
  scene.m_path = path;

  // Creates all objects first: a creation callback may need any of them.
  SceneObject& holder = m_data->copier.Copy(*this, content->root(), &scene);
  // The copied root only holds the scene's real roots. Emptying its list first detaches them, so
  // that QueueFree takes the holder alone.
  for (Transform* child : std::exchange(holder.m_transform.m_children, {})) Link(*child, nullptr);
  QueueFree(holder);
  Refresh(scene.m_roots);
}

int World::LayerNumber(std::string_view name) {
  auto& layers = current().m_data->layers;
  // The optional tells "not read yet" from a list that is empty, so the file is read just once.
  if (!layers) layers = ToTexts(Resources::ReadJson("layers.json").Get("layers"));
  auto found = std::ranges::find(*layers, name);
  return name.empty() || found == layers->end() ? -1 : int(found - layers->begin());
}

SceneObject* World::Find(std::string_view name) const {
  // The assignment in the callback gives a non-null pointer, which counts as true and ends the
  // visit at the first match.
  SceneObject* result = nullptr;
  for (auto& scene : m_data->scenes)
    for (SceneObject* root : scene->m_roots)
      if (root->Visit([&](SceneObject& object) { return object.m_name == name && (result = &object); }, false))
        return result;
  return nullptr;
}

// Returns a list of its own, so callers can run handlers that change the registered lists.
// Disabled components on active objects are included even without `includeInactive`.
std::vector<Component*> World::AllOf(const Type& type, bool includeInactive) const {
  std::vector<Component*> result;
  m_data->byType[&type].ForEach([&](Component& component) {
    if (includeInactive || component.m_object->m_activeAtRefresh) result.push_back(&component);
  });
  return result;
}

// --- the frame

void World::RegisterStep(Stage stage, std::function<void()> step) {
  m_data->steps.emplace_back(stage, std::move(step));
}

float World::interpolationFactor() const {
  // With a fixed step of 0.02 and 0.005 left over, this gives 0.25. The limit matters while a time
  // scale of 0 keeps the fixed steps from using up the time.
  return std::min(m_data->fixedTime / Clock::current().fixedDelta, 1.0f);
}

void World::RunStage(Stage stage) {
  // Goes by index and reads the size each time, so a step registered for this stage while it runs
  // still gets its turn.
  for (std::size_t i = 0; i < m_data->steps.size(); ++i)
    if (m_data->steps[i].first == stage) CatchAndLog("frame", m_data->steps[i].second);
}

void World::UpdateFirst(Component& component) {
  m_data->first = &component;
}

void World::RunStart(Component& component) {
  if (std::exchange(component.m_started, true)) return;
  CatchAndLog(component.type().name, [&] { component.OnStart(); });
}

// An OnStart that enables further components lengthens the list, and their starts run in this same
// pass.
void World::RunStarts() {
  // Skips components that were disabled since: their next activation queues them again.
  for (std::size_t i = 0; i < m_data->toStart.size(); ++i)
    if (Component* component = m_data->toStart[i].get(); component && component->m_enableCalled) RunStart(*component);
  m_data->toStart.clear();
}

void World::RunUpdates(ComponentList& list, void (Component::*operation)()) {
  auto update = [&](Component& component) {
    if (component.m_enableCalled) RunStart(component);  // for a component that was enabled earlier in this frame
    // Asks again, because OnStart may have disabled the component.
    if (component.m_enableCalled) CatchAndLog(component.type().name, [&] { (component.*operation)(); });
  };
  Component* first = m_data->first.get();
  if (first) update(*first);
  list.ForEach([&](Component& component) {
    if (&component != first) update(component);
  });
}

void World::TrackRoutines(Component& component) {
  m_data->routines.Add(component);
}

void World::RunRoutines(Wait::Moment moment) {
  m_data->routines.ForEach([&](Component& component) {
    auto& routines = component.m_routines;
    // Skips routines that a step adds: their own first step has already run. The copied handle keeps a routine that
    // stops itself alive.
    for (std::size_t i = 0, count = routines.size(); i < std::min(count, routines.size()); ++i)
      RoutineHandle(routines[i]).Step(moment);
    // Finished routines are removed only after the loop, so that the indices don't shift under it.
    std::erase_if(routines, [](RoutineHandle& routine) { return !routine.isRunning(); });
    if (routines.empty()) m_data->routines.Remove(component);
  });
}

void World::Frame(float seconds) {
  Clock& clock = Clock::current();
  ChangeScene();
  clock.Advance(seconds);
  RunStage(Stage::Devices);
  RunStarts();

  m_data->fixedTime += clock.step();
  // From 0, a step of 0.05 with a fixed step of 0.02 runs twice and leaves 0.01 for the next
  // frame. The time scale is checked every time, so a handler that sets it to 0 halts the
  // remaining steps.
  while (m_data->fixedTime >= clock.fixedDelta && clock.timeScale > 0) {
    m_data->fixedTime -= clock.fixedDelta;
    RunUpdates(m_data->fixedUpdates, &Component::OnFixedUpdate);
    RunStage(Stage::Simulate);
    RunStage(Stage::Contacts);
  }
  RunStage(Stage::AfterSteps);

  // Starts what the fixed steps have enabled, ahead of any OnUpdate.
  RunStarts();
  RunUpdates(m_data->updates, &Component::OnUpdate);
  RunRoutines(Wait::Update);
  RunStage(Stage::Trees);
  RunStage(Stage::Agents);
  RunStage(Stage::Animate);

  RunUpdates(m_data->lateUpdates, &Component::OnLateUpdate);
  RunRoutines(Wait::EndOfFrame);
  RunStage(Stage::EndOfFrame);
  DestroyQueued();
  // Comes after the frame's updates, routines and destruction, whose handlers may still have used
  // this memory.
  m_data->toFree.clear();
  RunStage(Stage::Draw);
}

bool World::paused() const {
  return m_data->paused;
}

void World::Pause(bool paused) {
  // Set before the callbacks, so that handlers which ask paused() get the new state.
  m_data->paused = paused;
  for (Component* component : AllOf(Component::StaticType(), false))
    if (component->alive()) CatchAndLog(component->type().name, [&] { component->OnApplicationPause(paused); });
}

void World::Quit() {
  // Only the first call informs the components; further ones, also from a handler, return here.
  if (std::exchange(m_data->quitting, true)) return;
  for (Component* component : AllOf(Component::StaticType(), false))
    if (component->alive()) CatchAndLog(component->type().name, [&] { component->OnApplicationQuit(); });
}

bool World::isQuitting() const {
  return m_data->quitting;
}

}  // namespace rt
