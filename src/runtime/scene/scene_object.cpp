/*
 * Keeps a tree of objects whose transforms store local values, and works out world values by going
 * up the parents. The setters of position, rotation and scale end in Transform::Changed, which
 * invalidates cached matrices and raises versions down the subtree. Changes of parent or activity
 * and added components end in World::Refresh, once the new state is in place. Operations are sent
 * by name, to receivers collected beforehand, since a call may change the tree.
 */
#include "runtime/scene/scene_object.h"

#include "runtime/core/log.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rt::Component) {
  type.editor("enabled", &Component::m_enabled);
  RT_CALL(SetEnabled);
}

RT_DESCRIBE(rt::Transform) {}

RT_DESCRIBE(rt::SceneObject) {
  RT_CALL(SetActive);
}

namespace rt {

// --- Component

bool Component::isRunning() const {
  return m_enableCalled;
}

void Component::SetEnabled(bool enabled) {
  if (m_enabled == enabled) return;
  m_enabled = enabled;
  if (m_object) transform().MarkTreeChanged();
  if (!m_object || !m_object->m_activeAtRefresh || !m_created) return;
  if (enabled) World::current().Enable(*this);
  else World::current().Disable(*this);
}

RoutineHandle Component::Start(Routine routine) {
  if (!alive() || !m_object->m_scene) return {};
  auto state = std::make_shared<RoutineState>(std::move(routine));
  RoutineHandle handle(state);
  m_routines.push_back(handle);
  World::current().TrackRoutines(*this);
  // The routine runs to its first wait inside this call. Its handle is stored before, so a
  // StopRoutines from within already reaches it, and the local pointer keeps the state alive even
  // if the list is emptied meanwhile.
  state->Resume();
  return handle;
}

void Component::StopRoutines() {
  // The list is emptied first, because ending a routine destroys its locals, whose destructors
  // could start or stop routines while the loop runs.
  for (RoutineHandle& routine : std::exchange(m_routines, {})) routine.Stop();
}

static Routine CallAfter(float seconds, std::function<void()> action) {
  co_await Seconds(seconds);
  action();
}

void Component::RunAfter(float seconds, std::function<void()> action) {
  Start(CallAfter(seconds, std::move(action)));
}

// --- Transform

Transform& Transform::root() {
  Transform* top = this;
  while (top->m_parent) top = top->m_parent;
  return *top;
}

template <class Item>
static int PlaceOf(const std::vector<Item*>& items, const Item* item) {
  return int(std::find(items.begin(), items.end(), item) - items.begin());
}

template <class Item>
static void MoveTo(std::vector<Item*>& items, Item* item, int index) {
  // The index counts the list without the item: moving A in [A, B, C] to 1 gives [B, A, C], and an
  // index of 9 becomes 2, the end.
  std::erase(items, item);
  items.insert(items.begin() + std::clamp(index, 0, int(items.size())), item);
}

int Transform::siblingIndex() const {
  if (m_parent) return PlaceOf(m_parent->m_children, const_cast<Transform*>(this));
  return object().m_scene ? PlaceOf(object().m_scene->m_roots, &object()) : 0;
}

void Transform::SetSiblingIndex(int index) {
  MarkTreeChanged();
  if (m_parent) MoveTo(m_parent->m_children, this, index);
  else if (object().m_scene) MoveTo(object().m_scene->m_roots, &object(), index);
}

void Transform::SetParent(Transform* parent, bool keepWorldTransform) {
  if (parent == m_parent || !alive() || (parent && !parent->alive())) return;
  if (parent && parent->IsChildOf(*this)) return LogError("{} can't be moved below itself", object().path());
  // World values depend on the old parent, so they are read before Unlink and turned into local
  // ones only after Link.
  Vec3 worldPosition = position(), worldScale = scale();
  Quat worldRotation = rotation();
  World& world = World::current();
  world.Unlink(*this);
  if (parent && parent->object().m_scene != object().m_scene) world.SetScene(object(), parent->object().m_scene);
  world.Link(*this, parent);
  if (keepWorldTransform) SetWorld(worldPosition, worldRotation, worldScale);
  else Changed();
  world.Refresh(object());
}

void Transform::SetWorld(Vec3 position, Quat rotation, Vec3 scale) {
  // Per axis, a world scale of 6 below a parent scale of 2 is stored as 3. An axis on which the
  // parent is 0 gets 0 instead of a division by zero.
  Vec3 above = m_parent ? m_parent->scale() : kOne;
  auto divide = [](float a, float b) { return b != 0 ? a / b : 0; };
  m_scale = {divide(scale.x, above.x), divide(scale.y, above.y), divide(scale.z, above.z)};
  SetPlace(position, rotation);
}

bool Transform::IsChildOf(const Transform& ancestor) const {
  for (const Transform* t = this; t; t = t->m_parent)
    if (t == &ancestor) return true;
  return false;
}

void Transform::SetLocalPosition(Vec3 position) {
  m_position = position;
  Changed();
}

// Records and peers may give four zeros for "not rotated". Physics couldn't make axes from those, so they become the
// identity.
static Quat NormalizedOrIdentity(Quat q) {
  return std::abs(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w - 1) > 1e-3f ? q.Normalized() : q;
}

void Transform::SetLocalRotation(Quat rotation) {
  m_rotation = NormalizedOrIdentity(rotation);
  Changed();
}

void Transform::SetLocalScale(Vec3 scale) {
  m_scale = scale;
  Changed();
}

Vec3 Transform::position() const {
  return m_parent ? m_parent->ToWorld(m_position) : m_position;
}
Quat Transform::rotation() const {
  return m_parent ? m_parent->rotation() * m_rotation : m_rotation;
}
Vec3 Transform::scale() const {
  return m_parent ? Scale(m_parent->scale(), m_scale) : m_scale;
}

void Transform::SetPosition(Vec3 position) {
  SetLocalPosition(m_parent ? m_parent->ToLocal(position) : position);
}

void Transform::SetRotation(Quat rotation) {
  SetLocalRotation(m_parent ? (m_parent->rotation().Inverse() * rotation).Normalized() : rotation);
}

void Transform::SetPlace(Vec3 position, Quat rotation) {
  // Written directly, not through SetRotation, so that Changed runs once for both values, from
  // SetPosition.
  m_rotation = m_parent ? (m_parent->rotation().Inverse() * rotation).Normalized() : NormalizedOrIdentity(rotation);
  SetPosition(position);
}

void Transform::SetForward(Vec3 direction) {
  if (direction.Normalized().LengthSquared() > 0) SetRotation(Quat::Look(direction));
}

const Matrix4& Transform::matrix() const {
  if (!m_matrixValid) {
    Matrix4 local = Matrix4::Compose(m_position, m_rotation, m_scale);
    // Goes up only to the nearest ancestor with a valid matrix. This relies on Changed reaching
    // all descendants, or a child would keep a place computed from an outdated parent.
    m_matrix = m_parent ? m_parent->matrix() * local : local;
    m_matrixValid = true;
  }
  return m_matrix;
}

void Transform::Changed() {
  m_matrixValid = false;
  ++m_version;
  object().Changed();
  // Doesn't stop at a child whose matrix is already invalid: its version must still rise, and its
  // object may have to report.
  for (Transform* child : m_children) child->Changed();
}

// --- SceneObject

SceneObject::SceneObject() {
  m_transform.m_object = this;
}
SceneObject::~SceneObject() = default;

std::string SceneObject::path() const {
  return parent() ? parent()->path() + "/" + m_name : m_name;
}

void SceneObject::SetLayer(int layer) {
  m_layer = std::clamp(layer, 0, 31);
  Changed();
}

void SceneObject::Changed() {
  if (!m_reports) return;
  for (auto& component : m_components) component->OnObjectChanged();
}

bool SceneObject::activeInHierarchy() const {
  return m_active && (!parent() || parent()->activeInHierarchy());
}

void SceneObject::SetActive(bool active) {
  if (m_active == active) return;
  m_active = active;
  m_transform.MarkTreeChanged();
  World::current().Refresh(*this);
}

Object* SceneObject::As(const Type& wanted) {
  if (type().Is(wanted)) return this;
  for (auto& component : m_components)
    if (component->alive() && component->type().Is(wanted)) return component.get();
  return m_transform.type().Is(wanted) ? &m_transform : nullptr;
}

SceneObject* SceneObject::Find(std::string_view path) {
  SceneObject* object = this;
  while (object && !path.empty()) {
    std::string_view name = path.substr(0, path.find('/'));
    // For "Body/Arm" the name is "Body" and 5 characters go, leaving "Arm"; then min(3, 4) leaves
    // nothing. The first child of a name is followed without a way back: if only a second "Body"
    // holds "Arm", the result is null.
    path.remove_prefix(std::min(path.size(), name.size() + 1));
    SceneObject* next = nullptr;
    for (Transform* child : object->m_transform.m_children)
      if (child->name() == name) {
        next = &child->object();
        break;
      }
    object = next;
  }
  return object;
}

bool SceneObject::Visit(const std::function<bool(SceneObject&)>& visit, bool includeInactive) const {
  // Looks at each object's own flag, so an inactive one cuts off its whole subtree, while inactive
  // ancestors above the start make no difference.
  if (!includeInactive && !m_active) return false;
  if (visit(const_cast<SceneObject&>(*this))) return true;
  for (std::size_t i = 0; i < m_transform.m_children.size(); ++i)  // a visit may add children
    if (m_transform.m_children[i]->object().Visit(visit, includeInactive)) return true;
  return false;
}

Component* SceneObject::Add(const Type& type) {
  if (!type.create || !type.Is(Component::StaticType())) {
    LogError("{} can't be added to {}", type.name, path());
    return nullptr;
  }
  std::unique_ptr<Component> made(static_cast<Component*>(type.create()));
  Component* component = made.get();
  World& world = World::current();
  world.Attach(*this, std::move(made));
  world.Refresh(*this);
  return component;
}

bool SceneObject::Send(std::string_view name, const Value& argument) {
  bool received = alive() && rt::Invoke(*this, name, argument);
  // Collected first, as an operation may add or remove components and so invalidate a loop over
  // m_components. A Ref whose component has ended tests false and is skipped.
  std::vector<Ref<Component>> components;
  for (auto& component : m_components)
    if (component->type().FindCall(name)) components.emplace_back(component.get());
  for (auto& component : components)
    if (component) CatchAndLog(name, [&] { received |= rt::Invoke(*component, name, argument); });
  return received;
}

void SceneObject::SendUpwards(std::string_view name, const Value& argument) {
  // Taken before Send, since a receiver may move or destroy this object; the message still goes to
  // the former parent.
  Ref<SceneObject> above = parent();
  Send(name, argument);
  if (above) above->SendUpwards(name, argument);
}

void SceneObject::Broadcast(std::string_view name, const Value& argument) {
  std::vector<Ref<SceneObject>> objects;
  // Returning false keeps the visit going through the whole subtree, inactive objects included.
  // Objects that a receiver adds aren't reached.
  Visit([&](SceneObject& object) { return objects.emplace_back(&object), false; });
  for (auto& object : objects)
    if (object) object->Send(name, argument);
}

}  // namespace rt
