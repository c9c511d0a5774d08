// Tests the table in docs/reference.md that says what a press does, row by row, and that the prompt shows the same.
#include "hero_kit.h"
#include "shell/settings.h"
#include "world/interaction/hero_interaction_object.h"

namespace hero_test {

struct Around {
  const char *loid, *itemID;
  Vec3 place;  // from the hero
};

class ActionPress;
struct Row {
  const char* name;
  std::vector<Around> around;
  Vec3 looks;
  std::string isFor;  // its loid; none: the air
  void (*before)(ActionPress&, Player&) = nullptr;
};
void PrintTo(const Row& row, std::ostream* out) {
  *out << row.name;
}

constexpr Vec3 kNorth = rt::kForward, kSouth = rt::kForward * -1, kEast = rt::kRight, kWest = rt::kRight * -1;
constexpr const char *kFoe = "enemy_toll_keeper", *kKeg = "inter_powder_keg", *kChest = "inter_chest",
                     *kBrazier = "inter_hearth", *kCrate = "hp_crate", *kPerson = "inter_odo";

class ActionPress : public HeroTest, public testing::WithParamInterface<Row> {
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
  void Stun(std::string_view loid) {
    GameItemObject::GetByLOID(loid)->object().Find("Reel")->SetActive(true);
    Wait(0.3f);  // until somebody can have seen it
  }
  static void Win(ActionPress& test, Player& player) {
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
    {"FoeHeroTurnedTo",
     {{"behind", kFoe, kSouth * 1.35f}, {"ahead", kFoe, kNorth * 2.1f}},
     kNorth,
     "ahead",
     [](ActionPress& test, Player& player) {
       test.Look(player, kSouth);
       EXPECT_EQ(test.Press(player), "behind");
       player.Run({0, 1}, 0.15f);
     }},
    {"FoeHeroTurnsToWhilePressing",
     {{"behind", kFoe, kSouth * 1.35f}, {"ahead", kFoe, kNorth * 1.35f}},
     kNorth,
     "behind",
     [](ActionPress&, Player& player) {
       player.Steer({0, -1});
     }},
    {"FoeHeroTurnsToDuringAttack",
     {{"behind", kFoe, kSouth * 1.35f}, {"ahead", kFoe, kNorth * 1.35f}},
     kNorth,
     "behind",
     [](ActionPress& test, Player& player) {
       player.Tap(ControlType::Action);
       player.Steer({0, -1});
       test.Frames();
     }},
    {"LastFoeUnlessHeroTurned",
     {{"last", kFoe, kNorth * 1.35f + kEast * 0.3f}, {"other", kFoe, kWest * 3}},
     kNorth,
     "last",
     [](ActionPress& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       test.Put("other", test.Where("last") - kNorth * 0.2f);
     }},
    {"LastFoeThoughKegIsAhead",
     {{"last", kFoe, kNorth * 1.35f}, {"keg", kKeg, kWest * 4}},
     kNorth,
     "last",
     [](ActionPress& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       test.Put("last", player.position() + kEast * 1.3f);
       test.Put("keg", player.position() + kNorth);
     }},
    {"LastFoeAfterStepBack",
     {{"last", kFoe, kNorth * 1.35f}},
     kNorth,
     "last",
     [](ActionPress& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       player.Run({0, -1}, 0.45f);
     }},
    {"LastFoeThoughAnotherIsBehind",
     {{"last", kFoe, kNorth * 1.35f}, {"other", kFoe, kSouth * 4}},
     kNorth,
     "last",
     [](ActionPress& test, Player& player) {
       EXPECT_EQ(test.Press(player), "last");
       test.Put("last", player.position() + kNorth * 2.9f);
       test.Put("other", player.position() + kSouth * 1.35f);
     }},
    {"FoeHeroIsRunningTo",
     {{"far", kFoe, kNorth * 4.5f}},
     kNorth,
     "far",
     [](ActionPress& test, Player& player) {
       test.HeroOf(player).AttakTarget(GameItemObject::GetByLOID("far")->sceneTarget());
       test.Frames(3);
     }},
    {"NearerOfTwoFoesInLine",
     {{"near", kFoe, kNorth * 1.35f + kEast * 0.2f}, {"far", kFoe, kNorth * 2.2f}},
     kNorth,
     "near"},
    {"StunnedFoeBeforeNearerOne",
     {{"near", kFoe, kNorth * 1.35f + kWest * 0.5f}, {"stunned", kFoe, kNorth * 1.6f + kEast}},
     kNorth,
     "stunned",
     [](ActionPress& test, Player& player) {
       EXPECT_EQ(test.Press(player), "near");
       test.Stun("stunned");
     }},
    {"StunnedFoeSomeStepsAway",
     {{"stunned", kFoe, kNorth * 2.6f}, {"keg", kKeg, kEast}},
     kNorth,
     "stunned",
     [](ActionPress& test, Player&) { test.Stun("stunned"); }},
    {"ChasedFoeThoughKegIsOnTheWay",
     {{"far", kFoe, kNorth * 4.5f}, {"keg", kKeg, kNorth + kEast * 0.3f}},
     kNorth,
     "far",
     [](ActionPress& test, Player& player) {
       test.HeroOf(player).AttakTarget(GameItemObject::GetByLOID("far")->sceneTarget());
       test.Frames(2);
     }},
    {"TowerInTheWay", {{"tower", "hp_defense_cannon", kNorth * 1.35f}}, kNorth, "tower"},
    {"NoTowerHeroLooksAwayFrom", {{"tower", "hp_defense_cannon", kNorth * 1.35f}}, kSouth, ""},
    {"ChestInsteadOfTowerBesideIt",
     {{"tower", "hp_defense_cannon", kNorth * 1.35f}, {"chest", kChest, kSouth * 1.2f}},
     kNorth,
     "chest"},
    {"FoeInsteadOfTowerThatShootsHim",
     {{"foe", kFoe, kSouth * 1.35f}, {"tower", "hp_defense_cannon", kNorth * 1.35f}},
     kNorth,
     "foe"},
    {"KegBesideFoeIfHeroLooksAtIt", {{"foe", kFoe, kSouth * 1.35f}, {"keg", kKeg, kNorth}}, kNorth, "keg"},
    {"FoeIfHeroLooksAwayFromKeg", {{"foe", kFoe, kSouth * 1.35f}, {"keg", kKeg, kEast * 0.75f}}, kNorth, "foe"},
    {"FoeInsteadOfBrazierNearby",
     {{"foe", kFoe, kNorth * 1.35f}, {"brazier", kBrazier, kNorth * 0.4f + kEast * 0.9f}},
     kNorth,
     "foe"},
    {"FoeInsteadOfKegJustPutDown",
     {{"foe", kFoe, kNorth * 1.3f + kWest * 1.3f}, {"keg", kKeg, kNorth}},
     kNorth,
     "foe",
     [](ActionPress& test, Player& player) {
       EXPECT_EQ(test.Press(player), "keg");
       player.Tap(ControlType::Action);
       test.Wait(0.4f);
     }},
    {"FoeInsteadOfPerson", {{"foe", kFoe, kSouth * 1.35f}, {"person", kPerson, kNorth}}, kNorth, "foe"},
    {"NoPersonRightAfterFight",
     {{"foe", kFoe, kSouth * 1.35f}, {"person", kPerson, kNorth}},
     kNorth,
     "",
     &ActionPress::Win},
    {"NoLeverRightAfterFight",
     {{"foe", kFoe, kSouth * 1.35f}, {"lever", "inter_lever", kNorth}},
     kNorth,
     "",
     &ActionPress::Win},
    {"KegEvenRightAfterFight",
     {{"foe", kFoe, kSouth * 1.35f}, {"keg", kKeg, kNorth}},
     kNorth,
     "keg",
     &ActionPress::Win},
    {"ChestOneStepBehindHero", {{"chest", kChest, kSouth * 1.6f}}, kNorth, "chest"},
    {"CrateHeroLooksAt", {{"crate", kCrate, kNorth}, {"chest", kChest, kEast * 1.1f}}, kNorth, "crate"},
    {"NearestObjectIfHeroLooksAtNone",
     {{"crate", kCrate, kEast * 1.4f}, {"chest", kChest, kSouth * 0.8f}},
     kNorth,
     "chest"},
    {"ChestInsteadOfSpikes",
     {{"spikes", "enemy_trap_manual", kSouth * 1.6f}, {"chest", kChest, kEast}},
     kNorth,
     "chest",
     [](ActionPress& test, Player& player) { test.Hit(player, 1, "spikes"); }},
    {"NothingBehindBars", {{"gate", "inter_gate", kNorth * 0.8f}, {"chest", kChest, kNorth * 1.4f}}, kNorth, ""},
    {"NoBlockUnlessHeroStandsInLine", {{"block", "inter_block", (kNorth + kEast) * 0.95f}}, kNorth, ""},
    {"NothingScriptMadeUnselectable",
     {{"chest", kChest, kNorth}},
     kNorth,
     "",
     [](ActionPress& test, Player&) {
       GameItemObject::GetByLOID<HeroInteractionObject>("chest")->SetSelectable(false);
       test.Frames();
     }},
    {"FoeWhoHasJustHitHero",
     {{"foe", kFoe, kNorth * 2.8f}},
     kSouth,
     "foe",
     [](ActionPress& test, Player& player) { test.Hit(player, 1, "foe"); }},
    {"NoKegWhileShieldIsRaised",
     {{"keg", kKeg, kNorth}},
     kNorth,
     "",
     [](ActionPress& test, Player& player) {
       player.Hold(ControlType::Block);
       test.Wait(0.2f);
     }},
    {"NoChestWhileShieldIsRaised",
     {{"chest", kChest, kNorth}},
     kNorth,
     "",
     [](ActionPress& test, Player& player) {
       player.Hold(ControlType::Block);
       test.Wait(0.2f);
     }},
};

INSTANTIATE_TEST_SUITE_P(, ActionPress, testing::ValuesIn(kRows), [](const auto& row) { return row.param.name; });

TEST_P(ActionPress, PicksExpectedTarget) {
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
class LatePress : public ActionPress {};
const Row kKegBeforeAFoe{"", {{"foe", kFoe, kNorth * 3.5f}, {"keg", kKeg, kNorth + kEast * 0.3f}}, kNorth, "keg"};
INSTANTIATE_TEST_SUITE_P(, LatePress, testing::Values(kKegBeforeAFoe));

TEST_P(LatePress, LiftsKegWhosePromptHasJustGone) {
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
        "the prompt to disappear", [&] { return !HeroOf(player).parts().interactions.current(); }, 1);
    Wait(late ? 0.3f : 0.1f);
    EXPECT_EQ(Press(player), late ? "foe" : "keg");
    if (HeroOf(player).isCarrying()) player.Tap(ControlType::Action);
    Put("foe", far);
    Put("keg", home + kNorth + kEast * 0.3f);
    player.Run({0, -1}, 0.1f);
    Wait(1.6f);
  }
}

// A key that is only tapped turns him at once, however short the tap and however long a picture takes.
class TapTowardsFoe : public ActionPress {};
const Row kTap{"", {{"last", kFoe, kNorth * 1.35f}, {"other", kFoe, kSouth * 1.35f}}, kNorth, "other"};
INSTANTIATE_TEST_SUITE_P(, TapTowardsFoe, testing::Values(kTap));

TEST_P(TapTowardsFoe, MakesNextAttackHitThatFoe) {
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
