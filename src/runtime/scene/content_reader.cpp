#include "runtime/scene/content_reader.h"

#include <charconv>
#include <limits>
#include <stdexcept>

#include "runtime/core/text.h"
#include "runtime/scene/actions.h"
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

const std::string* TextOf(const Json& object, std::string_view member) {
  const Json* value = object.Get(member);
  return value ? value->GetIf<std::string>() : nullptr;
}

// The class that an object names, or `otherwise` when it names none.
const Type* ClassOf(const Json& object, const Type* otherwise = nullptr) {
  const std::string* name = TextOf(object, "class");
  return name ? FindType(*name) : otherwise;
}

bool IsInner(std::string_view path) {
  return path == "." || path.starts_with("./") || path.starts_with(".:") || path.starts_with("*/");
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

void ContentReader::Read(const Type& type, void* value, const Json& json) {
  ReadValue(type, value, json);
  Finish();
}

void ContentReader::Finish() {
  for (auto* list : {&m_references, &m_actions})
    for (const DeferredStep& later : std::exchange(*list, {})) {
      Place here(m_place, later.place);
      later.read();
    }
  if (!m_references.empty()) Finish();  // references in the arguments of calls
}

void ContentReader::ReadMembers(const Type& type, void* self, const Json& json) {
  for (auto& [name, value] : Expect<Json::Object>(json, "an object")) {
    if (name == "class") continue;
    Place at(m_place, name);
    const Member& member = MemberOf(type, name);
    ReadValue(*member.type, static_cast<char*>(self) + member.offset, value);
  }
}

const Member& ContentReader::MemberOf(const Type& type, const std::string& name) const {
  const Member* member = type.FindMember(name);
  if (!member || !(member->uses & kEditor)) Fail("unknown member");
  return *member;
}

static bool ReadNumber(const Json& json, double& out) {
  if (auto* whole = json.GetIf<std::int64_t>()) return out = double(*whole), true;
  if (auto* real = json.GetIf<double>()) return out = *real, true;
  return false;
}

template <class T>
static bool Whole(const Json& json, void* value) {
  auto* number = json.GetIf<std::int64_t>();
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
  const std::string* text = json.GetIf<std::string>();
  bool themed = type.kind != Kind::Text && type.kind != Kind::Reference && type.kind != Kind::Optional;
  if (text && text->starts_with('$') && themed) {
    const Json& entry = ThemeEntry(*text).json;
    Place at(m_place, *text);
    return ReadValue(type, value, entry);
  }
  if (text && IsInner(*text) && (type.kind == Kind::Struct || type.kind == Kind::Shared)) {
    auto fill = [this, &type, value, text] {
      auto& object = static_cast<SceneObject&>(*Find(*text, SceneObject::StaticType()));
      if (!Fill(type, value, object)) Fail("nothing below " + *text + " is named after a member");
    };
    return m_references.push_back({place(), fill});
  }
  double number = 0;
  switch (type.kind) {
    case Kind::Bool: {
      auto* flag = json.GetIf<bool>();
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
    case Kind::Text: *static_cast<std::string*>(value) = Expect<std::string>(json, "a text"); return;
    case Kind::Enum: {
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
    case Kind::Struct: return ReadStruct(type, value, json);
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
      auto* list = json.GetIf<Json::Array>();
      expect(list, "a list");
      type.list->clear(value);
      // Appends all elements first: they must not move in memory once a reference in one of them waits to be set.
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
      auto* members = json.GetIf<Json::Object>();
      expect(members, "an object");
      for (bool fill : {false, true})
        for (auto& [name, element] : *members) {
          Place at(m_place, name);
          std::string keyText = name;
          std::int64_t key = 0;
          void* keyAt = &keyText;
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
    case Kind::Bytes:
      return expect(text && FromBase64(*text, *static_cast<std::vector<std::uint8_t>*>(value)), "Base64");
  }
}

void ContentReader::ReadStruct(const Type& type, void* value, const Json& json) {
  auto readMember = [&](std::size_t i, const Json& given) {
    ReadValue(*type.members[i].type, static_cast<char*>(value) + type.members[i].offset, given);
  };
  if (&type == &Action::StaticType()) return ReadAction(*static_cast<Action*>(value), json);
  if (auto* text = json.GetIf<std::string>(); text && &type == &TypeOf<Color>()) {
    if (!ReadColor(*text, *static_cast<Color*>(value))) Fail("expected a colour like \"#ffcc00\"");
    return;
  }
  bool isVector = &type == &TypeOf<Vec2>() || &type == &TypeOf<Vec3>() || &type == &TypeOf<Vec4>();
  if (double number; isVector && ReadNumber(json, number)) {
    for (std::size_t i = 0; i < type.members.size(); ++i) readMember(i, json);
    return;
  }
  auto* list = json.GetIf<Json::Array>();
  if (!list) return ReadMembers(type, value, json);
  if (&type == &Actions::StaticType()) return readMember(0, json);
  if (&type == &TypeOf<Quat>() && list->size() == 3) {
    Vec3 angles;
    ReadValue(TypeOf<Vec3>(), &angles, json);
    *static_cast<Quat*>(value) = Quat::Euler(angles);
    return;
  }
  if (list->size() != type.members.size() && !(&type == &TypeOf<Color>() && list->size() == 3))
    Fail("expected as many numbers as there are members");
  for (std::size_t i = 0; i < list->size(); ++i) readMember(i, (*list)[i]);
}

void ContentReader::ReadAny(Value& any, const Json& json) {
  const std::string* text = json.GetIf<std::string>();
  if (json.isNull()) any = {};
  else if (auto* flag = json.GetIf<bool>()) any = *flag;
  else if (auto* whole = json.GetIf<std::int64_t>()) any = std::int32_t(*whole);
  else if (auto* real = json.GetIf<double>()) any = float(*real);
  else if (text && (!IsInner(*text) || *text == ".")) any = *text;
  else if (text) m_references.push_back({place(), [this, &any, text] { any = Ref<Object>(FindInner(*text)); }});
  else if (ClassOf(json) && TextOf(json, "path")) any = Ref<Object>(Find(*TextOf(json, "path"), *ClassOf(json)));
  else Fail(R"(expected a plain value, or content like {"class": "rt.AudioClip", "path": "Sounds/hit"})");
}

Theme::Entry& ContentReader::ThemeEntry(const std::string& name) const {
  Theme::Entry* entry = Theme::Find(std::string_view(name).substr(1));
  if (!entry) Fail("the theme has no " + name);
  if (std::ranges::count(m_place, name)) Fail(name + " names itself");
  return *entry;
}

Object* ContentReader::FindInTheme(const std::string& name, const Type& type) {
  Theme::Entry& entry = ThemeEntry(name);
  Place at(m_place, name);
  if (auto* path = entry.json.GetIf<std::string>()) return Find(*path, type);
  if (!entry.asset) entry.asset = MakeAsset(type, entry.json);
  return entry.asset.get();
}

Object* ContentReader::Find(const std::string& path, const Type& type) {
  Object* found = IsInner(path)           ? FindInner(path)
                  : path.starts_with('$') ? FindInTheme(path, type)
                                          : Resources::Load(path, type);
  if (auto* object = dynamic_cast<SceneObject*>(found)) found = object->As(type);
  if (!found || !found->type().Is(type)) Fail("there is no " + type.name + " at " + path);
  return found;
}

void ContentReader::ReadReference(const Type& type, void* value, const Json& json) {
  const Type& wanted = type.element ? type.element() : Object::StaticType();
  auto* path = json.GetIf<std::string>();
  if (!path) return void(type.pointer->setObject(value, json.isNull() ? nullptr : MakeAsset(wanted, json)));
  auto set = [this, &type, &wanted, value, path] {
    if (!SetReference(type, value, Find(*path, wanted))) Fail(*path + " has no such component");
  };
  // References to objects wait until all objects of this file exist. Other templates are loaded only then, since they
  // may refer back to this one.
  if (wanted.Is(Asset::StaticType())) set();
  else m_references.push_back({place(), set});
}

// Refers to the object, or else to its first component of the class or interface that the reference needs.
bool ContentReader::SetReference(const Type& type, void* value, Object* object) {
  if (type.pointer->setObject(value, object)) return true;
  auto* whole = dynamic_cast<SceneObject*>(object);
  if (!whole) return false;
  for (auto& component : whole->components())
    if (type.pointer->setObject(value, component.get())) return true;
  return type.pointer->setObject(value, &whole->transform());
}

// Makes an asset that is defined inline, where it is used.
Asset* ContentReader::MakeAsset(const Type& wanted, const Json& json) {
  const Type* actual = ClassOf(json, &wanted);
  if (!actual || !actual->create || !actual->Is(Asset::StaticType()) || !actual->Is(wanted))
    Fail("expected a path or a " + wanted.name);
  auto* made = static_cast<Asset*>(actual->create());
  Resources::TakeOwnership(std::unique_ptr<Asset>(made));
  ReadMembers(*actual, actual->self(made), json);
  for (auto& hook : actual->afterRead) hook(actual->self(made));
  return made;
}

void ContentReader::ReadAction(Action& action, const Json& json) {
  action.target = m_topLevelObject;
  m_actions.push_back({place(), [this, &action, &json] { ReadArgument(action, json); }});
  if (json.GetIf<std::string>()) return ReadValue(TypeOf<std::string>(), &action.method, json);
  for (auto& [name, value] : Expect<Json::Object>(json, "a call")) {
    Place at(m_place, name);
    if (name == "target") ReadReference(TypeOf<Ref<Object>>(), &action.target, value);
    else if (name == "method") ReadValue(TypeOf<std::string>(), &action.method, value);
    else if (name != "argument") Fail("unknown member");
  }
}

// Converts the argument to the type that the operation takes: 1 becomes a float, "Hit" an enumerator, "Sounds/hit" a
// clip.
void ContentReader::ReadArgument(Action& action, const Json& json) {
  if (!action.target) Fail("a call needs a \"target\"");
  const Call* call = action.target->type().FindCall(action.method);
  if (auto* object = dynamic_cast<SceneObject*>(action.target.get()))
    for (auto& component : object->components())
      if (!call) call = component->type().FindCall(action.method);
  if (!call) Fail("the target has no operation " + action.method);

  const Json* given = json.Get("argument");
  if (!given || given->isNull()) {
    const Kind kind = call->argument ? call->argument->kind : Kind::Any;
    if (kind != Kind::Any && kind != Kind::Text && kind != Kind::Reference) Fail(action.method + " needs an argument");
    return;
  }
  if (!call->argument) Fail(action.method + " takes no argument");
  const Type& type = *call->argument;
  auto read = [&]<class T>(T value) {
    ReadValue(type, &value, *given);
    return value;
  };
  const std::string* path = given->GetIf<std::string>();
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
