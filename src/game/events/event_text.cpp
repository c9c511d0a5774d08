#include "data/game_item.h"
#include "game/events/tq_events.h"

namespace rpg::game {

namespace {

std::string TextOf(const rt::Type& type, const void* value);

std::string FieldsOf(const rt::Type& type, const void* record) {
  std::string text;
  for (const rt::Member& member : type.members) {
    const void* field = static_cast<const char*>(record) + member.offset;
    if (rt::IsDefault(*member.type, field)) continue;
    text += fmt::format("{}{}={}", text.empty() ? "" : " ", member.name, TextOf(*member.type, field));
  }
  return "{" + text + "}";
}

std::string TextOf(const rt::Type& type, const void* value) {
  auto as = [&]<class T>(rt::Tag<T>) { return &type == &rt::TypeOf<T>() ? static_cast<const T*>(value) : nullptr; };
  if (auto* p = as(rt::Tag<Position>())) return fmt::format("({:g} {:g} {:g})", p->x, p->y, p->z);
  if (auto* item = as(rt::Tag<TQEvents::SharedItem>())) return (*item)->itemID();
  if (auto* text = as(rt::Tag<std::string>())) return *text;
  if (auto* flag = as(rt::Tag<bool>())) return *flag ? "true" : "false";
  if (auto* whole = as(rt::Tag<int>())) return std::to_string(*whole);
  if (auto* byte = as(rt::Tag<std::uint8_t>())) return std::to_string(*byte);
  if (auto* real = as(rt::Tag<float>())) return fmt::format("{:g}", *real);
  if (type.kind != rt::Kind::Enum) return FieldsOf(type, value);
  std::string_view name = type.EnumeratorName(rt::ReadEnum(type, value));
  return name.empty() ? std::to_string(rt::ReadEnum(type, value)) : std::string(name);
}

template <class... Kinds>
std::string TextOfPlain(const rt::Value& data) {
  std::string text = "?";
  auto tryAs = [&](auto value) {
    return data.To(value) && (text = TextOf(rt::TypeOf<decltype(value)>(), &value), true);
  };
  (tryAs(Kinds()) || ...);
  return text;
}

std::string DataText(const rt::Value& data) {
  if (data.empty()) return "";
  if (auto* packed = PackedRecord::FindIn(data)) return FieldsOf(packed->recordType(), packed->fields());
  if (auto* enumerator = data.GetIf<rt::EnumValue>())
    return std::string(enumerator->type->EnumeratorName(enumerator->number));
  if (auto pose = data.Shared<Transformation>()) return TextOf(rt::TypeOf<Position>(), &pose->position);
  return TextOfPlain<std::string, bool, int, float, Position>(data);
}

}  // namespace

std::string IEvent::ToString() const {
  std::string text = fmt::format("{} {}", m_eventType, m_receiver.empty() ? "-" : m_receiver);
  return m_data.empty() ? text : text + " " + DataText(m_data);
}

}  // namespace rpg::game
