// What a press is for: the table of docs/house.md, row by row. The prompt says the same.
#include "hero_kit.h"
#include "shell/settings.h"
#include "world/interaction/hero_interaction_object.h"

namespace hero_test {

struct Around {
  const char *loid, *itemID;
  Vec3 place;  // from the hero
};

class Presses;
struct Row {
  const char* name;
  std::vector<Around> around;
  Vec3 looks;
  std::string isFor;  // its loid; none: the air
  void (*before)(Presses&, Player&) = nullptr;
};
void PrintTo(const Row& row, std::ostream* out) {
  *out << row.name;
}

constexpr Vec3 kNorth = rt::kForward, kSouth = rt::kForward * -1, kEast = rt::kRight, kWest = rt::kRight * -1;
constexpr const char *kFoe = "enemy_toll_keeper", *kKeg = "inter_powder_keg", *kChest = "inter_chest",
                     *kBrazier = "inter_hearth", *kCrate = "hp_crate", *kPerson = "inter_odo";

class Presses : public HeroTest, public testing::WithParamInterface<Row> {
 public:
  using HeroTest::HeroOf;
  using HeroTest::Hit;
  using HeroTest::machine;
  using HeroTest::Where;

  void Look(Player& player, Vec3 way) {
    HeroOf(player).parts().body.forwardDirection = way;
    Wait(0.3f);  // until somebody can have seen what that offers
  }
  // What one press has struck, used or lifted.
  std::string Press(Player& player) {
    const std::size_t since = machine().eventCount();
    player.Tap(ControlType::Action);
    Wait(1);
    for (const Around& one : GetParam().around) {
      const std::string loid = one.loid;
      if (machine().Heard(TQEventType::S2S_Damaged, loid, since) || App::game()->IsInHand(loid) ||
          machine().Heard(TQEventType::M2A_OnInteraction, loid, since))
        return loid;
    }
    return "";
  }
  void Daze(std::string_view loid) {
    GameItemObject::GetByLOID(loid)->object().Find("Reel")->SetActive(true);
    Wait(0.3f);  // until somebody can have seen it
  }
  static void Win(Presses& test, Player& player) {
    test.Look(player, kSouth);
    EXPECT_EQ(test.Press(player), "foe");
    TQEvents::SendA2A_Die("foe", DamageType::Hit);
    test.Frames(3);
    test.Look(player, kNorth);
  }
  void Put(std::string_view loid, Vec3 place) {
    TQEvents::SendM2A_Transform(loid, game::Transformation(place, {}));
    Wait(0.2f);
  }
};

const Row kRows[] = {
    {"WhoHasTurnedToAFoeStrikesThatOne",
     {{"behind", kFoe, kSouth * 1.35f}, {"ahead", kFoe, kNorth * 2.1f}},
     kNorth,
     "ahead",
     [](Presses& test, Player& player) {
       test.Look(player, kSouth);
       EXPECT_EQ(test.Press(player), "behind");
       player.Run({0, 1}, 0.15f);
     }},
    {"WhoTurnsWhileHePressesHasTurned",
     {{"behind", kFoe, kSouth * 1.35f}, {"ahead", kFoe, kNorth * 1.35f}},
     kNorth,
     "behind",
     [](Presses&, Player& player) {
       player.Steer({0, -1});
     }},
    {"AlsoDuringABlow",
     {{"behind", kFoe, kSouth * 1.35f}, {"ahead", kFoe, kNorth * 1.35f}},
     kNorth,
     "behind",
     [](Presses& test, Player& player) {
       player.Tap(ControlType::Action);
       player.Steer({0, -1});
       test.Frames();
     }},
    {"WhoHasNotTurnedGoesOnWithTheLast",
     {{"last", kFoe, kNorth * 1.35f + kEast * 0.3f}, {"other", kFoe, kWest * 3}},
     kNorth,
     "last",
     [](Presses& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       test.Put("other", test.Where("last") - kNorth * 0.2f);
     }},
    {"AlsoWhenThatHasLeftAKegBeforeHim",
     {{"last", kFoe, kNorth * 1.35f}, {"keg", kKeg, kWest * 4}},
     kNorth,
     "last",
     [](Presses& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       test.Put("last", player.position() + kEast * 1.3f);
       test.Put("keg", player.position() + kNorth);
     }},
    {"WhoHasSteppedBackGoesOnWithTheLast",
     {{"last", kFoe, kNorth * 1.35f}},
     kNorth,
     "last",
     [](Presses& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       player.Run({0, -1}, 0.45f);
     }},
    {"AlsoWithAnotherAtHisHeels",
     {{"last", kFoe, kNorth * 1.35f}, {"other", kFoe, kSouth * 4}},
     kNorth,
     "last",
     [](Presses& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       test.Put("last", player.position() + kNorth * 2.9f);
       test.Put("other", player.position() + kSouth * 1.35f);
     }},
    {"WhoIsOnHisWayToOneGoesOn",
     {{"far", kFoe, kNorth * 4.5f}},
     kNorth,
     "far",
     [](Presses& test, Player& player) {
       test.HeroOf(player).AttakTarget(GameItemObject::GetByLOID("far")->sceneTarget());
       test.Frames(3);
     }},
    {"OfTwoInLineTheNearerIsStruck",
     {{"near", kFoe, kNorth * 1.35f + kEast * 0.2f}, {"far", kFoe, kNorth * 2.2f}},
     kNorth,
     "near"},
    {"WhoReelsComesFirstAlsoForWhoIsBusyWithANearerOne",
     {{"near", kFoe, kNorth * 1.35f + kWest * 0.5f}, {"dazed", kFoe, kNorth * 1.6f + kEast}},
     kNorth,
     "dazed",
     [](Presses& test, Player& player) {
       EXPECT_EQ(test.Press(player), "near");
       test.Daze("dazed");
     }},
    {"AndFromSomeStepsOff",
     {{"dazed", kFoe, kNorth * 2.6f}, {"keg", kKeg, kEast}},
     kNorth,
     "dazed",
     [](Presses& test, Player&) { test.Daze("dazed"); }},
    {"AKegOnTheWayKeepsNobodyFromHisFoe",
     {{"far", kFoe, kNorth * 4.5f}, {"keg", kKeg, kNorth + kEast * 0.3f}},
     kNorth,
     "far",
     [](Presses& test, Player& player) {
       test.HeroOf(player).AttakTarget(GameItemObject::GetByLOID("far")->sceneTarget());
       test.Frames(2);
     }},
    {"ATowerThatStandsInTheWayIsTakenDown", {{"tower", "hp_defense_cannon", kNorth * 1.35f}}, kNorth, "tower"},
    {"ButNotByWhoLooksElsewhere", {{"tower", "hp_defense_cannon", kNorth * 1.35f}}, kSouth, ""},
    {"NorWithAChestBesideIt",
     {{"tower", "hp_defense_cannon", kNorth * 1.35f}, {"chest", kChest, kSouth * 1.2f}},
     kNorth,
     "chest"},
    {"NorWhileItShootsForHim",
     {{"foe", kFoe, kSouth * 1.35f}, {"tower", "hp_defense_cannon", kNorth * 1.35f}},
     kNorth,
     "foe"},
    {"BesideAFoeAKegIsTakenByWhoLooksAtIt", {{"foe", kFoe, kSouth * 1.35f}, {"keg", kKeg, kNorth}}, kNorth, "keg"},
    {"AndNotByWhoDoesNot", {{"foe", kFoe, kSouth * 1.35f}, {"keg", kKeg, kEast * 0.75f}}, kNorth, "foe"},
    {"NorByWhoLooksAtTheFoe",
     {{"foe", kFoe, kNorth * 1.35f}, {"brazier", kBrazier, kNorth * 0.4f + kEast * 0.9f}},
     kNorth,
     "foe"},
    {"WhatHeHasPutDownBesideAFoeStaysThere",
     {{"foe", kFoe, kNorth * 1.3f + kWest * 1.3f}, {"keg", kKeg, kNorth}},
     kNorth,
     "foe",
     [](Presses& test, Player& player) {
       EXPECT_EQ(test.Press(player), "keg");
       player.Tap(ControlType::Action);
       test.Wait(0.4f);
     }},
    {"BesideAFoeNobodyTalks", {{"foe", kFoe, kSouth * 1.35f}, {"person", kPerson, kNorth}}, kNorth, "foe"},
    {"NorRightAfterAFight", {{"foe", kFoe, kSouth * 1.35f}, {"person", kPerson, kNorth}}, kNorth, "", &Presses::Win},
    {"ThenNobodyPullsALeverEither",
     {{"foe", kFoe, kSouth * 1.35f}, {"lever", "inter_lever", kNorth}},
     kNorth,
     "",
     &Presses::Win},
    {"WhatCanBePutDownAgainIsLifted",
     {{"foe", kFoe, kSouth * 1.35f}, {"keg", kKeg, kNorth}},
     kNorth,
     "keg",
     &Presses::Win},
    {"WhatIsAStepAwayIsUsedWhicheverWayHeLooks", {{"chest", kChest, kSouth * 1.6f}}, kNorth, "chest"},
    {"ACrateIsSmashedByWhoLooksAtIt", {{"crate", kCrate, kNorth}, {"chest", kChest, kEast * 1.1f}}, kNorth, "crate"},
    {"TheNearerOfWhatNobodyLooksAt",
     {{"crate", kCrate, kEast * 1.4f}, {"chest", kChest, kSouth * 0.8f}},
     kNorth,
     "chest"},
    {"SpikesAreNoFoe",
     {{"spikes", "enemy_trap_manual", kSouth * 1.6f}, {"chest", kChest, kEast}},
     kNorth,
     "chest",
     [](Presses& test, Player& player) { test.Hit(player, 1, "spikes"); }},
    {"NothingIsReachedThroughBars",
     {{"gate", "inter_gate", kNorth * 0.8f}, {"chest", kChest, kNorth * 1.4f}},
     kNorth,
     ""},
    {"ABlockOnlyByWhoStandsInLine", {{"block", "inter_block", (kNorth + kEast) * 0.95f}}, kNorth, ""},
    {"NorWhatAScriptHasTakenBack",
     {{"chest", kChest, kNorth}},
     kNorth,
     "",
     [](Presses& test, Player&) {
       GameItemObject::GetByLOID<HeroInteractionObject>("chest")->SetSelectable(false);
       test.Frames();
     }},
    {"WhoHasBittenHimIsFoughtToo",
     {{"foe", kFoe, kNorth * 2.8f}},
     kSouth,
     "foe",
     [](Presses& test, Player& player) { test.Hit(player, 1, "foe"); }},
    {"TheShieldStrikesNoKeg",
     {{"keg", kKeg, kNorth}},
     kNorth,
     "",
     [](Presses& test, Player& player) {
       player.Hold(ControlType::Block);
       test.Wait(0.2f);
     }},
    {"TheShieldIsNoHand",
     {{"chest", kChest, kNorth}},
     kNorth,
     "",
     [](Presses& test, Player& player) {
       player.Hold(ControlType::Block);
       test.Wait(0.2f);
     }},
};

INSTANTIATE_TEST_SUITE_P(, Presses, testing::ValuesIn(kRows), [](const auto& row) { return row.param.name; });

TEST_P(Presses, AreForWhatTheTableSays) {
  const Row& row = GetParam();
  std::string objects;
  for (const Around& one : row.around) {
    const Vec3 place = Vec3{9, 0, 7} + one.place;
    objects += fmt::format(R"({}{{"id": "{}", "item": "{}", "position": [{}, 0, {}]}})", objects.empty() ? "" : ", ",
                           one.loid, one.itemID, place.x, place.z);
  }
  Player& player = PlayArmed({",,,,,,,", ",,,,,,,", ",,,@,,,", ",,,,,,,", ",,,,,,,"}, Hands::Keyboard,
                             ", \"objects\": [" + objects + "]",
                             objects.find("person") != objects.npos ? "chat:\n  mutter person: Fine weather.\n" : "");
  App::settings().game.SetAutoAttack(false);
  Look(player, row.looks);
  if (row.before) row.before(*this, player);
  machine().Picture("before");
  const GameItemObject* offered = HeroOf(player).parts().interactions.current();
  const std::string prompt = offered ? offered->loid() : "";
  const std::string done = Press(player);
  EXPECT_EQ(done, row.isFor);
  EXPECT_EQ(prompt, GameItemObject::GetByLOID<HeroInteractionObject>(row.isFor) ? row.isFor : "");
}

// A thumb goes down for what its owner has seen a quarter of a second ago.
class AThumb : public Presses {};
const Row kKegBeforeAFoe{"", {{"foe", kFoe, kNorth * 3.5f}, {"keg", kKeg, kNorth + kEast * 0.3f}}, kNorth, "keg"};
INSTANTIATE_TEST_SUITE_P(, AThumb, testing::Values(kKegBeforeAFoe));

TEST_P(AThumb, LiftsTheKegWhosePromptAFoeHasOnlyJustTakenAway) {
  Player& player = PlayArmed({",,,,,,,", ",,,,,,,", ",,,@,,,", ",,,,,,,", ",,,,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "foe", "item": "enemy_toll_keeper", "position": [9, 0, 10.5]},
                                              {"id": "keg", "item": "inter_powder_keg", "position": [9.3, 0, 8]}])");
  App::settings().game.SetAutoAttack(false);
  const Vec3 home = player.position(), far = Where("foe");
  for (const bool late : {false, true}) {
    Look(player, kNorth);
    ASSERT_TRUE(HeroOf(player).parts().interactions.current());
    TQEvents::SendM2A_Transform("foe", game::Transformation(home + kNorth * 1.2f + kWest * 0.3f, {}));
    Until(
        "the foe", [&] { return !HeroOf(player).parts().interactions.current(); }, 1);
    Wait(late ? 0.3f : 0.1f);
    EXPECT_EQ(Press(player), late ? "foe" : "keg");
    if (HeroOf(player).carrying()) player.Tap(ControlType::Action);
    Put("foe", far);
    Put("keg", home + kNorth + kEast * 0.3f);
    player.Run({0, -1}, 0.1f);
    Wait(1.6f);
  }
}

// A key that is only tapped turns him at once, however short the tap and however long a picture takes.
class ATapTowardsAFoe : public Presses {};
const Row kTap{"", {{"last", kFoe, kNorth * 1.35f}, {"other", kFoe, kSouth * 1.35f}}, kNorth, "other"};
INSTANTIATE_TEST_SUITE_P(, ATapTowardsAFoe, testing::Values(kTap));

TEST_P(ATapTowardsAFoe, AndAPressStrikeThatOne) {
  Player& player = PlayArmed({",,,,,,,", ",,,,,,,", ",,,@,,,", ",,,,,,,", ",,,,,,,"}, Hands::Keyboard,
                             R"(, "objects": [{"id": "last", "item": "enemy_toll_keeper", "position": [9, 0, 8.35]},
                                              {"id": "other", "item": "enemy_toll_keeper", "position": [9, 0, 5.65]}])");
  App::settings().game.SetAutoAttack(false);
  Look(player, kNorth);
  ASSERT_EQ(Press(player), "last");
  float way = 1;
  for (const float seconds : {1 / 60.0f, 1 / 12.0f})
    for (const int tap : {1, 2, 4}) {
      way = -way;
      player.Steer({0, way});
      for (int pictures = 0; pictures < tap; ++pictures) machine().Frame(seconds);
      player.Steer({});
      machine().Frame(seconds);
      EXPECT_EQ(Press(player), way > 0 ? "last" : "other") << tap << " pictures of " << seconds << " s";
    }
}

}  // namespace hero_test
