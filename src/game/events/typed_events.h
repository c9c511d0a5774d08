#pragma once

#include "game/events/tq_events.h"

// What handlers are given: for each row of the catalogue a class that knows the data of that type.
//
//   void Door::OnActivate(const ev::M2A_Activate& e) { SetOpen(e.data()); }
//   void Wolf::OnDamaged(const ev::S2S_Damaged& e) { Flinch(e->attacker, e->receivedDamage); }
//   void Trap::OnSwitched(const ev::TrapOn&) { Snap(); }
//
// It is good only during the call. Whoever needs something later copies the data. Headers that only declare handlers
// need no more than tq_event_type.h.

namespace rpg::game {

class EventView {
 public:
  explicit EventView(const IEvent& e) : m_event(e) {}
  EventView(const EventView&) = delete;

  operator const IEvent&() const { return m_event; }
  TQEventType eventType() const { return m_event.eventType(); }
  const std::string& receiver() const { return m_event.receiver(); }
  int senderID() const { return m_event.senderID(); }

 protected:
  const IEvent& m_event;
};

template <class D>
class EventWith : public EventView {
 public:
  using Data = D;
  using EventView::EventView;

  // A record or a text by reference; all else by value. A transformation comes as a pointer, which may be none.
  decltype(auto) data() const requires(!std::is_null_pointer_v<Data>) {
    if constexpr (ParameterRecord<Data>) return *m_event.As<Data>();
    else if constexpr (std::is_same_v<Data, std::string_view>) return m_event.asString();
    else if constexpr (rt::IsSharedPtr<Data>::value) return m_event.As<typename Data::element_type>();
    else return m_event.As<Data>();
  }
  const Data* operator->() const requires ParameterRecord<Data> { return m_event.As<Data>(); }
};

constexpr std::array kCustomEventTypes{TQEventType::A2A_CustomEvent, TQEventType::M2A_CustomEvent,
                                       TQEventType::M2O_CustomEvent, TQEventType::S2S_CustomEvent};

// The name of a custom event; none for any other event.
std::string_view CustomEventName(const IEvent& e);

namespace ev {

#define TQ_TYPED(name, ...)                                                        \
  struct name : EventWith<__VA_ARGS__> {                                           \
    using EventWith::EventWith;                                                    \
    static constexpr std::array kTypes{TQEventType::name};                         \
    static bool Is(const IEvent& e) { return e.eventType() == TQEventType::name; } \
  };
#define TQ_TYPE(number, name, sender)
#define TQ_EVENT(number, name, ...) TQ_TYPED(name, decltype(TQEvents::ResultOf(&TQEvents::DataOf##name)))
#include "game/events/tq_event_table.h"
TQ_TYPED(S2S_Frozen, float)
#undef TQ_TYPED

#define TQ_CUSTOM(Name, name, Record, ...)                                  \
  struct Name : EventWith<TQEvents::Record> {                               \
    using EventWith::EventWith;                                             \
    static constexpr char kName[] = name;                                   \
    static constexpr auto kTypes = kCustomEventTypes;                       \
    static bool Is(const IEvent& e) { return CustomEventName(e) == kName; } \
  };
#include "game/events/custom_event_table.h"

}  // namespace ev

}  // namespace rpg::game
