/*
 * Checks the repairs made to a saved state, such as putting boxes back, resetting enemies and
 * regrowing trees. Most tests load an original location, write a state with changes to it, run one
 * repair and compare the resulting JSON or list. Objects missing from the state are as in the
 * original, and an empty entry means that its changes were taken back. Two tests go on to a live
 * location, to see what the repaired state does there or to repair the location itself.
 */
#include "game/location/location_repairs.h"

#include "game/location/interactable.h"
#include "game/location/object_makers.h"
#include "game/location/targets.h"
#include "kit/scripted_random.h"
#include "location_kit.h"

namespace location_test {
namespace {

class LocationRepairTest : public LocationTest {
 protected:
  // The state of these members, after the repair.
  std::string Repaired(auto repair, std::string members) {
    // The repair gets a fresh original and a parsed state, so the fixture's own location stays
    // untouched. Load has to come first, as it sets what Record reads.
    auto state = vald::FromJSON<LocationState>(Json("{" + members + "}"));
    repair(*Record(), *state);
    return vald::ToJSON(*state);
  }
};

TEST_F(LocationRepairTest, MovedBoxesReturnUnlessOnPressurePlate) {
  Load(
      "'box':{'t':{},'iid':'inter_transportable'},'weight':{'t':{},'iid':'inter_transportable'},"
      "'block':{'t':{},'iid':'inter_movable'},'loose':{'iid':'inter_transportable'},"
      "'keg':{'t':{},'iid':'inter_explosion'},"
      "'plate':{'iid':'inter_platform'},'zone':{'iid':'inter_trigger'}");
  const std::string moved = "{'t':{'p':{'x':9.0}}}";
  // Writes both the input and the expected state, so whatever isn't a parameter must come through
  // unchanged: 'weight' because it lies on the plate, 'loose' because the original gives it no
  // transform to return to, and the keg because of its kind.
  auto objects = [&](const std::string& box, const std::string& block, const std::string& boxInZone) {
    return "'deletedObjects':[],'objects':{'box':" + box + ",'block':" + block + ",'weight':" + moved +
           ",'loose':" + moved + ",'keg':" + moved +
           ",'plate':{'b':{<Interactable_Platform>,'triggerObjects':{'weight':'w'}}}"
           ",'zone':{'b':{<Interactable_Trigger>,'triggerObjects':{" +
           boxInZone + "'weight':'w'}}}}";
  };
  for (bool entered : {false, true}) {
    auto repair = [&](auto& initial, auto& state) { ResetTransportableObjects(initial, state, entered); };
    // The box goes back in both passes and is struck from the zone's visitors, or the zone would
    // still count it. The movable block goes back only when entered is true.
    EXPECT_EQ(Repaired(repair, objects(moved, moved, "'box':'b',")),
              Json("{" + objects("{}", entered ? "{}" : moved, "") + "}"));
  }
}

TEST_F(LocationRepairTest, OrbReturnsToItsPlaceAfterBossIsBeaten) {
  Load(
      "'Boss':{'iid':'enemy_boss'},'plate':{'iid':'inter_platform'},"
      "'gate1_sphere_restore_point':{'t':{'p':{'x':7}},'iid':'locobj_dummy'}");
  // The boss needn't be deleted: with his protection gone, a health share of 0.2 is enough, while
  // 0.5 isn't, nor is being inactive. An orb that has fallen to y -50 is fetched back, but one
  // held by a platform stays there.
  const std::pair<const char*, bool> cases[] = {
      {"", false},
      {"'objects':{'Boss':{'ia':true}}", false},
      {"'objects':{'Boss':{'be':{'eh':0.5,'eph':-1.0}}}", false},
      {"'objects':{'Boss':{'be':{'eh':0.2,'eph':-1.0}}}", true},
      {"'deletedObjects':['Boss']", true},
      {"'deletedObjects':['Boss'],'objects':{'gate1_sphere':{'t':{'p':{'y':-50}}}}", true},
      {"'deletedObjects':['Boss'],'objects':{'plate':{'b':{<Interactable_Platform>,'triggerObjects':{'gate1_sphere':'s'"
       "}}}}",
       false},
  };
  for (auto [members, comesBack] : cases) {
    // The place comes from the restore point at x 7. The match includes the closing braces, so an
    // old y of -50 would make it fail.
    std::string state = Repaired(FixGFStoneBossSphere, members);
    EXPECT_EQ(state.find(Json("'gate1_sphere':{'t':{'p':{'x':7.0}}}")) != std::string::npos, comesBack) << members;
  }
}

TEST_F(LocationRepairTest, RetryResetsBossAndRemovesHisHelpers) {
  Load(
      "'lord':{'t':{},'iid':'enemy_boss'},'rat':{'t':{},'iid':'enemy_rat'},'late':{'t':{},'iid':'enemy_boss','ia':"
      "true},'shrine':{'iid':'inter_heal'}");
  const std::string moved = "'t':{'p':{'x':9.0}}", hurt = "'be':{'eh':0.5,'eph':0.2}",
                    dead = "'be':{'eh':0.0,'eph':0.0}";
  // NewLoidMadeBy derives an ID from its maker's, so helpers can be traced in a chain: the lord
  // made 'called', which made 'hatched'. 'passerBy' descends from the rat and must survive the
  // lord's reset.
  const std::string called = NewLoidMadeBy("lord"), hatched = NewLoidMadeBy(called), passerBy = NewLoidMadeBy("rat");
  const std::string stranger = "'" + passerBy + "':{'iid':'enemy_rat','rt':true}";
  const std::string helpers =
      "'" + called + "':{'iid':'enemy_rat','rt':true},'" + hatched + "':{'iid':'hp_barrel','rt':true},";
  auto after = [&](const std::string& lord) {
    return Repaired([](auto& initial, auto& state) { ResetUnbeatenEnemies(initial, state, true, false); },
                    "'deletedObjects':[],'objects':{'shrine':{'b':{<Interactable_Heal>,'interacted':true}}," + lord +
                        "'rat':{" + moved + "}," + helpers + stranger + "}");
  };
  const std::string alone = after("'lord':{" + moved + "," + hurt + "},'late':{" + hurt + "},");
  EXPECT_EQ(alone, Json("{'deletedObjects':[],'objects':{'shrine':{},'lord':{},'late':{},'rat':{}," + stranger + "}}"));
  // With health and protection both 0 the lord counts as beaten, so neither he nor his helpers are
  // reset.
  const std::string beaten = after("'lord':{" + moved + "," + dead + "},");
  EXPECT_NE(beaten.find(called), std::string::npos) << "his men outlive him";
  EXPECT_NE(beaten.find("9.0"), std::string::npos) << "and he lies where he fell";
}

TEST_F(LocationRepairTest, ContinuedFightKeepsBossWounds) {
  Load("'lord':{'iid':'enemy_boss'},'rat':{'iid':'enemy_rat'},'shrine':{'iid':'inter_heal'}");
  auto state = vald::FromJSON<LocationState>(
      Json("{'objects':{'lord':{'t':{'p':{'x':9}},'be':{'eh':0.5}},'rat':{'be':{'eh':0.5}},"
           "'shrine':{'b':{<Interactable_Heal>,'interacted':true}}}}"));
  // The two flags are the reverse of those in the retry test. The boss returns to x 0 but keeps
  // his health share of 0.5, while the rat is whole again.
  ResetUnbeatenEnemies(*Record(), *state, false, true);
  location = Record();
  location->Init("level_test", state.get());
  EXPECT_EQ(location->GetObject("lord")->transform().position.x, 0);
  EXPECT_EQ(location->GetBehavior<Enemy>("lord")->_health(), 0.5f);
  EXPECT_EQ(location->GetBehavior<Enemy>("rat")->_health(), 1);
  EXPECT_TRUE(location->GetBehavior<Interactable>("shrine")->interacted()) << "what has healed him doesn't do so again";
}

// An eraser that was at the lectern when a hero fell must not count there for ever.
TEST_F(LocationRepairTest, TriggerZonesForgetCreaturesAndMissingObjects) {
  Load(
      "'rat':{'iid':'enemy_rat'},'box':{'iid':'inter_transportable'},'tree':{'iid':'hp_tree'},'zone':{'iid':'inter_"
      "trigger'}");
  auto zone = [](std::string visitors) {
    return "'deletedObjects':['tree'],'objects':{'zone':{'b':{<Interactable_Trigger>,'triggerObjects':{" + visitors +
           "}}},'coin':{'iid':'hp_barrel','rt':true},'late':{'iid':'enemy_rat','rt':true}}";
  };
  // The values 'r' and 'b' aren't item IDs, so a visitor's kind must be found through its loid, in
  // the original or, for 'late' and 'coin', among the objects added in play. 'tree' goes because
  // it is deleted, 'burnt' because it exists nowhere.
  EXPECT_EQ(
      Repaired(RemoveVisitorsFromTriggers, zone("'rat':'r','box':'b','late':'r','tree':'t','burnt':'b','coin':'c'")),
      Json("{" + zone("'box':'b','coin':'c'") + "}"));
}

TEST_F(LocationRepairTest, ConfiguredShareOfTreesAndRocksRegrows) {
  Load(
      "'tree':{'iid':'hp_tree'},'stone':{'iid':'hp_stone'},'coal':{'iid':'hp_coal'},'barrel':{'iid':'hp_barrel'},"
      "'oak':{'iid':'hp_tree','bhp':{'omr':true}},'rat':{'iid':'enemy_rat'}");
  auto stillDeleted = [&](float proportion) {
    LocationState state;
    // Only tree, stone and coal can regrow. The barrel is of another kind, the oak is marked
    // 'omr', 'gone' isn't in the original and the rat is a creature.
    state.deletedObjects = {"tree", "barrel", "stone", "oak", "gone", "coal", "rat"};
    RestoreDestroyedItems(*Record(), state, proportion);
    return state.deletedObjects;
  };
  kit::ScriptedRandom draws{kit::ScriptedRandom::Pick(1, 3)};
  // Of three candidates 0.15 makes 0.45, rounded up to one, and the draw picks index 1, the stone.
  // The last entry, 'rat', moves into its slot, hence the changed order.
  EXPECT_EQ(stillDeleted(0.15f), (Lines{"tree", "barrel", "rat", "oak", "gone", "coal"}));
  draws.ThenAlways(0);
  // Half of three is 1.5, rounded up to two: tree and coal. A share above 1 restores all three
  // candidates and no more.
  EXPECT_EQ(stillDeleted(0.5f), (Lines{"rat", "barrel", "stone", "oak", "gone"}));
  EXPECT_EQ(stillDeleted(2), (Lines{"rat", "barrel", "gone", "oak"}));
}

TEST_F(LocationRepairTest, CreaturesSavedDeadAreDeleted) {
  Load("'dead':{'iid':'enemy_boss'},'hurt':{'iid':'enemy_boss'},'tree':{'iid':'hp_tree'},'cage':{'iid':'inter_cage'}",
       "{'objects':{'dead':{'be':{'eh':0.0,'eph':0.0}},'hurt':{'be':{'eh':0.1,'eph':0.0}}}}");
  // This repair works on the live location, so its effect is read from the next save. A health
  // share of 0.1 is still alive, and objects without a saved state aren't taken for dead.
  RemoveDeadObjects(*location);
  EXPECT_EQ(location->GetState(Record().get())->deletedObjects, Lines{"dead"});
}

}  // namespace
}  // namespace location_test
