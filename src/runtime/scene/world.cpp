#include "runtime/scene/world.h"

#include <unordered_map>

#include "runtime/core/clock.h"
#include "runtime/core/json.h"
#include "runtime/core/log.h"
#include "runtime/core/peer.h"
#include "runtime/scene/resources.h"

namespace rt {

// Components in the order of their creation. Those that end leave a gap, so that a walk over the list can go on.
struct ComponentList {
  std::vector<std::pair<std::uint32_t, Component*>> entries;
  std::size_t gaps = 0;
  std::uint32_t at = 0;  // where a walk is

  void Add(Component& component) {
    auto entry = std::pair(component.m_order, &component);
    if (entries.empty() || entries.back().first < component.m_order) entries.push_back(entry);
    else if (auto at = Find(component); at != entries.end() && at->first == component.m_order)
      gaps -= at->second == nullptr, at->second = &component;
    else entries.insert(at, entry);
  }
  void Remove(Component& component) {
    auto at = Find(component);
    if (at != entries.end() && at->second == &component) at->second = nullptr, ++gaps;
  }
  // A walk goes from place to place by Begin and After: what it calls may add and remove entries.
  Component* Begin(std::size_t place) {
    at = entries[place].first;
    return entries[place].second;
  }
  std::size_t After(std::size_t place) const {
    if (place < entries.size() && entries[place].first == at) return place + 1;
    auto next = std::upper_bound(entries.begin(), entries.end(), at,
                                 [](std::uint32_t order, auto& entry) { return order < entry.first; });
    return std::size_t(next - entries.begin());
  }
  void Compact() {
    if (gaps * 2 <= entries.size()) return;
    std::erase_if(entries, [](auto& entry) { return !entry.second; });
    gaps = 0;
  }

 private:
  std::vector<std::pair<std::uint32_t, Component*>>::iterator Find(const Component& component) {
    return std::lower_bound(entries.begin(), entries.end(), component.m_order,
                            [](auto& entry, std::uint32_t order) { return entry.first < order; });
  }
};

struct World::Data {
  std::vector<std::unique_ptr<Scene>> scenes;  // the active one, then that of the persistent objects
  std::unordered_map<const SceneObject*, std::unique_ptr<SceneObject>> objects;
  std::unordered_map<const Type*, ComponentList> byType;  // alive, under their class and its bases
  std::uint32_t objectCount = 0, componentCount = 0;

  // The frame
  ComponentList fixedUpdates, updates, lateUpdates, routines;  // enabled ones
  Ref<Component> first;
  std::vector<Ref<Component>> starts;
  std::vector<std::pair<Stage, std::function<void()>>> stages;
  float fixedTime = 0;

  // What ends
  std::vector<Ref<Object>> doomed;
  std::vector<std::pair<double, Ref<Object>>> timed;
  std::vector<std::unique_ptr<Object>> graves;  // memory that handlers may still be running in
  std::string nextScene;
  bool quitting = false;
};

static PerPeer<World> s_world;
World& World::current() {
  return *s_world;
}

World::World() : m_data(std::make_unique<Data>()) {
  m_data->scenes.push_back(std::make_unique<Scene>());
  m_data->scenes.push_back(std::make_unique<Scene>());
  Peer::current().AtEnd([this] {
    for (auto& scene : m_data->scenes)
      while (!scene->m_roots.empty()) End(*scene->m_roots.back());
  });
}

World::~World() = default;

// --- objects

SceneObject& World::Make(Scene* scene, Transform* parent) {
  std::unique_ptr<SceneObject> made(new SceneObject);
  SceneObject& object = *made;
  object.m_id = ++m_data->objectCount;
  object.m_scene = scene;
  object.m_transform.m_parent = parent;
  if (parent) parent->m_children.push_back(&object.m_transform);
  else if (scene) scene->m_roots.push_back(&object);
  m_data->objects.emplace(&object, std::move(made));
  return object;
}

void World::Attach(SceneObject& object, std::unique_ptr<Component> component) {
  component->m_object = &object;
  component->m_order = ++m_data->componentCount;
  if (object.m_scene)
    for (const Type* type = &component->type(); type != &Object::StaticType(); type = type->base)
      m_data->byType[type].Add(*component);
  object.m_components.push_back(std::move(component));
}

SceneObject& World::Create(std::string name, Transform* parent) {
  SceneObject& object = Make(parent ? parent->object().m_scene : &activeScene(), parent);
  object.m_name = std::move(name);
  if (object.m_scene) Refresh(object);
  return object;
}

void World::SetScene(SceneObject& root, Scene* scene) {
  root.Visit([&](SceneObject& object) {
    if (!object.m_scene != !scene)
      for (auto& component : object.m_components)
        for (const Type* type = &component->type(); type != &Object::StaticType(); type = type->base)
          scene ? m_data->byType[type].Add(*component) : m_data->byType[type].Remove(*component);
    object.m_scene = scene;
    return false;
  });
}

// --- copies

// Whether values of this type can refer to objects.
static bool HoldsReferences(const Type& type) {
  static thread_local std::unordered_map<const Type*, bool> known;
  auto [entry, isNew] = known.emplace(&type, false);
  if (!isNew) return entry->second;
  bool holds = type.kind == Kind::Reference || type.kind == Kind::Any;
  if (type.kind == Kind::Struct)
    for (const Member& member : type.members) holds |= HoldsReferences(*member.type);
  else if (type.kind == Kind::List || type.kind == Kind::Map || type.kind == Kind::Optional)
    holds |= HoldsReferences(type.element());
  return known[&type] = holds;
}

// Leads references that point into the original to its copy.
static void Redirect(const Type& type, void* value, const std::unordered_map<const Object*, Object*>& copies) {
  if (!HoldsReferences(type)) return;
  switch (type.kind) {
    case Kind::Reference:
      if (auto copy = copies.find(type.pointer->getObject(value)); copy != copies.end())
        type.pointer->setObject(value, copy->second);
      return;
    case Kind::Any: {
      auto& any = *static_cast<Value*>(value);
      if (auto* object = any.If<Ref<Object>>())
        if (auto copy = copies.find(object->get()); copy != copies.end()) any = Ref<Object>(copy->second);
      return;
    }
    case Kind::Struct:
      for (const Member& member : type.members)
        Redirect(*member.type, static_cast<char*>(value) + member.offset, copies);
      return;
    case Kind::List:
      for (std::size_t i = 0; i < type.list->size(value); ++i)
        Redirect(type.element(), type.list->at(value, i), copies);
      return;
    case Kind::Map:
      for (std::size_t i = 0; i < type.map->size(value); ++i)
        Redirect(type.element(), type.map->value(value, i), copies);
      return;
    case Kind::Optional:
      if (void* held = type.optional->get(value)) Redirect(type.element(), held, copies);
      return;
    default: return;
  }
}

SceneObject& World::CopyTree(const SceneObject& original, Scene* scene, Transform* parent, Copies* copies) {
  SceneObject& copy = Make(scene, parent);
  copy.m_name = original.m_name;
  copy.m_layer = original.m_layer;
  copy.m_active = original.m_active;
  copy.m_transform.m_position = original.m_transform.m_position;
  copy.m_transform.m_rotation = original.m_transform.m_rotation;
  copy.m_transform.m_scale = original.m_transform.m_scale;
  copies->emplace(&original, &copy);
  copies->emplace(&original.m_transform, &copy.m_transform);
  copy.m_components.reserve(original.m_components.size());
  for (auto& component : original.m_components) {
    if (!component->alive()) continue;
    const Type& type = component->type();
    std::unique_ptr<Component> made(static_cast<Component*>(type.create()));
    auto* from = static_cast<const char*>(type.self(component.get()));
    auto* to = static_cast<char*>(type.self(made.get()));
    for (const Member& member : type.members)
      if (member.uses & kEditor) member.type->assign(to + member.offset, from + member.offset);
    copies->emplace(component.get(), made.get());
    Attach(copy, std::move(made));
  }
  for (const Transform* child : original.m_transform.m_children)
    CopyTree(child->object(), scene, &copy.m_transform, copies);
  return copy;
}

SceneObject& World::CopyInto(const SceneObject& original, Scene* scene, Transform* parent) {
  Copies copies;
  SceneObject& copy = CopyTree(original, scene, parent, &copies);
  copy.Visit([&](SceneObject& object) {
    for (auto& component : object.m_components) {
      const Type& type = component->type();
      for (const Member& member : type.members)
        if (member.uses & kEditor)
          Redirect(*member.type, static_cast<char*>(type.self(component.get())) + member.offset, copies);
    }
    return false;
  });
  return copy;
}

SceneObject* World::Copy(const SceneObject& original, Transform* parent, bool keepWorldPlace) {
  if (!original.alive()) return nullptr;
  SceneObject& copy = CopyInto(original, parent ? parent->object().m_scene : &activeScene(), parent);
  if (keepWorldPlace) {
    Vec3 scale = original.transform().scale(), above = parent ? parent->scale() : kOne;
    copy.m_transform.m_scale = {scale.x / above.x, scale.y / above.y, scale.z / above.z};
    copy.m_transform.SetPlace(original.transform().position(), original.transform().rotation());
  }
  if (copy.m_scene) Refresh(copy);
  return &copy;
}

SceneObject* World::Copy(const SceneObject& original, Vec3 position, Quat rotation, Transform* parent) {
  if (!original.alive()) return nullptr;
  SceneObject& copy = CopyInto(original, parent ? parent->object().m_scene : &activeScene(), parent);
  copy.m_transform.SetPlace(position, rotation);
  if (copy.m_scene) Refresh(copy);
  return &copy;
}

// --- callbacks

void World::Refresh(SceneObject& root) {
  bool active = root.activeInHierarchy() && root.m_scene;
  std::vector<Ref<Component>> changed;  // handlers may change all of this
  root.Visit([&](SceneObject& object) {
    object.m_on = active && (&object == &root || (object.m_active && object.parent()->m_on));
    for (auto& component : object.m_components)
      if (component->alive() && (object.m_on ? !component->m_created || component->m_on != component->m_enabled
                                             : component->m_on || !component->m_routines.empty()))
        changed.emplace_back(component.get());
    return false;
  });
  auto each = [&](auto&& action) {
    for (auto& component : changed)
      if (component) action(*component);
  };
  if (active)
    each([&](Component& component) {
      if (component.m_created || !component.m_object->m_on) return;
      component.m_created = true;
      Guarded(component.type().name, [&] { component.OnCreate(); });
    });
  each([&](Component& component) {
    if (!component.m_object->m_on) component.StopRoutines();
    if (component.m_object->m_on && component.m_enabled) Enable(component);
    else Disable(component);
  });
}

void World::Enable(Component& component) {
  if (component.m_on) return;
  component.m_on = true;
  std::uint32_t callbacks = component.type().callbacks;
  if (callbacks & kFixedUpdate) m_data->fixedUpdates.Add(component);
  if (callbacks & kUpdate) m_data->updates.Add(component);
  if (callbacks & kLateUpdate) m_data->lateUpdates.Add(component);
  if (!component.m_started) m_data->starts.emplace_back(&component);
  Guarded(component.type().name, [&] { component.OnEnable(); });
}

void World::Disable(Component& component) {
  if (!component.m_on) return;
  component.m_on = false;
  m_data->fixedUpdates.Remove(component);
  m_data->updates.Remove(component);
  m_data->lateUpdates.Remove(component);
  Guarded(component.type().name, [&] { component.OnDisable(); });
}

// --- ends

void World::Detach(Transform& transform) {
  if (transform.m_parent) std::erase(transform.m_parent->m_children, &transform);
  else if (Scene* scene = transform.object().m_scene) std::erase(scene->m_roots, &transform.object());
}

void World::End(Component& component) {
  if (!component.alive()) return;
  Disable(component);
  component.StopRoutines();
  if (component.m_object->m_scene) Guarded(component.type().name, [&] { component.OnDestroy(); });
  if (!component.alive()) return;  // ended itself again
  for (const Type* type = &component.type(); type != &Object::StaticType(); type = type->base) {
    m_data->byType[type].Remove(component);
    m_data->byType[type].Compact();
  }
  component.EndLife();
}

void World::End(SceneObject& root) {
  if (!root.alive()) return;
  root.m_active = false;
  if (root.m_scene) Refresh(root);  // tells all below that they are off, before any of them ends
  std::vector<Ref<SceneObject>> objects;
  root.Visit([&](SceneObject& object) { return objects.emplace_back(&object), false; });
  for (auto& object : objects)
    for (std::size_t i = 0; object && i < object->m_components.size(); ++i) End(*object->m_components[i]);
  if (!root.alive()) return;
  Detach(root.m_transform);
  root.m_transform.m_parent = nullptr;
  root.Visit([&](SceneObject& object) {
    object.m_transform.EndLife();
    object.EndLife();
    auto owned = m_data->objects.find(&object);
    m_data->graves.push_back(std::move(owned->second));
    m_data->objects.erase(owned);
    return false;
  });
}

void World::Destroy(Object* object, float delay) {
  if (!object || !object->alive()) return;
  if (delay > 0) {
    m_data->timed.emplace_back(Clock::current().time + delay, object);
    return;
  }
  if (auto* whole = dynamic_cast<SceneObject*>(object)) whole->m_doomed = true;
  m_data->doomed.emplace_back(object);
}

void World::DestroyImmediate(Object* object) {
  if (!object || !object->alive()) return;
  if (auto* whole = dynamic_cast<SceneObject*>(object)) return End(*whole);
  auto* component = dynamic_cast<Component*>(object);
  if (!component) return;
  End(*component);
  auto& components = component->m_object->m_components;
  for (auto& owned : components)
    if (owned.get() == component) {
      m_data->graves.push_back(std::move(owned));
      std::erase(components, nullptr);
      return;
    }
}

void World::DestroyDoomed() {
  double now = Clock::current().time;
  std::erase_if(m_data->timed, [&](auto& entry) {
    if (entry.first > now) return false;
    m_data->doomed.push_back(std::move(entry.second));
    return true;
  });
  while (!m_data->doomed.empty())
    for (auto& object : std::exchange(m_data->doomed, {})) DestroyImmediate(object.get());
}

void World::KeepAlive(SceneObject& object) {
  SceneObject& root = object.transform().root().object();
  Scene* kept = m_data->scenes.back().get();
  if (root.m_scene == kept) return;
  Detach(root.m_transform);
  kept->m_roots.push_back(&root);
  SetScene(root, kept);
}

// --- scenes

static const std::string& ScenePath(std::string_view name) {
  static const std::string none;
  static thread_local std::string found;
  for (std::string& path : World::sceneList())
    if (path.substr(path.rfind('/') + 1) == name) return found = std::move(path);
  return none;
}

std::vector<std::string> World::sceneList() {
  std::string bytes;
  Json list;
  if (!Resources::Read("scenes.json", bytes) || !Json::Parse(bytes, list)) return {};
  std::vector<std::string> result;
  if (auto* paths = list.If<Json::Array>())
    for (const Json& path : *paths)
      if (auto* text = path.If<std::string>()) result.push_back(*text);
  return result;
}

void World::LoadScene(std::string_view name) {
  if (ScenePath(name).empty()) return LogError("there is no scene {}", name);
  m_data->nextScene = name;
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
  std::string name = std::exchange(m_data->nextScene, {});
  if (name.empty()) return;
  std::string path = ScenePath(name);
  auto* content = Resources::Load<SceneAsset>(path);
  if (!content) return;  // said why
  auto& roots = activeScene().m_roots;
  while (!roots.empty()) End(*roots.front());
  auto& scene = m_data->scenes.front() = std::make_unique<Scene>();
  scene->m_name = name;
  scene->m_path = path;
  // All objects first: a creation callback finds the whole scene.
  SceneObject& made = CopyInto(content->root(), nullptr, nullptr);
  auto children = made.m_transform.m_children;
  for (Transform* child : children) {
    made.m_transform.m_children.erase(made.m_transform.m_children.begin());
    child->m_parent = nullptr;
    child->Changed();
    SetScene(child->object(), scene.get());
    scene->m_roots.push_back(&child->object());
  }
  End(made);
  std::vector<Ref<SceneObject>> created(scene->m_roots.begin(), scene->m_roots.end());
  for (auto& root : created)
    if (root) Refresh(*root);
}

int World::LayerNumber(std::string_view name) {
  static PerPeer<std::optional<std::vector<std::string>>> s_layers;
  auto& layers = *s_layers;
  if (!layers) {
    layers.emplace();
    std::string bytes;
    Json json;
    if (Resources::Read("layers.json", bytes) && Json::Parse(bytes, json))
      if (auto* names = json.Get("layers"); names && names->If<Json::Array>())
        for (const Json& layer : *names->If<Json::Array>())
          layers->push_back(layer.If<std::string>() ? *layer.If<std::string>() : "");
  }
  auto found = std::find(layers->begin(), layers->end(), name);
  return name.empty() || found == layers->end() ? -1 : int(found - layers->begin());
}

SceneObject* World::Find(std::string_view name) const {
  SceneObject* result = nullptr;
  for (auto& scene : m_data->scenes)
    for (SceneObject* root : scene->m_roots)
      if (root->Visit([&](SceneObject& object) { return object.m_name == name && (result = &object); }, false))
        return result;
  return nullptr;
}

std::vector<Component*> World::AllOf(const Type& type, bool inactiveToo) const {
  std::vector<Component*> result;
  auto list = m_data->byType.find(&type);
  if (list == m_data->byType.end()) return result;
  for (auto& [order, component] : list->second.entries)
    if (component && (inactiveToo || component->m_object->m_on)) result.push_back(component);
  return result;
}

// --- the frame

void World::Join(Stage stage, std::function<void()> step) {
  m_data->stages.emplace_back(stage, std::move(step));
}

float World::stepShare() const {
  return std::min(m_data->fixedTime / Clock::current().fixedDelta, 1.0f);
}

void World::RunStage(Stage stage) {
  for (std::size_t i = 0; i < m_data->stages.size(); ++i)
    if (m_data->stages[i].first == stage) {
      auto step = m_data->stages[i].second;  // joining may move the list
      Guarded("frame", step);
    }
}

void World::UpdateFirst(Component& component) {
  m_data->first = &component;
}

void World::RunStarts() {
  for (std::size_t i = 0; i < m_data->starts.size(); ++i) {
    Ref<Component> component = m_data->starts[i];
    if (!component || component->m_started || !component->m_on) continue;  // off again: its next activation asks anew
    component->m_started = true;
    Guarded(component->type().name, [&] { component->OnStart(); });
  }
  m_data->starts.clear();
}

// Calls one operation of all components that were in the list when the walk began.
void World::Walk(ComponentList& list, void (Component::*operation)()) {
  list.Compact();
  std::uint32_t newest = m_data->componentCount;
  for (std::size_t i = 0; i < list.entries.size() && list.entries[i].first <= newest; i = list.After(i)) {
    Component* component = list.Begin(i);
    if (component && component != m_data->first.get())
      Guarded(component->type().name, [&] { (component->*operation)(); });
  }
}

void World::TrackRoutines(Component& component) {
  m_data->routines.Add(component);
}

void World::RunRoutines(Wait::Moment moment) {
  ComponentList& list = m_data->routines;
  list.Compact();
  for (std::size_t i = 0; i < list.entries.size(); i = list.After(i)) {
    Component* component = list.Begin(i);
    if (!component) continue;
    Ref<Component> owner = component;
    auto routines = component->m_routines;
    for (RoutineHandle& routine : routines) routine.Step(moment);
    if (!owner) continue;
    std::erase_if(component->m_routines, [](RoutineHandle& routine) { return !routine.running(); });
    if (component->m_routines.empty()) list.Remove(*component);
  }
}

void World::Frame(float seconds) {
  Clock& clock = Clock::current();
  ChangeScene();
  clock.Advance(seconds);
  RunStage(Stage::Devices);
  RunStarts();

  constexpr int kMostSteps = 16;  // after a long frame the world goes on slower instead of standing still
  m_data->fixedTime = std::min(m_data->fixedTime + clock.delta(), clock.fixedDelta * (kMostSteps + 0.5f));
  while (m_data->fixedTime >= clock.fixedDelta && clock.timeScale > 0) {
    m_data->fixedTime -= clock.fixedDelta;
    Walk(m_data->fixedUpdates, &Component::OnFixedUpdate);
    RunStage(Stage::Simulate);
    RunStage(Stage::Contacts);
  }
  RunStage(Stage::AfterSteps);

  RunStarts();
  if (Component* first = m_data->first.get(); first && first->m_on)
    Guarded(first->type().name, [&] { first->OnUpdate(); });
  Walk(m_data->updates, &Component::OnUpdate);
  RunRoutines(Wait::Update);
  RunStage(Stage::Trees);
  RunStage(Stage::Agents);
  RunStage(Stage::Animate);

  if (Component* first = m_data->first.get(); first && first->m_on)
    Guarded(first->type().name, [&] { first->OnLateUpdate(); });
  Walk(m_data->lateUpdates, &Component::OnLateUpdate);
  RunRoutines(Wait::EndOfFrame);
  RunStage(Stage::EndOfFrame);
  DestroyDoomed();
  m_data->graves.clear();
  RunStage(Stage::Draw);
}

void World::Pause(bool paused) {
  for (Component* component : AllOf(Component::StaticType(), false))
    if (component->alive()) Guarded(component->type().name, [&] { component->OnApplicationPause(paused); });
}

void World::Quit() {
  if (std::exchange(m_data->quitting, true)) return;
  for (Component* component : AllOf(Component::StaticType(), false))
    if (component->alive()) Guarded(component->type().name, [&] { component->OnApplicationQuit(); });
}

bool World::quitting() const {
  return m_data->quitting;
}

}  // namespace rt
