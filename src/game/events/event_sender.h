#pragma once

#include "game/events/tq_event_type.h"

namespace rpg::game {

// Anti-cheat: who may send an event to other peers, and in whose name. This is the third column of tq_event_table.h.
// Anything else that a peer sends is refused before any handler sees it, so handlers needn't check it. The rules are in
// net/coop_trust.cpp.
enum class AllowedSender : std::uint8_t {
  ThisPeerOnly,  // never sent over the network: every S2S_ event
  MasterOnly,    // only the master may send it: every M2A_, M2M_, M2P_ and M2O_ event

  // Every peer may send A2A_, A2M_ and A2O_ events. The following values say in whose name; most events have the first
  // one.
  OwnHeroOnly,      // the receiver is the hero of the player who sends it
  OwnHeroOrMaster,  // the same, but the master may send it for everybody and everything
  OwnHeroOrThing,   // the receiver is the sender's hero, a thing or a creature, but no other player's hero

  // The sender's own hero...
  OwnHeroFights,    // ...attacks a thing or creature, or is attacked. The master may send it for every fighter.
  OwnHeroGestures,  // ...speaks or waves, or kicks the receiver
  OwnHeroTalks,     // ...is named by the data
  OwnHeroTakes,     // ...picks up the object that the data name, which is no other player's hero
  OwnHeroDrops,     // ...has dropped a new object, which is no quest item. The master may drop anything.
  OwnHeroHelps,     // ...gives the receiver a power-up of a plausible size. The master may give any.
};

AllowedSender AllowedSenderOf(TQEventType type);  // accepts any byte

// Peers may only send names and text ids in events. A text that begins with "@" would be shown verbatim, and a long one
// could be stored.
inline bool IsValidName(std::string_view text) {
  constexpr std::size_t kMaxNameSize = 300;
  return text.size() <= kMaxNameSize && !text.starts_with('@');
}

}  // namespace rpg::game
