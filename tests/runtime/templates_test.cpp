/*
 * Checks how objects are assembled from JSON templates. A file names a template and changes it by
 * parameters, component keys and children, and values that start with $ can come from the theme.
 * An object named like a member of a component above it can be assigned to that member. The
 * fixture registers a few templates that build on one another, Make() loads one more file and
 * returns a live copy, and the tests look at its paths, members and recorded calls.
 */
#include "kit/kit.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/scene/actions.h"
#include "runtime/scene/theme.h"
#include "runtime/scene/world.h"

namespace piece {

using rt::Ref;

struct Label : rt::Component {
  RT_CLASS(Label, rt::Component)
 public:
  std::string _Text;
  rt::Color _Color;
  rt::Vec2 _Pad;
  Ref<rt::AudioClip> _Sound;
};

struct Button : rt::Component {
  RT_CLASS(Button, rt::Component)
 public:
  rt::Actions _OnClick;
};

struct Window : rt::Component {
  RT_CLASS(Window, rt::Component)
 public:
  Ref<Label> _Title;
  int _Order = 0;
  std::string heard;
  void Close() { heard += "close "; }
};

// A plain struct inside a component. It is filled from one object, and its members are looked for
// at or below that object.
struct Player {
  RT_STRUCT(Player)
  Ref<Label> _Name;
  Ref<rt::Transform> _Face;
};

struct Question : Window {
  RT_CLASS(Question, Window)
 public:
  Ref<Label> _Text;
  Ref<Button> _First;
  std::vector<Ref<rt::SceneObject>> _Slots;
  Player _Left, _Right;
  void Yes() { heard += "yes "; }
  void Play(Ref<rt::AudioClip> clip) { heard += fmt::format("{} ", clip->length()); }
};

struct Note : rt::Record {
  RT_CLASS(Note, rt::Record)
 public:
  Ref<Label> _About;
};

struct Board : rt::Component {
  RT_CLASS(Board, rt::Component)
 public:
  std::shared_ptr<Note> _First, _Second;
  rt::OrderedMap<std::string, Ref<rt::SceneObject>> _Places;
};

}  // namespace piece

RT_DESCRIBE(piece::Note) {
  RT_EDITOR(_About);
}
RT_DESCRIBE(piece::Board) {
  RT_EDITOR(_First, _Second, _Places);
}
RT_DESCRIBE(piece::Label) {
  RT_EDITOR(_Text, _Color, _Pad);
  RT_EDITOR(_Sound);
}
RT_DESCRIBE(piece::Button) {
  RT_EDITOR(_OnClick);
}
RT_DESCRIBE(piece::Window) {
  RT_EDITOR(_Title, _Order);
  RT_CALL(Close);
}
RT_DESCRIBE(piece::Player) {
  RT_EDITOR(_Name, _Face);
}
RT_DESCRIBE(piece::Question) {
  RT_EDITOR(_Text, _First, _Slots);
  RT_EDITOR(_Left, _Right);
  RT_CALL(Yes, Play);
}

namespace piece {
namespace {

struct TemplatesTest : kit::PeerTest {
  TemplatesTest() {
    // title leads to gold and click to beep. ring and round name each other, which is an error
    // only once one of them is used.
    AddFile("theme.json", R"({"gold": "#ffcc00", "title": "$gold", "gap": 16, "ring": "$round", "round": "$ring",
                              "beep": {"length": 3}, "click": "$beep", "coin": "Sounds/coin"})");
    AddFile("text.object.json", R"({"name": "Text", "piece.Label": {"_Color": "$title", "_Sound": "$click"},
      "parameters": {"text": ".:piece.Label._Text"}})");
    // A parameter gives a short key to members deeper in the template. text sets two labels, one
    // through the parameter of the text template and one directly, and shadow sets whether an
    // object is active.
    AddFile("button.object.json", R"({"name": "Button", "piece.Button": {},
      "parameters": {"text": ["./Label:text", "./Shadow:piece.Label._Text"], "click": ".:piece.Button._OnClick",
                     "shadow": "*/Shadow:active"},
      "children": [{"name": "Label", "template": "text"}, {"name": "Shadow", "template": "text"}]})");
    AddFile("list.object.json", R"({"name": "List", "inside": "./Rows", "children": [{"name": "Rows"}]})");
    // inside says where children added by a user of the template go. Here it leads to List, whose
    // own inside leads on to Rows, so they end up in Panel/List/Rows.
    AddFile("dialog.object.json", R"({"name": "Dialog", "piece.Window": {"_Order": 4}, "piece.Button": {},
      "parameters": {"title": "*/_Title:text"}, "inside": "*/List",
      "children": [{"name": "Panel", "children": [
        {"name": "_Title", "template": "text"}, {"name": "List", "template": "list"},
        {"name": "No", "template": "button", "click": [{"target": ".:piece.Window", "method": "Close"}]}]}]})");
    AddFile("player.object.json", R"({"children": [{"name": "_Face", "children": [
      {"name": "_Name", "template": "text"}]}]})");
  }

  // The file is registered as made, and some tests load its original again by that name. A failed
  // load throws the first log line, because a function that returns a reference can't use ASSERT.
  rt::SceneObject& Make(std::string json) {
    AddFile("made.object.json", std::move(json));
    auto* original = rt::Resources::Load<rt::SceneObject>("made");
    if (!original) throw std::runtime_error(log.lines().at(0));
    return *rt::World::current().Copy(*original);
  }
  static std::string PathOf(const auto& reference) { return reference->object().path(); }
};

TEST_F(TemplatesTest, ThemeProvidesValuesAndSharedAssets) {
  // The "$5" is meant for a string member and stays as written, while "$gap" gives 16 to all three
  // axes. A list under a component key adds one component for each entry.
  rt::SceneObject& made = Make(R"({"template": "text", "text": "$5", "scale": "$gap",
    "piece.Question": {}, "piece.Button": {"_OnClick": [{"method": "Play", "argument": "$click"}]}, "children": [
      {"piece.Label": [{"_Pad": "$gap", "_Sound": "$beep"}, {"_Pad": [1, "$gap"], "_Sound": "$coin"}]}]})");
  auto labels = made.GetAllInChildren<Label>();
  ASSERT_EQ(labels.size(), 3u);
  // The colour comes by way of title and gold: cc is 204, and 204 / 255 is 0.8.
  EXPECT_EQ(labels[0]->_Color.g, 0.8f);
  EXPECT_EQ(labels[0]->_Text, "$5");
  EXPECT_EQ(made.transform().localScale(), (rt::Vec3{16, 16, 16}));
  EXPECT_EQ(labels[1]->_Pad, (rt::Vec2{16, 16}));
  EXPECT_EQ(labels[2]->_Pad, (rt::Vec2{1, 16}));
  EXPECT_EQ(labels[1]->_Sound, labels[0]->_Sound);
  EXPECT_EQ(labels[2]->_Sound->path(), "Sounds/coin");
  made.Get<Button>()->_OnClick.Invoke();
  EXPECT_EQ(made.Get<Window>()->heard, "3 ");

  EXPECT_EQ(rt::Theme::Get<Ref<rt::AudioClip>>("click"), labels[0]->_Sound);
  EXPECT_EQ(rt::Theme::Get<float>("gap"), 16);
  EXPECT_EQ(log.lines().size(), 0u);
  EXPECT_EQ(rt::Theme::Get<float>("gold"), 0);
  EXPECT_TRUE(log.Has("$gold: expected a number"));
}

TEST_F(TemplatesTest, WindowIsAssembledFromTemplates) {
  rt::SceneObject& made = Make(R"({"name": "Ask", "template": "dialog", "title": "Sure?",
    "piece.Question": {"_First": "*/No"}, "children": [
      {"name": "_Text", "template": "text"},
      {"name": "Yes", "template": "button", "text": "yes", "click": ["Yes", "Close"], "shadow": false},
      {"name": "No", "template": "button"}]})");
  auto& window = *made.Get<Question>();
  // The Question has replaced the dialog's Window at the same position and kept its order and
  // title, so there is still one Window in all.
  EXPECT_EQ(made.components()[0].get(), &window);
  EXPECT_EQ(made.GetAll<Window>().size(), 1u);
  EXPECT_EQ(window._Order, 4);
  EXPECT_EQ(window._Title->_Text, "Sure?");
  EXPECT_EQ(PathOf(window._Text), "Ask/Panel/List/Rows/_Text");
  EXPECT_EQ(PathOf(window._First), "Ask/Panel/List/Rows/No") << "the file's own, not the dialog's";

  rt::SceneObject& yes = *made.Find("Panel/List/Rows/Yes");
  for (Label* label : yes.GetAllInChildren<Label>()) EXPECT_EQ(label->_Text, "yes");
  EXPECT_FALSE(yes.Find("Shadow")->activeSelf());
  yes.Get<Button>()->_OnClick.Invoke();
  made.Find("Panel/No")->Get<Button>()->_OnClick.Invoke();  // was bound to the component that has been replaced
  EXPECT_EQ(window.heard, "yes close close ");
}

TEST_F(TemplatesTest, InheritedObjectsCanBeChangedAndKeepTheirNames) {
  AddFile("ask.object.json", R"({"template": "dialog", "piece.Question": {}, "children": [
    {"name": "Yes", "template": "button"}]})");
  rt::SceneObject& made = Make(R"({"template": "ask", "title": "Well?", "piece.Window": {"_Order": 5},
    "piece.Question": {"_First": "./Yes"}, "children": [
      {"name": "*/No", "text": "never"}, {"name": "Panel/_Title", "layer": 3}, {"name": "Yes/Label", "text": "ever"},
      {"name": "*/Panel", "children": [{"name": "Seal"}]}]})");
  EXPECT_EQ(made.Find("Panel/No/Label")->Get<Label>()->_Text, "never");
  EXPECT_EQ(made.Find("Panel/List/Rows/Yes/Label")->Get<Label>()->_Text, "ever");
  EXPECT_EQ(made.Find("Panel/_Title")->layer(), 3);
  EXPECT_TRUE(made.Find("Panel/Seal"));
  auto windows = made.GetAll<Question>();
  ASSERT_EQ(windows.size(), 2u) << "the first key has changed the template's, the second has added one";
  EXPECT_EQ(windows[0]->_Order, 5);
  EXPECT_EQ(windows[0]->_Title->_Text, "Well?");
  EXPECT_EQ(PathOf(windows[1]->_First), "Dialog/Panel/List/Rows/Yes");
}

TEST_F(TemplatesTest, InheritedKeyValueMapKeepsTemplateEntries) {
  AddFile("board.object.json", R"({"name": "Board", "children": [{"name": "Door"}],
    "piece.Board": {"_Places": {"door": "./Door", "stage": "./Door"}}})");
  auto& board = *Make(R"({"name": "Large", "template": "board", "children": [{"name": "Stage"}, {"name": "Box"}],
    "piece.Board": {"_Places": {"stage": "./Stage", "box": "./Box"}}})")
                     .Get<Board>();
  std::string places;
  // Entries are merged by key: door stays, stage gets a new object but keeps its position, and box
  // is added at the end.
  for (const auto& [name, place] : board._Places) places += name + " " + place->path() + ", ";
  EXPECT_EQ(places, "door Large/Door, stage Large/Stage, box Large/Box, ");
}

TEST_F(TemplatesTest, ChildObjectIsAssignedToMemberOfSameName) {
  // _Left takes its parts from the child of that name and _Right from the path given. _Slots is a
  // list and gathers both objects called so. The null for _Text counts as set, so the child _Text
  // isn't assigned and appears among the unmatched names.
  auto& window = *Make(R"({"name": "Hud", "piece.Question": {"_Right": "*/Two", "_Text": null}, "children": [
    {"name": "_Left", "template": "player"}, {"name": "Two", "template": "player"},
    {"name": "_Slots"}, {"name": "Bar", "children": [{"name": "_Slots"}]},
    {"name": "_Text", "template": "text"}, {"name": "_Typo"}]})")
                      .Get<Question>();
  EXPECT_EQ(PathOf(window._Left._Name), "Hud/_Left/_Face/_Name");
  EXPECT_EQ(PathOf(window._Right._Face), "Hud/Two/_Face");
  ASSERT_EQ(window._Slots.size(), 2u);
  EXPECT_EQ(window._Slots[1]->path(), "Hud/Bar/_Slots");
  EXPECT_FALSE(window._Text);
  EXPECT_EQ(rt::Resources::Load<rt::ObjectAsset>("made")->unmatchedNames(),
            (std::vector<std::string>{"Hud/_Text", "Hud/_Typo"}));
}

TEST_F(TemplatesTest, ChildObjectIsAssignedToMemberNamedInJson) {
  AddFile("panel.object.json", R"({"template": "button", "fills": "_Face", "children": [
    {"name": "Shadow", "fills": "_Name"}]})");
  // fills gives the member's name where the object is called something else. The root of panel
  // fills _Face and, by its name _Left in this file, also stands for the whole Player.
  auto& window = *Make(R"({"name": "Hud", "piece.Question": {}, "children": [{"name": "_Left", "template": "panel"},
    {"name": "Ok", "template": "button", "children": [
      {"name": "Label", "fills": "_Text"}, {"name": "Shadow", "fills": "_Typo"}]}]})")
                      .Get<Question>();
  EXPECT_EQ(PathOf(window._Left._Face), "Hud/_Left");
  EXPECT_EQ(PathOf(window._Left._Name), "Hud/_Left/Shadow");
  EXPECT_EQ(PathOf(window._Text), "Hud/Ok/Label");
  EXPECT_EQ(rt::Resources::Load<rt::ObjectAsset>("made")->unmatchedNames(), std::vector<std::string>{"Hud/Ok/Shadow"});
}

TEST_F(TemplatesTest, ObjectsOfInnerWindowAreNotAssignedToOuterOne) {
  // The dialog has its own Window, which takes its _Title, so the outer one gets nothing.
  auto& outer = *Make(R"({"piece.Window": {}, "children": [{"template": "dialog"}]})").Get<Window>();
  EXPECT_FALSE(outer._Title);
}

TEST_F(TemplatesTest, NamedObjectDoesNotReplaceMemberSetByTemplate) {
  AddFile("own.object.json", R"({"name": "Own", "piece.Question": {"_Text": "./Other"}, "children": [
    {"name": "_Text", "template": "text"}, {"name": "Other", "template": "text"}]})");
  auto& window = *Make(R"({"template": "own"})").Get<Question>();
  EXPECT_EQ(PathOf(window._Text), "Own/Other");
}

TEST_F(TemplatesTest, ChildObjectIsNotAssignedToOtherRootObjects) {
  AddFile("scenes.json", R"(["two"])");
  AddFile("two.scene.json", R"({"objects": [{"name": "A", "piece.Question": {}},
    {"name": "B", "piece.Question": {}, "piece.Button": {"_OnClick": ["Yes"]}, "children": [
      {"name": "_Text", "template": "text"}]}]})");
  rt::World::current().LoadScene("two");
  Step();
  auto windows = rt::World::current().All<Question>();
  ASSERT_EQ(windows.size(), 2u);
  // Root objects of a scene are kept apart: B's button reaches B's Question, and B's child _Text
  // isn't given to A.
  windows[1]->Get<Button>()->_OnClick.Invoke();
  EXPECT_EQ(windows[1]->heard, "yes ");
  EXPECT_FALSE(windows[0]->_Text);
  EXPECT_TRUE(windows[1]->_Text);
}

TEST_F(TemplatesTest, TemplateErrorLogsOneLineNamingItsPlace) {
  // One mistake must give one line that says where it is. In the case with click, the parameter
  // and the component key both set _OnClick. scale can't name a parameter because it is a key of
  // its own.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"piece.Label": {"_Color": "$silver"}})", "_Color: the theme has no $silver"},
      {R"({"piece.Label": {"_Color": "$ring"}})", "$ring names itself"},
      {R"({"piece.Label": {"_Sound": "$ring"}})", "$ring names itself"},
      {R"({"template": "button", "txt": "a"})", "txt: there is no such component, parameter or member"},
      {R"({"template": "button", "click": ["Fly"]})", "the target has no operation Fly"},
      {R"({"template": "button", "click": [], "piece.Button": {"_OnClick": []}})", "click._OnClick: it is set twice"},
      {R"({"template": "button", "children": [{"name": "*/Icon"}]})", "*/Icon: the template has no such object"},
      {R"({"template": "button", "children": [{"name": "Label/Icon"}]})", "the template has no such object"},
      {R"({"template": "dialog", "children": [{"name": "*/Label", "parameters": {}}]})", "parameters: there is no"},
      {R"({"piece.Label": {}, "parameters": {"a": ".:piece.Label._Txt"}})", "parameters.a: unknown member"},
      {R"({"parameters": {"a": ".:piece.Label._Text"}})", "there is no component for"},
      {R"({"parameters": {"scale": ".:active"}})", "this name is taken"},
      {R"({"inside": "./Rows"})", "inside: there is no object ./Rows"},
      {R"({"piece.Question": {"_Text": "*/A"}, "children": [{"name": "A"}, {"name": "A"}]})", "several objects"},
      {R"({"piece.Question": {}, "children": [{"name": "_Text"}, {"name": "_Text"}]})", "_Text: several objects"},
      {R"({"piece.Question": {}, "children": [{"name": "_Text"}]})", "_Text has no such component"},
      {R"({"piece.Question": {"_Left": "./A"}, "children": [{"name": "A"}]})", "nothing below ./A"},
  };
  for (auto [json, error] : cases) {
    log.Clear();
    AddFile("wrong.object.json", json);
    EXPECT_FALSE(rt::Resources::Load<rt::SceneObject>("wrong"));
    ASSERT_EQ(log.lines().size(), 1u) << json;
    EXPECT_TRUE(log.Has(error)) << error << " in " << log.lines()[0];
  }
}

TEST_F(TemplatesTest, UnusedAssetsAreUnloadedAfterLoading) {
  using rt::Resources;
  // Unused assets are dropped when loading is switched off again, so what load() fetches must be
  // referred to by then or be lost.
  auto arrive = [](auto load) {
    Resources::SetLoading(true);
    load();
    Resources::SetLoading(false);
  };
  auto load = [](const char* path) { return Resources::Load<rt::SceneObject>(path); };
  // Whether its file would be read anew.
  auto isGone = [&](const std::string& path) {
    // The file is replaced by one named New. If the asset is still held, its old name comes back;
    // otherwise the new file is read, so the check itself loads the asset again.
    AddFile(path + ".object.json", R"({"name": "New"})");
    return Resources::Load<rt::SceneObject>(path)->name() == "New";
  };
  for (const char* path : {"played", "whole", "component", "other"})
    AddFile(std::string(path) + ".object.json", R"({"template": "text", "name": "Old"})");
  AddFile("holder.object.json", R"({"piece.Question": {"_Slots": ["whole"], "_Left": {"_Name": "component"}}})");

  // played is loaded outside a loading phase and outlives the next one without any reference to
  // it.
  load("played");
  rt::SceneObject *dialog = nullptr, *holder = nullptr;
  arrive([&] {  // the dialog refers to its own parts, which doesn't count
    dialog = rt::World::current().Copy(*load("dialog"));
    // The holder refers to whole as an object and to component through its Label. Either kind of
    // reference must keep the asset.
    holder = rt::World::current().Copy(*load("holder"));
    load("other");
  });
  EXPECT_EQ(dialog->Get<Window>()->_Title->_Sound->length(), 3) << "of the theme, named in a template that has gone";
  for (const char* path : {"dialog", "other"}) EXPECT_TRUE(isGone(path)) << path;
  for (const char* path : {"played", "whole", "component"}) EXPECT_FALSE(isGone(path)) << path;

  AddFile("board.object.json", R"({"template": "text", "name": "Old", "piece.Board": {}})");
  piece::Ref<piece::Label> seen;
  arrive([&] {  // two members share the note
    auto* board = load("board")->Get<piece::Board>();
    seen = board->Get<piece::Label>();
    // seen refers to the label from outside, so the board must stay. The note refers to the same
    // label from inside and is reached through two members, which must not lead to the board being
    // dropped.
    board->_First = board->_Second = std::make_shared<piece::Note>();
    board->_First->_About = seen;
  });
  EXPECT_TRUE(seen);

  // With the holder gone, its references to whole and component are gone too, and after two more
  // loading phases none of the three assets is left.
  rt::World::current().DestroyImmediate(holder);
  Step();
  arrive([] {});
  arrive([] {});
  for (const char* path : {"played", "whole", "component"}) EXPECT_TRUE(isGone(path)) << path;
}

}  // namespace
}  // namespace piece
