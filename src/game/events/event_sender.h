#pragma once

#include "game/events/tq_event_type.h"

namespace rpg::game {

// Who may send an event to other peers, and in whose name: the third column of tq_event_table.h. Whatever else a peer
// sends is refused before any handler sees it, so handlers never ask. The rules are in net/coop_trust.cpp.
enum class Sender : std::uint8_t {
  ThisPeerOnly,  // it never crosses the network: every S2S_ event
  MasterOnly,    // the master decides it: every M2A_, M2M_, M2P_ and M2O_ event

  // A2A_, A2M_ and A2O_ events are anybody's, and these say in whose name. For most it is the first.
  OwnHeroOnly,      // the receiver is the hero of the player who sends it
  OwnHeroOrMaster,  // the same; the master also sends it for everybody and everything
  OwnHeroOrThing,   // the receiver is the sender's hero, or a thing or creature: no other player's hero

  // The sender's own hero...
  OwnHeroFights,    // ...strikes a thing or creature, or is struck. The master speaks for all that fight.
  OwnHeroGestures,  // ...speaks or waves, or kicks the receiver
  OwnHeroTalks,     // ...is named by the data
  OwnHeroTakes,     // ...takes what the data name, and that is no other player's hero
  OwnHeroDrops,     // ...has dropped something new, which is no quest item. The master drops anything.
  OwnHeroHelps,     // ...makes the receiver stronger, within reason. The master changes anybody.
};

Sender SenderOf(TQEventType type);  // of any byte

// Peers send names and the ids of texts. What begins with "@" would be shown as it stands, and what is long kept.
inline bool IsName(std::string_view text) {
  constexpr std::size_t kLongest = 300;
  return text.size() <= kLongest && !text.starts_with('@');
}

}  // namespace rpg::game
