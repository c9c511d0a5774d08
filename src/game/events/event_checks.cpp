// Validates the data of events, so that no handler has to.

#include "data/game_item.h"
#include "game/events/all_events.h"
#include "game/events/event_sender.h"
#include "game/identifiers.h"

namespace rpg::game {

namespace {

struct CustomEvent {
  std::string_view name;
  const rt::Type& (*record)();
  std::vector<Route> fromPeers;
};

const CustomEvent* FindCustomEvent(std::string_view eventName) {
  using enum Route;
  static const CustomEvent kKnown[] = {
#define TQ_CUSTOM(Name, name, Record, ...) {name, &TQEvents::Record::StaticType, {__VA_ARGS__}},
#include "game/events/custom_event_table.h"
  };
  auto* found = std::ranges::find(kKnown, eventName, &CustomEvent::name);
  return found == std::end(kKnown) ? nullptr : found;
}

// Tests a value, or each field of it if it is a record, position or rotation.
bool AllFieldsAre(const rt::Type& type, const void* value, auto isValidField) {
  if (type.kind != rt::Kind::Struct) return isValidField(type, value);
  return std::ranges::all_of(type.members, [&](const rt::Member& member) {
    return AllFieldsAre(*member.type, static_cast<const char*>(value) + member.offset, isValidField);
  });
}

bool AllFieldsAre(const rt::Value& data, auto isValidField) {
  if (auto* packed = PackedRecord::FindIn(data))
    return AllFieldsAre(packed->recordType(), packed->fields(), isValidField);
  if (auto* number = data.GetIf<float>()) return isValidField(rt::TypeOf<float>(), number);
  if (auto* position = data.GetIf<rt::Vec3>()) return AllFieldsAre(rt::TypeOf<rt::Vec3>(), position, isValidField);
  auto pose = data.Shared<Transformation>();
  return !pose || (AllFieldsAre(rt::TypeOf<Position>(), &pose->position, isValidField) &&
                   AllFieldsAre(rt::TypeOf<Rotation>(), &pose->rotation, isValidField));
}

bool IsFinite(const rt::Type& type, const void* value) {
  return type.kind != rt::Kind::Float || std::isfinite(*static_cast<const float*>(value));
}

bool IsKnownEnumerator(const rt::Type& type, const void* value) {
  if (type.kind != rt::Kind::Enum) return true;
  int number = rt::ReadEnum(type, value);
  if (&type == &rt::TypeOf<PowerUpType>()) {  // flags
    int known = 0;
    for (const auto& [name, flag] : type.enumerators) known |= flag;
    return (number & ~known) == 0;
  }
  return !type.EnumeratorName(number).empty();
}

bool IsNameIfText(const rt::Type& type, const void* value) {
  return type.kind != rt::Kind::Text || IsValidName(*static_cast<const std::string*>(value));
}

// Heroes aren't items: they have events of their own. An item instance needs a generated id: no object that the story
// uses has such an id, and it is short.
bool IsTransferableItem(const rt::Type& type, const void* value) {
  if (&type != &rt::TypeOf<TQEvents::SharedItem>()) return true;
  auto& item = *static_cast<const TQEvents::SharedItem*>(value);
  return !item || (item->gameItemType() != gameitem::GameItem::Type::Hero &&
                   (!item->instance() || UniqueIDGenerator::IsID(item->instanceID())));
}

// Whether a hero can own this item in this amount.
bool CanBeOwned(const auto& record) {
  using enum gameitem::GameItem::Type;
  constexpr int kMaxAmount = 1'000'000;  // nobody earns more coins
  const std::string& itemID = record.gameItem ? record.gameItem->itemID() : record.itemID;
  const auto type = gameitem::GameItem::GetGameItemType(itemID);
  return record.amount <= kMaxAmount && (type == Item || type == Weapon || type == Hat || type == Shield);
}

// Whether the data have the type that the event's send function takes, with valid values.
template <class Data>
bool HasValidData(const rt::Value& data) {
  if constexpr (std::is_null_pointer_v<Data>) {
    return data.empty();
  } else if constexpr (std::is_same_v<Data, std::string_view>) {
    return data.empty() || (data.GetIf<std::string>() && IsValidName(data.text()));
  } else if constexpr (rt::IsSharedPtr<Data>::value) {
    return data.empty() || data.Shared<typename Data::element_type>();
  } else if constexpr (std::is_enum_v<Data>) {
    Data value = data.GetOr(Data(data.GetOr(-1)));
    return IsKnownEnumerator(rt::TypeOf<Data>(), &value);
  } else if constexpr (ParameterRecord<Data>) {
    const PackedRecord* packed = PackedRecord::FindIn(data);
    if (!packed || !packed->recordType().Is(Data::StaticType())) return false;
    [[maybe_unused]] auto& record = *static_cast<const Data*>(packed->fields());
    constexpr bool kOnlyShown = std::is_same_v<Data, TQEvents::DialogSetGiveItemParams>;
    if constexpr (!kOnlyShown && requires { record.amount; })
      if (record.amount < 1) return false;
    if constexpr (requires { record.gameItem, record.itemID; })
      if (record.itemID.starts_with("hero_")) return false;
    if constexpr (requires { record.gameItem, record.itemID, record.amount; })
      if (!CanBeOwned(record)) return false;
    return AllFieldsAre(data, IsKnownEnumerator) && AllFieldsAre(data, IsTransferableItem) &&
           AllFieldsAre(data, IsNameIfText);
  } else {
    Data value;
    return data.To(value) && IsFinite(rt::TypeOf<Data>(), &value);
  }
}

}  // namespace

std::string_view CustomEventName(const IEvent& e) {
  auto* record = e.GetIf<TQEvents::CustomEventParams>();
  return record ? std::string_view(record->eventName) : std::string_view();
}

const char* TQEvents::FindFault(const rt::Value& data) {
  if (!AllFieldsAre(data, IsFinite)) return "a number is not finite";
  const PackedRecord* packed = PackedRecord::FindIn(data);
  if (!packed || !packed->recordType().Is(CustomEventParams::StaticType())) return nullptr;
  const CustomEvent* known = FindCustomEvent(static_cast<const CustomEventParams*>(packed->fields())->eventName);
  if (!known) return "there is no such custom event";
  return &known->record() != &packed->recordType() ? "this name needs another record" : nullptr;
}

bool TQEvents::IsValidFromPeer(const IEvent& e) {
  static constexpr auto kValidators = [] {
    std::array<bool (*)(const rt::Value&), 256> validate{};
#define TQ_EVENT(number, name, ...) validate[number] = HasValidData<ev::name::Data>;
#include "game/events/tq_event_table.h"
    return validate;
  }();
  auto validate = kValidators[std::size_t(e.eventType())];
  if (!validate || !IsValidName(e.receiver()) || !validate(e.data()) || FindFault(e.data())) return false;
  const CustomEvent* custom = FindCustomEvent(CustomEventName(e));
  return !custom || std::ranges::count(custom->fromPeers, RouteOf(e.eventType())) > 0;
}

}  // namespace rpg::game
