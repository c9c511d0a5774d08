#pragma once

#include <algorithm>
#include <span>
#include <typeinfo>

#include "game/events/typed_events.h"

namespace rpg::game {

// The event bus of a running game. Its functions only queue: events are delivered and subscriptions changed by
// SendAllEvents, at the end of each step of the game model. Game code sends events through TQEvents, not here.
//
// A handler is a member function, and its parameter says which events it receives (typed_events.h):
//
//   GameEvents::Subscribe<&Game::OnHit, &Game::OnDie>(this);                      // every event of their types
//   GameEvents::SubscribeForReceiver<&Door::OnActivate, &Door::OnUsed>(loid, this);  // those addressed to the door
//
// Subscribers are rt::Objects. The bus holds weak references: it skips and removes subscribers that were destroyed. A
// subscriber that is no component must derive from std::enable_shared_from_this, so that it stays alive during a
// handler that releases its last owner.
class GameEvents {
 public:
  using Event = IEvent;
  template <class T>
  using EventHandler = std::type_identity_t<void (*)(T& me, const IEvent& e)>;

  static void SendEvent(Event&& e);
  static void SendEvent(std::string_view receiver, TQEventType eventType, rt::Value eventData = {});

  template <auto... Handlers, class T>
  static void Subscribe(T* receiver) {
    static_assert(kOutlivesHandlers<T>, "a subscriber is a component, or derives from std::enable_shared_from_this");
    std::vector<TQEventType> types;  // without duplicates: all custom events share their types
    for (std::span<const TQEventType> heard : {std::span<const TQEventType>(ParameterOf<Handlers>::kTypes)...})
      for (TQEventType type : heard)
        if (std::ranges::count(types, type) == 0) types.push_back(type);
    for (TQEventType type : types) SubscribeForEvent(type, receiver, &DispatchTo<T, Handlers...>);
  }
  // A handler that takes an IEvent receives everything that is addressed to the id.
  template <auto... Handlers, class T>
  requires(sizeof...(Handlers) > 0) static void SubscribeForReceiver(std::string_view receiverID, T* receiver) {
    static_assert(kOutlivesHandlers<T>, "a subscriber is a component, or derives from std::enable_shared_from_this");
    SubscribeForReceiver(receiverID, receiver, &DispatchTo<T, Handlers...>);
  }
  // Calls the first of the handlers that takes this event; false if none does. For a virtual OnGameEvent:
  //   if (!GameEvents::Dispatch<&Chest::OnInteracted>(e, this)) Base::OnGameEvent(e);
  template <auto... Handlers, class T>
  static bool Dispatch(const IEvent& e, T* me) {
    return (CallIfMatching<Handlers>(e, *me) || ...);
  }

  // The same with a plain function. For each id or event type, a subscriber can have one handler; a second one is
  // refused.
  template <class T>
  static void SubscribeForReceiver(std::string_view receiverID, T* receiver, EventHandler<T> handler) {
    Add(receiverID, WeakHandler(receiver, handler), typeid(T));
  }
  template <class T>
  static void SubscribeForEvent(TQEventType eventType, T* receiver, EventHandler<T> handler) {
    Add(eventType, WeakHandler(receiver, handler), typeid(T));
  }
  template <class T>
  static void SubscribeForEvent(std::initializer_list<TQEventType> eventTypes, T* receiver, EventHandler<T> handler) {
    for (TQEventType eventType : eventTypes) SubscribeForEvent(eventType, receiver, handler);
  }
  static void UnsubscribeReceiver(std::string_view receiverID, rt::Object* receiver);
  static void UnsubscribeEvent(TQEventType eventType, rt::Object* receiver);
  static void Unsubscribe(rt::Object* receiver);  // from everything

  // Delivers the queued events. Each goes to the subscribers of its receiver id, then to those of its type, in the
  // order of subscription. Events that handlers send wait for the next call; subscriptions that they make count from
  // the next event on.
  static void SendAllEvents();
  static void RemoveDeadSubscribers();
  static void Clear();  // all subscriptions and all events

  static bool idle();  // no event is queued

  // For debugging, such as when an event comes one step late. Logs every event that is sent, dropped, delivered, or
  // received by nobody. A step is one call of SendAllEvents, counted from 1 in each frame:
  //   GameEvents: frame=12 step=2 A2M_Interact hero1 chest: handled by rpg.game.Game
  static void SetTracing(bool tracing);
  static void Trace(std::string_view what, std::string_view receiver, TQEventType eventType, const rt::Value& data);

 private:
  template <class T>
  static constexpr bool kIsShared = requires(T& me) {
    me.weak_from_this();
  };
  template <class T>
  static constexpr bool kOutlivesHandlers = kIsShared<T> || requires {
    T::kHasCallbacks;
  };

  template <class Owner, class Parameter>
  static Parameter* ParameterIn(void (Owner::*)(const Parameter&));
  template <class Owner, class Parameter>
  static Parameter* ParameterIn(void (Owner::*)(const Parameter&) const);
  template <auto Handler>
  using ParameterOf = std::remove_pointer_t<decltype(ParameterIn(Handler))>;

  template <auto Handler, class T>
  static bool CallIfMatching(const IEvent& e, T& me) {
    using Parameter = ParameterOf<Handler>;
    if constexpr (std::is_same_v<Parameter, IEvent>) (me.*Handler)(e);
    else if (Parameter::Is(e)) (me.*Handler)(Parameter(e));
    else return false;
    return true;
  }
  template <class T, auto... Handlers>
  static void DispatchTo(T& me, const IEvent& e) {
    Dispatch<Handlers...>(e, &me);
  }

  class WeakHandler {
   public:
    template <class T>
    WeakHandler(T* subscriber, EventHandler<T> handler)
        : m_subscriber(subscriber), m_handler(reinterpret_cast<void (*)()>(handler)), m_call(&Call<T>) {}
    // A key to find the subscriber by; has no handler.
    explicit WeakHandler(rt::Object* subscriber) : m_subscriber(subscriber) {}

    rt::Object* target() const { return m_subscriber.get(); }
    void Fire(const IEvent& e) const { m_call(m_handler, *target(), e); }

   private:
    template <class T>
    static void Call(void (*handler)(), rt::Object& me, const IEvent& e) {
      std::shared_ptr<const void> held;
      if constexpr (kIsShared<T>) held = static_cast<T&>(me).weak_from_this().lock();
      reinterpret_cast<EventHandler<T>>(handler)(static_cast<T&>(me), e);
    }

    rt::Ref<rt::Object> m_subscriber;
    void (*m_handler)() = nullptr;
    void (*m_call)(void (*handler)(), rt::Object& me, const IEvent& e) = nullptr;
  };
  struct State;

  static void Add(std::string_view receiverID, WeakHandler handler, const std::type_info& declared);
  static void Add(TQEventType eventType, WeakHandler handler, const std::type_info& declared);
};

}  // namespace rpg::game
