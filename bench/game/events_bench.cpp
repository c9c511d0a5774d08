#include <benchmark/benchmark.h>

#include <boost/make_shared.hpp>
#include <boost/signals2.hpp>
#include <unordered_map>

#include "allocations.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "net/net_server.h"
#include "runtime/core/peer.h"
#include "runtime/scene/world.h"

// Promise: 100,000 events through both queues to 500 subscribers at least 5 times as fast as Boost.Signals2; no
// allocation in an idle step, and at most one for an event.
//
// Each subscriber listens to its own id, as location objects do. The argument says how many of them also listen to each
// of the four types: 1 is the game model alone, 8 the model with heroes, quests and windows, 500 is everybody.
// Most of our time goes into sending and queueing, which the reference doesn't do: with 8 or fewer the lead is below 5.

namespace {

using namespace rpg::game;
using enum TQEventType;

constexpr int kSubscribers = 500, kSteps = 1000, kEventsInAStep = 100, kEvents = kSteps * kEventsInAStep;
constexpr TQEventType kTypes[] = {A2A_Hit, S2S_Damaged, M2A_Interacted, M2A_Activate};

struct Subscriber : rt::Object {
  std::string id;
  std::int64_t heard = 0;
};

struct Crowd {
  std::vector<boost::shared_ptr<Subscriber>> all;  // the kind of pointer that Signals2 follows fastest

  Crowd() {
    for (int i = 0; i < kSubscribers; ++i)
      all.emplace_back(boost::make_shared<Subscriber>())->id = fmt::format("{:020}", i * 7919);  // as long as real ids
  }

  // send(type, receiver id, id of another one) for every event, step() after each step's share.
  void Play(auto send, auto step) const {
    for (int i = 0; i < kEvents;) {
      for (int end = i + kEventsInAStep; i < end; ++i)
        send(kTypes[i % 4], all[i * 37 % kSubscribers]->id, all[i % kSubscribers]->id);
      step();
    }
  }

  void Measure(benchmark::State& state, auto send, auto step) const {
    Play(send, step);  // buffers grow once
    std::size_t before = allocationCount();
    for (auto _ : state) Play(send, step);
    state.counters["allocations/event"] = double(allocationCount() - before) / double(kEvents * state.iterations());

    std::int64_t heard = 0;
    for (auto& subscriber : all) heard += subscriber->heard;
    if (heard != (state.iterations() + 1) * kEvents * (1 + state.range(0)))
      state.SkipWithError("deliveries are missing");
  }
};

struct Game {
  rt::Peer peer;
  rt::Peer::Scope scope{peer};
  rpg::NetServer& server = rt::World::current().Create("@NetServer").Add<rpg::NetServer>();
  Crowd crowd;

  explicit Game(std::int64_t listenersOfAType) {
    TQEvents::sendEvent.Bind([this](std::string_view receiver, TQEventType type, rt::Value&& data) {
      server.SendGameEvent(receiver, type, std::move(data));
    });
    auto hear = [](Subscriber& me, const IEvent&) { ++me.heard; };
    for (auto& subscriber : crowd.all) GameEvents::SubscribeForReceiver(subscriber->id, subscriber.get(), hear);
    for (TQEventType type : kTypes)
      for (int i = 0; i < listenersOfAType; ++i) GameEvents::SubscribeForEvent(type, crowd.all[i].get(), hear);
    Step();
  }

  void Step() {
    GameEvents::SendAllEvents();
    server.ProcessEvents();
  }
};

void Events(benchmark::State& state) {
  Game game(state.range(0));
  auto send = [](TQEventType type, const std::string& receiver, const std::string& other) {
    if (type == A2A_Hit) TQEvents::SendA2A_Hit(receiver, {.target = other, .damage = 5});
    else if (type == S2S_Damaged) TQEvents::SendS2S_Damaged(receiver, {.attacker = other, .receivedDamage = 5});
    else if (type == M2A_Interacted) TQEvents::SendM2A_Interacted(receiver, other);
    else TQEvents::SendM2A_Activate(receiver, true);
  };
  game.crowd.Measure(state, send, [&] {
    game.server.ProcessEvents();
    GameEvents::SendAllEvents();
  });
  if (state.counters["allocations/event"] > 1) state.SkipWithError("more than one allocation for an event");
}
BENCHMARK(Events)->Arg(1)->Arg(8)->Arg(32)->Arg(kSubscribers)->Unit(benchmark::kMillisecond);

// The same records to the same subscribers, who are held weakly here too. It queues and routes nothing.
void Signals2(benchmark::State& state) {
  using Data = std::variant<TQEvents::HitParams, TQEvents::DamageParams, std::string, bool>;
  using Signal = boost::signals2::signal<void(TQEventType, const std::string&, const Data&)>;
  Crowd crowd;
  std::unordered_map<std::string, Signal> byReceiver;
  std::vector<Signal> byType(256);
  auto connect = [](Signal& signal, const boost::shared_ptr<Subscriber>& subscriber) {
    signal.connect(Signal::slot_type([me = subscriber.get()](auto&&...) { ++me->heard; }).track(subscriber));
  };
  for (auto& subscriber : crowd.all) connect(byReceiver[subscriber->id], subscriber);
  for (TQEventType type : kTypes)
    for (int i = 0; i < state.range(0); ++i) connect(byType[int(type)], crowd.all[i]);

  auto send = [&](TQEventType type, const std::string& receiver, const std::string& other) {
    Data data = type == A2A_Hit          ? Data(TQEvents::HitParams{.target = other, .damage = 5})
                : type == S2S_Damaged    ? Data(TQEvents::DamageParams{.attacker = other, .receivedDamage = 5})
                : type == M2A_Interacted ? Data(other)
                                         : Data(true);
    byReceiver.find(receiver)->second(type, receiver, data);
    byType[int(type)](type, receiver, data);
  };
  crowd.Measure(state, send, [] {});
}
BENCHMARK(Signals2)->Arg(1)->Arg(8)->Arg(32)->Arg(kSubscribers)->Unit(benchmark::kMillisecond);

void IdleStep(benchmark::State& state) {
  Game game(8);
  std::size_t before = allocationCount();
  for (auto _ : state) {
    game.Step();
    game.server.SendEvents();
  }
  std::size_t allocations = allocationCount() - before;
  state.counters["allocations"] = double(allocations);
  if (allocations > 0) state.SkipWithError("an idle step allocates");
}
BENCHMARK(IdleStep);

}  // namespace
