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
  static const PackedRecord* In(const rt::Value& data);                   // null for any other data

  PackedRecord() = default;
  PackedRecord(const PackedRecord&) = delete;
  PackedRecord& operator=(const PackedRecord&) = delete;
  ~PackedRecord() override { Empty(); }

  const rt::Type& recordType() const { return *m_recordType; }
  void* fields() { return m_fields; }
  const void* fields() const { return m_fields; }

 private:
  friend class IEvent;
  void Empty();

  const rt::Type* m_recordType = nullptr;
  alignas(void*) std::byte m_fields[5 * sizeof(std::string)];
};

// Named values as the data of an event. They have no network form.
class EventParams final : public rt::Record {
 public:
  using Map = rt::OrderedMap<std::string, rt::Value>;

  EventParams() = default;
  explicit EventParams(Map params) : m_params(std::move(params)) {}

  void Set(std::string_view paramName, rt::Value param) { m_params[paramName] = std::move(param); }
  // True when the name holds a T, or none.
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

// One event. Data of another kind than the one asked for read as nothing: "", false, 0, null.
class IEvent {
 public:
  IEvent() = default;
  IEvent(std::string_view receiver, TQEventType eventType, rt::Value&& data);

  TQEventType eventType() const { return m_eventType; }
  const std::string& receiver() const { return m_receiver; }  // a hero or location object; may be none
  const rt::Value& data() const { return m_data; }

  const std::string& asString() const;
  bool asBool() const { return m_data.Or(false); }
  int asInt() const { return m_data.Or(0); }
  float asFloat() const { return m_data.Or(0.0f); }

  // Records come as a pointer that is good for as long as the event; enumerations and positions as values:
  //   e.As<TQEvents::HealParam>()->value     e.As<DamageType>()
  // The record that the send operation of the event's type takes is always there, also in an event from a peer.
  template <class T>
  auto As() const {
    if constexpr (ParameterRecord<T>) {
      const PackedRecord* packed = PackedRecord::In(m_data);
      return packed && packed->recordType().Is(T::StaticType()) ? static_cast<const T*>(packed->fields()) : nullptr;
    } else if constexpr (std::is_base_of_v<rt::Record, T>) {
      return static_cast<const T*>(m_data.Shared<T>().get());
    } else if constexpr (std::is_enum_v<T>) {
      return m_data.Or(T(asInt()));  // from a peer it comes as a number
    } else {
      return m_data.Or(T());
    }
  }

  // Of data that are EventParams.
  template <class T>
  bool Get(std::string_view paramName, T* param) const {
    *param = T();
    const EventParams* params = As<EventParams>();
    return params && params->Get(paramName, param);
  }
  template <class T>
  T Get(std::string_view paramName, T _default) const {
    T param;
    return Get(paramName, &param) ? param : _default;
  }

 private:
  friend class GameEvents;
  // After the delivery: later events use the memory of its receiver id and its record again.
  void Recycle();

  std::string m_receiver;
  rt::Value m_data;
  TQEventType m_eventType = TQEventType::Invalid;
};

}  // namespace rpg::game
