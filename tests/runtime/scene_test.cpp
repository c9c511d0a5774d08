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
};

class Faulty : public Witness {
  RT_CLASS(Faulty, Witness)
 public:
  void OnUpdate() override { throw std::runtime_error("broken"); }
};

}  // namespace test

RT_DESCRIBE(test::Witness) {
  type.editor("_Number", &Witness::_Number)
      .editor("_Friend", &Witness::_Friend)
      .editor("_Place", &Witness::_Place)
      .editor("_Others", &Witness::_Others)
      .editor("_OnCall", &Witness::_OnCall)
      .call("Say", &Witness::Say);
}
RT_DESCRIBE(test::Faulty) {}

using namespace test;

class SceneTest : public kit::PeerTest {
 protected:
  rt::World& world = rt::World::current();

  Witness& Add(std::string name, rt::Transform* parent = nullptr) {
    return world.Create(std::move(name), parent).Add<Witness>();
  }
};

TEST_F(SceneTest, CallbacksComeInOrder) {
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
  EXPECT_FALSE(b.object().destroyed());
  world.Frame(0.01f);
  EXPECT_EQ(Read(), (Lines{"enable a", "enable b", "start b", "update a", "update b", "late a", "late b"}));

  rt::Ref<Witness> dead = &b;
  rt::Destroy(&a.object());
  EXPECT_TRUE(dead && a.object().destroyed());
  world.Frame(0.01f);
  EXPECT_EQ(Read(),
            (Lines{"update a", "update b", "late a", "late b", "disable a", "disable b", "destroy a", "destroy b"}));
  EXPECT_TRUE(!dead && dead == nullptr);
}

TEST_F(SceneTest, AnErrorEndsOneCallbackAndNotTheFrame) {
  world.Create("faulty").Add<Faulty>();
  Add("sound");
  Read();
  world.Frame(0.01f);
  EXPECT_EQ(Read(), (Lines{"start faulty", "start sound", "update sound", "late faulty", "late sound"}));
  EXPECT_TRUE(log.Has("test.Faulty: broken"));
}

TEST_F(SceneTest, DestroyImmediateInsideAHandler) {
  struct Local {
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

TEST_F(SceneTest, PlacesInTheWorldAndBelowAParent) {
  rt::Transform& parent = world.Create("parent").transform();
  parent.SetPlace({10, 0, 0}, rt::Quat::Euler(0, 90, 0));
  parent.SetLocalScale({2, 2, 2});
  rt::Transform& child = world.Create("child").transform();
  child.SetPosition({10, 0, -4});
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

static const char* kTemplate = R"({
  "name": "Lamp", "position": [1, 2, 3],
  "components": [{"class": "test.Witness", "_Number": 3, "_Friend": "./Post/Light", "_Others": [".", "./Post"],
                  "_OnCall": [{"target": "./Post/Light", "method": "Say", "argument": "on"},
                              {"target": "./Post", "method": "SetActive", "argument": false}]}],
  "children": [{"name": "Post", "children": [
    {"name": "Light", "rotation": [0, 90, 0], "components": [{"class": "test.Witness", "_Place": "./Post"}]}]}]})";

TEST_F(SceneTest, CopiesOfATemplateReferToTheirOwnParts) {
  rt::Resources::AddFile("Things/lamp.object.json", kTemplate);
  rt::Resources::AddFile("Things/big_lamp.object.json", R"({
    "name": "BigLamp", "template": "Things/lamp", "scale": 2,
    "components": [{"class": "test.Witness", "_Number": 4}],
    "children": [{"name": "Post", "position": [0, 1, 0]}]})");
  auto* original = rt::Resources::Load<Witness>("Things/lamp");
  ASSERT_TRUE(original);
  EXPECT_EQ(Read(), Lines{});  // a template never runs

  Witness* copy = world.Copy(*original, rt::Vec3{5, 0, 0}, rt::Quat());
  ASSERT_TRUE(copy);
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
  EXPECT_EQ(big->object().Find("Post")->transform().position(), (rt::Vec3{2, 4, 6} * 0.5f + rt::Vec3{0, 2, 0}));
}

TEST_F(SceneTest, WrongContentIsNamedAndGivesNone) {
  struct Case {
    const char *json, *error;
  };
  for (auto [json, error] : {
           Case{R"({"name": "a", "colour": 1})", "a.colour: unknown member"},
           Case{R"({"name": "a", "components": [{"class": "test.Witness", "_Number": "x"}]})",
                "a.components.test.Witness._Number: expected a whole number"},
           Case{R"({"name": "a", "components": [{"class": "test.None"}]})", "there is no such component"},
           Case{R"({"name": "a", "components": [{"class": "test.Witness", "_Friend": "./b"}]})",
                "_Friend: there is no object ./b"},
           Case{R"({"name": "a", "template": "Things/missing"})", "there is no template Things/missing"},
           Case{R"({"name": "a",})", "wrong.object.json: "},
       }) {
    log.Clear();
    rt::Resources::AddFile("wrong.object.json", json);
    EXPECT_FALSE(rt::Resources::Load<rt::SceneObject>("wrong"));
    EXPECT_TRUE(log.Has(error)) << error << " in " << log.lines().front();
  }
  log.Clear();
  EXPECT_FALSE(rt::Resources::Load<rt::SceneObject>("../secret"));
  EXPECT_FALSE(rt::Resources::Load<rt::SceneObject>("missing"));
  EXPECT_TRUE(log.lines().empty());
}

TEST_F(SceneTest, ScenesReplaceEachOtherAndPersistentObjectsStay) {
  rt::Resources::AddFile("scenes.json", R"(["Scenes/first", "Scenes/second"])");
  rt::Resources::AddFile("Scenes/first.scene.json",
                         R"({"objects": [{"name": "one", "components": [{"class": "test.Witness", "_Friend": "./two"}]},
                                         {"name": "two", "components": [{"class": "test.Witness"}]}]})");
  rt::Resources::AddFile("Scenes/second.scene.json", R"({"objects": []})");
  world.KeepAlive(Add("@kept").object());
  Read();
  world.LoadScene("unknown");
  EXPECT_TRUE(log.Has("there is no scene unknown"));
  world.LoadScene("second");
  world.LoadScene("first");  // the later request wins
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

TEST_F(SceneTest, RoutinesWaitAndEndWithTheirComponent) {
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
  host.SetEnabled(false);
  Read();
  rt::RoutineHandle routine = host.Start(Local::Count());
  EXPECT_EQ(Read(), Lines{"now"});
  world.Frame(0.5f);
  EXPECT_EQ(Read(), Lines{"end of frame"});
  rt::Clock::current().timeScale = 0;
  world.Frame(0.5f);
  EXPECT_EQ(Read(), Lines{"next frame"});
  world.Frame(5);
  EXPECT_EQ(Read(), Lines{});
  rt::Clock::current().timeScale = 1;
  world.Frame(1);
  EXPECT_EQ(Read(), Lines{"a second later"});
  world.Frame(1);
  EXPECT_FALSE(routine.running());
  EXPECT_TRUE(log.Has("routine: tired"));

  routine = host.Start(Local::Count());
  host.object().SetActive(false);
  EXPECT_FALSE(routine.running());
}

TEST_F(SceneTest, DestructionAfterADelayCountsScaledTime) {
  rt::Ref<rt::SceneObject> object = &world.Create("timed");
  world.Destroy(object.get(), 1);
  rt::Clock::current().timeScale = 0;
  world.Frame(2);
  EXPECT_TRUE(object);
  rt::Clock::current().timeScale = 1;
  world.Frame(0.6f);
  EXPECT_TRUE(object);
  world.Frame(0.6f);
  EXPECT_FALSE(object);
}
