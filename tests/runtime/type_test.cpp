/*
 * Exercises the runtime's type descriptions, its per-peer state and its ordered map. Door and Gate
 * are described by macros at file scope, and the tests then find, build and call them by name
 * through those descriptions. The peer test passes work between threads through mailboxes, where
 * an action takes effect only once it is taken out and run under the owner's scope.
 */
#include "runtime/core/type.h"

#include <thread>

#include "kit/kit.h"

namespace described {

enum class Mood { Calm, Angry };
RT_ENUM(Mood, Calm, Angry)

// A base in front of the described one, so that nothing sits at the start of the object.
struct Ballast {
  virtual ~Ballast() = default;
  double weight = 0;
};

struct Door : rt::Object {
  RT_CLASS(Door, rt::Object)
 public:
  float angle = 90;
  std::string heard;
  virtual void Close() { heard += "door "; }
  void Knock(std::string_view who) { heard += "knock:" + std::string(who) + " "; }
  void Turn(float degrees) { angle = degrees; }
  void Feel(Mood mood) { heard += rt::EnumName(mood) + " "; }
};

struct Gate : Ballast, Door {
  RT_CLASS(Gate, Door)
 public:
  int bars = 3;
  void Close() override { heard += "gate "; }
};

}  // namespace described

RT_DESCRIBE(described::Door) {
  type.stored("a", &Door::angle).editor("a", &Door::angle);
  RT_CALL(Close, Knock, Turn, Feel);
}
RT_DESCRIBE(described::Gate) {
  type.wire("bars", &Gate::bars);
}

namespace {

using namespace described;

TEST(Type, DerivedClassHasMembersOfItsBase) {
  const rt::Type* type = rt::FindType("described.Gate");
  ASSERT_TRUE(type && type->Is(Door::StaticType()) && !Door::StaticType().Is(*type));
  std::shared_ptr<rt::Record> made = type->make();
  // The two entries for "a" in Door's description fold into one member with both uses, so Gate has
  // the inherited "a" first and then "bars".
  ASSERT_EQ(type->members.size(), 2u);
  EXPECT_EQ(type->members[0].uses, rt::kStored | rt::kEditor);
  // With Ballast in front, the Record pointer need not be the start of the Gate, so offsets count
  // from what self() returns.
  auto* start = static_cast<char*>(type->self(made.get()));
  auto& gate = static_cast<Gate&>(*made);
  EXPECT_EQ(static_cast<void*>(start + type->members[0].offset), &gate.angle);
  EXPECT_EQ(static_cast<void*>(start + type->members[1].offset), &gate.bars);
}

TEST(Type, MethodIsCalledOnlyWithMatchingArgument) {
  // A double is taken for Turn's float, but the int 45 is not, nor is 0 for a Mood. An empty value
  // passes for Knock, which hears an empty name, yet fails for Turn.
  const struct {
    const char* name;
    rt::Value argument;
    bool called;
  } calls[] = {
      {"Close", {}, true},  {"Knock", "Tom", true}, {"Knock", {}, true}, {"Feel", Mood::Angry, true},
      {"Turn", 12.5, true}, {"Close", 1, false},    {"Knock", 1, false}, {"Feel", 0, false},
      {"Turn", 45, false},  {"Turn", {}, false},    {"Open", {}, false},
  };
  Gate gate;
  for (auto& [name, argument, called] : calls) EXPECT_EQ(rt::Invoke(gate, name, argument), called) << name;
  EXPECT_EQ(gate.heard, "gate knock:Tom knock: Angry ");
  EXPECT_EQ(gate.angle, 12.5f);
}

TEST(Peer, PeersDoNotShareStateOrMailbox) {
  static rt::PerPeer<int> s_gold;
  rt::Peer anna;
  rt::Peer::Scope running(anna);
  *s_gold = 5;
  std::shared_ptr<rt::Peer::Mailbox> bobsMail;
  {
    rt::Peer bob;
    rt::Peer::Scope meanwhile(bob);
    // bob starts from 0 although anna holds 5, and his 9 must not show up in her value.
    EXPECT_EQ(std::exchange(*s_gold, 9), 0);
    bobsMail = bob.mailbox();
  }
  std::thread([&] {
    // The shared pointer keeps the mailbox usable after bob is gone, so posting to it is still
    // allowed.
    bobsMail->Post([] { *s_gold = -1; });  // after his end
    // Runs only in the loop over Take(), back on the thread where anna's scope is in force: 5 * 2
    // = 10.
    anna.mailbox()->Post([] { *s_gold *= 2; });
  }).join();
  for (auto& action : anna.mailbox()->Take()) action();
  EXPECT_EQ(*s_gold, 10);
  EXPECT_TRUE(anna.mailbox()->empty());
}

TEST(OrderedMap, KeepsItsOrderAndFindsEveryKeyAtAnySize) {
  rt::OrderedMap<std::string, int> map;
  for (int i = 20; i > 0; --i) map[std::to_string(i)] = i;
  EXPECT_FALSE(map.Add("7", 0));
  for (int gone = 2; gone <= 20; ++gone) {  // down through the size where hashing ends
    EXPECT_TRUE(map.erase(std::to_string(gone)));
    // Keys went in from 20 down to 1, so insertion order means falling values. An erase that moved
    // the last entry into the gap would break this.
    EXPECT_TRUE(std::ranges::is_sorted(map, std::greater(), [](auto& entry) { return entry.second; }));
    for (int i = 1; i <= 20; ++i) {
      const int* found = map.Get(std::to_string(i));
      // "1" is never erased. With gone at 5, the keys 1 and 6 to 20 are found and 2 to 5 are not.
      // "7" must still hold 7, so the refused Add() left its value alone.
      EXPECT_EQ(found ? *found : 0, i == 1 || i > gone ? i : 0);
    }
  }
}

}  // namespace
