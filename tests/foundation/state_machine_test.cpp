/*
 * Drives a state machine through a Walker whose handlers write down their names and parameters.
 * SetState only queues a state; ManualUpdate then leaves the old state, enters the new one and
 * updates it, and Update returns the handlers that ran, in order. Through the map `also` a test
 * makes a handler request a state, refuse or throw. The tests cover parameters, transition rules,
 * failures and handlers without an owner.
 */
#include "foundation/state_machine.h"

#include <map>

#include "kit/kit.h"

namespace {

using Lines = std::vector<std::string>;

enum class State { None, Idle, Move, Talk, Dead };
RT_ENUM(State, None, Idle, Move, Talk, Dead)

struct MoveParams {
  int steps = 0;
};
struct Speech : rt::Record {
  std::string text;
};
// Stands before Speech in Shout, so in the usual layouts the Speech part does not begin where the
// Shout begins. Reading a Shout as Speech then needs a real conversion of the pointer.
struct Loudness {
  virtual ~Loudness() = default;
  int level = 9;
};
struct Shout : Loudness, Speech {};

class Walker {
 public:
  // Bind takes the handlers in the order enter, update, leave, with nullptr for one left out. Dead
  // is not bound at all, so it can be entered without running anything.
  Walker() {
    machine.Bind<&Walker::None_Enter>(State::None);
    machine.Bind<&Walker::Idle_Enter, &Walker::Idle_Update, &Walker::Idle_Leave>(State::Idle);
    machine.Bind<&Walker::Move_Enter, &Walker::Move_Update, &Walker::Move_Leave>(State::Move);
    machine.Bind<nullptr, &Walker::Talk_Update>(State::Talk);
    machine.allowAllTransitions = true;
  }

  // The handlers that ran.
  Lines Update(float dt = 0.5f) {
    machine.ManualUpdate(dt);
    // Empties the list as it is returned, so that a result holds the handlers of one call only.
    return std::exchange(m_ran, {});
  }

  vald::StateMachine<State, Walker> machine{*this, State::None};
  std::map<std::string, std::function<bool()>> also;  // what a handler does besides

 private:
  // Writes the line before it runs the extra action, so a handler that throws is still listed. The
  // action's result becomes the handler's own, and false means refusal.
  bool Ran(std::string handler, std::string with = "") {
    m_ran.push_back(handler + with);
    return !also.contains(handler) || also[handler]();
  }
  void None_Enter() { Ran("None_Enter"); }
  bool Idle_Enter() { return Ran("Idle_Enter"); }
  bool Idle_Update(float) { return Ran("Idle_Update"); }
  bool Idle_Leave() { return Ran("Idle_Leave"); }
  int Move_Enter(MoveParams& p) {  // 0 is not false
    Ran("Move_Enter", fmt::format(" {}", p.steps));
    return 0;
  }
  void Move_Update(float dt, MoveParams& p) { Ran("Move_Update", fmt::format(" {} {}", dt, ++p.steps)); }
  void Move_Leave(const MoveParams& p) { Ran("Move_Leave", fmt::format(" {}", p.steps)); }
  void Talk_Update(float, Speech& speech, int times) { Ran("Talk_Update", fmt::format(" {} {}", speech.text, times)); }

  Lines m_ran;
};

class StateMachineTest : public kit::PeerTest, public Walker {
 protected:
  void Enter(State state) {
    machine.SetState(state);
    Update();
  }
  // Captures state and parameters by value, because the closure runs later, from inside a handler.
  // It returns true so that the handler itself succeeds.
  std::function<bool()> Request(State state, auto... params) {
    return [=, this] {
      machine.SetState(state, params...);
      return true;
    };
  }
  static bool Refuse() { return false; }
  static bool Throw() { throw std::runtime_error("boom"); }
};

TEST_F(StateMachineTest, StateKeepsItsParametersFromEnterToLeave) {
  EXPECT_EQ(Update(), Lines{});
  EXPECT_EQ(machine.stateTime(), 0);

  machine.SetState(State::Move, MoveParams{5});
  EXPECT_TRUE(machine.hasNewState());
  EXPECT_EQ(machine.state(), State::None);
  // The handlers get a reference to the stored parameters: the update raises steps from 5 to 6,
  // and the next call goes on from there.
  EXPECT_EQ(Update(), (Lines{"Move_Enter 5", "Move_Update 0.5 6"}));
  EXPECT_EQ(Update(0.25f), Lines{"Move_Update 0.25 7"});
  EXPECT_EQ(machine.stateTime(), 0.75);

  // Requesting the current state again is a real change: it is left with its old parameters,
  // entered with the new ones, and its time restarts.
  machine.SetState(State::Move, MoveParams{0});
  EXPECT_EQ(Update(), (Lines{"Move_Leave 7", "Move_Enter 0", "Move_Update 0.5 1"}));
  EXPECT_EQ(machine.stateTime(), 0.5);

  machine.SetState(State::Dead);  // has no handlers
  EXPECT_EQ(Update(2), Lines{"Move_Leave 1"});
  EXPECT_EQ(machine.stateTime(), 2);
  machine.SetState(State::None);
  EXPECT_EQ(Update(), Lines{"None_Enter"});
}

TEST_F(StateMachineTest, StateRequestedInUpdateIsEnteredInSameCall) {
  also["Idle_Update"] = Request(State::Move, MoveParams{});
  also["Move_Enter"] = Request(State::Dead);
  machine.SetState(State::Idle);
  // Idle's request is carried out within the call, but Move is only entered and not updated, so
  // its time stays 0. The request made by Move_Enter waits for the next call.
  EXPECT_EQ(Update(), (Lines{"Idle_Enter", "Idle_Update", "Idle_Leave", "Move_Enter 0"}));
  EXPECT_EQ(machine.state(), State::Move);
  EXPECT_EQ(machine.stateTime(), 0);
  EXPECT_EQ(Update(), Lines{"Move_Leave 0"});
}

TEST_F(StateMachineTest, QueuedStateIsReplacedOnlyIfTransitionIsAllowed) {
  machine.allowAllTransitions = false;
  machine.AddTransition(State::None, State::Move);
  machine.AddTransition(State::None, State::Dead);
  machine.AddTransition(State::Move, State::Idle);
  machine.SetState(State::Idle);
  EXPECT_FALSE(machine.hasNewState());

  // Requests are checked against the queued state, not the current one. With Move queued, Dead is
  // dropped, since Move to Dead is not listed, and Idle replaces Move, since Move to Idle is. Move
  // is therefore never entered.
  machine.SetState(State::Move, MoveParams{});
  machine.SetState(State::Dead);
  machine.SetState(State::Idle);
  EXPECT_EQ(Update(), (Lines{"Idle_Enter", "Idle_Update"}));
  EXPECT_FALSE(machine.CanSetNewStateTo(State::Idle));
  EXPECT_EQ(log.lines(), Lines{});
}

TEST_F(StateMachineTest, AnyStateTransitionIncludesNoneAndSameState) {
  // The states in braces are exceptions: Dead can be reached from all states but Talk, and Idle
  // can go to all states but Move.
  machine.AllowTransitionsFromAny(State::Dead, {State::Talk});
  machine.AllowTransitionsToAny(State::Idle, {State::Move});
  std::string allowed;
  for (int from = 0; from < 5; ++from) {
    machine.allowAllTransitions = true;
    // All transitions are open just long enough to put the machine into the state; after that the
    // two rules alone decide.
    Enter(State(from));
    machine.allowAllTransitions = false;
    for (int to = 0; to < 5; ++to) allowed += machine.CanSetNewStateTo(State(to)) ? 'x' : '.';
    allowed += ' ';
  }
  // One group for each starting state, one character for each target, both in enum order. In the
  // second group Idle may go anywhere but to Move, the third character.
  EXPECT_EQ(allowed, "....x xx.xx ....x ..... ....x ");
}

TEST_F(StateMachineTest, StateStaysIfItsLeaveHandlerFails) {
  Enter(State::Idle);
  for (auto failure : {Refuse, Throw}) {
    also["Idle_Leave"] = failure;
    machine.SetState(State::Dead);
    // The request is dropped and the old state goes on as if nothing was asked, so its time grows
    // to three times 0.5. A refusal is silent; only the exception is logged.
    EXPECT_EQ(Update(), (Lines{"Idle_Leave", "Idle_Update"}));
    EXPECT_FALSE(machine.hasNewState());
  }
  EXPECT_EQ(machine.stateTime(), 1.5);
  EXPECT_EQ(log.errors(), Lines{"<0> StateMachine.SetNewState leave state=Idle\nEXCEPTION: boom\nSTACK: "});
}

TEST_F(StateMachineTest, StateBecomesNoneIfEnterHandlerFails) {
  for (auto failure : {Refuse, Throw}) {
    machine.SetState(State::Move, MoveParams{});
    Update();
    also["Idle_Enter"] = failure;
    machine.SetState(State::Idle);
    // The old state has already been left when entering fails, so the machine falls back to None,
    // without running None_Enter and without a clock.
    EXPECT_EQ(Update(), (Lines{"Move_Leave 1", "Idle_Enter"}));
    EXPECT_EQ(Update(), Lines{});
    EXPECT_EQ(machine.state(), State::None);
    EXPECT_EQ(machine.stateTime(), 0);
  }
  EXPECT_EQ(log.errors(), Lines{"<0> StateMachine.SetNewState enter state=Idle\nEXCEPTION: boom\nSTACK: "});
}

TEST_F(StateMachineTest, StateRequestedInFailedUpdateIsEnteredNextCall) {
  Enter(State::Idle);
  // Queues Dead first and throws afterwards. The request survives the exception but is put off to
  // the next call.
  also["Idle_Update"] = [&] { return Request(State::Dead)() && Throw(); };
  EXPECT_EQ(Update(), Lines{"Idle_Update"});
  EXPECT_EQ(log.errors(), Lines{"<0> StateMachine.ManualUpdate update state=Idle\nEXCEPTION: boom\nSTACK: "});
  EXPECT_EQ(Update(), Lines{"Idle_Leave"});
}

TEST_F(StateMachineTest, HandlersRunOnlyWithMatchingParameters) {
  auto shout = std::make_shared<Shout>();
  machine.SetState(State::Talk, shout, 3);
  // The machine holds the pointer and not a copy of the object, so a text set after SetState still
  // reaches the handler.
  shout->text = "hey";
  EXPECT_EQ(Update(), Lines{"Talk_Update hey 3"});

  // Values are matched by position. Swapped, null or missing values keep the handlers from
  // running, but the state is entered all the same.
  machine.SetState(State::Talk, 3, shout);
  EXPECT_EQ(Update(), Lines{});
  machine.SetState(State::Talk, std::shared_ptr<Speech>(), 3);
  EXPECT_EQ(Update(), Lines{});
  machine.SetState(State::Move);
  EXPECT_EQ(Update(), Lines{});
  EXPECT_EQ(machine.state(), State::Move);
  EXPECT_TRUE(log.Has("StateMachine: no handler fits the values of state=Talk"));
}

TEST(StateParamTest, StructParameterCanBeReadAsBaseClass) {
  struct Aim {
    int target = 7;
  };
  struct Speed {
    float speed = 2;
  };
  // Aim is the second base, so reading the start of the object as an Aim would not find 7.
  struct Chase : Speed, Aim {};
  vald::StateParam param{Chase()};
  ASSERT_TRUE(param.As<Aim>());
  EXPECT_EQ(param.As<Aim>()->target, 7);
  EXPECT_FALSE(param.As<std::string>());
}

TEST_F(StateMachineTest, CurrentParametersCanBeRead) {
  auto shout = std::make_shared<Shout>();
  machine.SetState(State::Talk, shout, 3);
  // The parameters belong to the current state; those of a queued state cannot be read before
  // Update.
  EXPECT_EQ(machine.GetCurrentStateParam<Speech>(), nullptr);
  Update();
  EXPECT_EQ(machine.GetCurrentStateParam<Speech>(), shout.get());
  EXPECT_EQ(*machine.GetCurrentStateParam<int>(State::Talk, 1), 3);
  EXPECT_EQ(machine.GetCurrentStateParam<Speech>(State::Move), nullptr);
  // Index 0 holds the speech, which is no int, and -1 and 2 lie outside the two values.
  for (int index : {-1, 0, 2}) EXPECT_EQ(machine.GetCurrentStateParam<int>(index), nullptr) << index;
}

struct Shell {
  enum class Flow { Initial, Game };
  RT_NESTED_ENUM(Flow, Initial, Game)

  static void Game_Enter(std::string& story) { story += "entered"; }
  static void Game_Update(float dt, std::string& story) { story += fmt::format(", {} later", dt); }

  vald::StateMachine<Flow> machine{Flow::Initial};
};

TEST_F(StateMachineTest, StaticHandlersNeedNoOwner) {
  Shell shell;
  shell.machine.Bind<&Shell::Game_Enter, &Shell::Game_Update>(Shell::Flow::Game);
  shell.machine.AllowTransitionsFromAny(Shell::Flow::Game);
  // The machine keeps the string, and both handlers append to that one copy, which is read back
  // below.
  shell.machine.SetState(Shell::Flow::Game, std::string());
  shell.machine.ManualUpdate(2);
  EXPECT_EQ(*shell.machine.GetCurrentStateParam<std::string>(), "entered, 2 later");
}

}  // namespace
