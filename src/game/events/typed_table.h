// Generates the send functions and the handlers' parameter classes from the rows of TQ_TABLE. It has no include guard:
// the header of each topic includes it once.
#include "game/events/typed_events.h"

namespace rpg::game {
namespace TQEvents {
#define TQ_EVENT(number, name, sender, parameters, receiver, data) \
  void Send##name parameters;                                      \
  auto DataOf##name parameters->decltype(data);  // never called: it tells the compiler the kind of the data
#include TQ_TABLE
#undef TQ_EVENT
}  // namespace TQEvents
}  // namespace rpg::game

namespace rpg::ev {
#define TQ_EVENT(number, name, ...)                                                                       \
  struct name : game::EventWith<decltype(game::TQEvents::HandlerDataOf(&game::TQEvents::DataOf##name))> { \
    using EventWith::EventWith;                                                                           \
    static constexpr std::array kTypes{game::TQEventType(number)};                                        \
    static bool Is(const game::IEvent& e) { return e.eventType() == kTypes[0]; }                          \
  };
#include TQ_TABLE
#undef TQ_EVENT
}  // namespace rpg::ev

#undef TQ_TABLE
