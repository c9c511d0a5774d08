/*
 * Pins down the array, list view, string enum and reflection helpers with small literal inputs.
 * The zoo types give the helpers something to look up: two related classes for typed iteration and
 * method lookup, and an enum with an alias for text lookup. Their descriptions and the text table
 * stand at namespace scope, ahead of the tests that read them. The tests share no changing state,
 * so they can run in any order.
 */
#include "foundation/collections.h"

#include <climits>

#include "foundation/list_view.h"
#include "foundation/reflection.h"
#include "foundation/standard_aliases.h"
#include "foundation/string_enum.h"
#include "kit/kit.h"

namespace zoo {

// Trot has the value of Run, so code that receives a Gait can't tell the two apart.
enum class Gait { None, Walk, Run, Trot = Run };
RT_ENUM(Gait, None, Walk, Run)

class Animal : public rt::Object {
  RT_CLASS(Animal, rt::Object)
 public:
  using Object::EndLife;
  void Sleep() {}
  void Go(Gait) {}
  void Follow(rt::Ref<Animal>) {}
  int legs = 4;
};

class Horse : public Animal {
  RT_CLASS(Horse, Animal)
};

}  // namespace zoo

RT_DESCRIBE(zoo::Animal) {
  type.field("legs", &Animal::legs);
  RT_CALL(Sleep, Go, Follow);
}
RT_DESCRIBE(zoo::Horse) {}

// Run and Trot match the same value, and the first entry wins: asking for Trot gives "run".
// Swapping the two entries would change that. None has no entry and reads as empty text. The space
// in " walk" shows that texts come back untrimmed.
template <>
inline constexpr vald::StringEnumAttribute<zoo::Gait> vald::kEnumTexts<zoo::Gait>[] = {
    {zoo::Gait::Walk, " walk"}, {zoo::Gait::Run, "run"}, {zoo::Gait::Trot, "trot"}};

namespace {

using namespace vald;
using namespace vald::utils;
using namespace zoo;
using Ints = std::vector<int>;
using Texts = std::vector<std::string>;

bool IsEven(int number) {
  return number % 2 == 0;
}

TEST(ArrayTest, AddingAndRemovingKeepOrder) {
  EXPECT_EQ(Array::AddToEnd(Ints{1, 2}, {3}), (Ints{1, 2, 3}));
  EXPECT_EQ(Array::AddToBegin(Ints{1}, {2, 3}), (Ints{2, 3, 1}));
  EXPECT_EQ(Array::Remove(Texts{"x", "y", "x", "z"}, "x"), (Texts{"y", "z"}));
  EXPECT_EQ(Array::Remove(Ints{1, 2, 3, 4, 5}, IsEven), (Ints{1, 3, 5}));

  Ints array{1, 2};
  const int* memory = array.data();
  // Adding nothing and removing an absent value must hand the moved buffer through all three
  // calls. The address is taken beforehand, and a copy on the way would change it.
  array = Array::Remove(Array::AddToBegin(Array::AddToEnd(std::move(array), {}), {}), 7);
  EXPECT_EQ(array.data(), memory);

  // Without a count the present elements are overwritten, giving {7, 7}. With a count that many
  // are appended, so two zeros follow, and a negative count appends nothing.
  Array::Fill(array, 7);
  Array::Fill(array, 0, 2);
  Array::Fill(array, 9, -1);
  EXPECT_EQ(array, (Ints{7, 7, 0, 0}));
}

// Compare wants equal sizes and each element of the first array somewhere in the second, without
// counting repeats. So {1, 1, 2} passes against {2, 1, 3}, but the other way round 3 is not found.
TEST(ArrayTest, ComparisonCanIgnoreElementOrder) {
  struct Case {
    Ints a1, a2;
    bool equal, alike;
  };
  for (const Case& c : {Case{{}, {}, true, true}, Case{{1, 2}, {1, 2}, true, true}, Case{{1, 2}, {2, 1}, false, true},
                        Case{{1, 1, 2}, {2, 1, 3}, false, true}, Case{{2, 1, 3}, {1, 1, 2}, false, false},
                        Case{{1}, {1, 2}, false, false}}) {
    SCOPED_TRACE(testing::PrintToString(std::pair(c.a1, c.a2)));
    EXPECT_EQ(Array::ArraysEqual(c.a1, c.a2), c.equal);
    EXPECT_EQ(Array::Compare(c.a1, c.a2), c.alike);
  }
}

TEST(ArrayTest, OutOfRangeGetReturnsDefaultButCloneThrows) {
  Ints array{1, 2, 3};
  EXPECT_EQ(Array::GetElement(array, 2), 3);
  EXPECT_EQ(Array::GetElement(array, 3), 0);
  EXPECT_EQ(Array::GetElement(array, -1), 0);
  EXPECT_EQ(Array::Clone(array, 1, 2), (Ints{2, 3}));
  // {2, 2} would end at 4 of 3 elements, and {4, 0} starts past the end though it takes nothing.
  // Two times INT_MAX would overflow an int if offset and count were simply added.
  for (auto [offset, count] : {std::pair{2, 2}, {-1, 1}, {1, -1}, {4, 0}, {INT_MAX, INT_MAX}})
    EXPECT_THROW(Array::Clone(array, offset, count), std::out_of_range) << offset << " " << count;
}

TEST(ArrayTest, UnstableRemoveFillsGapWithLastElement) {
  Texts list{"a", "b", "c", "d"};
  // -1 and 4 lie outside the four elements and are ignored; 1 then moves "d" into the place of
  // "b".
  for (int index : {-1, 4, 1}) Array::UnstableRemoveAt(list, index);
  EXPECT_EQ(list, (Texts{"a", "d", "c"}));
  Array::UnstableRemoveAt(list, 2);
  EXPECT_EQ(list, (Texts{"a", "d"}));

  std::array<int, 5> places{1, 2, 3, 8, 9};
  // A fixed array can't shrink, so the caller passes the number of places in use and gets back the
  // new number. Index 4 of 3 changes nothing. Removing index 0 turns {1, 2, 3} into {3, 2, 0}, and
  // the vacated place is cleared. Places beyond the count, 8 and 9, stay untouched.
  EXPECT_EQ(Array::UnstableRemoveAt(places, 4, 3), 3);
  EXPECT_EQ(Array::UnstableRemoveAt(places, 0, 3), 2);
  EXPECT_EQ(Array::UnstableRemoveAt(places, 1, 2), 1);
  EXPECT_EQ(places, (std::array{3, 0, 0, 8, 9}));

  Ints numbers{2, 1, 4, 3, 5, 6}, asked;
  // Asking goes from back to front, so an element moved into a gap has been asked already. When 4
  // goes, 5 takes its place and isn't asked again.
  Array::UnstableRemoveAll(numbers, [&](int number) {
    asked.push_back(number);
    return IsEven(number);
  });
  EXPECT_EQ(numbers, (Ints{3, 1, 5}));
  EXPECT_EQ(asked, (Ints{6, 5, 3, 4, 1, 2}));
}

TEST(ArrayTest, DestroyedObjectsCountAsNull) {
  Animal living, dead;
  std::vector<rt::Ref<Animal>> references{nullptr, &dead, &living};
  dead.EndLife();

  EXPECT_EQ(Array::GetNonNull(references), std::vector<rt::Ref<Animal>>{&living});
  EXPECT_EQ(Array::GetNonNull(Texts{"", "a", "", "b"}), (Texts{"a", "b"}));
  Array::UnstableRemoveDead(references);
  EXPECT_EQ(references, std::vector<rt::Ref<Animal>>{&living});
  // This has to be a generic lambda: only with a dependent argument does an unacceptable call make
  // the requires expression false instead of stopping the build.
  auto canAsk = [](auto pointer) {
    return requires {
      VALDExtensions::IsNull(pointer);
    };
  };
  EXPECT_FALSE(canAsk(&dead)) << "a raw pointer may point at freed memory";
  EXPECT_THROW(rt::Ref(&dead)->alive(), std::logic_error);
  EXPECT_TRUE(VALDExtensions::IsNotNull(std::make_shared<int>()));
}

TEST(ListViewTest, QueriesIncludeElementsAddedAfterViewCreation) {
  Ints list;
  NonGcReadonlyListWrapper<int> view(list);
  EXPECT_FALSE(Query::Any(view, IsEven));
  EXPECT_EQ(Query::FirstOrDefault(view, IsEven), 0);
  EXPECT_EQ(Query::FirstOrDefault(view, IsEven, -1), -1);
  EXPECT_THROW(Query::First(view), std::out_of_range);

  list = {1, 4, 6};
  EXPECT_EQ(view.Count(), 3);
  EXPECT_EQ(view[2], 6);
  EXPECT_THROW(view[3], std::out_of_range);
  EXPECT_THROW(view[-1], std::out_of_range);
  EXPECT_TRUE(Query::Any(view, IsEven));
  EXPECT_EQ(Query::First(view), 1);
  EXPECT_EQ(Query::FirstOrDefault(view, IsEven, -1), 4);
}

TEST(ExtensionsTest, TypedForEachThrowsOnOtherClass) {
  Horse horse;
  Animal other;
  std::vector<Animal*> animals{&horse, nullptr, &other, &horse}, seen;
  VALDExtensions::ForEach(animals, [&](Animal* animal) { seen.push_back(animal); });
  EXPECT_EQ(seen, animals);
  seen.clear();
  // A null pointer passes as any class. The Animal that is no Horse ends the loop, so the last
  // horse is not reached, but the earlier calls have happened.
  EXPECT_THROW(VALDExtensions::ForEach<Horse>(animals, [&](Horse* one) { seen.push_back(one); }), std::bad_cast);
  EXPECT_EQ(seen, (std::vector<Animal*>{&horse, nullptr}));
}

TEST(StringEnumTest, ReturnsTextOfEachEnumerator) {
  EXPECT_EQ(StringEnum::GetStringValue(Gait::Walk), " walk");
  EXPECT_EQ(StringEnum::GetStringValue(Gait::Trot), "run");
  EXPECT_EQ(StringEnum::GetStringValue(Gait::None), "");
}

TEST(ReflectionTest, MethodIsFoundByNameAndArgumentTypes) {
  Horse horse;
  rt::Object thing;
  struct Case {
    const char* name;
    std::vector<rt::Value> arguments;
    bool found;
  };
  // The methods are described for Animal alone, so the hits on Horse are inherited ones. An int
  // doesn't pass for a Gait, a bare null fits no parameter here, and a reference fits a parameter
  // of its base class but not the reverse.
  const Case cases[] = {
      {"Sleep", {}, true},
      {"Sleep", {1}, false},
      {"Go", {Gait::Run}, true},
      {"Go", {2}, false},
      {"Go", {nullptr}, false},
      {"Go", {Gait::Run, Gait::Run}, false},
      {"Follow", {rt::Ref<Horse>(&horse)}, true},
      {"Follow", {rt::Ref<rt::Object>(&thing)}, false},
      {"Fly", {}, false},
  };
  for (const Case& c : cases)
    EXPECT_EQ(Reflection::GetMethod(horse.type(), c.name, Reflection::GetTypeArray(c.arguments)) != nullptr, c.found)
        << "case " << &c - cases;

  EXPECT_TRUE(Reflection::IsClass(horse.type()));
  EXPECT_FALSE(Reflection::IsClass(rt::TypeOf<rt::Vec3>()));
  EXPECT_TRUE(Reflection::IsEnum(rt::TypeOf<Gait>()));
  EXPECT_EQ(Reflection::GetFields(horse.type()).at(0).name, "legs");
  // googletest puts the code of a TEST into a method called TestBody.
  EXPECT_EQ(Reflection::GetCurrentMethodName(), "TestBody");
}

}  // namespace
