// Makes from the rows of TQ_TABLE what senders and handlers need. It has no guard: each concern includes it once.
#include "game/events/typed_events.h"

namespace rpg::game {
namespace TQEvents {
#define TQ_TYPE(number, name, sender)
#define TQ_EVENT(number, name, sender, parameters, receiver, data) \
  void Send##name parameters;                                      \
  auto DataOf##name parameters->decltype(data);  // never called: it tells the compiler the kind of the data
#include TQ_TABLE
#undef TQ_EVENT
}  // namespace TQEvents

namespace ev {
#define TQ_EVENT(number, name, ...) TQ_TYPED(number, name, decltype(TQEvents::ResultOf(&TQEvents::DataOf##name)))
#include TQ_TABLE
#undef TQ_EVENT
#undef TQ_TYPE
}  // namespace ev
}  // namespace rpg::game

#undef TQ_TABLE
