#include "runtime/scene/content_reader.h"
#include "runtime/scene/copier.h"
#include "runtime/scene/world.h"

namespace rt {

namespace {

constexpr std::string_view kOwnKeys[] = {"name",  "template", "layer",      "active", "position", "rotation",
                                         "scale", "children", "parameters", "inside", "fills"};

bool IsOwnKey(std::string_view key) {
  return std::ranges::count(kOwnKeys, key) != 0;
}

const Type* ClassNamed(std::string_view name) {
  const Type* type = FindType(name);
  return type ? type : FindType("rt." + std::string(name));
}

}  // namespace

void ContentReader::ReadObjects(ObjectAsset& asset, const Json& json) {
  bool isScene = asset.type().Is(SceneAsset::StaticType());
  if (isScene) {
    m_root = &World::current().Make(nullptr);
    auto* objects = json.Get("objects") ? json.Get("objects")->GetIf<Json::Array>() : nullptr;
    if (!objects) throw std::runtime_error("a scene needs a list \"objects\"");
    for (const Json& object : *objects) {
      m_topLevelObject = nullptr;
      ReadObject(object, m_root);
    }
  } else {
    ReadObject(json, nullptr);
    if (const Json* parameters = json.Get("parameters")) DeclareParameters(*parameters);
    if (const Json* inside = json.Get("inside")) {
      Place here(m_place, "inside");
      auto& path = Expect<std::string>(*inside, "the path of a child");
      if (!(m_notes[*m_root].inside = FindObject(*m_root, path))) Fail("there is no object " + path);
    }
  }
  asset.m_root = m_root;
  m_ownsRoot = false;
  Finish();
  if (!isScene) FillByNames(*m_root);
  else
    for (Transform* top : m_root->transform().children()) FillByNames(top->object());

  m_root->Visit([&](SceneObject& object) {
    const TemplateNotes::Note& note = m_notes[object];
    if ((object.name().starts_with('_') || !note.fills.empty()) && !note.filled)
      asset.m_unmatchedNames.push_back(object.path());
    return false;
  });
  asset.m_notes = std::make_shared<TemplateNotes>(std::move(m_notes));
  asset.m_isComplete = true;
}

void ContentReader::ReadObject(const Json& json, SceneObject* parent) {
  auto& members = Expect<Json::Object>(json, "an object");
  const std::string* name = json.Get("name") ? &Expect<std::string>(*json.Get("name"), "a name") : nullptr;
  Place here(m_place, name ? *name : "(no name)");

  const Json* base = json.Get("template");
  SceneObject* object = parent && name && !base ? FindFromTemplate(*parent, *name) : nullptr;
  if (!object) {
    if (name && name->find('/') != name->npos) Fail("the template has no such object");
    World& world = World::current();
    object = base ? &CopyTemplate(*base) : &world.Make(nullptr);
    world.Link(object->m_transform, parent ? &m_notes.ParentForNewChildren(*parent).m_transform : nullptr);
    if (name) object->m_name = *name;
    m_notes[*object].filled = false;
  }
  if (!m_root) m_root = object;
  if (!m_topLevelObject) m_topLevelObject = object;

  // Parameters are read last: other keys may replace the components that they set.
  auto isParameter = [&](const std::string& key) { return m_notes[*object].parameters.contains(key); };
  auto isRead = [&](const std::string& key) {
    return key == "name" || key == "template" || (!parent && (key == "parameters" || key == "inside"));
  };
  Components inherited = object->GetAll<Component>();
  for (auto& [key, value] : members)
    if (!isParameter(key) && !isRead(key)) ReadKey(*object, inherited, key, value);
  for (auto& [key, value] : members)
    if (isParameter(key)) ReadKey(*object, inherited, key, value);

  // A copied list: a hook may add components that its own component needs.
  for (Component* component : object->GetAll<Component>())
    for (auto& hook : component->type().afterRead) hook(component->type().self(component));
}

// The object of this name that came with a template, or null.
SceneObject* ContentReader::FindFromTemplate(SceneObject& parent, const std::string& name) {
  SceneObject* object = FindObject(parent, name);
  return object && m_notes[*object].depth > 0 ? object : nullptr;
}

SceneObject& ContentReader::CopyTemplate(const Json& json) {
  auto& path = Expect<std::string>(json, "the path of a template");
  auto* original = Resources::Load<ObjectAsset>(path);
  if (!original || original->type().Is(SceneAsset::StaticType())) Fail("there is no template " + path);
  if (!original->isComplete()) Fail(path + " can't be its template: it needs this file itself");
  Copier copier;
  SceneObject& copy = copier.Copy(World::current(), original->root(), nullptr);
  m_notes.InheritNotes(*original->m_notes, copier, copy);
  return copy;
}

void ContentReader::ReadKey(SceneObject& object, Components& inherited, const std::string& key, const Json& json) {
  Place at(m_place, key);
  Transform& transform = object.m_transform;
  if (key == "layer") {
    if (auto* layerName = json.GetIf<std::string>()) object.m_layer = World::LayerNumber(*layerName);
    else ReadValue(TypeOf<int>(), &object.m_layer, json);
    if (object.m_layer < 0 || object.m_layer > 31) Fail("there is no such layer");
  } else if (key == "active") {
    ReadValue(TypeOf<bool>(), &object.m_active, json);
  } else if (key == "position" || key == "scale") {
    ReadValue(TypeOf<Vec3>(), key == "scale" ? &transform.m_scale : &transform.m_position, json);
    transform.Changed();
  } else if (key == "rotation") {
    ReadValue(TypeOf<Quat>(), &transform.m_rotation, json);
    transform.Changed();
  } else if (key == "fills") {
    TemplateNotes::Note& note = m_notes[object];
    note.fills = Expect<std::string>(json, "the name of a member");
    note.fillsDepth = 0;
    note.filled = note.memberSetExplicitly = false;
  } else if (key == "children") {
    for (const Json& child : Expect<Json::Array>(json, "a list")) ReadObject(child, &object);
  } else if (m_notes[object].parameters.contains(key)) {
    ReadParameter(object, key, json);
  } else if (const Type* type = ClassNamed(key); type && type->Is(Component::StaticType())) {
    auto* several = json.GetIf<Json::Array>();
    for (const Json& one : several ? std::span(*several) : std::span(&json, 1)) {
      Component& component = ComponentFor(object, inherited, *type);
      for (auto& [name, value] : Expect<Json::Object>(one, "an object")) ReadComponentMember(component, name, value);
    }
  } else {
    Fail("there is no such component, parameter or member");
  }
}

// The component that a key of this class changes: the template's component of the class or of a derived one, else a new
// one. The new one replaces the template's component of a base class, if there is one.
Component& ContentReader::ComponentFor(SceneObject& object, Components& inherited, const Type& type) {
  auto take = [&](auto fits) -> Component* {
    auto found = std::ranges::find_if(inherited, [&](Component* component) { return fits(component->type()); });
    if (found == inherited.end()) return nullptr;
    Component* component = *found;
    inherited.erase(found);
    return component;
  };
  if (Component* same = take([&](const Type& known) { return &known == &type; })) return *same;
  if (Component* derived = take([&](const Type& known) { return known.Is(type); })) return *derived;
  if (!type.create || &type == &Transform::StaticType()) Fail("no such component can be made");
  Component& made = *object.Add(type);
  Component* base = take([&](const Type& known) { return type.Is(known); });
  if (!base) return made;

  for (const Member& member : base->type().members)
    if (m_explicitMembers.contains(static_cast<char*>(base->type().self(base)) + member.offset))
      Fail("it replaces a component that this file has changed");
  Copier().Replace(*m_root, *base, made);
  auto& all = object.m_components;
  std::swap(*std::ranges::find(all, base, &std::unique_ptr<Component>::get), all.back());
  all.pop_back();
  return made;
}

void ContentReader::ReadComponentMember(Component& component, const std::string& name, const Json& json) {
  Place at(m_place, name);
  const Member& member = MemberOf(component.type(), name);
  void* value = static_cast<char*>(component.type().self(&component)) + member.offset;
  if (!m_explicitMembers.insert(value).second) Fail("it is set twice");
  ReadValue(*member.type, value, json);
}

// --- parameters

void ContentReader::ReadParameter(SceneObject& object, const std::string& name, const Json& json) {
  for (auto& [inner, key, member] : m_notes[object].parameters[name]) {
    Components inherited = inner->GetAll<Component>();
    if (member.empty()) ReadKey(*inner, inherited, key, json);
    else ReadComponentMember(ComponentFor(*inner, inherited, *ClassNamed(key)), member, json);
  }
}

void ContentReader::DeclareParameters(const Json& json) {
  Place here(m_place, "parameters");
  for (auto& [name, value] : Expect<Json::Object>(json, "an object")) {
    Place at(m_place, name);
    if (IsOwnKey(name) || ClassNamed(name)) Fail("this name is taken");
    std::vector<TemplateNotes::Target> targets;
    auto* several = value.GetIf<Json::Array>();
    for (const Json& one : several ? std::span(*several) : std::span(&value, 1)) targets.push_back(FindTarget(one));
    m_notes[*m_root].parameters[name] = std::move(targets);
  }
}

TemplateNotes::Target ContentReader::FindTarget(const Json& json) {
  auto& text = Expect<std::string>(json, R"(a member like "./Label:Text._Text")");
  std::size_t colon = text.find(':');
  SceneObject* object = colon == text.npos ? nullptr : FindObject(*m_root, text.substr(0, colon));
  if (!object) Fail("there is no object for " + text);

  std::string key = text.substr(colon + 1), member;
  if (IsOwnKey(key) || (object != m_root && m_notes[*object].parameters.contains(key))) return {object, key};
  if (std::size_t dot = key.rfind('.'); dot != key.npos && !ClassNamed(key)) {
    member = key.substr(dot + 1);
    key.resize(dot);
  }
  const Type* type = ClassNamed(key);
  if (!type || !type->Is(Component::StaticType()) || !object->As(*type)) Fail("there is no component for " + text);
  if (!member.empty()) MemberOf(*type, member);
  return {object, key, member};
}

// --- names

Object* ContentReader::FindInner(std::string_view path) {
  std::size_t colon = path.find(':');
  SceneObject* object = m_root ? FindObject(*m_root, path.substr(0, colon)) : nullptr;
  const Type* kind = colon == path.npos ? &SceneObject::StaticType() : ClassNamed(path.substr(colon + 1));
  Object* found = object && kind ? object->As(*kind) : nullptr;
  if (!found) Fail("there is no object " + std::string(path));
  return found;
}

// ".", "./A/B", "A/B" or "*/A/B"
SceneObject* ContentReader::FindObject(SceneObject& scope, std::string_view path) {
  std::string_view first = path.substr(0, path.find('/'));
  if (first != "." && first != "*") return m_notes.FindBelow(scope, path);
  path.remove_prefix(std::min<std::size_t>(path.size(), 2));
  if (first == ".") return m_notes.FindBelow(scope, path);

  std::string_view name = path.substr(0, path.find('/'));
  std::vector<SceneObject*> found = m_notes.FindNamed(scope, name);
  if (found.size() > 1) Fail("several objects are named " + std::string(name));
  return found.empty() ? nullptr : m_notes.FindBelow(*found[0], path.substr(std::min(path.size(), name.size() + 1)));
}

void ContentReader::FillByNames(SceneObject& root) {
  auto takeNote = [&] {
    for (SceneObject* object : std::exchange(m_filledByName, {})) m_notes[*object].filled = true;
  };
  Place here(m_place, root.name());
  takeNote();  // an object that filled a member of a record no longer fills one of the root's
  for (auto& component : root.m_components)
    FillMembers(component->type(), component->type().self(component.get()), root, false);
  takeNote();
  for (SceneObject* object : std::exchange(m_setExplicitly, {})) m_notes[*object].memberSetExplicitly = true;
}

// Fills each member from the objects of the same name below `scope`. Returns false when there were none. For a
// component, skips members that the file has set, and objects that have already filled another member.
bool ContentReader::FillMembers(const Type& type, void* self, SceneObject& scope, bool isRecord) {
  std::size_t before = m_filledByName.size();
  for (const Member& member : type.members) {
    void* value = static_cast<char*>(self) + member.offset;
    const Type& one = member.type->list ? member.type->element() : *member.type;
    bool fits = one.kind == Kind::Reference || one.kind == Kind::Struct || one.kind == Kind::Shared;
    if (!fits || !(member.uses & kEditor)) continue;
    std::vector<SceneObject*> found = m_notes.FindNamed(scope, member.name, isRecord);
    if (!isRecord && m_explicitMembers.contains(value)) {
      m_setExplicitly.insert(m_setExplicitly.end(), found.begin(), found.end());
      continue;
    }
    if (found.empty()) continue;

    Place at(m_place, member.name);
    const ListAccess* list = member.type->list;
    if (list) list->clear(value);
    else if (found.size() > 1) Fail("several objects have this name");
    for (std::size_t i = 0; i < found.size(); ++i) {
      void* element = !list ? value : i < list->size(value) ? list->at(value, i) : list->append(value);
      if (!element) Fail("too many objects have this name");
      if (Fill(one, element, *found[i])) m_filledByName.push_back(found[i]);
    }
  }
  return m_filledByName.size() > before;
}

// Points a reference at the object; fills the members of a record from what is below the object.
bool ContentReader::Fill(const Type& type, void* value, SceneObject& object) {
  if (type.kind == Kind::Struct) return FillMembers(type, value, object, true);
  if (type.kind == Kind::Reference) {
    if (!SetReference(type, value, &object)) Fail(object.path() + " has no such component");
    return true;
  }
  const Type& recordType = type.element();
  if (!recordType.make) Fail("no " + recordType.name + " can be made");
  std::shared_ptr<Record> record = recordType.make();
  type.pointer->set(value, record);
  return FillMembers(recordType, recordType.self(record.get()), object, true);
}

}  // namespace rt
