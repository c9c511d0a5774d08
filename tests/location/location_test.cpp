/*
 * Checks how a location creates its objects, and above all what its save holds. A save is the
 * difference between the live location and its original record, plus the objects added in play.
 * Tests therefore load a record with or without a state, change something through events or
 * behaviours, and compare the saved text exactly. Others load states that no longer fit their
 * record, or check that a removed object leaves nothing behind in zones, interactions or events.
 */
#include "data/plain_items.h"
#include "game/events/things.h"
#include "game/location/interaction_kinds.h"
#include "game/location/markers.h"
#include "game/location/state_machines.h"
#include "game/location/targets.h"
#include "game/location/triggers.h"
#include "location_kit.h"

namespace location_test {
namespace {

// Both members are written even when empty, and in this order, because the result is compared as
// text with what Saved returns.
std::string State(std::string objects, std::string deleted = "") {
  return Json("{'deletedObjects':[" + deleted + "],'objects':{" + objects + "}}");
}

TEST_F(LocationTest, ItemIdDeterminesObjectBehaviour) {
  const std::pair<const char*, int> kinds[] = {{"item_sc", 0},
                                               {"weapon_axe", 0},
                                               {"locobj_other", 0},
                                               {"hp_tree", 1},
                                               {"enemy_rat", 2},
                                               {"locobj_spawn", 3},
                                               {"hero_ann", 4},
                                               {"locobj_drop", 5},
                                               {"locobj_dummy", 6},
                                               {"pet_skeleton", 7},
                                               {"inter_slow", 100},
                                               {"inter_onetime", 101},
                                               {"inter_npc", 102},
                                               {"inter_torch", 103},
                                               {"inter_heal", 104},
                                               {"inter_transportable", 105},
                                               {"inter_bomb", 106},
                                               {"inter_movable", 107},
                                               {"inter_shop", 108},
                                               {"inter_statemachine", 109},
                                               {"inter_gate", 110},
                                               {"inter_door", 111},
                                               {"inter_switch", 112},
                                               {"inter_trigger", 113},
                                               {"inter_exit", 114},
                                               {"inter_treasure", 115},
                                               {"inter_healing_point", 116},
                                               {"inter_storage", 117},
                                               {"inter_locationDoor", 118},
                                               {"inter_tomb", 119},
                                               {"inter_platform", 120},
                                               {"inter_explosion", 121},
                                               {"inter_cage", 122},
                                               {"inter_train", 123}};
  // The item ID serves as loid too, so the lookups below can name an object by its item. The
  // prefix decides the kind, except that for 'inter_' items the type column does; inter_slow
  // leaves it blank and gets 100.
  for (auto [itemID, number] : kinds) {
    ILocationObject* object = location->AddRuntimeObject(Make(itemID), Transformation(), nullptr, itemID);
    ASSERT_TRUE(object) << itemID;
    EXPECT_EQ(int(object->behaviorType()), number) << itemID;
  }

  // A behaviour is also found under its base types: a bomb can be carried, and a cage can be hit
  // like a creature. A wrong type or an unknown loid gives an empty result without logging an
  // error.
  EXPECT_TRUE(location->GetBehavior<Interactable_Transportable>("inter_bomb"));
  EXPECT_TRUE(location->GetBehavior<ITarget>("inter_cage"));
  EXPECT_TRUE(location->GetBehavior<IActor>("hero_ann"));
  EXPECT_FALSE(location->GetBehavior<ITarget>("inter_door"));
  EXPECT_FALSE(location->GetBehavior<Behavior>("nothing"));
  EXPECT_TRUE(location->GetGameItem<rpg::gameitem::Enemy>("enemy_rat"));
  EXPECT_FALSE(location->GetGameItem<rpg::gameitem::Enemy>("hp_tree"));
  EXPECT_EQ(log.errors(), Lines{});
}

// Players' saves hold these.
TEST_F(LocationTest, SavedFormOfRecordsNeverChanges) {
  // Each record is an object added in play, marked 'rt', so it has to carry its own item ID.
  // Members at their default are left out: a coordinate of 0 is missing, while a rotation's w of
  // 0.0 is written. A changed name, order or default would therefore show up here.
  const std::string records[] = {
      "{'ia':true,'t':{'p':{'x':1.0,'y':2.0,'z':3.0},'r':{'y':1.0,'w':0.0}},'iid':'locobj_dummy','rt':true}",
      "{'iid':'hp_tree','bhp':{'d':'drop_gold','h':true,'omr':true},'rt':true}",
      "{'iid':'enemy_boss','be':{'eh':0.5,'eph':0.0},'rt':true}",
      "{'iid':'enemy_rat','be':{'d':'drop_key','eh':1.0,'eph':1.0},'rt':true}",
      "{'iid':'locobj_spawn','bs':{'st':'spawn_rats','s':true,'sl':'rat1','stt':1},'rt':true}",
      "{'iid':'pet_skeleton','b':{<Pet>,'h':true},'rt':true}",
      "{'iid':'locobj_drop','b':{<Drop>,'dgid':'item_sc'},'rt':true}",
      "{'iid':'locobj_drop','b':{<Drop>,'dgid':'item_sc','da':2,'spi':true,'for':'ann','by':'bob'},'rt':true}",
      "{'iid':'locobj_drop','b':{<Drop>,'dgi':{'$type':'rpg.gameitem.Weapon, "
      "thornquill','ii':'weapon_axe','iid':'a1','m_upgradeIndices':{}}},'rt':true}",
      "{'iid':'inter_slow','b':{<Interactable>,'interacted':true},'rt':true}",
      "{'iid':'inter_onetime','b':{<Interactable_OneTime>,'d':'drop_chest'},'rt':true}",
      "{'iid':'inter_heal','b':{<Interactable_Heal>,'interacted':true},'rt':true}",
      "{'iid':'inter_torch','b':{<Interactable_Torch>,'interacted':true},'rt':true}",
      "{'iid':'inter_healing_point','b':{<Interactable_HealingPoint>,'interacted':true},'rt':true}",
      "{'iid':'inter_npc','b':{<Interactable_NPC>,'available':true},'rt':true}",
      "{'iid':'inter_tomb','b':{<Interactable_Tomb>,'st':'spawn_ghost','esp':0.25,'sp':{'x':1.0}},'rt':true}",
      "{'iid':'inter_bomb','b':{<Interactable_Bomb>,'timeToExplode':1.5,'dropped':true,'exploded':true,'dropperID':'"
      "ann'},'rt':true}",
      "{'iid':'inter_explosion','b':{<Interactable_Explosion>},'rt':true}",
      "{'iid':'inter_explosion','b':{<Interactable_Explosion>,'exploded':true},'rt':true}",
      "{'iid':'inter_statemachine','b':{<Interactable_StateMachine>,'sms':'lit'},'rt':true}",
      "{'iid':'inter_gate','b':{<Interactable_Gate>,'sms':'closed','smis':true},'rt':true}",
      "{'iid':'inter_door','b':{<Interactable_Door>,'interacted':true,'sms':'open'},'rt':true}",
      "{'iid':'inter_switch','b':{<Interactable_Switch>,'sms':'2'},'rt':true}",
      "{'iid':'inter_cage','b':{<Interactable_Cage>,'sms':'broken'},'rt':true}",
      "{'iid':'inter_trigger','b':{<Interactable_Trigger>,'triggerObjects':{'rat1':'enemy_rat'}},'rt':true}",
      "{'iid':'inter_platform','b':{<Interactable_Platform>,'triggerObjects':{'box':'inter_movable'}},'rt':true}",
      "{'iid':'inter_treasure','b':{<Interactable_Treasure>,'interacted':true,'triggerObjects':{}},'rt':true}",
      "{'iid':'inter_exit','b':{<Interactable_Exit>,'triggerObjects':{},'lid':'level_camp','eid':'gate','lcf':true},'"
      "rt':true}",
      "{'iid':'inter_train','b':{<Interactable_Train>,'interacted':true,'dst':12.5,'gaw':true},'rt':true}",
  };
  for (const std::string& record : records) {
    // The original is empty, so the object can come only from the state, and saving it must give
    // back the same text.
    Load("", State("'it':" + record));
    EXPECT_EQ(Saved(), State("'it':" + record));
  }

  for (const char* unsaved : {"shop", "storage", "movable", "locationDoor", "transportable"}) {
    Load(fmt::format("'it':{{'iid':'inter_{}'}}", unsaved));
    // Using these kinds changes nothing worth saving, so the object doesn't appear in the state at
    // all, not even as an empty entry.
    location->GetBehavior<Interactable>("it")->Interact("ann");
    EXPECT_EQ(Saved(), State("")) << unsaved;
  }

  // The null among the start positions must survive, as it keeps the next one at index 1.
  std::string record = Json(
      "{'objects':{'well':{'t':{'p':{'x':4.0}},'iid':'inter_torch'}},'startPosition':{'p':{'z':1.0}},"
      "'startPositions':[null,{'p':{'z':2.0}}],'deathOnFall':true}");
  EXPECT_EQ(vald::ToJSON(*vald::FromJSON<Location>(record)), record);
  EXPECT_EQ(vald::FromJSON<LocationInfo>(Json("{'secretCount':3}"))->secretCount, 3);
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(LocationTest, SaveHoldsOnlyChangesToOriginalLocation) {
  // The door has its initial state in the record, so only leaving that state makes a difference to
  // save.
  const std::string objects =
      "'rat':{'t':{'p':{'x':5}},'iid':'enemy_rat'},'boss':{'t':{},'iid':'enemy_boss'},"
      "'door':{'t':{},'iid':'inter_door','b':{<Interactable_Door>,'sms':'closed','smis':true}}";
  // Each move also turns the rat, so the first case shows that a turn with a small change of
  // height isn't saved.
  auto move = [&](Position to) { location->SetObjectState_Transform("rat", to, {0, 1, 0, 0}); };
  // The boss has 200 protection, which takes the 10 damage first: 190 of 200 is 0.95, and his
  // health stays at 1.0. The rat's wounds aren't saved at all.
  auto hurt = [&](const char* loid) { location->GetBehavior<ITarget>(loid)->OnDamage(10, DamageType::Hit); };
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] {
         // A height difference of 0.2 is ignored.
         move({5, 0.2f, 0});
       },
       ""},
      {[&] {
         // At 0.5 the difference counts, and then the whole transform is saved, including the
         // rotation.
         move({5, 0.5f, 0});
       },
       "'rat':{'t':{'p':{'x':5.0,'y':0.5},'r':{'y':1.0,'w':0.0}}}"},
      {[&] {
         // Sideways there is far less tolerance than in height: 0.02 is already saved.
         move({5, 0, 0.02f});
       },
       "'rat':{'t':{'p':{'x':5.0,'z':0.02},'r':{'y':1.0,'w':0.0}}}"},
      {[&] { location->SetObjectState_Active("rat", false); }, "'rat':{'ia':true}"},
      {[&] { hurt("rat"); }, ""},
      {[&] { hurt("boss"); }, "'boss':{'be':{'eh':1.0,'eph':0.95}}"},
      {[&] { location->GetBehavior<Interactable>("door")->Interact("ann"); },
       "'door':{'b':{<Interactable_Door>,'interacted':true,'sms':'open'}}"},
      {[&] { Add<Hero>("hero_ann"); }, ""},
      {[&] { location->AddRuntimeObject(Make("weapon_axe"), Transformation()); }, ""},
      {[&] { Add<HP>("hp_tree"); }, "'it':{'t':{'p':{'x':1.0,'z':2.0}},'iid':'hp_tree','rt':true}"},
  };
  // Loading anew keeps the cases apart. The second save shows that a state read back yields the
  // same differences, so repeated saving neither loses nor adds anything.
  for (auto& [change, saved] : cases) {
    Load(objects);
    change();
    EXPECT_EQ(Saved(), State(saved));
    Reload();
    EXPECT_EQ(Saved(), State(saved)) << "after loading it";
  }
  // Without an original there is nothing to compare with, so no state is given.
  EXPECT_FALSE(location->GetState(nullptr));
}

// Its record lacks them while its plan has a mistake, or without their items while a table has one.
TEST_F(LocationTest, SaveKeepsChangesOfObjectsMissingInLocation) {
  const std::string changes = State(
      "'door':{'b':{<Interactable_Door>,'interacted':true,'sms':'open'}},'boss':{'be':{'eh':1.0,'eph':0.95}},"
      "'rat':{'ia':true}");
  // First the objects are missing altogether, then door and boss are there with item IDs that no
  // table knows. Either way their changes have to pass through the save unaltered.
  for (const char* record : {"", "'door':{'t':{},'iid':'inter_dor'},'boss':{'t':{},'iid':'enemy_bos'}"}) {
    Load(record, changes);
    EXPECT_EQ(Saved(), changes);
  }
  // Saved() is evaluated before Load replaces the location, so this state comes from the last
  // faulty record. With the record mended, the kept changes apply again.
  Load("'door':{'t':{},'iid':'inter_door'},'boss':{'t':{},'iid':'enemy_boss'},'rat':{'t':{},'iid':'enemy_rat'}",
       Saved());
  EXPECT_EQ(location->GetBehavior<Interactable_Door>("door")->state(), "open");
  EXPECT_EQ(Saved(), changes);
}

TEST_F(LocationTest, SaveOmitsHeroesWhoStandInTriggers) {
  Load("'zone':{'iid':'inter_trigger'},'plate':{'iid':'inter_platform'}");
  TQEvents::SendM2A_OnTriggerEnter("zone", {"ann", "hero_ann"});
  TQEvents::SendM2A_OnTriggerEnter("plate", {"ann", "hero_ann"});
  TQEvents::SendM2A_OnTriggerEnter("plate", {"box", "inter_movable"});
  // The visitors are entered only once the events are delivered, so this must precede the save.
  Sent();

  // Without Ann the zone has no visitors and so no difference to save, while the plate still holds
  // the box.
  EXPECT_EQ(Saved(Lines{"ann"}),
            State("'plate':{'b':{<Interactable_Platform>,'triggerObjects':{'box':'inter_movable'}}}"));
  // She is left out of the saved state only; the live triggers must go on counting her.
  EXPECT_TRUE(location->GetBehavior<Interactable_Trigger>("zone")->InTrigger("ann"));
  EXPECT_TRUE(location->GetBehavior<Interactable_Trigger>("plate")->InTrigger("ann"));
}

TEST_F(LocationTest, RemovedOrHiddenCreatureLeavesZonesAndInteractions) {
  auto& zone = Add<Interactable_Trigger>("inter_trigger", "zone");
  auto& lever = Add<Interactable>("inter_slow", "lever");
  // The first pass deletes the rat, which frees its loid for the new rat of the second pass. That
  // one is merely made inactive, and this must have the same effect.
  for (bool hidden : {false, true}) {
    Add<Enemy>("enemy_rat", "rat");
    TQEvents::SendM2A_OnTriggerEnter("zone", {"rat", "enemy_rat"});
    Sent();
    // inter_slow takes 2 seconds and no time passes here, so the interaction can end only through
    // the rat's removal.
    lever.Interact("rat");
    if (hidden) location->SetObjectState_Active("rat", false);
    else location->DeleteObject("rat");
    EXPECT_FALSE(zone.InTrigger("rat") || lever.onInteraction()) << hidden;
  }
}

TEST_F(LocationTest, OutdatedSaveAppliesOnlyMatchingParts) {
  Load("'door':{'iid':'inter_door'},'tree':{'iid':'hp_tree'},'blank':null",
       State("'door':{'ia':true,'b':{<Interactable_Gate>,'sms':'open'}},'lost':{'ia':true},'nothing':null,"
             "'ghost':{'iid':'enemy_unknown','be':{},'rt':true},'liar':{'iid':'hp_tree','b':{<Hero>},'rt':true},"
             "'odd':{'iid':'hp_tree','b':{<Interactable_Train>},'rt':true}",
             "'tree','long_gone'"));
  // An update must also cope with what such a state leaves behind.
  location->Update(1);

  // The parts of an entry are judged separately: the door takes over 'ia', but not the state of a
  // gate, which isn't its class.
  EXPECT_FALSE(location->GetObject("door")->active());
  EXPECT_EQ(location->GetBehavior<Interactable_Door>("door")->state(), "");
  // A changed object that is neither in the original nor marked 'rt' isn't created, and neither is
  // one whose item is unknown.
  for (const char* loid : {"tree", "blank", "lost", "nothing", "ghost"}) EXPECT_FALSE(location->Exist(loid)) << loid;
  // The item decides the behaviour, so a tree saved with a foreign one still becomes a tree.
  for (const char* loid : {"liar", "odd"}) EXPECT_EQ(location->GetObject(loid)->behaviorType(), BehaviorType::HP);
  // An ID stays in the deleted list even if the original has no such object.
  EXPECT_EQ(location->GetState(Record().get())->deletedObjects, (Lines{"tree", "long_gone"}));
}

TEST_F(LocationTest, TooManyDropsRemoveGuestsItemsFirst) {
  std::string drops;
  for (int i = 0; i < 1400; ++i)
    drops += fmt::format("{}'{}':{{'iid':'locobj_drop','b':{{<Drop>,'dgid':'item_sc'{}}},'rt':true}}", i ? "," : "", i,
                         i % 4 ? "" : ",'guest':'bob'");
  auto state = vald::FromJSON<LocationState>(State(drops));
  EXPECT_EQ(state->objects.size(), 1200u);
  for (int i = 0; i < 1400; ++i) EXPECT_EQ(state->objects.contains(std::to_string(i)), i % 4 > 0) << i;
}

TEST_F(LocationTest, SaveLimitsNumberOfPiledUpObjects) {
  // All objects share one item and one place. Exactly 20 survive the save in full, and of 200 only
  // 20 come back.
  for (auto [piledUp, saved] : {std::pair(20, 20), std::pair(200, 20)}) {
    Load("");
    for (int i = 0; i < piledUp; ++i)
      location->AddRuntimeObject(Make("inter_transportable"), Transformation(), nullptr, std::to_string(i));
    Reload();
    EXPECT_EQ(std::ssize(location->GetAllLocationObjects()), saved);
  }
}

TEST_F(LocationTest, AddedObjectsGetTheirIdsAndParameters) {
  auto add = [&](const char* itemID, const char* loid) {
    return location->AddRuntimeObject(Make(itemID), Transformation(), nullptr, loid);
  };
  // Without a given loid a tree gets a generated one of 20 characters, whereas the weapon below
  // uses its own instance ID.
  EXPECT_EQ(add("hp_tree", "")->loid().size(), 20u);
  auto axe = Make("weapon_axe");
  EXPECT_EQ(location->AddRuntimeObject(axe, Transformation())->loid(), axe->instanceID());
  EXPECT_FALSE(add("", "a"));

  ILocationObject* first = add("hp_tree", "a");
  // Adding the same item under the same loid again is harmless: it returns the existing object and
  // logs nothing. A different item under that loid is refused with an error, and the first object
  // remains.
  EXPECT_EQ(add("hp_tree", "a"), first);
  EXPECT_EQ(log.errors(), Lines{});
  EXPECT_FALSE(add("hp_stone", "a"));
  EXPECT_TRUE(
      log.Has("Location level_test:already contains loid=a with different object hp_tree. new object hp_stone"));

  LocationObjectParams params;
  // The parameters have to reach the new behaviour's own members. The initial state is both
  // entered and remembered as initial, hence the last true.
  params.param = {{"drop", "drop_key"}, {"hidden", true}, {"initialState", "closed"}};
  auto& gate = Add<Interactable_Gate>("inter_gate", "gate", &params);
  EXPECT_EQ(std::tuple(gate.drop, gate.hidden, gate.state(), gate.inInitialState()),
            std::tuple("drop_key", true, "closed", true));
}

TEST_F(LocationTest, DeletionIsSavedOnlyForObjectsOfOriginalLocation) {
  Load("'lever':{'iid':'inter_slow'},'zone':{'iid':'inter_exit'}");
  // A Ref turns empty when its object is deleted, so it can be tested after the loop.
  rt::Ref<Interactable> lever = location->GetBehavior<Interactable>("lever");
  lever->Interact("ann");
  Add<HP>("hp_tree");
  // Takes the events of the interaction out of the way, so that the counts below start from
  // nothing.
  Sent();

  // Deletes objects while walking over them, which ForEach has to tolerate.
  location->ForEach([&](ILocationObject& object) { location->DeleteObject(object.loid()); });
  EXPECT_FALSE(lever);
  TQEvents::SendM2A_OnTriggerEnter("zone", {"ann", "hero_ann"});
  // The one event is the message to the zone itself. A second would come from the deleted exit.
  EXPECT_EQ(Sent().size(), 1u) << "the exit has answered";
  // Five seconds exceed the lever's duration of 2, so an interaction still running would end now
  // and send something.
  location->Update(5);
  EXPECT_EQ(Sent(), Lines{});

  location->DeleteObject("lever");
  EXPECT_TRUE(log.Has("Location level_test:location does not contain object with loid lever"));
  // The tree was added in play and simply vanishes; only the original objects must be remembered
  // as deleted, or they would return on loading.
  EXPECT_EQ(Saved(), State("", "'lever','zone'"));

  // A new object under a deleted loid lifts the deletion, or the ID would count as present and
  // deleted at once.
  Add<HP>("hp_tree", "lever");
  EXPECT_FALSE(location->IsDeleted("lever"));
}

}  // namespace
}  // namespace location_test
