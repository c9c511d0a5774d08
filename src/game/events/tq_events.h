#pragma once

#include "game/events/event.h"
#include "game/events/tq_event_records.h"

namespace rpg {
class ByteStreamBuffer;
}

namespace rpg::game {

// The operations that send events: one for each row of tq_event_table.h, declared by the header of its concern.
//
//   #include "game/events/fights.h"
//   TQEvents::SendA2A_Heal(heroID, {.value = 5});
//
// Nothing is delivered inside a send: the network server routes the event, its next processing hands it to the bus of
// each peer that it is meant for, and the pump after that delivers it.
namespace TQEvents {

using Text = std::string_view;

// A name alone, or any record that derives from CustomEventParams.
struct AnyCustomEvent {
  AnyCustomEvent(const char* eventName) : AnyCustomEvent(CustomEventParams{eventName}) {}
  template <std::derived_from<CustomEventParams> T>
  AnyCustomEvent(T record) : data(PackedRecord::Pack(std::move(record))) {}
  rt::Value data;
};
// Stands for the creatures' enumeration of sounds, which lives in a room above.
struct SoundType {
  template <class E>
  requires std::is_enum_v<E> SoundType(E soundType) : number(int(soundType)) {}
  int Signed(bool looped) const { return looped ? -number : number; }
  int number;
};

// Where every send ends: in all that the peer has bound, in the order of binding. The application binds the network
// server; before that a send does nothing.
struct SendTarget {
  using Function = std::function<void(std::string_view receiver, TQEventType eventType, rt::Value&& data)>;
  void Bind(Function function) const;
  void operator()(std::string_view receiver, TQEventType eventType, rt::Value&& data) const;
};
inline constexpr SendTarget sendEvent{};

// The network form of a record: a token for its class, then its fields, each as one tagged value.
int GetSerializationToken(const rt::Value& data);  // -1 for data that are no record
void SerializeParameter(int serializationToken, const rt::Value& data, ByteStreamBuffer& buf);
rt::Value DeserializeParameter(ByteStreamBuffer& buf);  // throws std::runtime_error

// Why no event may carry these data, or null. Such a send is refused.
const char* FaultOf(const rt::Value& data);
// The door's test: the data are of the kind that the send operation takes, with enumerators that exist, amounts of at
// least 1, and no hero for an item. Handlers rely on it.
bool FitsFromPeer(const IEvent& e);

// The data of a type of event, by the operation that only declares them (typed_table.h).
template <class Data, class... Parameters>
std::conditional_t<std::is_same_v<Data, AnyCustomEvent>, CustomEventParams, Data> ResultOf(Data (*)(Parameters...));

}  // namespace TQEvents
}  // namespace rpg::game
