/*
 * Checks how GameEvents queues events and hands them to subscribers. Sending only queues, and
 * SendAllEvents delivers, first to those who subscribed for the receiver and then to those who
 * subscribed for the type. The listeners write into one shared list, so its order is the order of
 * delivery, and Pump delivers and returns what was heard. A listener can carry one action that
 * sends, subscribes, destroys or throws in the middle of a delivery. The last tests look at the
 * data inside an event and how it may be read.
 */
#include "game/events/game_events.h"
#include "game/events/fights.h"

#include "game/events/things.h"
#include "game/events/tq_event_names.h"
#include "kit/kit.h"
#include "runtime/scene/world.h"

namespace heard {

using rpg::game::IEvent;

// Notes "name:text of the event" in a list that all listeners share, then does what the test has told it.
struct Listener : rt::Object {
  Listener(std::string name, std::vector<std::string>& notes) : name(std::move(name)), notes(notes) {}
  static void Hear(Listener& me, const IEvent& e) {
    me.notes.push_back(me.name + ":" + e.asString());
    // Taken out before the call, so the action runs once even if it throws, and it may set a new
    // one for the next event.
    if (auto action = std::exchange(me.once, nullptr)) action();
  }

  std::string name;
  std::vector<std::string>& notes;
  std::function<void()> once;
};
// A type of its own, so the log shows whether a message names the type used in the call or that of
// the object.
struct Eavesdropper : Listener {
  using Listener::Listener;
};

}  // namespace heard

namespace {

using namespace rpg::game;
using heard::Listener;
using Notes = std::vector<std::string>;
constexpr TQEventType kType = TQEventType::A2M_Interact, kOtherType = TQEventType::M2A_Interacted;

class GameEventsTest : public kit::PeerTest {
 protected:
  static void ForType(Listener& listener, TQEventType type = kType) {
    // Hear takes a Listener, so an Eavesdropper passed in here is subscribed as a Listener too.
    GameEvents::SubscribeForEvent(type, &listener, Listener::Hear);
  }
  static void ForDoor(Listener& listener) { GameEvents::SubscribeForReceiver("door", &listener, Listener::Hear); }
  static void Send(const char* text) { GameEvents::SendEvent("door", kType, text); }
  Notes Pump() {
    GameEvents::SendAllEvents();
    // Leaves the list empty, so each comparison covers a single delivery.
    return std::exchange(notes, {});
  }

  Notes notes;
  Listener a{"a", notes}, b{"b", notes}, c{"c", notes};
};

TEST_F(GameEventsTest, ReceiverSubscribersHearEventBeforeTypeSubscribers) {
  // Who hears an event is settled at delivery, so those who subscribe after this line still get
  // it.
  Send("1");  // before anybody has subscribed
  GameEvents::SubscribeForEvent({kType, kOtherType}, &a, Listener::Hear);
  ForDoor(c);
  ForDoor(b);
  ForType(c);
  // Without a receiver the event goes to the type's subscribers alone.
  GameEvents::SendEvent("", kType, "2");
  GameEvents::SendEvent("gate", kOtherType, "3");
  // This form drops an invalid type without logging it. The ready-made event in the next line is
  // accepted and reaches the subscribers of "door".
  GameEvents::SendEvent("door", TQEventType::Invalid, "ignored");
  GameEvents::SendEvent(GameEvents::Event("door", TQEventType::Invalid, "4"));
  EXPECT_TRUE(notes.empty());
  // For "1" the door's subscribers c and b come first, in the order they subscribed, then a and c
  // for the type. c hears it twice, as it has two subscriptions.
  EXPECT_EQ(Pump(), (Notes{"c:1", "b:1", "a:1", "c:1", "a:2", "c:2", "a:3", "c:4", "b:4"}));
  EXPECT_EQ(Pump(), Notes{});
  EXPECT_EQ(log.lines(), Notes{});
}

TEST_F(GameEventsTest, EventSentDuringDeliveryWaitsForNextDelivery) {
  ForType(a);
  a.once = [] {
    Send("answer");
    // A nested delivery does nothing, or "answer" would come before "2" or in the same Pump.
    GameEvents::SendAllEvents();
  };
  Send("1");
  Send("2");
  EXPECT_EQ(Pump(), (Notes{"a:1", "a:2"}));
  EXPECT_EQ(Pump(), Notes{"a:answer"});
}

TEST_F(GameEventsTest, SubscriptionMadeByHandlerStartsWithNextEvent) {
  ForDoor(a);
  ForType(b);
  a.once = [&] {
    // The hearers of "1" are fixed before its first handler runs: b still hears it and c does not.
    // Both changes apply from "2" on.
    GameEvents::Unsubscribe(&b);
    ForType(c);
  };
  Send("1");
  Send("2");
  EXPECT_EQ(Pump(), (Notes{"a:1", "b:1", "a:2", "c:2"}));
}

TEST_F(GameEventsTest, UnsubscribingEndsOnlyRequestedSubscription) {
  for (Listener* listener : {&a, &b}) {
    ForDoor(*listener);
    ForType(*listener);
  }
  GameEvents::UnsubscribeReceiver("door", &a);
  GameEvents::UnsubscribeEvent(kType, &b);
  // c has no subscription yet. The call is harmless and must not cancel the one made in the next
  // line.
  GameEvents::Unsubscribe(&c);
  ForDoor(c);
  Send("1");
  EXPECT_EQ(Pump(), (Notes{"b:1", "c:1", "a:1"}));

  GameEvents::Unsubscribe(&a);
  GameEvents::Unsubscribe(&b);
  Send("2");
  EXPECT_EQ(Pump(), Notes{"c:2"});
  EXPECT_EQ(log.lines(), Notes{});
}

TEST_F(GameEventsTest, InvalidSubscriptionsAreLoggedAndIgnored) {
  heard::Eavesdropper e("e", notes);
  ForType(e);
  ForDoor(e);
  // One object can subscribe once per type, whatever the handler. The first subscription stays, so
  // this handler is not called.
  GameEvents::SubscribeForEvent(kType, &e, [](heard::Eavesdropper&, const IEvent&) { FAIL(); });
  ForDoor(e);
  ForType(e, TQEventType::Invalid);
  GameEvents::SubscribeForReceiver<Listener>("", &e, Listener::Hear);
  GameEvents::UnsubscribeReceiver("", &e);
  GameEvents::UnsubscribeEvent(TQEventType::Invalid, &e);
  GameEvents::Unsubscribe(nullptr);
  Send("1");
  // With neither receiver nor type there is nobody to deliver to.
  GameEvents::SendEvent(GameEvents::Event("", TQEventType::Invalid, "2"));
  EXPECT_EQ(Pump(), (Notes{"e:1", "e:1"}));
  // The two duplicates come last although they were made early, because new subscriptions are
  // examined during delivery and the other mistakes at the call. Calls through Listener::Hear name
  // Listener, while the duplicates name the object's own type.
  EXPECT_EQ(log.errors(), (Notes{"<0> SubscribeForEvent: invalid event type. type=heard.Listener",
                                 "<0> SubscribeForReceiver: empty receiverID. type=heard.Listener",
                                 "<0> UnsubscribeReceiver: empty receiverID. type=heard.Eavesdropper",
                                 "<0> UnsubscribeEvent: invalid event type. type=heard.Eavesdropper",
                                 "<0> Unsubscribe: receiver == null",
                                 "<0> handler heard.Eavesdropper has already subscribed for id A2M_Interact",
                                 "<0> handler heard.Eavesdropper has already subscribed for id door"}));
}

TEST_F(GameEventsTest, ThrowingHandlerDoesNotStopOthers) {
  ForDoor(a);
  ForDoor(b);
  ForType(c);
  a.once = [] { throw std::runtime_error("stuck"); };
  Send("1");
  Send("2");
  // The exception costs nobody an event, and a itself stays subscribed and hears "2".
  EXPECT_EQ(Pump(), (Notes{"a:1", "b:1", "c:1", "a:2", "b:2", "c:2"}));
  EXPECT_TRUE(log.Has("GameEvents.SendEvent: eventName=A2M_Interact\nEXCEPTION: stuck"));
}

TEST_F(GameEventsTest, DestroyedSubscribersAreSkipped) {
  auto model = std::make_shared<Listener>("model", notes), unborn = std::make_shared<Listener>("unborn", notes);
  rt::SceneObject& object = rt::World::current().Create("object");
  ForType(a);
  ForType(*model);
  ForType(*unborn);
  GameEvents::SubscribeForEvent(kType, &object, [](rt::SceneObject&, const IEvent&) { FAIL(); });
  ForType(b);
  // Destroyed before its subscription has taken effect, while model and object go during the
  // delivery itself.
  unborn.reset();
  a.once = [&] {
    model.reset();
    rt::World::current().DestroyImmediate(&object);
    // Cleaning up in the middle of a delivery must not disturb it: b, which comes after the dead
    // ones, still hears "1".
    GameEvents::RemoveDeadSubscribers();
  };
  Send("1");
  Send("2");
  EXPECT_EQ(Pump(), (Notes{"a:1", "b:1", "a:2", "b:2"}));

  GameEvents::RemoveDeadSubscribers();
  Send("3");
  EXPECT_EQ(Pump(), (Notes{"a:3", "b:3"}));
}

TEST_F(GameEventsTest, ClearForgetsEventsAndSubscriptions) {
  ForType(a);
  ForDoor(a);
  // Lets a's subscriptions take effect, while b's is still waiting when Clear is called. Clear has
  // to forget both kinds.
  Pump();
  ForType(b);
  Send("lost");
  GameEvents::Clear();
  ForDoor(c);
  ForDoor(b);
  Send("1");
  EXPECT_EQ(Pump(), (Notes{"c:1", "b:1"}));

  c.once = [&] {  // also from inside a handler
    GameEvents::Clear();
    ForDoor(a);
    Send("new");
  };
  Send("2");
  Send("lost");
  // Clear ends the running delivery as well: b misses "2" and "lost" is gone. What the handler
  // subscribes and sends afterwards remains for the next Pump.
  EXPECT_EQ(Pump(), Notes{"c:2"});
  EXPECT_EQ(Pump(), Notes{"a:new"});
}

TEST_F(GameEventsTest, TraceShowsFrameAndStepOfEachEvent) {
  ForType(a);
  GameEvents::SetTracing(true);
  Step(4);
  a.once = [] { Send("answer"); };
  // Empty, but it counts as step 1 of frame 4, so "request" is delivered in step 2. Its answer
  // waits for the next delivery, which is step 1 of frame 5.
  Pump();
  Send("request");
  Pump();
  Step();
  Pump();
  GameEvents::SetTracing(false);
  Send("unseen");
  Pump();
  EXPECT_EQ(log.lines(), (Notes{"<0> GameEvents: frame=4 step=2 A2M_Interact door request: handled by heard.Listener",
                                "<0> GameEvents: frame=5 step=1 A2M_Interact door answer: handled by heard.Listener"}));
}

TEST_F(GameEventsTest, CopiedEventStaysValidAfterDelivery) {
  struct Keeper : rt::Object {
    // The copies are made in the handler and read after the delivery has ended.
    std::vector<IEvent> kept;
  } keeper;
  GameEvents::SubscribeForReceiver("a hero with a long id", &keeper,
                                   [](Keeper& me, const IEvent& e) { me.kept.push_back(e); });
  for (const char* receiver : {"a hero with a long id", "somebody whom nobody listens to"})
    GameEvents::SendEvent(receiver, TQEventType::A2A_Heal, PackedRecord::Pack(TQEvents::HealParam{5, receiver}));
  Pump();

  // New events follow the delivery, so a copy that still relied on storage since reused would show
  // their contents. A newly made record also has to start at 0, not at the 5 sent before.
  IEvent first("", kType, PackedRecord::Make(TQEvents::HealParam::StaticType()));
  IEvent second("", kType, PackedRecord::Pack(TQEvents::HitParams{.target = "wolf"}));
  EXPECT_EQ(first.receiver(), "");
  EXPECT_EQ(first.As<TQEvents::HealParam>()->value, 0);
  ASSERT_EQ(keeper.kept.size(), 1u);
  EXPECT_EQ(keeper.kept[0].receiver(), "a hero with a long id");
  EXPECT_EQ(keeper.kept[0].As<TQEvents::HealParam>()->healer, "a hero with a long id");
}

TEST_F(GameEventsTest, EventDataCannotBeReadAsMismatchedType) {
  const std::pair<rt::Value, std::string> kCases[] = {
      {nullptr, "text= pose=none "},
      {"3", "text=3 "},
      {true, "bool=true "},
      {3, "int=3 damage=Explosion "},
      {std::int64_t(0x100000004), "int=4 damage=Poison "},
      {2.5f, "float=2.5 "},
      {0.25, "float=0.25 "},
      {DamageType::Fall, "damage=Fall "},
      {PowerUpType::Armor, ""},
      {Position(1, 2, 3), "y=2 "},
      {PackedRecord::Pack(TQEvents::FreezeParams{"wolf", 1}), ""},
      {PackedRecord::Pack(TQEvents::HealParam{5}), "heal=5 "},
  };
  for (auto [data, expected] : kCases) {
    IEvent e("", kType, std::move(data));
    std::string readable;
    auto read = [&](const char* kind, auto value) {
      try {
        readable += fmt::format("{}={} ", kind, value());
      } catch (const std::logic_error&) {
      }
    };
    read("text", [&] { return e.asString(); });
    read("bool", [&] { return e.asBool(); });
    read("int", [&] { return e.asInt(); });
    // Cut to two decimals so that the printed text is the same for float and double.
    read("float", [&] { return int(e.asFloat() * 100) / 100.0; });
    read("damage", [&] { return e.As<DamageType>(); });
    read("y", [&] { return int(e.As<Position>().y); });
    read("heal", [&] { return int(e.As<TQEvents::HealParam>()->value); });
    read("pose", [&] { return e.As<Transformation>() ? "some" : "none"; });
    EXPECT_EQ(readable, expected);
    // The data is no set of named parameters, so the default comes back instead of an exception.
    EXPECT_EQ(e.Get("name", 7), 7);
  }
}

TEST_F(GameEventsTest, ReadsNamedParameters) {
  auto params = std::make_shared<EventParams>(EventParams::Map{{"count", 1}, {"none", nullptr}});
  params->Set("count", 2);
  IEvent e("", kType, params);
  EXPECT_EQ(e.Get("count", 7), 2);
  // The stored value is an int. It is not converted to float, so the default is returned.
  EXPECT_EQ(e.Get("count", 7.0f), 7.0f);
  // A name that is present with null gives an empty string, not the default.
  EXPECT_EQ(e.Get("none", std::string("other")), "");
  int number = 7;
  // A missing name returns false and still overwrites number with 0. A name that is present with
  // null returns true.
  EXPECT_FALSE(e.Get("missing", &number));
  EXPECT_EQ(number, 0);
  EXPECT_TRUE(e.Get("none", &number));
}

}  // namespace
