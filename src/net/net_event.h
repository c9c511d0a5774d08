#pragma once

#include <stdexcept>

#include "foundation/conversions.h"
#include "game/events/event.h"
#include "net/coop_events.h"

namespace rpg {

// An event that the network server has received.
struct NetEvent {
  CoopEvents eventCode{};
  int senderID = 0;        // 0: this peer
  rt::Value obj;           // the data of a co-op event
  game::IEvent gameEvent;  // if eventCode is GameEvent
  double refusedAt = 0;    // when the gate first refused it; 0: never
  int number = 0;  // counts the sender's A2A_ and A2O_ events since this peer entered the room; 0 for all other events

  bool isGameEvent() const { return eventCode == CoopEvents::GameEvent; }

  template <class T>
  const T* As() const {
    if constexpr (rt::IsKindOf<T, rt::Value::Data>::value) return obj.GetIf<T>();
    else return obj.Unbox<T>();
  }
  template <class T>
  const T& Get() const {
    if (const T* value = As<T>()) return *value;
    throw std::runtime_error("its value is of another kind");
  }
  const vald::Bytes* bytes() const { return As<vald::Bytes>(); }
};

}  // namespace rpg
