#pragma once

#include "game/events/tq_events.h"

// The parameters of event handlers. Each event has a class that knows the type of its data:
//
//   void Door::OnActivate(const ev::M2A_Activate& e) { SetOpen(e.data()); }
//   void Wolf::OnDamaged(const ev::S2S_Damaged& e) { Flinch(e->attacker, e->receivedDamage); }
//   void Trap::OnSwitched(const ev::TrapOn&) { Snap(); }
//
// The parameter is valid only during the call: copy data that you need later. A header that declares handlers also
// declares these classes:
//
//   namespace rpg::ev {
//   struct M2A_Activate;
//   }
//
// They are defined in the header of their topic (fights.h, items.h, ...).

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

  // Records and texts by reference; all else by value. A transformation comes as a pointer, which may be null.
  decltype(auto) data() const requires(!std::is_null_pointer_v<Data>) {
    if constexpr (ParameterRecord<Data>) return *m_event.As<Data>();
    else if constexpr (std::is_same_v<Data, std::string_view>) return m_event.asString();
    else if constexpr (rt::IsSharedPtr<Data>::value) return m_event.As<typename Data::element_type>();
    else return m_event.As<Data>();
  }
  const Data* operator->() const requires ParameterRecord<Data> { return m_event.As<Data>(); }
};

}  // namespace rpg::game
