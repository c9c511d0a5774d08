/*
 * Turns described values into JSON text and back, and likewise Json trees. Writing walks a value
 * by its Type: RecordWriter::Write calls itself for members, elements and entries, and normally
 * leaves out members that equal their default. Reading parses a private copy of the text into a
 * document, counting values on the way; then Read walks type and document together and sets
 * defaults for what is missing. Both directions carry a Place down the recursion, from which Fail
 * builds the path in a message. ReadContent also passes the original text, for line numbers and a
 * check of names.
 */
#include "runtime/core/json.h"

#include <fmt/format.h>
#include <rapidjson/document.h>
#include <rapidjson/error/en.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <charconv>
#include <cmath>
#include <stdexcept>

#include "runtime/core/json_content.h"
#include "runtime/core/json_limits.h"
#include "runtime/core/log.h"
#include "runtime/core/text.h"

namespace rt {

namespace {

constexpr std::size_t kMaxTextSize = 64u << 20;
// How much an object counts towards kMaxJsonValues: "{}" may stand for a whole record.
constexpr std::size_t kValuesPerObject = 3;
// How much a "$type" counts towards kMaxJsonValues: it may name the largest class that fits.
constexpr std::size_t kValuesPerTypeTag = 16;
// Bounds the recursion of RecordWriter::Write, ToTree and Read. The outermost value has depth 0,
// so depth 100 still passes and 101 fails.
constexpr int kMaxDepth = 100;
// Reading ignores it, because TagOf cuts a tag at its first comma.
constexpr std::string_view kTypeTagEnding = ", thornquill";  // ends every type tag

using Node = rapidjson::Value;
using Writer = rapidjson::Writer<rapidjson::StringBuffer>;

// Takes the length from the node, so that a text with an escaped zero character stays whole. The
// view points into the text that was parsed in place and is valid no longer than that.
std::string_view TextOf(const Node& node) {
  return {node.GetString(), node.GetStringLength()};
}

// A text that people write. Its names are parsed inside `parsed`, which is as long as `text`.
struct Content {
  // Parsing in place overwrites `parsed`: an escaped line break becomes a real one there. Lines
  // are therefore counted in the untouched `text`, at the same offset.
  std::string_view text, parsed;

  std::ptrdiff_t LineOf(std::string_view name) const {  // 0 for a name from elsewhere
    if (name.data() < parsed.data() || name.data() >= parsed.data() + parsed.size()) return 0;
    return std::count(text.begin(), text.begin() + (name.data() - parsed.data()), '\n') + 1;
  }
};

// The path from the outermost value to the current one, for error messages.
struct Place {
  // Points to the caller's Place on the stack, so the path costs no allocation until a message
  // needs it. A Place must not outlive the call that made it.
  const Place* outer = nullptr;
  std::string_view name;  // name of the member or entry; empty for an element
  std::size_t index = 0;
  // Derived from `outer`, which has to be declared before it. A Place made as {&place, name} thus
  // gets its depth and content without further ado.
  int depth = outer ? outer->depth + 1 : 0;
  const Content* content = outer ? outer->content : nullptr;  // null for what the game has written

  // Builds the path from the outside in, for example "items", "items[2]", "items[2].name". It
  // tests data() and not empty(), because a member's name in the text may be empty, while an
  // element has no name at all.
  std::string text() const {
    if (!outer) return {};
    if (name.data()) return fmt::format("{}{}{}", outer->text(), outer->outer ? "." : "", name);
    return fmt::format("{}[{}]", outer->text(), index);
  }
  // An element has no name to locate, so it gets the line of the nearest named value around it.
  // Needs `content`, which Fail checks first.
  std::ptrdiff_t line() const {
    const std::ptrdiff_t own = content->LineOf(name);
    return own || !outer ? own : outer->line();
  }
};

[[noreturn]] void Fail(const Place& place, std::string_view what) {
  const std::string line = place.content && place.outer ? fmt::format("line {}, ", place.line()) : "";
  throw std::runtime_error(place.outer ? fmt::format("{}{}: {}", line, place.text(), what) : std::string(what));
}

// Calls the action with a zero whose type is the integer type of that kind; just the type matters.
// Every other kind ends up as std::uint64_t, so callers must sort out kinds that aren't integers
// beforehand.
template <class Action>
auto WithInteger(Kind kind, Action action) {
  switch (kind) {
    case Kind::Int8: return action(std::int8_t());
    case Kind::UInt8: return action(std::uint8_t());
    case Kind::Int16: return action(std::int16_t());
    case Kind::UInt16: return action(std::uint16_t());
    case Kind::Int32: return action(std::int32_t());
    case Kind::UInt32: return action(std::uint32_t());
    case Kind::Int64: return action(std::int64_t());
    default: return action(std::uint64_t());
  }
}

// --- Writing ---------------------------------------------------------------------------------------------------------

template <class T>
void PutReal(Writer& writer, T value) {
  // to_chars writes the shortest text that gives the same T again, so the float 0.1f becomes 0.1
  // and not the longer digits of its double. It may use 32 of the 40 characters, which leaves room
  // for the ending below.
  char text[40];
  char* end = std::to_chars(text, text + 32, value).ptr;
  // Keeps a real number recognizable: 2 is written as 2.0, because a bare 2 would be read back as
  // an integer wherever the type isn't declared, as in a Value or a tree.
  if (std::none_of(text, end, [](char c) { return c == '.' || c == 'e'; })) *end++ = '.', *end++ = '0';
  writer.RawValue(text, std::size_t(end - text), rapidjson::kNumberType);
}

void PutText(Writer& writer, std::string_view text) {
  writer.String(text.data(), unsigned(text.size()));
}

void PutTree(Writer& writer, const Json& tree) {
  if (auto* value = tree.GetIf<bool>()) writer.Bool(*value);
  else if (auto* integer = tree.GetIf<std::int64_t>()) writer.Int64(*integer);
  else if (auto* real = tree.GetIf<double>()) PutReal(writer, *real);
  else if (auto* text = tree.GetIf<std::string>()) PutText(writer, *text);
  else if (auto* array = tree.GetIf<Json::Array>()) {
    writer.StartArray();
    for (const Json& element : *array) PutTree(writer, element);
    writer.EndArray();
  } else if (auto* object = tree.GetIf<Json::Object>()) {
    writer.StartObject();
    for (auto& [name, value] : *object) PutText(writer, name), PutTree(writer, value);
    writer.EndObject();
  } else writer.Null();
}

class RecordWriter {
 public:
  RecordWriter(Writer& writer, TypeTags tags) : m_writer(writer), m_tags(tags) {}

  void Write(const Type& type, const void* value, const Place& place) {
    // Also ends the recursion when records point to each other in a circle.
    if (place.depth > kMaxDepth) Fail(place, "nested too deep");
    // The accessors of optionals, lists and maps take a pointer that isn't const, and beforeWrite
    // hooks may change the record. So writing can alter a value although it is passed as const.
    void* writable = const_cast<void*>(value);
    switch (type.kind) {
      case Kind::Bool: m_writer.Bool(*static_cast<const bool*>(value)); break;
      case Kind::Float: WriteReal(*static_cast<const float*>(value), place); break;
      case Kind::Double: WriteReal(*static_cast<const double*>(value), place); break;
      case Kind::Text:
        // An empty text becomes null, for which Read sets the type's default.
        if (auto& text = *static_cast<const std::string*>(value); !text.empty()) PutText(m_writer, text);
        else m_writer.Null();
        break;
      // Written as a number, but ReadEnumerator takes names as well, for texts that people write.
      case Kind::Enum: m_writer.Int(ReadEnum(type, value)); break;
      case Kind::Struct: WriteRecord(type, writable, m_tags == TypeTags::Every, place); break;
      case Kind::Shared: WriteShared(&type.element(), type.pointer->get(value), place); break;
      case Kind::Bytes: PutText(m_writer, ToBase64(*static_cast<const std::vector<std::uint8_t>*>(value))); break;
      case Kind::Any: WriteAny(*static_cast<const Value*>(value), place); break;
      case Kind::Optional:
        if (void* held = type.optional->get(writable); !held) m_writer.Null();
        // Writes even an empty text as a text: null would mean that the optional is empty.
        else if (type.element().kind == Kind::Text) PutText(m_writer, *static_cast<std::string*>(held));
        else Write(type.element(), held, place);
        break;
      case Kind::List:
        m_writer.StartArray();
        for (std::size_t i = 0, count = type.list->size(value); i < count; ++i)
          Write(type.element(), type.list->at(writable, i), {&place, {}, i});
        m_writer.EndArray();
        break;
      case Kind::Map:
        m_writer.StartObject();
        for (std::size_t i = 0, count = type.map->size(value); i < count; ++i) {
          // Holds the digits of a numeric key. `key` may be a view of it, so it has to live until
          // the entry is written.
          std::string number;
          std::string_view key = KeyText(type.key(), type.map->key(value, i), number, place);
          PutText(m_writer, key);
          Write(type.element(), type.map->value(writable, i), {&place, key});
        }
        m_writer.EndObject();
        break;
      case Kind::Reference: Fail(place, "a reference can't be stored");
      default:
        WithInteger(type.kind, [&](auto kind) {
          auto number = *static_cast<const decltype(kind)*>(value);
          if constexpr (std::is_signed_v<decltype(kind)>) m_writer.Int64(number);
          else m_writer.Uint64(number);
        });
    }
  }

 private:
  template <class T>
  void WriteReal(T number, const Place& place) {
    // Stores a broken number as 0: it must not prevent the player from saving.
    if (!std::isfinite(number)) LogError("{}: {} is stored as 0", place.text(), number), number = 0;
    PutReal(m_writer, number);
  }

  // Returns a view of the key itself, of an enumerator's name, or of `number`, which the caller
  // provides. An enumeration value without a name is written as its number; ReadMap accepts both
  // forms.
  std::string_view KeyText(const Type& type, const void* key, std::string& number, const Place& place) {
    if (type.kind == Kind::Text) return *static_cast<const std::string*>(key);
    if (type.kind == Kind::Enum) {
      std::string_view name = type.EnumeratorName(ReadEnum(type, key));
      if (!name.empty()) return name;
      return number = std::to_string(ReadEnum(type, key));
    }
    // Relies on the order of Kind: the integer kinds must stay together, from Int8 to UInt64.
    if (type.kind < Kind::Int8 || type.kind > Kind::UInt64) Fail(place, "this kind of key can't be stored");
    return number = WithInteger(type.kind,
                                [&](auto kind) { return std::to_string(*static_cast<const decltype(kind)*>(key)); });
  }

  // `declared` null: always writes the record's class as "$type".
  void WriteShared(const Type* declared, Record* record, const Place& place) {
    if (!record) {
      m_writer.Null();
      return;
    }
    const Type& type = record->type();
    if (type.members.empty() && !type.make) Fail(place, type.name + " is no record");
    // Without a tag, ReadShared creates the declared class, so a record of another class has to
    // name its own. For the outermost value a different class alone doesn't add the tag; that
    // takes TypeTags::Every.
    bool tagged = m_tags == TypeTags::Every || !declared || (&type != declared && place.outer);
    // Member offsets count from the address that self returns, which needn't be that of the Record
    // base. ReadShared converts it the same way.
    WriteRecord(type, type.self(record), tagged, place);
  }

  void WriteRecord(const Type& type, void* record, bool tagged, const Place& place) {
    // The hooks come first, since they may change members that are then compared with their
    // defaults.
    for (auto& hook : type.beforeWrite) hook(record);
    StartRecord(type, tagged);
    // A member left out here gets its default in ReadMembers. Changing a default in a description
    // therefore also changes what texts written earlier mean.
    for (const Member& member : type.members) {
      // A record with a beforeWrite hook is written even if it looks like the default: the hook may still fill it.
      if (!(member.uses & kStored) || (IsDefault(member, record) && member.type->beforeWrite.empty())) continue;
      PutText(m_writer, member.name);
      Write(*member.type, static_cast<const char*>(record) + member.offset, {&place, member.name});
    }
    m_writer.EndObject();
  }

  void StartRecord(const Type& type, bool tagged) {
    m_writer.StartObject();
    if (!tagged) return;
    m_tag.assign(type.name).append(kTypeTagEnding);
    // Has to be the first member: TagOf looks nowhere else.
    PutText(m_writer, "$type");
    PutText(m_writer, m_tag);
  }

  // A Value has no declared type, so the text must tell what it held. Vec3, Quat and records are
  // always tagged, and a boxed Json tree is written as it is, without a tag. An enumeration value
  // keeps just its number and is read back as an integer.
  void WriteAny(const Value& any, const Place& place) {
    std::visit(
        [&]<class T>(const T& value) {
          if constexpr (std::is_same_v<T, std::monostate>) m_writer.Null();
          else if constexpr (std::is_same_v<T, EnumValue>) m_writer.Int(value.number);
          else if constexpr (std::is_same_v<T, Vec3> || std::is_same_v<T, Quat>)
            WriteRecord(TypeOf<T>(), const_cast<T*>(&value), true, place);
          else if constexpr (std::is_same_v<T, std::shared_ptr<Record>>) {
            if (auto* tree = any.Unbox<Json>()) PutTree(m_writer, *tree);
            else WriteShared(nullptr, value.get(), place);
          } else Write(TypeOf<T>(), &value, place);
        },
        any.data());
  }

  Writer& m_writer;
  TypeTags m_tags;
  std::string m_tag;
};

// --- Reading ---------------------------------------------------------------------------------------------------------

// Passes the parser's results on to a document and counts the values. Converts numbers itself: exactly, and safely for
// any number of digits.
template <class Document>
struct Builder : rapidjson::BaseReaderHandler<> {
  Document& document;
  std::size_t values = 0;

  // False makes the parser stop with kParseErrorTermination. A refused number gives the same code,
  // so ParseDocument looks at `values` to tell the two apart.
  bool Count(std::size_t as = 1) { return (values += as) <= kMaxJsonValues; }
  // Takes the first type that uses up all characters. 5 fits std::int64_t, and
  // 18446744073709551615 needs std::uint64_t. For 1.5 the integer attempts stop at the point, so
  // it becomes a double, as do whole numbers too long for 64 bits. 1e999 fits none and stops the
  // parser.
  bool RawNumber(const char* text, unsigned length, bool) {
    if (!Count()) return false;
    auto read = [&](auto& number) {
      auto [end, error] = std::from_chars(text, text + length, number);
      return error == std::errc() && end == text + length;
    };
    if (std::int64_t number; read(number)) return document.Int64(number);
    if (std::uint64_t number; read(number)) return document.Uint64(number);
    double number;
    return read(number) && document.Double(number);
  }
  bool Null() { return Count() && document.Null(); }
  bool Bool(bool value) { return Count() && document.Bool(value); }
  bool String(const char* text, unsigned length, bool copy) { return Count() && document.String(text, length, copy); }
  // Adds the cost of a tag without testing the limit; the member's value follows and its Count
  // does. Other names are free: {"a": 1} counts 3 for the object and 1 for the number.
  bool Key(const char* text, unsigned length, bool copy) {
    if (std::string_view(text, length) == "$type") values += kValuesPerTypeTag;
    return document.Key(text, length, copy);
  }
  bool StartObject() { return Count(kValuesPerObject) && document.StartObject(); }
  bool EndObject(unsigned count) { return document.EndObject(count); }
  bool StartArray() { return Count() && document.StartArray(); }
  bool EndArray(unsigned count) { return document.EndArray(count); }
};

// In place, texts stay in the buffer and aren't copied. Iterative parsing keeps deep nesting from
// using up the stack before kMaxDepth is checked. Numbers arrive as texts, for RawNumber.
constexpr unsigned kParseFlags =
    rapidjson::kParseInsituFlag | rapidjson::kParseIterativeFlag | rapidjson::kParseNumbersAsStringsFlag;

// Parses inside `copy`, a copy of `text` that has to live as long as the document.
void ParseDocument(std::string_view text, std::string& copy, rapidjson::Document& document) {
  if (text.size() > kMaxTextSize) throw std::runtime_error("the text is too long");
  copy = text;
  rapidjson::InsituStringStream stream(copy.data());
  rapidjson::ParseResult result;
  auto parse = [&](rapidjson::Document& target) {
    using namespace rapidjson;
    Builder<Document> builder{{}, target};
    result = Reader().Parse<kParseFlags>(stream, builder);
    // Comes before the look at the result, which for too many values would be reported as a number
    // that is too big.
    if (builder.values > kMaxJsonValues) throw std::runtime_error("the text holds too many values");
    // The stream ends at a zero character. Without this check, whatever follows one in the middle
    // of the text would be dropped without an error.
    if (!result.IsError() && stream.Tell() != text.size())
      result.Set(kParseErrorDocumentRootNotSingular, stream.Tell());
    return !result.IsError();
  };
  // Populate runs `parse` and takes over the finished root value if it returns true.
  document.Populate(parse);
  if (!result.IsError()) return;
  // Too many values have thrown already, so what is left is a number that RawNumber has refused.
  if (result.Code() == rapidjson::kParseErrorTermination)
    result.Set(rapidjson::kParseErrorNumberTooBig, result.Offset());
  std::size_t at = std::min(result.Offset(), text.size());
  // Moves the position back to the last value: the missing comma belongs behind it, not in front of the next, which may
  // be lines further down.
  if (result.Code() == rapidjson::kParseErrorObjectMissCommaOrCurlyBracket ||
      result.Code() == rapidjson::kParseErrorArrayMissCommaOrSquareBracket)
    at = text.find_last_not_of(" \t\r\n", at ? at - 1 : 0) + 1;
  auto line = std::count(text.begin(), text.begin() + std::ptrdiff_t(at), '\n') + 1;
  // On the first line rfind returns npos, the largest std::size_t. It isn't below `at`, so the
  // column is then counted from the start of the text. Columns count bytes.
  std::size_t lineStart = text.rfind('\n', at ? at - 1 : 0);
  std::size_t column = lineStart < at ? at - lineStart : at + 1;
  throw std::runtime_error(
      fmt::format("line {}, column {}: {}", line, column, rapidjson::GetParseError_En(result.Code())));
}

Json ToTree(const Node& node, const Place& place) {
  if (place.depth > kMaxDepth) Fail(place, "nested too deep");
  if (node.IsBool()) return node.GetBool();
  if (node.IsInt64()) return node.GetInt64();
  // The tree has no unsigned integers: one above the range of std::int64_t becomes a double and
  // may lose digits.
  if (node.IsNumber()) return node.GetDouble();
  if (node.IsString()) return std::string(TextOf(node));
  if (node.IsArray()) {
    Json::Array array;
    array.reserve(node.Size());
    for (const Node& element : node.GetArray()) array.push_back(ToTree(element, {&place, {}, array.size()}));
    return array;
  }
  if (node.IsObject()) {
    Json::Object object;
    object.reserve(node.MemberCount());
    // Repeated names are all kept. Json::Get then finds the first, and Json::Remove removes every
    // one.
    for (auto& [name, value] : node.GetObject())
      object.push_back({std::string(TextOf(name)), ToTree(value, {&place, TextOf(name)})});
    return object;
  }
  return {};
}

// The class that an object names in its first member, "$type"; empty if it doesn't.
std::string_view TagOf(const Node& object) {
  // MemberBegin must not be dereferenced in an empty object. An empty "$type" counts as no tag,
  // and a tag without a comma is taken whole.
  if (!object.MemberCount()) return {};
  auto& [name, value] = *object.MemberBegin();
  if (TextOf(name) != "$type" || !value.IsString()) return {};
  return TextOf(value).substr(0, TextOf(value).find(','));
}

void Read(const Type& type, void* value, const Node& node, const Place& place);

// Fails for a name that isn't a member of the type. Only content is checked: saves of other versions may hold members
// that this one doesn't know.
void CheckNames(const Type& type, const Node& object, const Place& place) {
  // Used as a number below: 1 skips the tag, which isn't a member of the type.
  const bool tagged = !TagOf(object).empty();
  for (auto member = object.MemberBegin() + tagged; member != object.MemberEnd(); ++member) {
    const Member* known = type.FindMember(TextOf(member->name));
    // A member that exists but isn't stored is refused too, since ReadMembers would pass over it
    // silently.
    if (!known || !(known->uses & kStored)) Fail({&place, TextOf(member->name)}, "there is no such member");
  }
}

// Sets every stored member, to its value in the text or to its default, so nothing stored remains
// from before. With members a, b, c and a text holding a and c, b isn't found and gets its
// default; `next` stays at c, which then matches at once.
void ReadMembers(const Type& type, void* owner, const Node& object, const Place& place) {
  auto next = object.MemberBegin(), end = object.MemberEnd();
  if (!TagOf(object).empty()) ++next;
  if (place.content) CheckNames(type, object, place);
  for (const Member& member : type.members) {
    if (!(member.uses & kStored)) continue;
    auto found = next;  // tries the next one first: texts nearly always follow the order of the description
    if (found == end || TextOf(found->name) != member.name)
      found = object.FindMember(Node(rapidjson::StringRef(member.name.data(), member.name.size())));
    if (found == end) {
      SetDefault(member, owner);
      continue;
    }
    Read(*member.type, static_cast<char*>(owner) + member.offset, found->value, {&place, TextOf(found->name)});
    next = found + 1;
  }
  // Runs after all members, nested ones included, so that a hook sees the complete record.
  for (auto& hook : type.afterRead) hook(owner);
}

// Creates the class that the tag names, or else the declared one. The tagged class must be known
// and be, or derive from, the declared one.
std::shared_ptr<Record> ReadShared(const Type& declared, const Node& node, const Place& place) {
  if (!node.IsObject()) Fail(place, "a record is expected");
  const Type* type = &declared;
  if (std::string_view tag = TagOf(node); !tag.empty()) {
    type = FindType(tag);
    if (!type) Fail(place, fmt::format("there is no class {}", tag));
    if (!type->Is(declared)) Fail(place, fmt::format("{} is no {}", tag, declared.name));
  }
  if (!type->make) Fail(place, type->name + " can't be created");
  std::shared_ptr<Record> record = type->make();
  try {
    ReadMembers(*type, type->self(record.get()), node, place);
  } catch (const UnknownRecordError&) {
    return nullptr;
  }
  return record;
}

template <class T>
T ReadPlain(const Node& node, const Place& place) {
  T value;
  ReadMembers(TypeOf<T>(), &value, node, place);
  return value;
}

// Undoes WriteAny without a declared type, so the text alone decides: a small integer comes back
// as std::int64_t whatever its width was. Lists and objects without a tag become a boxed Json
// tree.
Value ReadAnyNode(const Node& node, const Place& place) {
  if (node.IsNull()) return {};
  if (node.IsBool()) return node.GetBool();
  if (node.IsInt64()) return node.GetInt64();
  if (node.IsUint64()) return node.GetUint64();
  if (node.IsNumber()) return node.GetDouble();
  if (node.IsString()) return TextOf(node);
  std::string_view tag = node.IsObject() ? TagOf(node) : std::string_view();
  if (tag.empty()) return Value::Box(ToTree(node, place));
  // Whether the tagged class is a game type with the same members as `plain`, which is a position or a rotation.
  auto isLike = [tagged = FindType(tag)](const Type& plain) {
    return tagged && std::ranges::equal(tagged->members, plain.members, {}, &Member::name, &Member::name);
  };
  if (tag == TypeOf<Vec3>().name || isLike(TypeOf<Vec3>())) return ReadPlain<Vec3>(node, place);
  if (tag == TypeOf<Quat>().name || isLike(TypeOf<Quat>())) return ReadPlain<Quat>(node, place);
  return ReadShared(Record::StaticType(), node, place);
}

// Nothing is rounded or cut off: 300 is refused for std::uint8_t, and so is 1.0, which the parser
// has stored as a double.
template <class T>
void ReadInteger(T& value, const Node& node, const Place& place) {
  if (node.IsInt64() && std::in_range<T>(node.GetInt64())) value = T(node.GetInt64());
  else if (node.IsUint64() && std::in_range<T>(node.GetUint64())) value = T(node.GetUint64());
  else Fail(place, "a whole number in range is expected");
}

// The second parameter just selects the overload for the target type.
double NearestReal(double number, double) {
  return number;
}

// The shortest text of a float can lie exactly halfway between two floats. Then returns the one that is written with
// this text.
float NearestReal(double number, float) {
  float near = float(number);
  float other = std::nextafter(near, number > near ? HUGE_VALF : -HUGE_VALF);
  // Goes on only for a tie, which the conversion may have settled for the wrong neighbour. For
  // 16777217, near is 16777216 and other 16777218, both 1 away. The shortest text of other reads
  // as 16777218, not as the number, so near is returned.
  if (number - near != other - number) return near;
  char text[32];
  double read = 0;
  std::from_chars(text, std::to_chars(text, std::end(text), other).ptr, read);
  return read == number ? other : near;
}

template <class T>
void ReadReal(T& value, const Node& node, const Place& place) {
  // Tests the converted number: 1e39 is finite as a double but not as a float. Whole numbers are
  // accepted, too.
  if (!node.IsNumber() || !std::isfinite(T(node.GetDouble()))) Fail(place, "a number is expected");
  value = NearestReal(node.GetDouble(), T());
}

void ReadEnumerator(const Type& type, void* value, const Node& node, const Place& place) {
  std::int32_t number = 0;
  if (node.IsString()) {
    auto named = type.EnumeratorNumber(TextOf(node));
    if (!named) Fail(place, fmt::format("{} has no {}", type.name, TextOf(node)));
    number = *named;
  } else ReadInteger(number, node, place);
  WriteEnum(type, value, number);
  // Reading the number back shows whether the enumeration's storage can hold it. A number that
  // fits passes even if no enumerator has it.
  if (ReadEnum(type, value) != number) Fail(place, fmt::format("{} has no {}", type.name, number));
}

// Keys stand in the text as names or as numbers.
void ReadMap(const Type& type, void* map, const Node& node, const Place& place) {
  type.map->clear(map);
  const Type& keyType = type.key();
  for (auto& [name, value] : node.GetObject()) {
    std::string_view text = TextOf(name);
    Place entry{&place, text};
    void* held;
    if (keyType.kind == Kind::Text) {
      std::string key(text);
      held = type.map->insert(map, &key);
    } else {
      std::int64_t key = 0;  // room for every number and enumeration
      // Names in JSON are texts, so the key is turned into a node of its own, and Read applies its
      // usual checks. "7" becomes the number 7, while "Red" or "7x" stays a text, which is looked
      // up as an enumerator.
      Node number;
      std::int64_t parsed;
      auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), parsed);
      if (error == std::errc() && end == text.data() + text.size()) number.SetInt64(parsed);
      else number.SetString(rapidjson::StringRef(text.data(), text.size()));
      Read(keyType, &key, number, entry);
      held = type.map->insert(map, &key);
    }
    Read(type.element(), held, value, entry);
  }
}

void ReadList(const Type& type, void* list, const Node& node, const Place& place) {
  type.list->clear(list);
  for (std::size_t i = 0; i < node.Size(); ++i) {
    Place element{&place, {}, i};
    void* held = type.list->append(list);
    // append returns null when the list can't grow. An array of 3 is then filled in place, and a
    // fourth element fails, since index 3 isn't below its size.
    if (!held && i < type.list->size(list)) held = type.list->at(list, i);  // an array of fixed size
    if (!held) Fail(element, "more than fit");
    Read(type.element(), held, node[unsigned(i)], element);
  }
}

void Read(const Type& type, void* value, const Node& node, const Place& place) {
  if (place.depth > kMaxDepth) Fail(place, "nested too deep");
  // Uses the type's default, not that of the member which holds the value. A member missing from
  // the text gets its own default instead, in ReadMembers.
  if (node.IsNull()) return SetDefault(Member{.type = &type}, value);
  switch (type.kind) {
    case Kind::Bool:
      if (!node.IsBool()) Fail(place, "true or false is expected");
      *static_cast<bool*>(value) = node.GetBool();
      break;
    case Kind::Float: return ReadReal(*static_cast<float*>(value), node, place);
    case Kind::Double: return ReadReal(*static_cast<double*>(value), node, place);
    case Kind::Text:
      if (!node.IsString()) Fail(place, "a text is expected");
      static_cast<std::string*>(value)->assign(TextOf(node));
      break;
    case Kind::Enum: return ReadEnumerator(type, value, node, place);
    case Kind::Struct:
      if (!node.IsObject()) Fail(place, "a record is expected");
      // A tag is optional here but must name exactly this type: a struct lies inside its owner, so
      // a derived class can't take its place.
      if (std::string_view tag = TagOf(node); !tag.empty() && tag != type.name)
        Fail(place, fmt::format("{} is no {}", tag, type.name));
      return ReadMembers(type, value, node, place);
    case Kind::Shared: type.pointer->set(value, ReadShared(type.element(), node, place)); break;
    case Kind::Bytes:
      if (!node.IsString() || !FromBase64(TextOf(node), *static_cast<std::vector<std::uint8_t>*>(value)))
        Fail(place, "Base64 is expected");
      break;
    case Kind::Any: *static_cast<Value*>(value) = ReadAnyNode(node, place); break;
    // Null was handled above, so there is a value, and the optional is made to hold one before it
    // is read.
    case Kind::Optional: return Read(type.element(), type.optional->make(value), node, place);
    case Kind::List:
      if (!node.IsArray()) Fail(place, "a list is expected");
      return ReadList(type, value, node, place);
    case Kind::Map:
      if (!node.IsObject()) Fail(place, "a map is expected");
      return ReadMap(type, value, node, place);
    case Kind::Reference: Fail(place, "a reference can't be stored");
    default: WithInteger(type.kind, [&](auto kind) { ReadInteger(*static_cast<decltype(kind)*>(value), node, place); });
  }
}

}  // namespace

std::string WriteRecord(const Type& type, const void* value, TypeTags tags) {
  rapidjson::StringBuffer buffer;
  Writer writer(buffer);
  RecordWriter(writer, tags).Write(type, value, {});
  return {buffer.GetString(), buffer.GetSize()};
}

// A text that can't be parsed leaves `value` as it was; an error found later leaves it partly
// read. `copy` is declared before the document, whose texts point into it, and so outlives it.
void ReadRecord(const Type& type, void* value, std::string_view json) {
  std::string copy;
  rapidjson::Document document;
  ParseDocument(json, copy, document);
  Read(type, value, document, {});
}

void ReadContent(const Type& type, void* value, std::string_view json) {
  std::string copy;
  rapidjson::Document document;
  ParseDocument(json, copy, document);
  // Made after parsing, because ParseDocument fills `copy` and the view needs its final address.
  const Content content{json, copy};
  Read(type, value, document, {.content = &content});
}

// Runs the same Builder as a real read, but into a handler that discards everything, so no
// document is built. It stops at the first error or once kMaxJsonValues is exceeded; the count
// covers what came before.
static std::pair<bool, std::size_t> CountValues(std::string_view json) {
  std::string copy(json);
  rapidjson::InsituStringStream stream(copy.data());
  rapidjson::BaseReaderHandler<> nowhere;
  Builder<decltype(nowhere)> counter{{}, nowhere};
  const bool valid = !rapidjson::Reader().Parse<kParseFlags>(stream, counter).IsError();
  return {valid, counter.values};
}

bool HoldsMoreValuesThan(std::size_t maxCount, std::string_view json) {
  // The size check saves parsing short texts: with a maxCount of 100, up to 50 bytes are answered
  // at once. The bound depends on the weights above. {"$type":0} has 11 bytes and counts 3 + 16 +
  // 1 = 20, below 22; a larger kValuesPerTypeTag could break it.
  return json.size() * 2 > maxCount && CountValues(json).second > maxCount;  // no text holds more than two a byte
}

bool IsReadable(std::string_view json) {
  return CountValues(json).first;
}

Value ReadAny(std::string_view json) {
  Value value;
  ReadRecord(TypeOf<Value>(), &value, json);
  return value;
}

// --- The tree --------------------------------------------------------------------------------------------------------

bool Json::Parse(std::string_view text, Json& out, std::string* error) {
  try {
    std::string copy;
    rapidjson::Document document;
    ParseDocument(text, copy, document);
    // `out` is assigned when the whole tree is built, so a failure leaves it unchanged.
    out = ToTree(document, {});
    return true;
  } catch (const std::runtime_error& failure) {
    if (error) *error = failure.what();
    return false;
  }
}

std::string Json::Write() const {
  rapidjson::StringBuffer buffer;
  Writer writer(buffer);
  PutTree(writer, *this);
  return {buffer.GetString(), buffer.GetSize()};
}

const Json* Json::Get(std::string_view name) const {
  if (auto* object = GetIf<Object>())
    for (const Member& member : *object)
      if (member.name == name) return &member.value;
  return nullptr;
}

// For "player.items" the first round looks up "player" and removes 7 characters, the second looks
// up "items" and removes the rest. Names that contain "." can't be reached. A missing name gives
// null, and an empty path gives this value itself.
Json* Json::Path(std::string_view names) {
  Json* at = this;
  while (at && !names.empty()) {
    std::string_view name = names.substr(0, names.find('.'));
    at = at->Get(name);
    names.remove_prefix(std::min(names.size(), name.size() + 1));
  }
  return at;
}

// Refuses a name that is already there, and a value that isn't an object.
bool Json::Add(std::string name, Json value) {
  auto* object = GetIf<Object>();
  if (!object || Get(name)) return false;
  object->push_back({std::move(name), std::move(value)});
  return true;
}

// A known member keeps its position. On a value that isn't an object nothing happens, since Add
// refuses it.
void Json::Set(std::string_view name, Json value) {
  if (Json* known = Get(name)) *known = std::move(value);
  else Add(std::string(name), std::move(value));
}

bool Json::Remove(std::string_view name) {
  auto* object = GetIf<Object>();
  return object && std::erase_if(*object, [&](const Member& member) { return member.name == name; }) > 0;
}

bool Json::operator==(const Json&) const = default;

}  // namespace rt
