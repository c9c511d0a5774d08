/*
 * Runs small behavior trees written as text and checks what their tasks do to tree variables and
 * to the scene. Tests declare variables in var lines, run task lines through Succeeds or Run and
 * read the results back with Get. The timing checks count frames until the tree completes, while
 * the check of trigger events pauses the tree and ticks it by hand after each move. Tasks act on
 * the shared body object, which some tests replace before they start a tree.
 */
#include "ai/generic/list_tasks.h"
#include "kit/tree_test.h"
#include "runtime/physics/collider.h"

namespace {

using rt::Value;
using rt::Vec3;
using rt::tree::Objects;
using Object = rt::Ref<rt::SceneObject>;
using vald::behaviortree::tasks::engine::helpers::SelectFromGameObjectList;

struct GenericTasksTest : kit::TreeTest {
  Object At(Vec3 position) {
    rt::SceneObject& made = world.Create("thing");
    made.transform().SetPosition(position);
    return &made;
  }
  // A tree that never completes gives the cap of 20, so a hanging task fails a comparison instead
  // of blocking the run.
  int FramesToComplete(int most = 20) {
    int frames = 0;
    for (; !tree->isCompleted() && frames < most; ++frames) Frames();
    return frames;
  }
};

TEST_F(GenericTasksTest, ModeDecidesWhichListObjectIsSelected) {
  using enum SelectFromGameObjectList::Mode;
  // Next sends an index past the end to 0, so 7 in a list of 3 gives 0 and not (7 + 1) % 3 = 2.
  // Previous turns -5 into the last index, and ByIndex clamps 9 to 2. An empty list or an unknown
  // mode gives -1.
  const std::tuple<int, SelectFromGameObjectList::Mode, std::size_t, int> cases[] = {
      {0, Next, 3, 1},    {7, Next, 3, 0},   {-5, Previous, 3, 2}, {2, Previous, 3, 1},
      {9, ByIndex, 3, 2}, {4, Random, 1, 0}, {0, Next, 0, -1},     {0, SelectFromGameObjectList::Mode(4), 3, -1}};
  for (auto [current, mode, count, expected] : cases)
    EXPECT_EQ(SelectFromGameObjectList::SelectIndex(current, mode, Objects(count)), expected) << current;

  // Random must not repeat the current index 1 while there is another choice, so the middle
  // counter stays at 0.
  int drawn[3] = {};
  for (int i = 0; i < 50; ++i) ++drawn[SelectFromGameObjectList::SelectIndex(1, Random, Objects(3))];
  EXPECT_TRUE(drawn[0] && !drawn[1] && drawn[2]);
}

TEST_F(GenericTasksTest, ListTasksSkipDestroyedObjects) {
  Object kept = At({}), gone = At({});
  world.DestroyImmediate(gone.get());
  // The index starts at 9, which no check below expects, so a 0 or 1 read afterwards was written
  // by the task.
  auto on = [&](const Objects& list, const std::string& line) {
    return Succeeds(line,
                    "var list objects fills _GameObjects\nvar one object fills _SelectedGameObject\n"
                    "var at int = 9 fills _SelectedIndex",
                    {{"list", Value::Box(list)}});
  };
  // The index 1 counts the place of the destroyed object, so the list is not compacted before the
  // choice. When the choice falls on the destroyed object, the task fails without a log line,
  // unless it may return its own object.
  EXPECT_TRUE(on({gone, kept}, "SelectFromGameObjectList"));
  EXPECT_TRUE(Get<Object>("one") == kept && Get<int>("at") == 1);
  EXPECT_FALSE(on({gone, kept}, "SelectFromGameObjectList _CurrentIndex=1"));
  EXPECT_EQ(log.lines(), Lines());
  EXPECT_TRUE(on({kept, gone}, "SelectFromGameObjectList _ReturnSelfIfFail=true"));
  EXPECT_TRUE(Get<Object>("one") == body && Get<int>("at") == 0);
  EXPECT_TRUE(log.Has("SelectFromGameObjectList: unable to select object, returning self. object=body"));

  EXPECT_TRUE(on({gone, kept}, "IsGameObjectListNotEmpty"));
  EXPECT_FALSE(on({gone}, "IsGameObjectListNotEmpty"));
}

TEST_F(GenericTasksTest, ForEachSkipsItemsAddedOrRemovedDuringLoop) {
  Objects all{At({}), At({}), At({})}, visited;
  // The listener resizes the list to 4 or 2 items. The loop still visits just the first 3 in one
  // case and stops after the second in the other.
  for (int change : {1, -1}) {
    Run("var list objects\nvar one object\nForEach_GameObject $list $one\n  Send visit $one\n  WaitFrame 0\n  Failure",
        {{"list", Value::Box(all)}});
    auto list = tree->Find<rt::tree::SharedObjects>("list");
    tree->Listen("visit", tree.get(), [&](const Value& one) {
      visited.push_back(one.GetOr(Object()));
      list->resize(all.size() + change);
    });
    // One frame passes for each visited item and one more at the end: 3 + 1 and 2 + 1.
    EXPECT_EQ(FramesToComplete(), change > 0 ? 4 : 3);
  }
  EXPECT_EQ(visited, (Objects{all[0], all[1], all[2], all[0], all[1]}));
}

TEST_F(GenericTasksTest, WaitEndsStrictlyAfterItsTime) {
  const std::pair<const char*, int> cases[] = {{"Wait 0", 2},
                                               {"Wait 0.5", 4},
                                               {"WaitFrame 0", 2},
                                               {"WaitFrame", 3},
                                               {"Sequence GetTime $since\n  Until IsTimePassed 0.5 $since", 3},
                                               {"Until IsTimePassed 0 $since", 1}};
  for (auto [text, frames] : cases) {
    Run(std::string("var since double = 1000\n") + text);
    EXPECT_EQ(FramesToComplete(), frames) << text;
  }

  // WaitFrame 2 takes 4 frames, as WaitFrame 0 takes 2. One runs before the pause and 3 after it,
  // so the 10 paused frames do not count.
  Run("WaitFrame 2");
  Frames();
  tree->SetPaused(true);
  Frames(10);
  tree->SetPaused(false);
  EXPECT_EQ(FramesToComplete(), 3);
}

TEST_F(GenericTasksTest, DistanceIsMeasuredFromOwnObjectByDefault) {
  auto run = [&](const std::string& line) {
    return Succeeds(line, "var far object\nvar length float\nvar way vector", {{"far", At({3, 12, 4})}});
  };
  // From the body at the origin the distance is the root of 9 + 144 + 16, which is 13. Without the
  // height it is the root of 9 + 16, which is 5.
  EXPECT_TRUE(run("GetDistance $far _Result=$length"));
  EXPECT_EQ(Get<float>("length"), 13);
  EXPECT_TRUE(run("GetDistance _Object2=$far _Horizontal=true _Result=$length"));
  EXPECT_EQ(Get<float>("length"), 5);
  // The direction points from the other object to the own one: -3 / 5 = -0.6 and -4 / 5 = -0.8.
  EXPECT_TRUE(run("GetDirection $far _Horizontal=true _Result=$way"));
  EXPECT_EQ(Get<Vec3>("way"), (Vec3{-0.6f, 0, -0.8f}));
  EXPECT_TRUE(run("GetPosition $way $far"));
  EXPECT_EQ(Get<Vec3>("way"), (Vec3{3, 12, 4}));
  for (const char* line : {"GetDistance $far", "GetDirection $far", "GetDirection _Result=$way"})
    EXPECT_FALSE(run(line)) << line;
}

TEST_F(GenericTasksTest, TaskUsesCurrentValueOfItsObjectVariable) {
  AddFile("spark.object.json", "{}");
  body->transform().SetPosition({1, 0, 0});
  EXPECT_TRUE(Succeeds("Instantiate spark $made", "var made object"));
  EXPECT_EQ(Get<Object>("made")->transform().position().x, 1);
  EXPECT_FALSE(Succeeds("Instantiate"));

  Run("var at object\nvar made object\nRepeat Clear $made\n  Instantiate spark $made _GameObject=$at");
  for (float x : {2, 0, 3}) {
    // For x = 0 the variable holds null. The expected 0 rules out a fallback to the body, which
    // stands at x = 1.
    tree->SetVariable("at", x ? At({x, 0, 0}) : Object());
    Frames();
    Object made = Get<Object>("made");
    EXPECT_EQ(made ? made->transform().position().x : 0, x);
  }
}

TEST_F(GenericTasksTest, DisablingComponentCanIncludeActiveChildren) {
  // The digits stand for the body's box and sphere, the active child's box and the inactive
  // child's box. Without _Recursive just the first match on the body is disabled. With no match or
  // no type the task still succeeds and changes nothing.
  const std::pair<const char*, const char*> cases[] = {
      {"Collider", "0111"}, {"Collider _Recursive=true", "0001"}, {"Renderer _Recursive=true", "1111"}, {"", "1111"}};
  for (auto [members, expected] : cases) {
    body = &Make(R"({"BoxCollider": {}, "SphereCollider": {},
                     "children": [{"BoxCollider": {}}, {"active": false, "BoxCollider": {}}]})");
    EXPECT_TRUE(Succeeds(std::string("SetBehaviourEnabled ") + members));
    std::string enabled;
    for (auto* collider : body->GetAllInChildren<rt::Collider>()) enabled += collider->enabled() ? '1' : '0';
    EXPECT_EQ(enabled, expected) << members;
  }
}

// Turns body into a trigger around the origin and supplies guests that start outside it, at x =
// 20. Moving a guest to x = 0 makes it enter.
struct TriggerTasksTest : GenericTasksTest {
  TriggerTasksTest() {
    body = &Make(R"({"BoxCollider": {"_Size": 4, "_IsTrigger": true}, "vald.engine.TriggerDetector": {}})");
  }
  Object Guest(const std::string& layer) {
    return &Make(R"({"position": [20, 0, 0], "RigidBody": {"_IsKinematic": true}, "SphereCollider": {}, "layer": ")" +
                 layer + "\"}");
  }
  static void Move(const Object& guest, float x) {
    guest->transform().SetPosition({x, 0, 0});
    Step(2);
  }
};

TEST_F(TriggerTasksTest, ReportsEachEnterAndExitOnce) {
  // The answers after: a hero comes, nothing, the hero goes, a pet comes.
  const std::pair<const char*, const char*> cases[] = {
      {"OnEnterTrigger", "1001"},
      {"OnEnterTrigger [Hero]", "1000"},
      {"OnEnterTrigger [Nowhere]", "0000"},
      {"OnTrigger true true [Hero]", "1010"},
      {"OnTrigger _DetectExit=true", "0010"},
      {"TriggerActions_OnTrigger true true [Hero]", "1010"},
      {"TriggerActions_OnTrigger _DetectEnter=true", "1001"},
      {"TriggerDetector_OnAnyTrigger _Layers=[Hero]", "1100"},
  };
  Object hero = Guest("Hero"), pet = Guest("Pet");
  for (auto [line, expected] : cases) {
    // Clear starts each round and Set comes after the tested task, so yes is true only if that
    // task succeeded in this tick.
    Run(std::string("var yes bool\nRepeat Clear $yes\n  ") + line + "\n  Set $yes true");
    // The pause keeps the steps inside Move from running the tree, so one tick follows each move.
    tree->SetPaused(true);
    std::string answers;
    for (auto [guest, x] : {std::pair(hero, 0), {hero, 0}, {hero, 20}, {pet, 0}}) {
      Move(guest, float(x));
      tree->Tick();
      answers += Get<bool>("yes") ? '1' : '0';
    }
    EXPECT_EQ(answers, expected) << line;
    // The pet must be outside again, or the next case could not see it enter.
    Move(pet, 20);
  }
}

TEST_F(TriggerTasksTest, EnterTaskListsObjectsInsideTrigger) {
  Object first = Guest("Hero"), second = Guest("Hero");
  Run("var inside objects\nRepeat OnEnterTrigger [Hero] $inside");
  for (const Object& guest : {first, Guest("Pet"), second}) Move(guest, 0);
  EXPECT_EQ(Get<Objects>("inside"), (Objects{first, second}));
  // The task waits for entries, yet its list also loses an object that leaves.
  Move(first, 20);
  EXPECT_EQ(Get<Objects>("inside"), Objects{second});
}

}  // namespace
