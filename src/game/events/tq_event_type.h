#pragma once

#include "runtime/core/type.h"

namespace rpg::game {

// The enumerators are in tq_event_names.h, since few files need them. There is one for each row of tq_event_table.h.
enum class TQEventType : std::uint8_t;
const rt::Type& RtTypeOf(rt::Tag<TQEventType>);

// A route names the sender, then 2 (to), then the receiver. A: any peer, or all peers. M: the master. O: the other
// peers. P: the peer that plays the hero whom the event is addressed to. S: the sender itself.
enum class Route : std::uint8_t { None, A2A, A2M, A2O, M2A, M2M, M2P, M2O, S2S };

Route RouteOf(TQEventType type);  // accepts any byte

constexpr bool IsMasterOnly(Route route) {
  return route == Route::M2A || route == Route::M2M || route == Route::M2P || route == Route::M2O;
}

}  // namespace rpg::game
