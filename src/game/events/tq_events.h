#pragma once

#include "game/events/event.h"
#include "game/events/tq_event_records.h"

namespace rpg {
class ByteStreamBuffer;
}

namespace rpg::game {

// The functions that send events: one for each row of tq_event_table.h, declared in the header of its topic.
//
//   #include "game/events/fights.h"
//   TQEvents::SendA2A_Heal(heroID, {.value = 5});
//
// No handler runs during a send. The network server routes the event and puts it onto the event bus of each peer that
// is to receive it; the next GameEvents::SendAllEvents there delivers it.
namespace TQEvents {

using Text = std::string_view;

// The data of a custom event: only a name, or any record that derives from CustomEventParams.
struct AnyCustomEvent {
  AnyCustomEvent(const char* eventName) : AnyCustomEvent(CustomEventParams{eventName}) {}
  template <std::derived_from<CustomEventParams> T>
  AnyCustomEvent(T record) : data(PackedRecord::Pack(std::move(record))) {}
  rt::Value data;
};
// Stands for EnemySounds::SoundType, which can't be included here: its layer is above this one.
struct SoundType {
  template <class E>
  requires std::is_enum_v<E> SoundType(E soundType) : number(int(soundType)) {}
  int Signed(bool looped) const { return looped ? -number : number; }
  int number;
};

// Passes every event that is sent to all functions that this peer has bound, in the order of binding. The application
// binds the network server; before that, a send does nothing.
struct SendTarget {
  using Function = std::function<void(std::string_view receiver, TQEventType eventType, rt::Value&& data)>;
  void Bind(Function function) const;
  void operator()(std::string_view receiver, TQEventType eventType, rt::Value&& data) const;
};
inline constexpr SendTarget sendEvent{};

// The wire format of a record: a token for its class, then its fields, each as one tagged value.
int GetSerializationToken(const rt::Value& data);  // -1 for data that are no record
void SerializeParameter(int serializationToken, const rt::Value& data, ByteStreamBuffer& buf);
rt::Value DeserializeParameter(ByteStreamBuffer& buf);  // throws std::runtime_error

// The reason why no event may carry these data, or null if they are fine. Sends with a fault are refused.
const char* FindFault(const rt::Value& data);
// Validates an event that another peer has sent. The data must have the type that the send function takes, with
// enumerators that exist, amounts of at least 1, and no hero in place of an item. Handlers rely on it.
bool IsValidFromPeer(const IEvent& e);

// Deduces the type of an event's data from a function that is only declared (typed_table.h).
template <class Data, class... Parameters>
std::conditional_t<std::is_same_v<Data, AnyCustomEvent>, CustomEventParams, Data> HandlerDataOf(
    Data (*)(Parameters...));

}  // namespace TQEvents
}  // namespace rpg::game
