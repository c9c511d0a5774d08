#include <stdexcept>
#include <unordered_map>

#include "data/game_item.h"
#include "foundation/log.h"
#include "foundation/record_json.h"
#include "game/events/byte_stream_buffer.h"
#include "game/events/tq_events.h"
#include "game/hero/hero.h"

namespace rpg::game {

namespace {

using Buffer = ByteStreamBuffer;

// How to write and read the fields of one type.
struct FieldCodec {
  void (*write)(Buffer& buf, const rt::Type& type, const void* field);
  void (*read)(Buffer& buf, const rt::Type& type, void* field);
};

template <class T, auto Write, auto Read>
std::pair<const rt::Type*, FieldCodec> MakeFieldCodec() {
  return {&rt::TypeOf<T>(),
          {[](Buffer& buf, const rt::Type&, const void* field) { (buf.*Write)(*static_cast<const T*>(field)); },
           [](Buffer& buf, const rt::Type&, void* field) { *static_cast<T*>(field) = (buf.*Read)(); }}};
}

constexpr FieldCodec kEnumCodec{
    [](Buffer& buf, const rt::Type& type, const void* field) { buf.WriteInt(rt::ReadEnum(type, field)); },
    [](Buffer& buf, const rt::Type& type, void* field) { rt::WriteEnum(type, field, buf.ReadInt()); }};

bool MentionsHero(const rt::Json& json) {
  if (auto* list = json.GetIf<rt::Json::Array>()) return std::ranges::any_of(*list, MentionsHero);
  if (auto* members = json.GetIf<rt::Json::Object>())
    return std::ranges::any_of(*members, MentionsHero, &rt::Json::Member::value);
  auto* text = json.GetIf<std::string>();
  return text && rt::FindType(text->substr(0, text->find(','))) == &gameitem::Hero::StaticType();
}

// Checks the text before it creates anything. A peer could send a hero as an item: with any number of backpack slots,
// and with more heroes in them.
void ReadItem(Buffer& buf, const rt::Type& type, void* field) {
  // The most letters that an item can have, and the bytes of memory that each letter counts as. Real items have some
  // 120 letters. A hero with a backpack full of the longest ones can still join a game.
  constexpr std::size_t kMaxItemLetters = 300, kMemoryPerLetter = 32;
  std::string text = buf.ReadString();
  if (text.size() > kMaxItemLetters) throw std::runtime_error("TQEvents: the item is too long");
  buf.Spend(text.size() * kMemoryPerLetter);
  if (rt::Json json; rt::Json::Parse(text, json) && MentionsHero(json))
    throw std::runtime_error("TQEvents: a hero is no item");
  vald::FromJSON(type, field, text);
}

// JSON with class names. Only items are created from it. An item that can't be written or read is logged and becomes
// null.
constexpr FieldCodec kItemCodec{[](Buffer& buf, const rt::Type& type, const void* field) {
                                  buf.WriteString(vald::ToJSON({type, field}, rt::TypeTags::Every));
                                },
                                ReadItem};

std::optional<FieldCodec> FindFieldCodec(const rt::Type& type) {
  if (type.kind == rt::Kind::Enum) return kEnumCodec;
  const std::pair<const rt::Type*, FieldCodec> codings[] = {
      MakeFieldCodec<int, &Buffer::WriteInt, &Buffer::ReadInt>(),
      MakeFieldCodec<float, &Buffer::WriteFloat, &Buffer::ReadFloat>(),
      MakeFieldCodec<std::uint8_t, &Buffer::WriteByte, &Buffer::ReadByte>(),
      MakeFieldCodec<std::string, &Buffer::WriteString, &Buffer::ReadString>(),
      MakeFieldCodec<bool, &Buffer::WriteBool, &Buffer::ReadBool>(),
      MakeFieldCodec<Position, &Buffer::WritePosition, &Buffer::ReadPosition>(),
      MakeFieldCodec<Rotation, &Buffer::WriteRotation, &Buffer::ReadRotation>(),
      MakeFieldCodec<std::shared_ptr<Transformation>, &Buffer::WriteObject, &Buffer::ReadTransformation>(),
      MakeFieldCodec<rt::Value, &Buffer::WriteObject, &Buffer::ReadObject>(),
      {&rt::TypeOf<TQEvents::SharedItem>(), kItemCodec},
  };
  for (auto [known, coding] : codings)
    if (known == &type) return coding;
  return {};
}

// Ignores case: "npcIcon" comes before "npcID".
bool ComesBeforeIgnoringCase(std::string_view a, std::string_view b) {
  auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
  return std::ranges::lexicographical_compare(a, b, {}, lower, lower);
}

struct SerializationData {
  struct Field {
    const rt::Member* member;
    FieldCodec coding;
  };
  const rt::Type* type;
  std::vector<Field> fields;  // in the order of their names

  explicit SerializationData(const rt::Type& record) : type(&record) {
    for (const rt::Member& member : record.members) {
      if (auto coding = FindFieldCodec(*member.type)) fields.push_back({&member, *coding});
      else vald::LOG::ErrorF("TQEvents: unknown type {0}. parameter type={1}", member.type->name, record.name);
    }
    std::ranges::sort(
        fields, ComesBeforeIgnoringCase, [](const Field& field) -> auto& { return field.member->name; });
  }
};

struct Table {
  std::vector<SerializationData> records;  // in the order of their names; the index is the token
  std::unordered_map<const rt::Type*, int> tokens;

  Table() {
    for (const rt::Type* type : rt::allTypes())
      if (type->name.starts_with("rpg.game.TQEvents+")) records.emplace_back(*type);
    std::ranges::sort(
        records, ComesBeforeIgnoringCase, [](const SerializationData& record) -> auto& { return record.type->name; });
    for (const SerializationData& record : records) tokens.emplace(record.type, int(tokens.size()));
  }
};

const Table& table() {
  static const Table table;
  return table;
}

}  // namespace

int TQEvents::GetSerializationToken(const rt::Value& data) {
  const PackedRecord* packed = PackedRecord::FindIn(data);
  if (!packed) return -1;
  auto found = table().tokens.find(&packed->recordType());
  return found == table().tokens.end() ? -1 : found->second;
}

void TQEvents::SerializeParameter(int serializationToken, const rt::Value& data, ByteStreamBuffer& buf) {
  auto* fields = static_cast<const char*>(PackedRecord::FindIn(data)->fields());
  buf.WriteByte(std::uint8_t(serializationToken));
  for (auto [member, coding] : table().records.at(std::size_t(serializationToken)).fields)
    coding.write(buf, *member->type, fields + member->offset);
}

rt::Value TQEvents::DeserializeParameter(ByteStreamBuffer& buf) {
  std::size_t token = buf.ReadByte();
  if (token >= table().records.size()) throw std::runtime_error(fmt::format("TQEvents: unknown token {0}", token));
  const SerializationData& record = table().records[token];
  std::shared_ptr<PackedRecord> packed = PackedRecord::Make(*record.type);
  auto* fields = static_cast<char*>(packed->fields());
  for (auto [member, coding] : record.fields) coding.read(buf, *member->type, fields + member->offset);
  return packed;
}

}  // namespace rpg::game
