#include "game/events/game_events.h"

#include <cxxabi.h>

#include "foundation/log.h"
#include "game/events/tq_event_names.h"
#include "runtime/core/clock.h"
#include "runtime/core/log_limits.h"
#include "runtime/core/peer.h"

namespace rpg::game {

using vald::LOG;

constexpr int kPeerLogLines = 8;  // log lines that events of other peers may cause in one call of SendAllEvents

// Asks the compiler for the name, since a subscriber may have no RT_DESCRIBE.
static std::string ClassName(const std::type_info& type) {
  std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr), std::free);
  std::string dotted = name ? name.get() : type.name();
  for (std::size_t at; (at = dotted.find("::")) != std::string::npos;) dotted.replace(at, 2, ".");
  return dotted;
}

static std::string ClassName(const rt::Object* object) {
  return object ? ClassName(typeid(*object)) : "null";
}

struct GameEvents::State {
  using List = std::vector<WeakHandler>;

  // A queued change of the subscriptions: for a receiver id, or if that is empty, for an event type.
  struct Action {
    enum { Add, Remove, RemoveEverywhere } what;
    WeakHandler entry;
    std::string receiverID;
    TQEventType eventType = TQEventType::Invalid;
  };

  static inline const rt::PerPeer<State> current;

  std::array<List, 256> eventSubscribers;
  rt::OrderedMap<std::string, List> receiverSubscribers;
  std::vector<Action> actions;
  std::vector<Event> queue, delivering;
  bool isSending = false;
  bool clearedWhileSending = false;  // Clear was called while SendAllEvents was running
  bool wasReceived = false;          // somebody has received the current event

  bool tracing = false;
  int tracedFrame = 0, tracedStep = 0;

  void ForEachList(auto visit) {
    for (auto& [receiverID, list] : receiverSubscribers) visit(list);
    for (List& list : eventSubscribers) visit(list);
  }

  // Null removes subscribers that were destroyed.
  static void Remove(List& list, const rt::Object* subscriber) {
    std::erase_if(list, [&](const WeakHandler& entry) { return entry.target() == subscriber; });
  }

  void Do(Action& action) {
    const rt::Object* subscriber = action.entry.target();
    if (!subscriber) return;
    if (action.what == Action::RemoveEverywhere) return ForEachList([&](List& list) { Remove(list, subscriber); });

    bool byType = action.receiverID.empty();
    List& list = byType ? eventSubscribers[std::size_t(action.eventType)] : receiverSubscribers[action.receiverID];
    if (action.what == Action::Remove) return Remove(list, subscriber);
    if (std::ranges::count(list, subscriber, &WeakHandler::target) == 0) return list.push_back(std::move(action.entry));
    LOG::ErrorF("handler {0} has already subscribed for id {1}", ClassName(subscriber),
                byType ? rt::EnumName(action.eventType) : action.receiverID);
  }

  void DoActions() {
    for (Action& action : actions) Do(action);
    actions.clear();
  }

  void Deliver(const Event& e, List& list) {
    bool foundExpired = false;
    for (std::size_t i = 0; i < list.size(); ++i) {  // by index: a handler may Clear
      const WeakHandler& entry = list[i];
      if (!entry.target()) {
        foundExpired = true;
        continue;
      }
      if (tracing) Trace("handled by " + ClassName(entry.target()), e);
      wasReceived = true;
      try {
        entry.Fire(e);
      } catch (...) {
        LOG::ExceptionF(std::current_exception(), "GameEvents.SendEvent: eventName={0}", e.eventType());
      }
    }
    if (foundExpired) Remove(list, nullptr);
  }

  void CountStep() {
    int frame = rt::Clock::current().frame;
    tracedStep = std::exchange(tracedFrame, frame) == frame ? tracedStep + 1 : 1;
  }

  [[gnu::cold]] void Trace(std::string_view what, const Event& e) const {
    int frame = rt::Clock::current().frame;
    LOG::LogF("GameEvents: frame={0} step={1} {2}: {3}", frame, frame == tracedFrame ? tracedStep : 0, e.ToString(),
              what);
  }
};

void GameEvents::SendEvent(Event&& e) {
  State::current->queue.push_back(std::move(e));
}

void GameEvents::SendEvent(std::string_view receiver, TQEventType eventType, rt::Value eventData) {
  if (eventType != TQEventType::Invalid) SendEvent(Event(receiver, eventType, std::move(eventData)));
}

void GameEvents::Add(std::string_view receiverID, WeakHandler handler, const std::type_info& declared) {
  if (receiverID.empty()) return LOG::ErrorF("SubscribeForReceiver: empty receiverID. type={0}", ClassName(declared));
  State::current->actions.push_back({State::Action::Add, std::move(handler), std::string(receiverID)});
}

void GameEvents::Add(TQEventType eventType, WeakHandler handler, const std::type_info& declared) {
  if (eventType == TQEventType::Invalid)
    return LOG::ErrorF("SubscribeForEvent: invalid event type. type={0}", ClassName(declared));
  State::current->actions.push_back({State::Action::Add, std::move(handler), {}, eventType});
}

void GameEvents::UnsubscribeReceiver(std::string_view receiverID, rt::Object* receiver) {
  if (receiverID.empty()) return LOG::ErrorF("UnsubscribeReceiver: empty receiverID. type={0}", ClassName(receiver));
  State::current->actions.push_back({State::Action::Remove, WeakHandler(receiver), std::string(receiverID)});
}

void GameEvents::UnsubscribeEvent(TQEventType eventType, rt::Object* receiver) {
  if (eventType == TQEventType::Invalid)
    return LOG::ErrorF("UnsubscribeEvent: invalid event type. type={0}", ClassName(receiver));
  State::current->actions.push_back({State::Action::Remove, WeakHandler(receiver), {}, eventType});
}

void GameEvents::Unsubscribe(rt::Object* receiver) {
  if (!receiver) return LOG::Error("Unsubscribe: receiver == null");
  State::current->actions.push_back({State::Action::RemoveEverywhere, WeakHandler(receiver)});
}

void GameEvents::SendAllEvents() {
  State& s = *State::current;
  if (s.isSending) return;
  s.isSending = true;
  s.clearedWhileSending = false;
  if (s.tracing) s.CountStep();
  s.delivering.swap(s.queue);
  s.DoActions();
  int peerLogLinesLeft = kPeerLogLines;
  for (Event& e : s.delivering) {
    if (s.clearedWhileSending) break;
    std::optional<rt::ScopedLogLimit> logLimit;
    if (e.senderID() != 0 && !s.tracing) logLimit.emplace(peerLogLinesLeft);
    s.wasReceived = false;
    if (State::List* list = s.receiverSubscribers.Get(e.receiver())) s.Deliver(e, *list);
    s.Deliver(e, s.eventSubscribers[std::size_t(e.eventType())]);
    if (s.tracing && !s.wasReceived) s.Trace("handled by nobody", e);
    s.DoActions();
    e.Recycle();
  }
  s.delivering.clear();
  s.isSending = false;
}

void GameEvents::RemoveDeadSubscribers() {
  State& s = *State::current;
  if (s.isSending) return;  // a list is being iterated: SendAllEvents removes the destroyed subscribers that it meets
  s.ForEachList([](State::List& list) { State::Remove(list, nullptr); });
}

void GameEvents::Clear() {
  State& s = *State::current;
  s.ForEachList([](State::List& list) { list.clear(); });
  if (!s.isSending) s.receiverSubscribers.clear();
  s.actions.clear();
  if (s.tracing)
    for (const Event& e : s.queue) s.Trace("dropped, the bus is cleared", e);
  s.queue.clear();
  s.clearedWhileSending = true;
}

bool GameEvents::idle() {
  return State::current->queue.empty();
}

void GameEvents::Trace(std::string_view what, std::string_view receiver, TQEventType eventType, const rt::Value& data) {
  if (State::current->tracing) State::current->Trace(what, Event(receiver, eventType, rt::Value(data)));
}

void GameEvents::SetTracing(bool tracing) {
  State::current->tracing = tracing;
}

}  // namespace rpg::game
