#pragma once

#include "game/events/event.h"
#include "game/events/tq_event_records.h"

namespace rpg {
class ByteStreamBuffer;
}

namespace rpg::game {

// The catalogue: one send operation for each event of tq_event_table.h.
//
//   TQEvents::SendA2A_Heal(heroID, {.value = 5});
//   TQEvents::SendM2A_CustomEvent(loid, "trap_on");
//
// Nothing is delivered inside a send: the network server routes the event, its next processing hands it to the bus of
// each peer that it is meant for, and the pump after that delivers it.
class TQEvents : public TQEventRecords {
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

 public:
#define TQ_TYPE(number, name, sender)
#define TQ_EVENT(number, name, sender, parameters, receiver, data) static void Send##name parameters;
#include "game/events/tq_event_table.h"
  static void SendM2A_Transform(Text loid, ITransformation& transform) {
    SendM2A_Transform(loid, transform.Clone());
  }
  static void S2S_SendFrozen(Text loid, float duration);

  // Where every send ends: in all that the peer has bound, in the order of binding. The application binds the network
  // server; before that a send does nothing.
  struct SendTarget {
    using Function = std::function<void(std::string_view receiver, TQEventType eventType, rt::Value&& data)>;
    void Bind(Function function) const;
    void operator()(std::string_view receiver, TQEventType eventType, rt::Value&& data) const;
  };
  static constexpr SendTarget sendEvent{};

  // The network form of a record: a token for its class, then its fields, each as one tagged value.
  static int GetSerializationToken(const rt::Value& data);  // -1 for data that are no record
  static void SerializeParameter(int serializationToken, const rt::Value& data, ByteStreamBuffer& buf);
  static rt::Value DeserializeParameter(ByteStreamBuffer& buf);  // throws std::runtime_error

  // Why no event may carry these data, or null. Such a send is refused.
  static const char* FaultOf(const rt::Value& data);
  // The door's test: the data are of the kind that the send operation takes, with enumerators that exist, amounts of at
  // least 1, and no hero for an item. Handlers rely on it.
  static bool FitsFromPeer(const IEvent& e);

  // Never called: they tell the compiler the data of each type.
#define TQ_TYPE(number, name, sender)
#define TQ_EVENT(number, name, sender, parameters, receiver, data) static auto DataOf##name parameters->decltype(data);
#include "game/events/tq_event_table.h"
  template <class Data, class... Parameters>
  static std::conditional_t<std::is_same_v<Data, AnyCustomEvent>, CustomEventParams, Data> ResultOf(
      Data (*)(Parameters...));

 private:
  template <class T>
  static rt::Value ToData(T&& value);
};

}  // namespace rpg::game
