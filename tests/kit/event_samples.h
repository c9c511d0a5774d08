#pragma once

#include "game/events/all_events.h"

namespace kit {

// The least data that pass the door, for any type of event.
inline rt::Value SampleData(rpg::game::TQEventType type) {
  using namespace rpg::game;
  namespace ev = rpg::ev;
  auto sample = []<class Data>(rt::Tag<Data>) -> rt::Value {
    Data data{};
    if constexpr (requires { data.amount; }) data.amount = 1;
    if constexpr (requires { data.itemID, data.amount; }) data.itemID = "item_sc";
    if constexpr (requires { data.eventName; }) data.eventName = ev::TrapOn::kName;  // every route may bring it
    if constexpr (ParameterRecord<Data>) return PackedRecord::Pack(data);
    else return data;
  };
#define TQ_EVENT(number, name, ...) \
  if (type == TQEventType::name) return sample(rt::Tag<ev::name::Data>());
#include "game/events/tq_event_table.h"
  return {};
}

}  // namespace kit
