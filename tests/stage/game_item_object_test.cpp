/*
 * Tests how scene objects bind to entries of the location model by their loid, and how state then
 * flows both ways. Most tests add an entry with AddToModel, create a Probe and join the two with
 * InitGameItemObject, which also registers the probe for GetByLOID. After that, TQEvents messages
 * change the scene object on the next step, and a watcher component writes scene movement back to
 * the model. The last test covers the parameters that a scene object hands to a location object.
 */
#include "game/events/things.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/rect.h"
#include "stage/game_item_components.h"
#include "stage_kit.h"

namespace stage_test {

using GameItemObjectTest = StageTest;

TEST_F(GameItemObjectTest, PlacedObjectGetsPositionAndItemFromLocation) {
  AddToModel("hp_tree", "oak");
  // Changes the model before the scene object is bound, so the pose has to be picked up during
  // initialization.
  location().SetObjectState_Transform("oak", {Vec3{3, 0, 4}, rt::Quat::Look({1, 0, 0})});
  Probe& oak = Unbound(R"("rpg.SceneUID": {"m_sceneUID": "oak"})");
  EXPECT_FALSE(GameItemObject::GetByLOID("oak"));

  oak.InitGameItemObject(nullptr, oak.loid());
  EXPECT_EQ(oak.transform().position(), (Vec3{3, 0, 4}));
  EXPECT_EQ(oak.transform().forward(), (Vec3{1, 0, 0}));
  EXPECT_EQ(oak.gameItem()->itemID(), "hp_tree");
  EXPECT_EQ(oak.inits, 1);
  EXPECT_EQ(GameItemObject::GetByLOID<Probe>("oak"), &oak);
  // The lookup is typed: a registered object that has no such component gives null.
  EXPECT_FALSE(GameItemObject::GetByLOID<rt::Rect>("oak"));
}

TEST_F(GameItemObjectTest, GameItemCreatesSceneObjectFromItsTemplate) {
  rt::Resources::AddFile("Enemies/enemy_stump.object.json", R"({"Probe": {}})");
  AddToModel("enemy_stump", "stump");
  auto& item = *location().GetObject("stump")->gameItem();

  // The last argument decides whether the new object is initialized at once. With false it only
  // carries its loid.
  auto* waiting = item.InstantiateGIObject<GameItemObject>("stump", nullptr, false);
  EXPECT_EQ(waiting->loid(), "stump");
  EXPECT_FALSE(waiting->initialized());
  EXPECT_TRUE(item.InstantiateGIObject<GameItemObject>("stump", nullptr, true)->sceneTarget());
}

TEST_F(GameItemObjectTest, LocationObjectIdCanBeSetOnlyOnce) {
  AddToModel("enemy_wolf", "wolf");
  AddToModel("enemy_wolf", "other");
  Probe& wolf = Unbound();
  EXPECT_EQ(wolf.loid(), "") << "it has no SceneUID";
  wolf.SetLOID("wolf");
  // Even the same id is refused the second time, with an error.
  wolf.SetLOID("wolf");
  // Before initialization only the id already set is accepted; "other" leaves the probe unbound,
  // and the next call with "wolf" succeeds.
  wolf.InitGameItemObject(nullptr, "other");
  EXPECT_FALSE(wolf.initialized());
  wolf.InitGameItemObject(nullptr, "wolf");
  wolf.InitGameItemObject(nullptr, "other");
  wolf.SetLOID("other");

  // Takes the errors out of the log as well, since the fixture's destructor fails the test if any
  // are left.
  EXPECT_EQ(TakeErrors(log),
            (Lines{"GameItemObject.SetLOID: null already has loid wolf. new loid=wolf",
                   "GameItemObject.InitGameItemObject: already has loid wolf. new loid=other",
                   "GameItemObject.InitGameItemObject: game item objectrpg.gameitem.Enemy already initialized",
                   "GameItemObject.SetLOID: game item objectrpg.gameitem.Enemy already initialized"}));
  EXPECT_EQ(wolf.loid(), "wolf");
  EXPECT_EQ(wolf.inits, 1);
  EXPECT_FALSE(GameItemObject::GetByLOID("other"));
}

TEST_F(GameItemObjectTest, SceneObjectCanBindToLocationObjectAddedLater) {
  Probe& early = Unbound();
  // The model has no "crate" yet. The probe can already be found by the id but is not initialized,
  // and the same call completes the binding once the entry exists.
  early.InitGameItemObject(nullptr, "crate");
  early.UpdatePosition();
  EXPECT_EQ(early.inits, 0);
  EXPECT_EQ(GameItemObject::GetByLOID("crate"), &early);

  AddToModel("hp_crate", "crate");
  early.InitGameItemObject(nullptr, "crate");
  EXPECT_EQ(early.inits, 1);
}

TEST_F(GameItemObjectTest, ObjectIsFoundAfterEarlierOneWithSameIdIsDestroyed) {
  Probe& first = Place("hp_tree", "oak");
  Probe& stone = Place("hp_stone", "stone");
  Probe& second = Unbound();
  // Takes over the id while first still exists, so destroying first must not remove the newer
  // registration.
  second.InitGameItemObject(nullptr, "oak");
  rt::World::current().DestroyImmediate(&first.object());

  std::vector<GameItemObject*> all;
  GameItemObject::EnumAllGIOs([&](GameItemObject& gio) { all.push_back(&gio); });
  // The stage has game item objects of its own, so only the probes are compared.
  std::erase_if(all, [](GameItemObject* gio) { return !dynamic_cast<Probe*>(gio); });
  EXPECT_EQ(all, (std::vector<GameItemObject*>{&second, &stone}));

  rt::World::current().DestroyImmediate(&second.object());
  EXPECT_FALSE(GameItemObject::GetByLOID("oak"));
  // Empties the registry while stone itself still exists in the scene.
  GameItemObject::Clear();
  EXPECT_FALSE(GameItemObject::GetByLOID("stone"));
}

TEST_F(GameItemObjectTest, InactiveObjectStartsOnFirstActivation) {
  AddToModel("inter_chest", "chest");
  // Initialization applies this state: the object is switched off and its own start is put off
  // until the first activation.
  location().SetObjectState_Active("chest", false);
  Probe& chest = Unbound();
  chest.InitGameItemObject(nullptr, "chest");
  Probe& bystander = Place("hp_tree", "oak");
  EXPECT_FALSE(chest.object().activeSelf());
  EXPECT_EQ(chest.inits, 0);

  // The start happens in the first round and is not repeated. The last round shows that an
  // inactive object still gets the message that wakes it.
  for (bool active : {true, false, true}) {
    TQEvents::SendM2A_Activate("chest", active);
    Step();
    EXPECT_EQ(chest.object().activeSelf(), active);
    EXPECT_EQ(chest.inits, 1);
  }
  EXPECT_EQ(chest.events, 3);
  EXPECT_EQ(bystander.events, 0);
}

TEST_F(GameItemObjectTest, PositionSyncsBetweenSceneAndLocationModel) {
  Probe& crate = Place("hp_crate", "crate", {}, R"("rpg.gameobject.GameItemObjectTransformWatcher": {})");
  auto stored = [] { return location().GetObject("crate")->transform().position.asVector(); };
  // Moves about 0.017 in all, too little to be stored; the 0.02 further down is enough.
  crate.transform().SetPosition({0.01f, -0.01f, 0.01f});
  Step();
  EXPECT_EQ(stored(), Vec3());
  crate.transform().SetPosition({0, 0, -0.02f});
  Step();
  EXPECT_EQ(stored(), (Vec3{0, 0, -0.02f}));

  // A message without a transform is ignored, and the one after it still applies.
  TQEvents::SendM2A_Transform("crate", nullptr);
  TQEvents::SendM2A_Transform("crate", std::make_shared<game::Transformation>(game::Position(5, 0, 6)));
  Step();
  EXPECT_EQ(crate.transform().position(), (Vec3{5, 0, 6}));
}

TEST_F(GameItemObjectTest, SignMovesAndDisappearsWithItsObject) {
  Probe& chest = Place("inter_chest", "chest", {1, 0, 0}, R"("children": [{"name": "Top", "position": [0, 2, 0]}])");
  rt::Ref<rt::SceneObject> sign = &Spawn(R"("Rect": {}, "Canvas": {"_Order": 2})");
  chest.SetUI(sign->Get<rt::Rect>());
  // The 3 is added to the canvas's own order of 2, giving 5. The sign also moves under a shared
  // canvas for signs.
  chest.InitWorldUI(sign->Get<rt::Rect>(), 3);
  chest.uiPoint = &chest.transform().child(0);
  Step();
  ASSERT_TRUE(sign->parent());
  EXPECT_EQ(sign->parent()->Get<rt::Canvas>()->_Kind, rt::Canvas::Kind::Signs);
  EXPECT_EQ(sign->Get<rt::Canvas>()->_Order, 5);

  // The sign shows only when the object is active and ShowUI(true) was called. A request made
  // while the object is off is remembered until it comes back.
  auto shownWhen = [&](bool active) {
    TQEvents::SendM2A_Activate("chest", active);
    Step();
    return sign->activeSelf();
  };
  EXPECT_FALSE(shownWhen(false));
  EXPECT_FALSE(shownWhen(true)) << "nobody has asked for it";
  EXPECT_FALSE(shownWhen(false));
  chest.ShowUI(true);
  EXPECT_FALSE(sign->activeSelf()) << "its object is off";
  EXPECT_TRUE(shownWhen(true));
  EXPECT_EQ(sign->transform().position(), (Vec3{1, 2, 0}));

  chest.transform().SetPosition({4, 0, 0});
  // Carries the sign along to the child point: the chest at (4, 0, 0) plus (0, 2, 0).
  chest.UpdatePosition();
  EXPECT_EQ(sign->transform().position(), (Vec3{4, 2, 0}));

  // The sign hangs under another parent by now, so it does not go with the chest's children but
  // must still be destroyed.
  rt::Destroy(&chest.object());
  Step(2);
  EXPECT_FALSE(sign);
}

using LocationParamsTest = kit::PeerTest;

TEST_F(LocationParamsTest, TextParameterWithoutValueIsIgnored) {
  // Drop and ItemDrop both fill "drop", and the later one wins. Hidden and LocationComplete become
  // true by being listed at all, even with the value "false", while a text type such as Location
  // needs a value.
  rt::SceneObject& source = Spawn(R"("rpg.gameobject.GameItemLocationParams": {"_Params": [
    {"_Type": "Drop", "_Value": "drop_a"}, {"_Type": "ItemDrop", "_Value": "drop_b"}, {"_Type": "Location"},
    {"_Type": "Enter", "_Value": "north"}, {"_Type": "DropContainer", "_Value": "box"}, {"_Type": "Hidden"},
    {"_Type": "LocationComplete", "_Value": "false"}]})");
  location::LocationObjectParams params;
  // An object without the component adds no parameters.
  GameItemLocationParams::ApplyGameInstanceParams(&Spawn(""), &params);
  EXPECT_EQ(params.paramCount(), 0);

  GameItemLocationParams::ApplyGameInstanceParams(&source, &params);
  EXPECT_EQ(params.Get<std::string>("drop"), "drop_b");
  EXPECT_EQ(params.Get<std::string>("enter"), "north");
  EXPECT_EQ(params.Get<std::string>("dropContainer"), "box");
  EXPECT_TRUE(params.Get<bool>("hidden") && params.Get<bool>("locationComplete"));
  EXPECT_FALSE(params.Has("location"));
}

}  // namespace stage_test
