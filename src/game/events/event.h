#pragma once

#include "game/events/tq_event_type.h"

namespace rpg::game {

// The parameter records of TQEvents: plain structs, so that a sender can fill one in place.
template <class T>
concept ParameterRecord = std::is_aggregate_v<T> && std::is_same_v<typename T::RtSelf, T>;

// Holds a parameter record, of whatever class, inside an rt::Value.
class PackedRecord final : public rt::Record {
 public:
  template <ParameterRecord T>
  static rt::Value Pack(T record) {
    static_assert(sizeof(T) <= sizeof(m_fields) && alignof(T) <= alignof(void*));
    std::shared_ptr<PackedRecord> packed = Make(T::StaticType());
    *static_cast<T*>(packed->fields()) = std::move(record);
    return packed;
  }
  static std::shared_ptr<PackedRecord> Make(const rt::Type& recordType);  // every field zero
  static const PackedRecord* FindIn(const rt::Value& data);               // null for any other data

  PackedRecord() = default;
  PackedRecord(const PackedRecord&) = delete;
  PackedRecord& operator=(const PackedRecord&) = delete;
  ~PackedRecord() override { ClearRecord(); }

  const rt::Type& recordType() const { return *m_recordType; }
  void* fields() { return m_fields; }
  const void* fields() const { return m_fields; }

 private:
  friend class IEvent;
  void ClearRecord();

  const rt::Type* m_recordType = nullptr;
  alignas(void*) std::byte m_fields[5 * sizeof(std::string)];
};

// Named values as the data of an event. They can't be sent to other peers.
class EventParams final : public rt::Record {
 public:
  using Map = rt::OrderedMap<std::string, rt::Value>;

  EventParams() = default;
  explicit EventParams(Map params) : m_params(std::move(params)) {}

  void Set(std::string_view paramName, rt::Value param) { m_params[paramName] = std::move(param); }
  // True if the name holds a T or an empty value. Otherwise `*param` becomes a default T.
  template <class T>
  bool Get(std::string_view paramName, T* param) const {
    *param = T();
    const rt::Value* value = m_params.Get(paramName);
    return value && (value->To(*param) || value->empty());
  }
  template <class T>
  T Get(std::string_view paramName, T _default) const {
    T param;
    return Get(paramName, &param) ? param : _default;
  }

 private:
  Map m_params;
};

// One event, of any type. Most handlers take the class of one type instead (typed_events.h). Asking for data of another
// type than the event has throws std::logic_error.
class IEvent {
 public:
  IEvent() = default;
  IEvent(std::string_view receiver, TQEventType eventType, rt::Value&& data);

  TQEventType eventType() const { return m_eventType; }
  const std::string& receiver() const { return m_receiver; }  // id of a hero or location object; may be empty
  const rt::Value& data() const { return m_data; }

  int senderID() const { return m_senderID; }  // the relay's number of the peer that has sent it; 0: this peer
  void SetSenderID(int senderID) { m_senderID = senderID; }

  const std::string& asString() const;
  bool asBool() const;
  int asInt() const;
  float asFloat() const;

  // Returns records as a pointer that is valid as long as the event, and enumerations and positions by value:
  //   e.As<TQEvents::HealParam>()->value     e.As<DamageType>()
  // The pointer can be null only for a shared record, such as a transformation.
  template <class T>
  auto As() const {
    if constexpr (ParameterRecord<T> || std::is_base_of_v<rt::Record, T>) {
      const T* record = GetIf<T>();
      if (!record && (ParameterRecord<T> || !m_data.empty())) ThrowWrongKind();
      return record;
    } else {
      T value;
      if (m_data.To(value)) return value;
      if constexpr (std::is_enum_v<T>) return T(asInt());  // an enumerator from another peer comes as a number
      ThrowWrongKind();
    }
  }
  // The record, or null if the data are something else.
  template <class T>
  const T* GetIf() const {
    if constexpr (ParameterRecord<T>) {
      const PackedRecord* packed = PackedRecord::FindIn(m_data);
      return packed && packed->recordType().Is(T::StaticType()) ? static_cast<const T*>(packed->fields()) : nullptr;
    } else {
      return m_data.Shared<T>().get();
    }
  }

  // Type, receiver and data, without the fields that are zero: "A2A_Hit hero1 {target=wolf damage=5}"
  std::string ToString() const;

  // For data that are EventParams.
  template <class T>
  bool Get(std::string_view paramName, T* param) const {
    *param = T();
    const EventParams* params = GetIf<EventParams>();
    return params && params->Get(paramName, param);
  }
  template <class T>
  T Get(std::string_view paramName, T _default) const {
    T param;
    return Get(paramName, &param) ? param : _default;
  }

 private:
  friend class GameEvents;
  // Called after delivery. Keeps the memory of the receiver id and the record for later events.
  void Recycle();
  [[noreturn]] void ThrowWrongKind() const;

  std::string m_receiver;
  rt::Value m_data;
  TQEventType m_eventType{};  // Invalid
  int m_senderID = 0;
};

}  // namespace rpg::game
