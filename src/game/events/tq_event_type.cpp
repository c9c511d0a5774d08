/*
 * Turns the rows of the event table into lookups by event number: names for reflection, routes,
 * and who may send. The route comes from the prefix of the event's name. Routes and senders are
 * arrays built at compile time, where each row is also checked for a sender that contradicts its
 * route.
 */
#include "game/events/event_sender.h"
#include "game/events/tq_event_names.h"

namespace rpg::game {

const rt::Type& RtTypeOf(rt::Tag<TQEventType>) {
  static const std::initializer_list<rt::Enumerator> kNames = {
#define TQ_TYPE(number, name, sender) {#name, number},
#define TQ_EVENT(number, name, ...) {#name, number},
#include "game/events/tq_event_table.h"
  };
  static const rt::Type type = rt::EnumType<TQEventType>("TQEventType", kNames);
  return type;
}

// Includes the underscore in the match, and case counts: "A2A_Heal" gives A2A, while "Invalid" and
// "LocalServerEvent" give None.
static constexpr Route RouteByName(std::string_view name) {
  using enum Route;
  constexpr std::pair<std::string_view, Route> kPrefixes[] = {{"A2A_", A2A}, {"A2M_", A2M}, {"A2O_", A2O},
                                                              {"M2A_", M2A}, {"M2M_", M2M}, {"M2P_", M2P},
                                                              {"M2O_", M2O}, {"S2S_", S2S}};
  for (auto [prefix, route] : kPrefixes)
    if (name.starts_with(prefix)) return route;
  return None;
}

Route RouteOf(TQEventType type) {
  static constexpr auto kRoutes = [] {
    // One slot for each value of a byte, so that no event number can index past the end. Numbers
    // without a row keep None, the zero value.
    std::array<Route, 256> routes{};
#define TQ_TYPE(number, name, sender) routes[number] = RouteByName(#name);
#define TQ_EVENT(number, name, sender, ...) TQ_TYPE(number, name, sender)
#include "game/events/tq_event_table.h"
    return routes;
  }();
  return kRoutes[std::size_t(type)];
}

// The route in an event's name also limits who can send it: the table must not contradict that.
static constexpr bool IsConsistent(Route route, AllowedSender sender) {
  if (route == Route::None || route == Route::S2S) return sender == AllowedSender::ThisPeerOnly;
  // The comparison depends on the order of the enumerators in AllowedSender: those declared after
  // MasterOnly are the ones that fit A2A, A2M and A2O.
  return IsMasterOnly(route) ? sender == AllowedSender::MasterOnly : sender > AllowedSender::MasterOnly;
}

AllowedSender AllowedSenderOf(TQEventType type) {
  static constexpr auto kSenders = [] {
    // Numbers without a row keep the enumerator whose value is 0.
    std::array<AllowedSender, 256> senders{};
#define TQ_TYPE(number, name, sender)                                    \
  static_assert(IsConsistent(RouteByName(#name), AllowedSender::sender), \
                "who may send " #name " contradicts its name");          \
  senders[number] = AllowedSender::sender;
#define TQ_EVENT(number, name, sender, ...) TQ_TYPE(number, name, sender)
#include "game/events/tq_event_table.h"
    return senders;
  }();
  return kSenders[std::size_t(type)];
}

}  // namespace rpg::game
