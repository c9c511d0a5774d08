#include "doubles.h"
#include "kit/allocations.h"
#include "runtime/anim/animator.h"
#include "runtime/tree/tree_globals.h"

namespace {

using namespace rt::tree;
using TreeRunningTest = test::DoublesTest;

TEST_F(TreeRunningTest, EachCompositeRunsItsChildrenInOrder) {
  const std::pair<const char*, const char*> cases[] = {
      {"Sequence Do a rs\n  Do b s\n  Do c f\n  Do d s", "+a a|a -a +b b -b +c c -c no"},
      {"Selector Do a rf\n  Do b rs\n  Do c s", "+a a|a -a +b b|b -b yes"},
      {"Selector Ask a f", "a no"},
      {"If Ask q sf\n  Do a rs", "q +a a|a -a yes"},
      {"While Ask q ssf\n  Do a s\n  Do b r", "q +a a -a +b b|q b|q -b no"},
      {"While Ask q s\n  Do a rs", "q +a a|q a -a yes"},
      {"Parallel Do a s\n  Do b rs", "+a a -a +b b|b -b yes"},
      {"Parallel Do a r\n  Do b rf\n  Do c r", "+a a +b b +c c|a b -b -a -c no"},
      {"Race Do a r\n  Do b rs", "+a a +b b|a b -b -a yes"},
      {"Not Do a rs", "+a a|a -a no"},
      {"Not Ask a s\n  Ask b f", "a b yes"},
      {"Try Ask a f", "a yes"},
      {"Repeat 3 Ask a srff", "a|a|a|a yes"},
      {"Repeat 0 Ask a s", "yes"},
      {"Repeat Ask a sf", "a|a|a|a"},
      {"Until Ask a frs", "a|a|a yes"},
      // An interrupted sequence begins anew.
      {"Repeat While Ask q sf\n  Ask a s", "q a|q|q a|q"},
      {"Priority Ask q fs\n  Do a r", "q +a a|q -a yes"},
      {"Priority Ask q f\n  Do a rf\n  Do b rf", "q +a a|q a -a +b b|q -b +a a|q a -a +b b -b no"},
      {"Priority\n  If Ask q fs\n    Do a rs\n  Do b r", "q +b b|q -b +a a|a -a yes"},
      {"Priority\n  Priority Ask q f\n    If Ask p fs\n      Do a r\n  Do b r", "q p +b b|q p -b +a a|q a|q a"},
      {"Priority\n  If Ask q fsf\n    Do a f\n  Sequence Ask b s\n    Do c r", "q b +c c|q -c +a a -a b +c c|q c|q c"},
  };
  for (auto [lines, expected] : cases) {
    std::string text = "Selector\n  Sequence\n    ";
    for (char c : std::string_view(lines)) text += c == '\n' ? "\n    " : std::string(1, c);
    body = &world.Create("body");
    Run(text + "\n    Ask yes s\n  Ask no s");
    std::string played = Play(1);
    for (int frame = 1; frame < 4 && !tree->isCompleted(); ++frame) played += "|" + Play(1);
    EXPECT_EQ(played, expected) << lines;
    world.DestroyImmediate(body.get());
  }
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(TreeRunningTest, TreeLoadsPausesAndCompletesOnce) {
  Run(R"(
    var name text
    Selector
      Repeat 2 Watch $name rs
      Watch idle)",
      {{"name", "a"}, {"undeclared", 1}});
  EXPECT_EQ(Read(), "load:a load:idle");
  tree->Tick();
  EXPECT_EQ(Read(), "first:a +a a");

  tree->SetPaused(true);
  body->SetActive(false);
  body->SetActive(true);
  tree->SendEvent("poke");
  EXPECT_EQ(Play(2), "pause:a pause:idle poked:a poked:idle|");
  tree->SetPaused(false);
  EXPECT_EQ(Play(1), "resume:a resume:idle a -a");
  tree->SetEnabled(false);
  EXPECT_EQ(Play(1), "pause:a pause:idle");
  tree->SetEnabled(true);
  EXPECT_EQ(Play(3), "resume:a resume:idle +a a|a -a complete:a complete:idle|");

  tree->SendEvent("poke");
  tree->Tick();
  EXPECT_EQ(Read(), "");
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(TreeRunningTest, TaskThatThrowsFailsAndIsNamedInLog) {
  Run("Selector\n  Do a t\n  Do b r");
  EXPECT_EQ(Play(2), "+a a -a +b b|b");
  ASSERT_EQ(log.errors().size(), 1u);
  EXPECT_TRUE(log.Has("Do (tree1.tree:2)") && log.Has("stumbled"));
}

TEST_F(TreeRunningTest, NothingRunsAfterObjectIsDestroyedMidTick) {
  Run("Parallel\n  Do a r\n  Sequence Do b rd\n    Do c s\n  Do d r");
  EXPECT_EQ(Play(3), "+a a +b b +d d|a b|");

  body = &world.Create("second");
  Run("On die Do a d\n  Do b s\nOn die Do c s\nForever");
  tree->SendEvent("die");
  EXPECT_EQ(Play(1), "+a a");
  EXPECT_EQ(log.errors(), Lines());
}

TEST_F(TreeRunningTest, EventListenersFinishBeforeSenderContinues) {
  Run(R"(
    var word text
    var bait text = meat
    var seen text
    On hear $word
      $word == boo
      Do jump s
    On forget Clear $word
    Sequence
      Send hear $bait
      Set $seen $word
      Forever)");
  Frames();
  EXPECT_EQ(Get<std::string>("seen"), "meat");
  tree->SetEnabled(false);
  tree->SendEvent("hear", "boo");
  EXPECT_EQ(Read(), "+jump jump -jump");
  tree->SendEvent("hear", 7);
  EXPECT_EQ(Get<std::string>("word"), "boo");
  EXPECT_TRUE(log.Has("the argument of hear is no text"));
  tree->SendEvent("forget", 7);
  EXPECT_EQ(Get<std::string>("word"), "");
}

TEST_F(TreeRunningTest, ListenerCannotWaitOrTriggerItself) {
  Run("On slow Do a r\nOn echo Send echo\nForever");
  tree->SendEvent("slow");
  tree->SendEvent("echo");
  EXPECT_EQ(Play(1), "+a a -a");
  EXPECT_TRUE(log.Has("a listener can't wait") && log.Has("echo is sent again"));
}

TEST_F(TreeRunningTest, HandlersMayBeAddedAndRemovedDuringEvent) {
  tree = &body->Add<rt::BehaviorTree>();  // its owner listens before it runs
  rt::SceneObject &first = world.Create("first"), &second = world.Create("second");
  std::string heard;
  tree->Listen("e", &first, [&](const rt::Value& argument) { heard += argument ? "1" : "0"; });
  tree->Listen("e", &first, [&] {
    heard += "a";
    tree->Unlisten("e", &first);
    for (int i = 0; i < 20; ++i) tree->Listen(std::to_string(i), &second, [] {});
    tree->Listen("e", &second, [&] { heard += "c"; });
    throw std::runtime_error("stumbled");
  });
  tree->Listen("e", &second, [&] { heard += "b"; });

  tree->SendEvent("e", 5);
  tree->SendEvent("e", {});
  tree->SendEvent("e");
  tree->SendEvent("e");
  world.DestroyImmediate(&second);
  tree->SendEvent("e");
  EXPECT_EQ(heard, "10abbc");
  EXPECT_EQ(log.errors().size(), 1u);
}

TEST_F(TreeRunningTest, VariablesAreFoundByTypeAndConverted) {
  (*rt::treeGlobals)["isMaster"] = true;
  Run("var isMaster bool\nvar speed float = 2\nvar state int\nvar place transform\nvar all objects\nForever");
  rt::BehaviorTree& twin = world.Create("twin").Add<rt::BehaviorTree>();
  twin.Run(rt::Resources::Load<rt::TreeAsset>("tree1"));
  EXPECT_TRUE(Get<bool>("isMaster"));
  EXPECT_TRUE(tree->Find<SharedInt>("speed").isUnbound() && tree->Find<SharedInt>("nothing").isUnbound());

  tree->SetVariable("speed", 3);
  tree->SetVariable("state", Status::Failure);
  tree->SetVariable("place", body);
  tree->SetVariable("all", rt::Value::Box(Objects{body, body}));
  EXPECT_EQ(log.errors(), Lines());
  tree->SetVariable("speed", "fast");
  EXPECT_TRUE(log.Has("$speed of tree1.tree takes only float"));
  EXPECT_EQ(Get<float>("speed"), 3);
  EXPECT_EQ(*twin.Find<SharedFloat>("speed"), 2);
  EXPECT_EQ(Get<int>("state"), 2);
  EXPECT_EQ(Get<rt::Ref<rt::Transform>>("place"), &body->transform());
  EXPECT_EQ(Get<Objects>("all").size(), 2u);
  tree->SetVariable("place", rt::Ref<rt::SceneObject>());
  EXPECT_FALSE(Get<rt::Ref<rt::Transform>>("place"));

  auto kept = tree->Find<SharedFloat>("speed");
  kept = 5;
  EXPECT_EQ(Get<float>("speed"), 5);
  world.DestroyImmediate(body.get());
  Frames();
  EXPECT_EQ(*kept, 5);
}

TEST_F(TreeRunningTest, VariablesCanBeUsedAsConditions) {
  const std::pair<const char*, bool> cases[] = {
      {"$n < 2", false}, {"$n <= 2", true},       {"$n == 2", true}, {"$n != 2", false},    {"$n >= $m", false},
      {"$m > $n", true}, {"$x > 0.25", true},     {"$n", true},      {"$none", false},      {"$list", false},
      {"$word", true},   {"$gait == Trot", true}, {"$gait", true},   {"$word != 12", false}};
  for (auto [line, holds] : cases)
    EXPECT_EQ(Succeeds(line,
                       "var n int = 2\nvar m int = 3\nvar x float = 0.5\nvar none object\nvar list objects\n"
                       "var word text = 12\nvar gait Gait = Trot"),
              holds)
        << line;
}

// The shape of a creature's tree, with doubles for what it does.
constexpr const char* kCreature = R"(
  var target object
  var near bool
  var dead bool
  var frozen bool
  On setTarget $target
  On onDie Set $dead true
  Priority
    If $dead
      Do die rs
    Repeat
      Priority
        While $frozen
          StandStill 0
        While $target
          Priority
            If $near
              Do bite rs
            Do chase
        Do idle)";

TEST_F(TreeRunningTest, SampleCreatureChasesBitesFreezesAndDies) {
  auto& animator = body->Add<rt::Animator>();
  Run(kCreature);
  EXPECT_EQ(Play(1), "+idle idle");
  tree->SendEvent("setTarget", body);
  EXPECT_EQ(Play(2), "-idle +chase chase|chase");
  tree->SetVariable("near", true);
  EXPECT_EQ(Play(3), "-chase +bite bite|bite -bite|+bite bite");
  tree->SetVariable("frozen", true);
  EXPECT_EQ(Play(2), "-bite|");
  EXPECT_EQ(animator._Speed, 0);
  tree->SendEvent("onDie", false);
  EXPECT_EQ(Play(2), "+die die|die -die");
  EXPECT_EQ(animator._Speed, 1);
  EXPECT_TRUE(tree->isCompleted());
}

TEST_F(TreeRunningTest, TraceShowsOnlyChangesOfSelectedObject) {
  AddTree("base", "var go bool\nPriority\n  first:\n  Do idle");
  Run("like base\nfirst:\n  If $go\n    Do run");
  rt::BehaviorTree::SetTracing("wolf");
  Frames();
  body->SetName("enemy_wolf");
  Frames(3);
  EXPECT_EQ(log.lines(), Lines());
  ASSERT_EQ(tree->RunningTasks().size(), 1u);
  EXPECT_EQ(tree->RunningTasks()[0]->place(), "Do (base.tree:4)");

  tree->SetVariable("go", true);
  Frames(3);
  tree->SendEvent("poke");
  tree->SetPaused(true);
  auto line = [&](int frame, const char* what) {
    return fmt::format("Tree: frame={} enemy_wolf#{}: {}", frame, body->id(), what);
  };
  EXPECT_EQ(log.lines(), (Lines{line(5, "Compare (tree1.tree:3): Success"), line(5, "Do (base.tree:4): interrupted"),
                                line(5, "Do (tree1.tree:4): Running"), line(7, "event poke"), line(7, "paused")}));
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(TreeRunningTest, TicksEventsAndInterruptionsAllocateNothing) {
  Run(kCreature);
  test::diary->reserve(10000);
  auto round = [&](int i) {
    tree->SendEvent("setTarget", i % 5 ? rt::Value(body) : rt::Value());
    tree->SetVariable("near", i % 3 == 0);
    tree->SetVariable("frozen", i % 7 == 0);
    tree->Tick();
  };
  round(1);
  kit::allocations() = 0;
  for (int i = 0; i < 105; ++i) round(i);
  EXPECT_EQ(kit::allocations(), 0);
}
#endif

}  // namespace
