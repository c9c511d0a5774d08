#include "runtime/scene/content_reader.h"

#include <charconv>
#include <limits>
#include <stdexcept>

#include "runtime/scene/actions.h"
#include "runtime/scene/copier.h"
#include "runtime/scene/world.h"

namespace rt {

ContentReader::~ContentReader() {
  if (m_root && m_ownsRoot) World::current().End(*m_root);
}

std::string ContentReader::place() const {
  std::string result;
  for (const std::string& part : m_place) result += (result.empty() || part[0] == '[' ? "" : ".") + part;
  return result;
}

void ContentReader::Fail(const std::string& what) const {
  throw std::runtime_error(place() + ": " + what);
}

namespace {

// Names a place for as long as it is being read.
struct Place {
  std::vector<std::string>& places;
  Place(std::vector<std::string>& all, std::string name) : places(all) { places.push_back(std::move(name)); }
  ~Place() { places.pop_back(); }
};

const std::string* TextOf(const Json& object, std::string_view member) {
  const Json* value = object.Get(member);
  return value ? value->If<std::string>() : nullptr;
}

// The class that an object names, or `otherwise` when it names none.
const Type* ClassOf(const Json& object, const Type* otherwise = nullptr) {
  const std::string* name = TextOf(object, "class");
  return name ? FindType(*name) : otherwise;
}

bool IsInner(std::string_view path) {
  return path == "." || path.starts_with("./") || path.starts_with(".:");
}

}  // namespace

void ContentReader::Read(Asset& asset, const Json& json) {
  if (auto* objects = dynamic_cast<ObjectAsset*>(&asset)) return ReadObjects(*objects, json);
  const Type& type = asset.type();
  {
    Place here(m_place, type.name);
    ReadMembers(type, type.self(&asset), json);
  }
  Finish();
  for (auto& hook : type.afterRead) hook(type.self(&asset));
}

void ContentReader::ReadObjects(ObjectAsset& asset, const Json& json) {
  if (asset.type().Is(SceneAsset::StaticType())) {
    m_root = &World::current().Make(nullptr);
    auto* objects = json.Get("objects") ? json.Get("objects")->If<Json::Array>() : nullptr;
    if (!objects) throw std::runtime_error("a scene needs a list \"objects\"");
    for (const Json& object : *objects) ReadObject(object, &m_root->transform());
  } else {
    ReadObject(json, nullptr);
  }
  asset.m_root = m_root;
  m_ownsRoot = false;
  Finish();
  asset.m_whole = true;
}

void ContentReader::Finish() {
  for (auto* list : {&m_references, &m_actions})
    for (const Later& later : std::exchange(*list, {})) {
      Place here(m_place, later.place);
      later.read();
    }
  if (!m_references.empty()) Finish();  // those among the arguments of calls
}

SceneObject& ContentReader::CopyTemplate(const Json& json) {
  auto* path = json.If<std::string>();
  if (!path) Fail("expected the path of a template");
  auto* original = Resources::Load<ObjectAsset>(*path);
  if (!original || original->type().Is(SceneAsset::StaticType())) Fail("there is no template " + *path);
  if (!original->whole()) Fail(*path + " can't be its template: it needs this file itself");
  return Copier().Copy(World::current(), original->root(), nullptr);
}

SceneObject& ContentReader::ReadObject(const Json& json, Transform* parent) {
  auto* members = json.If<Json::Object>();
  if (!members) Fail("expected an object");
  World& world = World::current();
  const std::string* name = TextOf(json, "name");
  Place here(m_place, name ? *name : "(no name)");

  // A child of a name that the template brought is changed; any other is new.
  const Json* base = json.Get("template");
  SceneObject* object = parent && name && !base ? parent->object().Find(*name) : nullptr;
  if (!object || !m_brought.contains(object)) {
    object = base ? &CopyTemplate(*base) : &world.Make(nullptr);
    world.Link(object->m_transform, parent);
    object->Visit([&](SceneObject& below) {
      if (&below != object) m_brought.insert(&below);
      return false;
    });
  }
  if (!m_root) m_root = object;
  std::vector<Component*> inherited;
  for (auto& component : object->m_components) inherited.push_back(component.get());

  for (auto& [member, value] : *members) {
    Place at(m_place, member);
    if (member == "name") {
      ReadValue(TypeOf<std::string>(), &object->m_name, value);
    } else if (member == "layer") {
      if (auto* layerName = value.If<std::string>()) object->m_layer = World::LayerNumber(*layerName);
      else ReadValue(TypeOf<int>(), &object->m_layer, value);
      if (object->m_layer < 0 || object->m_layer > 31) Fail("there is no such layer");
    } else if (member == "active") {
      ReadValue(TypeOf<bool>(), &object->m_active, value);
    } else if (member == "position") {
      ReadValue(TypeOf<Vec3>(), &object->m_transform.m_position, value);
    } else if (member == "rotation") {
      ReadValue(TypeOf<Quat>(), &object->m_transform.m_rotation, value);
    } else if (member == "scale") {
      Vec3& scale = object->m_transform.m_scale;
      if (value.If<Json::Array>()) ReadValue(TypeOf<Vec3>(), &scale, value);
      else ReadValue(TypeOf<float>(), &scale.x, value), scale.y = scale.z = scale.x;
    } else if (member == "components" || member == "children") {
      auto* list = value.If<Json::Array>();
      if (!list) Fail("expected a list");
      for (const Json& element : *list)
        if (member == "components") ReadComponent(*object, inherited, element);
        else ReadObject(element, &object->m_transform);
    } else if (member != "template") {
      Fail("unknown member");
    }
  }
  object->m_transform.Changed();
  return *object;
}

void ContentReader::ReadComponent(SceneObject& object, std::vector<Component*>& inherited, const Json& json) {
  const std::string* name = TextOf(json, "class");
  if (!name) Fail("a component needs a \"class\"");
  Place here(m_place, *name);
  const Type* type = FindType(*name);
  if (!type || !type->create || !type->Is(Component::StaticType())) Fail("there is no such component");
  auto known = std::find_if(inherited.begin(), inherited.end(), [&](Component* c) { return &c->type() == type; });
  Component* component = known == inherited.end() ? object.Add(*type) : *known;
  if (known != inherited.end()) inherited.erase(known);
  ReadMembers(*type, type->self(component), json);
}

void ContentReader::ReadMembers(const Type& type, void* self, const Json& json) {
  auto* members = json.If<Json::Object>();
  if (!members) Fail("expected an object");
  for (auto& [name, value] : *members) {
    if (name == "class") continue;
    Place at(m_place, name);
    const Member* member = type.FindMember(name);
    if (!member || !(member->uses & kEditor)) Fail("unknown member");
    ReadValue(*member->type, static_cast<char*>(self) + member->offset, value);
  }
}

static bool ReadNumber(const Json& json, double& out) {
  if (auto* whole = json.If<std::int64_t>()) return out = double(*whole), true;
  if (auto* real = json.If<double>()) return out = *real, true;
  return false;
}

template <class T>
static bool Whole(const Json& json, void* value) {
  auto* number = json.If<std::int64_t>();
  if (!number || *number < std::int64_t(std::numeric_limits<T>::min())) return false;
  if (*number > 0 && std::uint64_t(*number) > std::uint64_t(std::numeric_limits<T>::max())) return false;
  *static_cast<T*>(value) = T(*number);
  return true;
}

static bool ReadColor(std::string_view text, Color& color) {
  std::uint32_t bits = 0;
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#') return false;
  auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), bits, 16);
  if (error != std::errc() || end != text.data() + text.size()) return false;
  if (text.size() == 7) bits = bits << 8 | 255;
  auto part = [&](int shift) { return float(bits >> shift & 255) / 255; };
  color = {part(24), part(16), part(8), part(0)};
  return true;
}

void ContentReader::ReadValue(const Type& type, void* value, const Json& json) {
  auto expect = [&](bool read, const char* kind) {
    if (!read) Fail(std::string("expected ") + kind);
  };
  double number = 0;
  switch (type.kind) {
    case Kind::Bool: {
      auto* flag = json.If<bool>();
      expect(flag, "true or false");
      *static_cast<bool*>(value) = *flag;
      return;
    }
    case Kind::Int8: return expect(Whole<std::int8_t>(json, value), "a small whole number");
    case Kind::UInt8: return expect(Whole<std::uint8_t>(json, value), "a whole number from 0 to 255");
    case Kind::Int16: return expect(Whole<std::int16_t>(json, value), "a small whole number");
    case Kind::UInt16: return expect(Whole<std::uint16_t>(json, value), "a small whole number, 0 or more");
    case Kind::Int32: return expect(Whole<std::int32_t>(json, value), "a whole number");
    case Kind::UInt32: return expect(Whole<std::uint32_t>(json, value), "a whole number, 0 or more");
    case Kind::Int64: return expect(Whole<std::int64_t>(json, value), "a whole number");
    case Kind::UInt64: return expect(Whole<std::uint64_t>(json, value), "a whole number, 0 or more");
    case Kind::Float:
      expect(ReadNumber(json, number), "a number");
      *static_cast<float*>(value) = float(number);
      return;
    case Kind::Double: return expect(ReadNumber(json, *static_cast<double*>(value)), "a number");
    case Kind::Text: {
      auto* text = json.If<std::string>();
      expect(text, "a text");
      *static_cast<std::string*>(value) = *text;
      return;
    }
    case Kind::Enum: {
      auto* text = json.If<std::string>();
      std::int32_t result = 0;
      if (!text) {
        expect(Whole<std::int32_t>(json, &result), "a name");
      } else {
        for (std::size_t from = 0; from <= text->size();) {
          std::size_t to = std::min(text->find('|', from), text->size());
          auto one = type.EnumeratorNumber(std::string_view(*text).substr(from, to - from));
          if (!one) Fail("there is no " + text->substr(from, to - from) + " in " + type.name);
          result |= *one;
          from = to + 1;
        }
      }
      return WriteEnum(type, value, result);
    }
    case Kind::Struct: {
      auto* text = json.If<std::string>();
      if (text && &type == &TypeOf<Color>())
        return expect(ReadColor(*text, *static_cast<Color*>(value)), "a colour like \"#ffcc00\"");
      auto* list = json.If<Json::Array>();
      if (&type == &Action::StaticType()) return ReadAction(*static_cast<Action*>(value), json);
      if (!list) return ReadMembers(type, value, json);
      if (&type == &TypeOf<Quat>() && list->size() == 3) {
        Vec3 angles;
        ReadValue(TypeOf<Vec3>(), &angles, json);
        *static_cast<Quat*>(value) = Quat::Euler(angles);
        return;
      }
      if (&type == &Actions::StaticType())
        return ReadValue(*type.members[0].type, static_cast<char*>(value) + type.members[0].offset, json);
      bool fits = list->size() == type.members.size() || (&type == &TypeOf<Color>() && list->size() == 3);
      expect(fits, "as many numbers as there are members");
      for (std::size_t i = 0; i < list->size(); ++i)
        ReadValue(*type.members[i].type, static_cast<char*>(value) + type.members[i].offset, (*list)[i]);
      return;
    }
    case Kind::Shared: {
      const Type* actual = ClassOf(json, &type.element());
      if (!actual || !actual->make || !actual->Is(type.element())) Fail("there is no such class here");
      std::shared_ptr<Record> record = actual->make();
      ReadMembers(*actual, actual->self(record.get()), json);
      type.pointer->set(value, record);
      return;
    }
    case Kind::Reference: return ReadReference(type, value, json);
    case Kind::List: {
      auto* list = json.If<Json::Array>();
      expect(list, "a list");
      type.list->clear(value);
      // All elements first: they must not move once a reference in them waits to be set.
      std::size_t fixed = type.list->size(value);
      for (std::size_t i = fixed; i < list->size(); ++i)
        if (!type.list->append(value)) Fail("too many elements");
      for (std::size_t i = 0; i < list->size(); ++i) {
        Place at(m_place, "[" + std::to_string(i) + "]");
        ReadValue(type.element(), type.list->at(value, i), (*list)[i]);
      }
      return;
    }
    case Kind::Map: {
      auto* members = json.If<Json::Object>();
      expect(members, "an object");
      type.map->clear(value);
      for (bool fill : {false, true})
        for (auto& [name, element] : *members) {
          Place at(m_place, name);
          std::string text = name;
          std::int64_t key = 0;
          void* keyAt = &text;
          if (type.key().kind != Kind::Text) {
            Json parsed;  // a number, or else an enumerator's name
            ReadValue(type.key(), keyAt = &key, Json::Parse(name, parsed) ? parsed : Json(name));
          }
          void* held = type.map->insert(value, keyAt);
          if (fill) ReadValue(type.element(), held, element);
        }
      return;
    }
    case Kind::Optional:
      if (json.isNull()) return type.optional->reset(value);
      return ReadValue(type.element(), type.optional->make(value), json);
    case Kind::Any: return ReadAny(*static_cast<Value*>(value), json);
    case Kind::Bytes: Fail("bytes can't be set in content");
  }
}

void ContentReader::ReadAny(Value& any, const Json& json) {
  const std::string* text = json.If<std::string>();
  if (json.isNull()) any = {};
  else if (auto* flag = json.If<bool>()) any = *flag;
  else if (auto* whole = json.If<std::int64_t>()) any = std::int32_t(*whole);
  else if (auto* real = json.If<double>()) any = float(*real);
  else if (text && !text->starts_with("./")) any = *text;
  else if (text) m_references.push_back({place(), [this, &any, text] { any = Ref<Object>(FindInner(*text)); }});
  else if (ClassOf(json) && TextOf(json, "path")) any = Ref<Object>(Find(*TextOf(json, "path"), *ClassOf(json)));
  else Fail(R"(expected a plain value, or content like {"class": "rt.AudioClip", "path": "Sounds/hit"})");
}

Object* ContentReader::FindInner(std::string_view path) {
  std::size_t colon = path.find(':');
  std::string_view names = path.substr(0, colon);
  SceneObject* object = m_root && names != "." ? m_root->Find(names.substr(2)) : m_root;
  const Type* kind = colon == path.npos ? &SceneObject::StaticType() : FindType(path.substr(colon + 1));
  Object* found = object && kind ? object->As(*kind) : nullptr;
  if (!found) Fail("there is no object " + std::string(path));
  return found;
}

Object* ContentReader::Find(const std::string& path, const Type& type) {
  Object* found = IsInner(path) ? FindInner(path) : Resources::Load(path, type);
  if (auto* object = dynamic_cast<SceneObject*>(found)) found = object->As(type);
  if (!found || !found->type().Is(type)) Fail("there is no " + type.name + " at " + path);
  return found;
}

void ContentReader::ReadReference(const Type& type, void* value, const Json& json) {
  if (json.isNull()) return void(type.pointer->setObject(value, nullptr));
  const Type& wanted = type.element ? type.element() : Object::StaticType();
  if (auto* path = json.If<std::string>()) {
    auto set = [this, &type, &wanted, value, path] {
      Object* found = Find(*path, wanted);
      if (type.pointer->setObject(value, found)) return;
      if (auto* object = dynamic_cast<SceneObject*>(found))  // an interface: any component that has it
        for (auto& component : object->components())
          if (type.pointer->setObject(value, component.get())) return;
      Fail(*path + " has no such component");
    };
    // Objects of this file first, then other templates, which may in turn name this one.
    if (wanted.Is(Asset::StaticType())) set();
    else m_references.push_back({place(), set});
    return;
  }
  // An asset written where it is used
  const Type* actual = ClassOf(json, &wanted);
  if (!actual || !actual->create || !actual->Is(Asset::StaticType()) || !actual->Is(wanted))
    Fail("expected a path or a " + wanted.name);
  auto* made = static_cast<Asset*>(actual->create());
  Resources::Keep(std::unique_ptr<Asset>(made));
  ReadMembers(*actual, actual->self(made), json);
  for (auto& hook : actual->afterRead) hook(actual->self(made));
  type.pointer->setObject(value, made);
}

void ContentReader::ReadAction(Action& action, const Json& json) {
  auto* members = json.If<Json::Object>();
  if (!members) Fail("expected an object");
  for (auto& [name, value] : *members) {
    Place at(m_place, name);
    if (name == "target") ReadReference(TypeOf<Ref<Object>>(), &action.target, value);
    else if (name == "method") ReadValue(TypeOf<std::string>(), &action.method, value);
    else if (name != "argument") Fail("unknown member");
  }
  m_actions.push_back({place(), [this, &action, &json] { ReadArgument(action, json); }});
}

// The operation says what kind its argument is: 1 becomes a float, "Hit" an enumerator, "Sounds/hit" a clip.
void ContentReader::ReadArgument(Action& action, const Json& json) {
  if (!action.target) Fail("a call needs a \"target\"");
  const Call* call = action.target->type().FindCall(action.method);
  if (auto* object = dynamic_cast<SceneObject*>(action.target.get()))
    for (auto& component : object->components())
      if (!call) call = component->type().FindCall(action.method);
  if (!call) Fail("the target has no operation " + action.method);

  const Json* given = json.Get("argument");
  if (!given || given->isNull()) {
    if (call->argument && call->argument->kind != Kind::Text && call->argument->kind != Kind::Reference)
      Fail(action.method + " needs an argument");
    return;
  }
  if (!call->argument) Fail(action.method + " takes no argument");
  const Type& type = *call->argument;
  auto read = [&]<class T>(T value) {
    ReadValue(type, &value, *given);
    return value;
  };
  const std::string* path = given->If<std::string>();
  switch (type.kind) {
    case Kind::Bool: action.argument = read(false); return;
    case Kind::Int32: action.argument = read(0); return;
    case Kind::Float: action.argument = read(0.0f); return;
    case Kind::Text: action.argument = read(std::string()); return;
    case Kind::Enum: action.argument = EnumValue{&type, read(0)}; return;
    default:
      if (type.kind == Kind::Reference && type.element && path)
        action.argument = Ref<Object>(Find(*path, type.element()));
      else ReadAny(action.argument, *given);
  }
}

}  // namespace rt
