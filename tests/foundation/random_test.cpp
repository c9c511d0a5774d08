/*
 * Checks how random fractions from 0 up to, but not including, 1 become numbers, texts, bytes and
 * weighted picks. A ScriptedRandom in scope supplies the fractions, so the results can be worked
 * out by hand; tests without one use the peer's own generator. The picker tests share the items a,
 * b and c and change their weights in place, which shows what a picker reads live and what it
 * keeps until Recalculate.
 */
#include "foundation/random.h"

#include <gtest/gtest-spi.h>

#include <climits>

#include "foundation/random_item_generator.h"
#include "kit/kit.h"
#include "kit/scripted_random.h"

namespace {

using kit::ScriptedRandom;
using vald::math::Random;
using RandomTest = kit::PeerTest;

Random& chance = Random::Default;
// The largest double below 1, and so the highest fraction a generator can yield.
const double kHighest = std::nextafter(1.0, 0.0);

TEST_F(RandomTest, EachRandomNumberAdvancesGeneratorOnce) {
  struct Case {
    const char* name;
    double (*draw)();
    double atZero, atThreeQuarters;
  };
  // The last two columns are the results for the fractions 0 and 0.75. For Next(-10, -4) the width
  // is 6, and 0.75 * 6 = 4.5 is cut to 4, which gives -6. NextSym(3) chooses among the five
  // numbers from -2 to 2: 0.75 * 5 is cut to 3, which gives 1.
  const Case cases[] = {
      {"nextInt", []() -> double { return chance.nextInt(); }, 0, 1610612735},
      {"nextFloat", []() -> double { return chance.nextFloat(); }, 0, 0.75},
      {"nextFloatSym", []() -> double { return chance.nextFloatSym(); }, -1, 0.5},
      {"nextBool", []() -> double { return chance.nextBool(); }, true, false},
      {"nextSign", []() -> double { return chance.nextSign(); }, 1, -1},
      {"nextAngleDegree", []() -> double { return chance.nextAngleDegree(); }, 0, 270},
      {"nextAngleRadians", []() -> double { return chance.nextAngleRadians(); }, 0, 4.712389},
      {"NextProbability", []() -> double { return chance.NextProbability(0.75f); }, true, false},
      {"int below", []() -> double { return chance.Next(10); }, 0, 7},
      {"int between", []() -> double { return chance.Next(-10, -4); }, -10, -6},
      {"int around 0", []() -> double { return chance.NextSym(3); }, -2, 1},
      {"int around 0, no choice", []() -> double { return chance.NextSym(1); }, 0, 0},
      {"empty range", []() -> double { return chance.Next(5, 2); }, 5, 5},
      {"float below", []() -> double { return chance.Next(10.0f); }, 0, 7.5},
      {"float between", []() -> double { return chance.Next(2.0f, 4.0f); }, 2, 3.5},
      {"float around 0", []() -> double { return chance.NextSym(3.0f); }, -3, 1.5},
  };
  for (const Case& c : cases) {
    ScriptedRandom draws{0, 0.75};
    EXPECT_NEAR(c.draw(), c.atZero, 1e-6) << c.name;
    EXPECT_NEAR(c.draw(), c.atThreeQuarters, 1e-6) << c.name;
    // Two calls must use up both fractions, even where the range is empty or leaves no choice, so
    // that the sequence stays in step whatever the arguments are.
    EXPECT_EQ(draws.left(), 0) << c.name;
  }
}

TEST_F(RandomTest, RandomNumbersStayBelowUpperBound) {
  ScriptedRandom draws;
  draws.ThenAlways(kHighest);
  // Rounded to the nearest float, this fraction would become 1, so a plain conversion would break
  // the bound.
  EXPECT_LT(chance.nextFloat(), 1);
  EXPECT_LT(chance.nextFloatSym(), 1);
  EXPECT_EQ(chance.Next(3), 2);
  EXPECT_EQ(chance.nextInt(), INT_MAX - 1);
  // The width of this range is 2^32 - 1, which an int cannot hold.
  EXPECT_EQ(chance.Next(INT_MIN, INT_MAX), INT_MAX - 1);
}

TEST_F(RandomTest, ProbabilityZeroOrOneUsesNoRandomNumber) {
  ScriptedRandom draws;
  EXPECT_FALSE(chance.NextProbability(0));
  EXPECT_TRUE(chance.NextProbability(1));
  EXPECT_EQ(chance.NextString(0), "");
  EXPECT_EQ(chance.NextString(-1), "");
  // A probability between 0 and 1 does ask for a number. The failure on the empty script also
  // proves that the calls above asked for none.
  EXPECT_NONFATAL_FAILURE(chance.NextProbability(0.5f), "not scripted");
}

TEST_F(RandomTest, GeneratesRandomTextsAndBytes) {
  ScriptedRandom draws;
  for (int index : {0, 26, 52, 62, 63}) draws.Add({ScriptedRandom::Pick(index, 64)});
  EXPECT_EQ(chance.NextString(5), "Aa0<>");
  // A byte is the fraction times 256, cut to a whole number: 0.5 gives 128 and the highest
  // fraction 255.
  draws.Add({0, 0.5, kHighest});
  EXPECT_EQ(chance.NextBytes(3), (std::vector<std::uint8_t>{0, 128, 255}));
}

TEST_F(RandomTest, RandomNumbersAreUniform) {
  int counts[10] = {};
  for (int i = 0; i < 20000; ++i) ++counts[chance.Next(10)];
  // The standard deviation is the root of 20000 * 0.1 * 0.9, about 42.4.
  for (int count : counts) EXPECT_NEAR(count, 2000, 170);  // four standard deviations
}

TEST_F(RandomTest, PeersWithSameSeedGetSameRandomNumbers) {
  auto playElsewhere = [](std::uint32_t seed) {
    rt::Peer other;
    rt::Peer::Scope otherScope(other);
    rt::SeedRandom(seed);
    // Drawn in a statement of its own, because C++ does not fix the order in which the operands of
    // + are evaluated.
    std::string shared = chance.NextString(12);
    return shared + Random().NextString(12);
  };
  ScriptedRandom draws;  // this peer's: the others never ask it, nor does a generator of its own
  EXPECT_EQ(playElsewhere(7), playElsewhere(7));
  EXPECT_NE(playElsewhere(7), playElsewhere(8));
  EXPECT_NE(Random().NextString(12), Random().NextString(12));
}

struct Loot : vald::IRandomItemGeneratorItem {
  Loot(char name, float weight) : name(name), weight(weight) {}
  float probability() const override { return weight; }
  char name;
  float weight;
};

class PickerTest : public kit::PeerTest {
 protected:
  using Picker = vald::RandomItemGenerator<Loot>;

  // What each of the draws picks; "-" for none.
  static std::string Picks(const Picker& picker, std::initializer_list<double> script) {
    // The script holds one fraction for each GetItem call and is in force only inside this
    // function.
    ScriptedRandom draws(script);
    std::string names;
    for (std::size_t i = 0; i < script.size(); ++i) {
      auto item = picker.GetItem();
      names += item ? item->name : '-';
    }
    return names;
  }

  std::shared_ptr<Loot> a = std::make_shared<Loot>('a', 1), b = std::make_shared<Loot>('b', 1),
                        c = std::make_shared<Loot>('c', 2);
};

TEST_F(PickerTest, PicksInProportionToWeights) {
  // The null item is dropped, while the one with a negative weight counts as an item but has no
  // share. The weights 1, 1 and 2 make upper bounds of 0.25, 0.5 and 1, and a bound itself still
  // belongs to its item.
  Picker picker({std::make_shared<Loot>('x', -4), a, nullptr, b, c});
  EXPECT_EQ(picker.count(), 4);
  EXPECT_EQ(Picks(picker, {0, 0.25, 0.26, 0.5, 0.51, kHighest}), "aabbcc");
}

TEST_F(PickerTest, ChangedWeightsApplyAfterRecalculate) {
  Picker picker;
  for (auto& item : {a, b, c}) picker.Add(item);
  // The added weights do not count yet: with shares of 1, 1 and 2 the fraction 0.1 would pick a.
  EXPECT_EQ(Picks(picker, {0, 0.1}), "ac");

  picker.Recalculate();
  // The bounds still stem from the old weights, so 0.3 falls into b's share; as b now weighs
  // nothing, the pick moves on to c. After the next Recalculate a reaches up to 1/3 and gets 0.3.
  b->weight = 0;
  EXPECT_EQ(Picks(picker, {0.2, 0.3, 0.9}), "acc");
  picker.Recalculate();
  EXPECT_EQ(Picks(picker, {0.2, 0.3, 0.9}), "aac");
  c->weight = 0;
  EXPECT_EQ(Picks(picker, {0.3, 0.9}), "a-");
}

TEST_F(PickerTest, RemovedOrPoppedItemIsNeverPickedAgain) {
  Picker picker({a, b, c, a});
  // Both entries of a go and the shares are worked out anew: b has 1 of 3, so the border lies
  // between 0.33 and 0.34.
  picker.RemoveItem(a);
  EXPECT_EQ(Picks(picker, {0.33, 0.34}), "bc");

  picker = Picker({c, a, b});
  // The shares change after each pop: c holds the first half, then a holds the first half of what
  // is left, then b is alone.
  ScriptedRandom draws{0.4, 0.4, 0.4};
  EXPECT_EQ(picker.PopItem(), c);
  EXPECT_EQ(picker.PopItem(), a);
  EXPECT_EQ(picker.PopItem(), b);
  EXPECT_EQ(picker.PopItem(), nullptr);  // an empty picker draws nothing
  EXPECT_EQ(picker.GetItem(), nullptr);
}

TEST_F(PickerTest, PopRemovesLastItemWhenAllWeightsAreZero) {
  a->weight = b->weight = 0;
  Picker picker({a, b});
  EXPECT_EQ(picker.GetItem(), nullptr);
  // Nothing can be picked, yet one item leaves the picker. It is b, as the pick of a at the end
  // shows.
  EXPECT_EQ(picker.PopItem(), nullptr);
  EXPECT_EQ(picker.count(), 1);
  a->weight = 1;
  EXPECT_EQ(picker.GetItem(), a);
}

}  // namespace
