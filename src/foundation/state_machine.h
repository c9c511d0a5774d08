#pragma once

#include <concepts>
#include <memory>
#include <span>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "runtime/core/type.h"

namespace vald {

// A parameter that a state is entered with: a copy of the value, or a std::shared_ptr that is shared.
class StateParam {
 public:
  template <class P>
  explicit StateParam(P value) : StateParam(std::make_shared<P>(std::move(value))) {}
  template <class P>
  explicit StateParam(std::shared_ptr<P> value)
      : m_value(value),
        m_wholeObject(value.get()),
        m_type(&typeid(P)),
        m_throwValue([](void* given) { throw static_cast<P*>(given); }) {
    if constexpr (std::is_polymorphic_v<P>)
      if (value) {
        m_type = &typeid(*value);
        m_wholeObject = dynamic_cast<void*>(value.get());
      }
  }

  // The value if it is a P or of a class derived from P, else null. Only a `catch` can find out at run time whether an
  // unknown class is derived from P.
  template <class P>
  P* As() const {
    if (!m_value) return nullptr;
    if (*m_type == typeid(P)) return static_cast<P*>(m_wholeObject);
    try {
      m_throwValue(m_value.get());
    } catch (P* value) {
      return value;
    } catch (...) {
    }
    return nullptr;
  }

 private:
  std::shared_ptr<void> m_value;
  void* m_wholeObject;  // the complete object that *m_value is part of
  const std::type_info* m_type;
  void (*m_throwValue)(void* value);  // throws a pointer of the type that the value was given as
};

// The common part of all state machines; states are numbers here. See StateMachine below.
class StateMachineBase {
 public:
  StateMachineBase(const StateMachineBase&) = delete;
  StateMachineBase& operator=(const StateMachineBase&) = delete;

  bool allowAllTransitions = false;

  double stateTime() const { return m_stateTime; }  // seconds: the sum of the steps since the state was entered
  bool hasNewState() const { return m_newState != nullptr; }

  // Call it once a frame, never from a handler: applies the queued change, updates the state, and applies the change
  // that this has queued. Exceptions in handlers are logged and go no further.
  void ManualUpdate(float dt) {
    if (m_newState) SetNewState();
    if (!m_currentState) return;
    m_stateTime += dt;
    try {
      if (m_update.run) m_update.run(m_update.owner, dt, m_updateArguments.data());
    } catch (...) {
      return LogUpdateError();
    }
    if (m_newState) SetNewState();
  }

 protected:
  using Arguments = std::vector<void*>;
  using Run = bool (*)(void* owner, float dt, void* const* arguments);
  struct Handler {
    bool (*match)(std::span<const StateParam> params, Arguments& arguments) = nullptr;  // false when they don't fit
    Run run = nullptr;
    void* owner = nullptr;
  };
  struct Handlers {
    int state;
    Handler enter, update, leave;
  };

  StateMachineBase(const rt::Type& states, int noneState);
  ~StateMachineBase();

  int state() const { return m_currentState ? m_currentState->state : m_noneState; }
  void Bind(const Handlers& handlers) { m_handlers.push_back(handlers); }
  void AddTransition(int from, int to);
  bool CanSetNewStateTo(int to) const;
  void SetState(int state, std::vector<StateParam> params);
  const StateParam* CurrentParam(int paramIndex) const;

 private:
  struct State {
    int state;
    std::vector<StateParam> params;
  };

  void SetNewState();
  Handler FindHandler(const State& state, Handler Handlers::*kind, Arguments& arguments) const;
  bool RunHandler(const State& state, Handler Handlers::*kind, std::string_view kindName) const;
  void LogUpdateError() const;
  std::string_view NameOf(const State& state) const { return m_states.EnumeratorName(state.state); }

  std::unique_ptr<State> m_currentState, m_newState;
  double m_stateTime = 0;
  Handler m_update;  // the current state's update handler, found when the state was entered
  Arguments m_updateArguments;

  const rt::Type& m_states;
  int m_noneState;
  std::vector<Handlers> m_handlers;
  std::vector<std::pair<int, int>> m_transitions;
};

// Drives an owner through the values of a described enumeration. The owner binds its handlers once, a line a state:
//
//   vald::StateMachine<State, Hero> m_stateMachine{*this, State::None};
//
//   m_stateMachine.Bind<&Hero::Move_Enter, &Hero::Move_Update, &Hero::Move_Leave>(State::Move);
//   m_stateMachine.Bind<nullptr, &Hero::Dead_Update>(State::Dead);
//   m_stateMachine.AllowTransitionsFromAny(State::Move, {State::Dead});
//   m_stateMachine.SetState(State::Move, MoveParams{...});
//
// Move_Enter(MoveParams& p), Move_Update(float dt, MoveParams& p) and Move_Leave(MoveParams& p) all get the values that
// the state was requested with; a handler that they don't fit is passed over, with a line in the log. A Leave that
// returns false or throws drops the change; an Enter that does so leaves the machine in no state. For static handlers,
// leave the owner out.
template <class T, class Owner = void>
class StateMachine : public StateMachineBase {
 public:
  explicit StateMachine(T noneState) requires std::is_void_v<Owner>
      : StateMachineBase(rt::TypeOf<T>(), int(noneState)) {}
  template <std::same_as<Owner> O>
  StateMachine(O& owner, T noneState) : StateMachineBase(rt::TypeOf<T>(), int(noneState)), m_owner(&owner) {}

  template <auto Enter, auto Update = nullptr, auto Leave = nullptr>
  void Bind(T state) {
    Bind<Enter, Update, Leave>(state, m_owner);
  }
  // For a large owner: the handlers of this state are those of one of its parts.
  template <auto Enter, auto Update = nullptr, auto Leave = nullptr, class Part>
  void Bind(T state, Part* part) {
    StateMachineBase::Bind(
        {int(state), HandlerOf<Enter>(part), HandlerOf<Update, float>(part), HandlerOf<Leave>(part)});
  }

  // Transitions. "Any" is every value of the enumeration: the none state too, and the state itself.
  void AddTransition(T from, T to) { StateMachineBase::AddTransition(int(from), int(to)); }
  void AllowTransitionsFromAny(T to, const std::vector<T>& except = {}) {
    for (T from : AllStatesExcept(except)) AddTransition(from, to);
  }
  void AllowTransitionsToAny(T from, const std::vector<T>& except = {}) {
    for (T to : AllStatesExcept(except)) AddTransition(from, to);
  }
  // Checks the transition from the queued state, or from the current one if none is queued.
  bool CanSetNewStateTo(T to) const { return StateMachineBase::CanSetNewStateTo(int(to)); }

  // Queues a change of state, in place of one that was queued before. A transition that isn't allowed is ignored.
  template <class... Params>
  void SetState(T state, Params... params) {
    if (CanSetNewStateTo(state)) StateMachineBase::SetState(int(state), {StateParam(std::move(params))...});
  }

  T state() const { return T(StateMachineBase::state()); }  // the none state while an Enter handler runs

  // Null when there is no such value, or it is no P, or the machine is in another state. Valid until the state is left.
  template <class P>
  P* GetCurrentStateParam(int paramIndex = 0) const {
    const StateParam* param = CurrentParam(paramIndex);
    return param ? param->As<P>() : nullptr;
  }
  template <class P>
  P* GetCurrentStateParam(T state, int paramIndex = 0) const {
    return this->state() == state ? GetCurrentStateParam<P>(paramIndex) : nullptr;
  }

 private:
  static std::vector<T> AllStatesExcept(const std::vector<T>& except) {
    std::vector<T> states;
    for (auto& [name, number] : rt::TypeOf<T>().enumerators) states.push_back(T(number));
    for (T state : except) std::erase(states, state);
    return states;
  }

  // `Step` is the float that an update handler takes first, or nothing; `Ps` are the rest of its parameters.
  template <class Part, auto F, class... Step>
  struct Binder {
    template <class R, class... Ps>
    static Handler Of(R (*)(Step..., Ps...)) {
      return With<std::remove_reference_t<Ps>...>(std::index_sequence_for<Ps...>());
    }
    template <class R, class O, class... Ps>
    static Handler Of(R (O::*)(Step..., Ps...)) {
      return With<std::remove_reference_t<Ps>...>(std::index_sequence_for<Ps...>());
    }
    template <class R, class O, class... Ps>
    static Handler Of(R (O::*)(Step..., Ps...) const) {
      return With<std::remove_reference_t<Ps>...>(std::index_sequence_for<Ps...>());
    }

    template <class... Ps, std::size_t... I>
    static Handler With(std::index_sequence<I...>) {
      static_assert(!(rt::IsSharedPtr<std::remove_const_t<Ps>>::value || ...),
                    "a state's handler takes the value itself, also where it was requested with a std::shared_ptr");
      auto match = [](std::span<const StateParam> params, Arguments& arguments) {
        if (params.size() != sizeof...(Ps)) return false;
        arguments = {params[I].template As<std::remove_const_t<Ps>>()...};
        return ((arguments[I] != nullptr) && ...);
      };
      auto run = [](void* owner, [[maybe_unused]] float dt, [[maybe_unused]] void* const* arguments) {
        return Call(static_cast<Part*>(owner), Step(dt)..., *static_cast<Ps*>(arguments[I])...);
      };
      return {match, run};
    }

    // Calls the handler. False only when that returns false.
    static bool Call(Part* owner, auto&&... values) {
      auto call = [&] {
        if constexpr (std::is_member_function_pointer_v<decltype(F)>) return (owner->*F)(values...);
        else return F(values...);
      };
      if constexpr (std::is_same_v<decltype(call()), bool>) return call();
      call();
      return true;
    }
  };

  template <auto F, class... Step, class Part>
  static Handler HandlerOf(Part* part) {
    Handler handler;
    if constexpr (!std::is_null_pointer_v<decltype(F)>) handler = Binder<Part, F, Step...>::Of(F);
    handler.owner = part;
    return handler;
  }

  Owner* m_owner = nullptr;
};

}  // namespace vald
