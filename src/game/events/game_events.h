#pragma once

#include <typeinfo>

#include "game/events/event.h"

namespace rpg::game {

// The bus of a running game. Nothing happens inside a call: events and changes of the subscriptions wait for the pump,
// which ends each step of the game model. Game code sends through TQEvents, not here.
//
//   GameEvents::SubscribeForReceiver(loid, this, [](Door& me, const IEvent& e) { me.OnGameEvent(e); });
//
// Subscribers are rt::Objects, held weakly: one that has ended is passed over and dropped.
class GameEvents {
 public:
  using Event = IEvent;
  template <class T>
  using EventHandler = std::type_identity_t<void (*)(T& me, const IEvent& e)>;

  static void SendEvent(Event&& e);
  static void SendEvent(std::string_view receiver, TQEventType eventType, rt::Value eventData = {});

  // One handler for each subscriber and key; a second one is refused.
  template <class T>
  static void SubscribeForReceiver(std::string_view receiverID, T* receiver, EventHandler<T> handler) {
    Subscribe(receiverID, WeakHandler(receiver, handler), typeid(T));
  }
  template <class T>
  static void SubscribeForEvent(TQEventType eventType, T* receiver, EventHandler<T> handler) {
    Subscribe(eventType, WeakHandler(receiver, handler), typeid(T));
  }
  template <class T>
  static void SubscribeForEvent(std::initializer_list<TQEventType> eventTypes, T* receiver, EventHandler<T> handler) {
    for (TQEventType eventType : eventTypes) SubscribeForEvent(eventType, receiver, handler);
  }
  static void UnsubscribeReceiver(std::string_view receiverID, rt::Object* receiver);
  static void UnsubscribeEvent(TQEventType eventType, rt::Object* receiver);
  static void Unsubscribe(rt::Object* receiver);  // from everything

  // The pump. Each event goes to the subscribers of its receiver id, then to those of its type, in the order of their
  // subscriptions. What handlers send waits for the next pump; what they subscribe holds from the next event on.
  static void SendAllEvents();
  static void RemoveDeadSubscribers();
  static void Clear();  // all subscriptions and all events

  // For whoever hunts an event that comes one step late. Logs each delivery; a step is a pump, counted from 1 in each
  // frame: "GameEvents: frame=12 step=2 type=A2M_Interact receiver=hero1 subscriber=rpg.game.Game"
  static void SetTracing(bool tracing);

 private:
  class WeakHandler {
   public:
    template <class T>
    WeakHandler(T* subscriber, EventHandler<T> handler)
        : m_subscriber(subscriber), m_handler(reinterpret_cast<void (*)()>(handler)), m_call(&Call<T>) {}
    explicit WeakHandler(rt::Object* subscriber) : m_subscriber(subscriber) {}  // only names it

    rt::Object* target() const { return m_subscriber.get(); }
    void Fire(const IEvent& e) const { m_call(m_handler, *target(), e); }

   private:
    template <class T>
    static void Call(void (*handler)(), rt::Object& me, const IEvent& e) {
      reinterpret_cast<EventHandler<T>>(handler)(static_cast<T&>(me), e);
    }

    rt::Ref<rt::Object> m_subscriber;
    void (*m_handler)() = nullptr;
    void (*m_call)(void (*handler)(), rt::Object& me, const IEvent& e) = nullptr;
  };
  struct State;

  static void Subscribe(std::string_view receiverID, WeakHandler handler, const std::type_info& declared);
  static void Subscribe(TQEventType eventType, WeakHandler handler, const std::type_info& declared);
};

}  // namespace rpg::game
