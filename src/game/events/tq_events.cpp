/*
 * Defines the send function of each table row and passes its event to the functions bound on this
 * peer. A send function packs its data into an rt::Value; sendEvent then checks, traces and
 * distributes it.
 */
#include "game/events/tq_events.h"

#include "foundation/log.h"
#include "game/events/all_events.h"
#include "game/events/game_events.h"
#include "runtime/core/peer.h"

namespace rpg::game {

static rt::PerPeer<std::vector<TQEvents::SendTarget::Function>> s_targets;

void TQEvents::SendTarget::Bind(Function function) const {
  s_targets->push_back(std::move(function));
}

void TQEvents::SendTarget::operator()(std::string_view receiver, TQEventType eventType, rt::Value&& data) const {
  if (const char* fault = FindFault(data))
    return vald::LOG::ErrorF("TQEvents: not sent, {0}: {1}", fault,
                             IEvent(receiver, eventType, std::move(data)).ToString());
  // Traced before the check for targets, so a send that reaches nobody still shows up.
  GameEvents::Trace("sent", receiver, eventType, data);
  auto& targets = *s_targets;
  if (targets.empty()) return;
  // Each target takes the data as an rvalue, so all but the last get a copy: with three targets,
  // two copies and one move.
  for (std::size_t i = 0; i + 1 < targets.size(); ++i) targets[i](receiver, eventType, rt::Value(data));
  targets.back()(receiver, eventType, std::move(data));
}

template <class T>
static rt::Value ToData(T&& value) {
  // A custom event was already packed by its constructor; packing happens here only for plain
  // records.
  if constexpr (ParameterRecord<T>) return PackedRecord::Pack(std::move(value));
  else if constexpr (std::is_same_v<T, TQEvents::AnyCustomEvent>) return std::move(value.data);
  else return rt::Value(std::move(value));
}

#define TQ_EVENT(number, name, sender, parameters, receiver, data)   \
  void TQEvents::Send##name parameters {                             \
    sendEvent(receiver, TQEventType::name, ToData(std::move(data))); \
  }
#include "game/events/tq_event_table.h"

}  // namespace rpg::game
