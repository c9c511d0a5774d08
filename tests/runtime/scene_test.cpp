/*
 * Checks the order in which a world calls its components back, and how objects are read from JSON,
 * copied, referred to and destroyed. Witness writes a line to the diary when a callback or
 * operation runs, and a test steps frames and compares these lines with those it expects. Reading
 * the diary empties it, so a comparison covers only what came after the previous Read(), and a
 * bare Read() discards the lines of the set-up. Errors in content are looked up in the log.
 */
#include "kit/kit.h"
#include "runtime/scene/actions.h"
#include "runtime/scene/resources.h"
#include "runtime/scene/world.h"

namespace test {

// Writes down what happens to it.
struct Diary {
  std::vector<std::string> lines;
};
static rt::PerPeer<Diary> s_diary;
static void Note(std::string line) {
  s_diary->lines.push_back(std::move(line));
}
static std::vector<std::string> Read() {
  return std::exchange(s_diary->lines, {});
}
using Lines = std::vector<std::string>;

class Witness : public rt::Component {
  RT_CLASS(Witness, rt::Component)
 public:
  int _Number = 7;
  rt::Ref<Witness> _Friend;
  rt::Ref<rt::Transform> _Place;
  std::vector<rt::Ref<rt::SceneObject>> _Others;
  rt::Actions _OnCall;

  void OnCreate() override { Note("create " + name()); }
  void OnEnable() override { Note("enable " + name()); }
  void OnStart() override { Note("start " + name()); }
  void OnUpdate() override { Note("update " + name()); }
  void OnLateUpdate() override { Note("late " + name()); }
  void OnDisable() override { Note("disable " + name()); }
  void OnDestroy() override { Note("destroy " + name()); }
  void Say(std::string text) { Note(name() + " says " + text); }
  void Wait(float seconds) { Note(fmt::format("{} waits {}", name(), seconds)); }
  void Greet(rt::Ref<Witness> other) { Note(name() + " greets " + other->name()); }
};

// Does what the test tells it, from inside its callbacks.
class Scripted : public Witness {
  RT_CLASS(Scripted, Witness)
 public:
  std::function<void()> onUpdate = [] {}, onDestroy = [] {};
  // Nothing is noted here, so the expected lines have no "update" for a Scripted object, though
  // its late callback is inherited and does appear.
  void OnUpdate() override { onUpdate(); }
  void OnDestroy() override {
    Witness::OnDestroy();
    onDestroy();
  }
};

// Destroys its object while it is being created, so the line in OnEnable shows up only if a
// destroyed component is still enabled.
class Loner : public rt::Component {
  RT_CLASS(Loner, rt::Component)
 public:
  void OnCreate() override { rt::World::current().DestroyImmediate(&object()); }
  void OnEnable() override { Note("a loner was enabled"); }
};

class Counter : public rt::Component {
  RT_CLASS(Counter, rt::Component)
 public:
  void OnCreate() override { Note(fmt::format("{} witnesses", rt::World::current().All<Witness>().size())); }
};

// Held by shared_ptr rather than by Ref, so a copied object needs plans of its own, or the goal
// would lead back to the original.
struct Plan : rt::Record {
  RT_CLASS(Plan, rt::Record)
 public:
  rt::Ref<rt::Transform> goal;
};

class Planner : public rt::Component {
  RT_CLASS(Planner, rt::Component)
 public:
  std::vector<std::shared_ptr<Plan>> _Plans;
};

class Faulty : public Witness {
  RT_CLASS(Faulty, Witness)
 public:
  void OnUpdate() override { throw std::runtime_error("broken"); }
};

}  // namespace test

// JSON can set the members listed here, and actions can call the listed methods by name. An
// operation unknown to its target, such as Shout, is rejected on loading.
RT_DESCRIBE(test::Witness) {
  RT_EDITOR(_Number, _Friend, _Place, _Others, _OnCall);
  RT_CALL(Say, Wait, Greet);
}
RT_DESCRIBE(test::Scripted) {}
RT_DESCRIBE(test::Loner) {}
RT_DESCRIBE(test::Counter) {}
RT_DESCRIBE(test::Plan) {
  RT_EDITOR(goal);
}
RT_DESCRIBE(test::Planner) {
  RT_EDITOR(_Plans);
}
RT_DESCRIBE(test::Faulty) {}

using namespace test;

class SceneTest : public kit::PeerTest {
 protected:
  rt::World& world = rt::World::current();

  // OnCreate and OnEnable run before this returns, so the diary already holds two lines for the
  // new object.
  Witness& Add(std::string name, rt::Transform* parent = nullptr) {
    return world.Create(std::move(name), parent).Add<Witness>();
  }
};

TEST_F(SceneTest, LifecycleCallbacksRunInOrder) {
  Witness& a = Add("a");
  EXPECT_EQ(Read(), (Lines{"create a", "enable a"}));
  world.Frame(0.01f);
  EXPECT_EQ(Read(), (Lines{"start a", "update a", "late a"}));

  Witness& b = Add("b", &a.transform());
  a.object().SetActive(false);
  EXPECT_EQ(Read(), (Lines{"create b", "enable b", "disable a", "disable b"}));
  world.Frame(0.01f);
  EXPECT_EQ(Read(), Lines{});
  a.object().SetActive(true);
  EXPECT_FALSE(b.object().isDestroyed());
  world.Frame(0.01f);
  EXPECT_EQ(Read(), (Lines{"enable a", "enable b", "start b", "update a", "update b", "late a", "late b"}));

  rt::Ref<Witness> dead = &b;
  // Destruction is put off to the end of the next frame. Until then the object counts as
  // destroyed, yet references hold and both witnesses get one more update.
  rt::Destroy(&a.object());
  EXPECT_TRUE(dead && a.object().isDestroyed());
  world.Frame(0.01f);
  EXPECT_EQ(Read(),
            (Lines{"update a", "update b", "late a", "late b", "disable a", "disable b", "destroy a", "destroy b"}));
  EXPECT_TRUE(!dead && dead == nullptr);
}

TEST_F(SceneTest, ExceptionInCallbackDoesNotStopOthers) {
  world.Create("faulty").Add<Faulty>();
  Add("sound");
  Read();
  world.Frame(0.01f);
  EXPECT_EQ(Read(), (Lines{"start faulty", "start sound", "update sound", "late faulty", "late sound"}));
  EXPECT_TRUE(log.Has("test.Faulty: broken"));
}

TEST_F(SceneTest, ObjectCanDestroyItselfInCoroutine) {
  struct Local {
    // self is a parameter, which a coroutine copies into its own frame. The captures of a lambda
    // would stay in the lambda object instead.
    static rt::Routine Suicide(Witness* self) {
      rt::World::current().DestroyImmediate(&self->object());
      Note("still here: " + self->name());  // its memory outlives the handler
      co_return;
    }
  };
  Witness& a = Add("a");
  rt::Ref<rt::SceneObject> object = &a.object();
  Read();
  a.Start(Local::Suicide(&a));
  EXPECT_EQ(Read(), (Lines{"disable a", "destroy a", "still here: a"}));
  EXPECT_FALSE(object);
  world.Frame(0.01f);
  EXPECT_EQ(Read(), Lines{});
}

TEST_F(SceneTest, PositionsConvertBetweenWorldAndParent) {
  rt::Transform& parent = world.Create("parent").transform();
  parent.SetPlace({10, 0, 0}, rt::Quat::Euler(0, 90, 0));
  parent.SetLocalScale({2, 2, 2});
  rt::Transform& child = world.Create("child").transform();
  child.SetPosition({10, 0, -4});
  // The place in the world is kept by default. The offset (0, 0, -4) turned back by 90 degrees is
  // (4, 0, 0), and the parent's scale of 2 halves it to the local (2, 0, 0).
  child.SetParent(&parent);
  EXPECT_EQ(child.position(), (rt::Vec3{10, 0, -4}));
  EXPECT_EQ(child.localPosition(), (rt::Vec3{2, 0, 0}));  // +90 about y takes +z to +x, so +x to -z
  EXPECT_EQ(child.scale(), rt::kOne);
  child.SetParent(nullptr, false);
  EXPECT_EQ(child.position(), (rt::Vec3{2, 0, 0}));
  rt::Vec3 before = child.forward();
  child.SetForward({});
  EXPECT_EQ(child.forward(), before);
  child.SetForward({3, 0, 0});
  EXPECT_EQ(child.rotation().EulerAngles(), (rt::Vec3{0, 90, 0}));
}

// Paths start at the root of the file, not at the object that holds them: Light stands below Post,
// yet its "./Post" means the Post of the Lamp.
static const char* kTemplate = R"({
  "name": "Lamp", "position": [1, 2, 3],
  "test.Witness": {"_Number": 3, "_Friend": "./Post/Light", "_Others": [".", "./Post"],
                  "_OnCall": [{"target": "./Post/Light", "method": "Say", "argument": "on"},
                              {"target": "./Post", "method": "SetActive", "argument": false}]},
  "children": [{"name": "Post", "children": [
    {"name": "Light", "rotation": [0, 90, 0], "test.Witness": {"_Place": "./Post"}}]}]})";

TEST_F(SceneTest, TemplateCopiesReferToTheirOwnParts) {
  rt::Resources::AddFile("Things/lamp.object.json", kTemplate);
  // Only the differences from the lamp are written. The key test.Witness changes the inherited
  // component, and the child named Post changes the inherited Post.
  rt::Resources::AddFile("Things/big_lamp.object.json", R"({
    "name": "BigLamp", "template": "Things/lamp", "scale": 2,
    "test.Witness": {"_Number": 4},
    "children": [{"name": "Post", "position": [0, 1, 0]}]})");
  auto* original = rt::Resources::Load<Witness>("Things/lamp");
  ASSERT_TRUE(original);
  EXPECT_EQ(Read(), Lines{});  // a template never runs

  Witness* copy = world.Copy(*original, rt::Vec3{5, 0, 0}, rt::Quat());
  ASSERT_TRUE(copy);
  // All parts are created before the first one is enabled, so OnEnable can rely on OnCreate having
  // run throughout the copy.
  EXPECT_EQ(Read(), (Lines{"create Lamp", "create Light", "enable Lamp", "enable Light"}));
  EXPECT_EQ(copy->_Number, 3);
  EXPECT_EQ(copy->transform().position(), (rt::Vec3{5, 0, 0}));
  EXPECT_EQ(copy->_Friend.get(), copy->object().Find("Post/Light")->Get<Witness>());
  EXPECT_EQ(copy->_Friend->_Place.get(), &copy->object().Find("Post")->transform());
  EXPECT_EQ(copy->_Others[0].get(), &copy->object());
  copy->_OnCall.Invoke();
  EXPECT_EQ(Read(), (Lines{"Light says on", "disable Light"}));

  auto* big = rt::Resources::Load<Witness>("Things/big_lamp");
  ASSERT_TRUE(big);
  EXPECT_EQ(big->object().components().size(), 1u);
  EXPECT_EQ(big->_Number, 4);
  EXPECT_EQ(big->_Friend.get(), big->object().Find("Post/Light")->Get<Witness>());
  // The root is at (1, 2, 3) and has scale 2, so Post at the local (0, 1, 0) ends up at (1, 4, 3).
  EXPECT_EQ(big->object().Find("Post")->transform().position(), (rt::Vec3{2, 4, 6} * 0.5f + rt::Vec3{0, 2, 0}));
}

TEST_F(SceneTest, InvalidContentIsRejectedWithReason) {
  struct Case {
    const char *json, *error;
  };
  // In the sixth case the file names itself as its template. The last one isn't valid JSON because
  // of the trailing comma, and only the file name in its message is compared.
  for (auto [json, error] : {
           Case{R"({"name": "a", "colour": 1})", "a.colour: there is no such component, parameter or member"},
           Case{R"({"name": "a", "test.Witness": {"_Number": "x"}})",
                "a.test.Witness._Number: expected a whole number"},
           Case{R"({"name": "a", "test.None": {}})", "there is no such component"},
           Case{R"({"name": "a", "test.Witness": {"_Friend": "./b"}})", "_Friend: there is no object ./b"},
           Case{R"({"name": "a", "template": "Things/missing"})", "there is no template Things/missing"},
           Case{R"({"name": "a", "template": "wrong"})", "wrong can't be its template"},
           Case{R"({"test.Witness": {"_OnCall": [{"target": ".", "method": "Shout"}]}})",
                "_OnCall[0]: the target has no operation Shout"},
           Case{R"({"test.Witness": {"_OnCall": [{"target": ".", "method": "Wait", "argument": "long"}]}})",
                "_OnCall[0]: expected a number"},
           Case{R"({"name": "a",})", "wrong.object.json: "},
       }) {
    log.Clear();
    rt::Resources::AddFile("wrong.object.json", json);
    EXPECT_FALSE(rt::Resources::Load<rt::SceneObject>("wrong"));
    ASSERT_EQ(log.lines().size(), 1u) << error;
    EXPECT_TRUE(log.Has(error)) << error << " in " << log.lines().front();
  }
  log.Clear();
  EXPECT_FALSE(rt::Resources::Load<rt::TextAsset>("../CMakePresets"));
  EXPECT_FALSE(rt::Resources::Load<rt::SceneObject>("missing"));
  // A path that leads out of the content is reported, whereas a missing file just gives null, so
  // two failed loads leave one line.
  EXPECT_EQ(log.lines(), Lines{R"("../CMakePresets" is no path inside the content)"});
}

TEST_F(SceneTest, PersistentObjectsSurviveSceneChange) {
  rt::Resources::AddFile("scenes.json", R"(["Scenes/first", "Scenes/second"])");
  rt::Resources::AddFile("Scenes/first.scene.json",
                         R"({"objects": [{"name": "one", "test.Witness": {"_Friend": "./two"}},
                                         {"name": "two", "test.Witness": {}}]})");
  rt::Resources::AddFile("Scenes/second.scene.json", R"({"objects": []})");
  world.KeepAlive(Add("@kept").object());
  Read();
  world.LoadScene("unknown");
  EXPECT_TRUE(log.Has("there is no scene unknown"));
  world.LoadScene("second");
  world.LoadScene("first");  // the later request wins
  // A request takes effect in the next frame, so the name is still empty here.
  EXPECT_EQ(world.activeScene().name(), "");
  world.Frame(0.01f);
  EXPECT_EQ(world.activeScene().name(), "first");
  EXPECT_EQ(Read()[0], "create one");
  ASSERT_EQ(world.All<Witness>().size(), 3u);
  EXPECT_EQ(world.Find("one")->Get<Witness>()->_Friend->name(), "two");
  world.LoadScene("second");
  world.Frame(0.01f);
  EXPECT_EQ(world.All<Witness>().size(), 1u);
  EXPECT_TRUE(world.Find("@kept"));
}

TEST_F(SceneTest, CoroutinesResumeOnTimeAndStopWithTheirObject) {
  // Otherwise a long frame would count for less than its length, and the waits below depend on
  // full steps of 1 s.
  rt::Clock::current().maxStep = INFINITY;
  struct Local {
    static rt::Routine Count() {
      Note("now");
      co_await rt::EndOfFrame();
      Note("end of frame");
      co_await rt::NextFrame();
      Note("next frame");
      co_await rt::Seconds(1);
      Note("a second later");
      co_await rt::NextFrame();
      throw std::runtime_error("tired");
    }
  };
  rt::Component& host = world.Create("host").Add<Witness>();
  // A disabled component can still start and run routines, whereas switching off its object stops
  // them, as the end of the test shows.
  host.SetEnabled(false);
  Read();
  rt::RoutineHandle routine = host.Start(Local::Count());
  EXPECT_EQ(Read(), Lines{"now"});
  world.Frame(0.5f);
  EXPECT_EQ(Read(), Lines{"end of frame"});
  // NextFrame resumes even while time stands still. The wait of one second that follows uses
  // scaled time, so the frame of 5 s below adds nothing to it.
  rt::Clock::current().timeScale = 0;
  world.Frame(0.5f);
  EXPECT_EQ(Read(), Lines{"next frame"});
  world.Frame(5);
  EXPECT_EQ(Read(), Lines{});
  rt::Clock::current().timeScale = 1;
  world.Frame(1);
  EXPECT_EQ(Read(), Lines{"a second later"});
  world.Frame(1);
  EXPECT_FALSE(routine.isRunning());
  EXPECT_TRUE(log.Has("routine: tired"));

  routine = host.Start(Local::Count());
  host.object().SetActive(false);
  EXPECT_FALSE(routine.isRunning());
}

TEST_F(SceneTest, DelayedDestructionUsesScaledTime) {
  rt::Ref<rt::SceneObject> object = &world.Create("timed");
  world.Destroy(object.get(), 1);
  rt::Clock::current().timeScale = 0;
  world.Frame(2);
  EXPECT_TRUE(object);
  rt::Clock::current().timeScale = 1;
  world.Frame(30);  // after a long frame it goes on slower, as all that moves
  EXPECT_TRUE(object);
  // The third frame passes the limit of 1 s. If frames of 0.3 s count in full, the long one
  // counted for about 0.1 to 0.4 s: with 0.2 the sums are 0.5, 0.8 and 1.1.
  for (bool there : {true, true, false}) {
    world.Frame(0.3f);
    EXPECT_EQ(bool(object), there);
  }
}

TEST_F(SceneTest, ObjectSetToUpdateFirstPrecedesOlderOnes) {
  Add("old");
  auto& main = world.Create("main").Add<Scripted>();
  world.UpdateFirst(main);
  Step();
  Read();
  main.onUpdate = [&] { Add("new"); };
  Step();
  // new is created during main's update and joins the same frame: it is started and updated after
  // old. The late callbacks keep the order too, with main first.
  EXPECT_EQ(Read(), (Lines{"create new", "enable new", "update old", "start new", "update new", "late main", "late old",
                           "late new"}));
}

TEST_F(SceneTest, UpdateMayDestroyAndActivateOthers) {
  std::vector<rt::Ref<Witness>> others;
  for (const char* name : {"a", "b", "c"}) others.emplace_back(&Add(name));
  auto& killer = world.Create("killer").Add<Scripted>();
  for (const char* name : {"d", "sleeper", "e"}) others.emplace_back(&Add(name));
  Step();
  // Index 4 is the sleeper. Indices 0 to 3 are a, b, c and d, which stand on both sides of the
  // killer in the update order.
  others[4]->SetEnabled(false);
  killer.onUpdate = [&] {
    for (std::size_t i = 0; i < 4; ++i) world.DestroyImmediate(others[i].get());
    others[4]->SetEnabled(true);
    Read();
  };
  Step();
  // The sleeper was enabled during the pass and is still reached, with no second start. d was next
  // in line and must be skipped.
  EXPECT_EQ(Read(), (Lines{"update sleeper", "update e", "late killer", "late sleeper", "late e"}));
}

TEST_F(SceneTest, DestroyHandlerMayDetachAndAddChildren) {
  auto& ship = world.Create("ship").Add<Scripted>();
  rt::Ref<Witness> sailor = &Add("sailor", &ship.transform());
  ship.onDestroy = [&] {
    sailor->transform().SetParent(nullptr);
    // The rat joins an object that is already being destroyed, so it gets no create or enable,
    // just destroy.
    Add("rat", &ship.transform());
    // Destroying the ship again from its own handler must not start over: "destroy ship" appears
    // once.
    world.DestroyImmediate(&ship.object());
  };
  Read();
  world.DestroyImmediate(&ship.object());
  EXPECT_EQ(Read(), (Lines{"disable ship", "disable sailor", "destroy ship", "enable sailor", "destroy rat"}));
  ship.SetEnabled(false);  // what a handler that is still running might do
  ship.SetEnabled(true);
  ship.RunAfter(0, [] { Note("too late"); });
  Step(2);
  EXPECT_EQ(world.All<Witness>(true), std::vector{sailor.get()});
  EXPECT_EQ(std::ranges::count(Read(), "too late"), 0);
}

TEST_F(SceneTest, CopyingSelfDestroyingObjectReturnsNull) {
  // The Loner destroys the object before the witness is created, so the witness hears only of its
  // destruction. The object has no name, hence the line that ends in a space.
  AddFile("loner.object.json", R"({"test.Loner": {}, "test.Witness": {}})");
  EXPECT_EQ(world.Copy(*rt::Resources::Load<rt::SceneObject>("loner")), nullptr);
  Step();
  EXPECT_EQ(Read(), Lines{"destroy "});
}

TEST_F(SceneTest, DelayedCallRunsNextFrameUnlessObjectIsDestroyed) {
  auto& host = world.Create("host").Add<Scripted>();
  int waited = 0;
  host.onUpdate = [&] {
    // since keeps the frame of the request. A delay of 0 means the next frame, so the difference
    // is 1; within the same frame it would be 0.
    host.RunAfter(0, [&, since = rt::Clock::current().frame] { waited = rt::Clock::current().frame - since; });
  };
  Step(2);
  EXPECT_EQ(waited, 1);
  waited = 0;
  world.DestroyImmediate(&host.object());
  Step(2);
  EXPECT_EQ(waited, 0);
}

TEST_F(SceneTest, ReferencesToDestroyedObjectsStayUsableAsKeys) {
  rt::Ref<rt::SceneObject> a = &world.Create("a"), b = &world.Create("b");
  rt::OrderedMap<rt::Ref<rt::SceneObject>, int> scores{{a, 1}, {b, 2}};
  world.DestroyImmediate(a.get());
  world.DestroyImmediate(b.get());
  Step();
  // Both equal null, yet they differ from each other. As map keys they must stay apart, or the
  // values of a and b could be confused.
  EXPECT_TRUE(a == nullptr && a == rt::Ref<rt::SceneObject>() && a != b);
  EXPECT_EQ(scores[b], 2);
}

TEST_F(SceneTest, TemplatesMayReferToEachOther) {
  // Loading hen leads to egg and back to hen, so the loader must cope with a template it is still
  // reading. Two children may share the name feather, as no path refers to them.
  // "./chick:test.Witness" picks one component of the object.
  AddFile("hen.object.json", R"({"name": "hen", "test.Witness": {"_Friend": "egg", "_OnCall": [
      {"target": ".", "method": "Wait", "argument": 2}, {"target": ".", "method": "Greet", "argument": "./chick"},
      {"target": "./chick:test.Witness", "method": "SetEnabled", "argument": false}]},
    "children": [{"name": "chick", "test.Witness": {}, "test.Planner": {"_Plans": [{"goal": "."}]}},
                 {"name": "feather"}, {"name": "feather"}]})");
  AddFile("egg.object.json", R"({"name": "egg", "test.Witness": {"_Friend": "hen"}})");
  auto* original = rt::Resources::Load<Witness>("hen");
  ASSERT_TRUE(original) << log.lines()[0];
  EXPECT_EQ(original->_Friend->_Friend, original);
  EXPECT_FALSE(rt::Resources::Load<Loner>("hen"));
  EXPECT_EQ(rt::Resources::Load<Witness>("hen"), original) << "read once";

  Witness& hen = *world.Copy(*original);
  EXPECT_EQ(hen.transform().childCount(), 3u);
  Read();
  hen._OnCall.Invoke();
  EXPECT_EQ(Read(), (Lines{"hen waits 2", "hen greets chick", "disable chick"}));
  auto* planner = hen.object().GetInChildren<Planner>();
  EXPECT_TRUE(planner->enabled());
  // The "." in the plan is the root of the file although the Planner sits on chick. The copy has
  // its own plan, and the template's still leads to the template.
  EXPECT_EQ(planner->_Plans[0]->goal, &hen.transform());
  EXPECT_EQ(original->object().GetInChildren<Planner>()->_Plans[0]->goal, &original->transform());

  // The tree being copied also receives the copy, which must not be copied in turn. The two
  // planners are those of hen and of its new copy; templates aren't counted.
  world.Copy(hen, &planner->transform());  // a copy below itself
  EXPECT_EQ(world.All<Planner>().size(), 2u);
}

TEST_F(SceneTest, ObjectCanFindLaterSceneObjectsOnCreation) {
  AddFile("scenes.json", R"(["crowd"])");
  AddFile("crowd.scene.json", R"({"objects": [{"test.Counter": {}},
                                              {"test.Witness": {}}]})");
  world.LoadScene("crowd");
  Step();
  // The Counter comes first in the file and still finds the witness, so the whole scene is built
  // before the first OnCreate.
  EXPECT_EQ(Read()[0], "1 witnesses");
}
