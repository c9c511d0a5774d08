#include "doubles.h"

namespace {

using TreeReadingTest = test::DoublesTest;

TEST_F(TreeReadingTest, ParameterTakesConstantOrVariable) {
  const std::pair<const char*, const char*> cases[] = {
      {"Show", "? $Trot ?"},
      {"Show 1.5 Walk [0 0 3]  # a remark", "1.5 Walk 3"},
      {"Show _Steps=[1, $steps, 3] $speed", "$2 $Trot ? 1 $7 3"},
      {"Show _Speed=0\r\n    _Goal=4\r\n\r\n    _Gait=Walk\r\n", "0 Walk 4"},
      {"test.other.Twin _Name=\"# and [more\" _Script=s", "+# and [more # and [more -# and [more"},
  };
  for (auto [line, shown] : cases) {
    Run(std::string("var speed float = 2\nvar gait Gait = Trot fills _Gait\nvar steps int = 7 fills _Speed\n") + line);
    EXPECT_EQ(Play(1), shown) << line;
  }
}

TEST_F(TreeReadingTest, DerivedTreeInheritsPartsItDoesNotOverride) {
  AddTree("Trees/creature", R"(
    var speed float = 1 fills _Speed
    On call Ask base s
    Sequence
      Show
      early:
      late:
        Ask bite s)");
  AddTree("Trees/wolf", R"(
    like Trees/creature
    $speed = 2
    var gait Gait = Trot fills _Gait
    On call Ask wolf s
    late:
      Try
        howl:
          Ask howl s
        inherited)");
  Run(R"(
    like Trees/wolf
    $speed = 3
    howl:
    early:
      Send call)");
  EXPECT_EQ(Play(1), "$3 $Trot ? base wolf bite");
  Run("like Trees/wolf");
  EXPECT_EQ(Play(1), "$2 $Trot ? howl bite");
  Run("like Trees/creature");
  EXPECT_EQ(Play(1), "$1 ? ? bite");
}

TEST_F(TreeReadingTest, MistakeIsReportedWithFileAndLine) {
  AddTree("base", "var n int fills _Count\nSequence\n  part:\n    Do a");
  AddTree("broken", "Sequence\n\n  Dance");
  AddTree("round", "like round");
  const std::pair<const char*, const char*> cases[] = {
      {"# nothing", "a tree needs a task"},
      {"Sequence\n  Dance", "line 2: there is no task Dance"},
      {"BehaviorTree", "line 1: there is no task BehaviorTree"},
      {"Twin", "test.other.Twin"},
      {"Do a\n  _Nmae=b", "line 2: Do has no _Nmae; it has: _Name, _Script"},
      {"Do a _Name=b", "line 1: _Name is set twice"},
      {"Do a s more", "line 1: Do has no member left for more"},
      {"Do _Name= a", "line 1: _Name needs a value"},
      {"Show fast", "line 1: _Speed: expected a number"},
      {"Show _Gait=Gallop", "line 1: _Gait: there is no Gallop in Gait"},
      {"Show _Steps=3", "line 1: _Steps: expected a list"},
      {"Show _Goal=./Child", "line 1: ./Child is no value"},
      {"Show $speed", "line 1: there is no variable $speed"},
      {"var n int\nShow $n", "line 2: $n is of the kind int, which _Speed doesn't take"},
      {"var n int\nShow _Goal=[0 $n 0]", "line 2: no variable can stand here: $n"},
      {"GetPosition [0 0 0]", "line 1: _Position needs a variable"},
      {"Set 1 2", "line 1: _Variable needs a variable"},
      {"var n int\nSet $n", "line 2: Set needs a value"},
      {"var n int\nvar x float\nSet $n $x", "line 3: $x is of the kind float"},
      {"var n int\nIf $n <", "line 2: a comparison needs a sign and a value"},
      {"var t text\nIf $t < a", "line 2: only numbers have an order"},
      {"var n number", "line 1: there is no kind number; there are: "},
      {"var n int fills _Cuont", "line 1: no task has a member _Cuont"},
      {"var n int 3", "line 1: expected: var NAME KIND"},
      {"var n int = 0.5", "line 1: $n: expected a whole number"},
      {"var o object = Things/nothing", "line 1: $o: there is no rt.SceneObject at Things/nothing"},
      {"Do a\n  Do b", "line 2: nothing can stand below Do"},
      {"Do a\nDo b", "line 2: only one task can stand at the margin"},
      {"Repeat Priority\n  Do a", "line 1: Priority needs tasks below it"},
      {"Sequence\n  On e", "line 2: a listener stands at the margin"},
      {"On\nDo a", "line 1: a listener needs an event"},
      {"  Do a", "line 1: no line above is indented like this one"},
      {"Sequence\n    Do a\n  Do b", "line 3: no line above is indented like this one"},
      {"Sequence\n\tDo a", "line 2: indent with spaces"},
      {"Do \"a", "line 1: a text is not closed"},
      {"Show _Goal=[1 2", "line 1: a list is not closed"},
      {"like nothing", "line 1: there is no nothing.tree"},
      {"like ../base", "line 1: there is no ../base.tree"},
      {"like round", "line 1 of round.tree: round.tree is like itself"},
      {"like broken", "line 3 of broken.tree: there is no task Dance"},
      {"var m int\nlike base", "line 2: \"like\" comes first"},
      {"like base\nprat:", "line 2: there is no part prat:"},
      {"like base\npart:\npart:", "line 3: there are two parts part:"},
      {"like base\npart: Do b", "line 2: the lines of a part stand below its name"},
      {"like base\nvar n int", "line 2: there are two variables $n"},
      {"like base\nvar m int fills _Count", "line 2: $n fills _Count already"},
      {"like base\n$m = 1", "line 2: there is no variable $m"},
  };
  for (auto [text, told] : cases) {
    log.Clear();
    EXPECT_FALSE(Load(text)) << text;
    ASSERT_EQ(log.errors().size(), 1u) << text;
    EXPECT_TRUE(log.Has(".tree: ") && log.Has(told)) << log.errors()[0] << " for\n" << text;
  }
}

}  // namespace
