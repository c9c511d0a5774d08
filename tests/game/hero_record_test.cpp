/*
 * Saves heroes as JSON and reads them back, comparing whole texts so that a change to the saved
 * form shows at once. Two constants hold the form of an untouched hero and of one with a long
 * history; tests either bring a hero to that state through its methods or read the text and expect
 * the same text back. A restored hero needs InitHero with the skills' data before its skills can
 * be used. The later tests read damaged records and check both the repaired hero and the number of
 * log lines.
 */
#include <climits>

#include "foundation/record_json.h"
#include "hero_kit.h"

namespace hero_test {
namespace {

using HeroRecordTest = HeroTest;
using enum Hero::SkillType;

// Members that are zero, false or unset, such as levelExperience and the equipped items, are left
// out, while the slots, lists and skills are written even when they are empty.
constexpr std::string_view kNewHero =
    R"({"ii":"hero_ann","iid":"iid1","m_upgradeIndices":{},"health":50.0,"newSkillUpgrades":[],)"
    R"("m_backpack":{"m_slots":[{},{},{},{}]},"backpacks":{},"m_quickPanel":{"m_slots":[null,null,null,null]},)"
    R"("skills":{"RoundAttack":{},"Aura":{},"PowerUpArmor":{}},"quickSkills":[0,0,0]})";

// Upgrade indices count from zero, so heroLevel 2 is level 3, and Backpack 1 gives six slots
// instead of four. Plain items are stored without an iid, equipment with its own. An item in a
// slot carries a $type because a slot takes different classes; for equipped items the member
// already tells the class.
constexpr std::string_view kSeasonedHero =
    R"({"ii":"hero_ann","iid":"iid1","m_upgradeIndices":{"heroLevel":2,"Backpack":1},"health":12.5,)"
    R"("levelExperience":50,"newLevel":true,"betterItem":true,"newSkillUpgrade":true,"newSkillUpgrades":[2,100],)"
    R"("m_backpack":{"m_slots":[)"
    R"({"item":{"$type":"rpg.gameitem.Item, thornquill","ii":"item_bomb"},"amount":3},{},{},)"
    R"({"item":{"$type":"rpg.gameitem.Hat, thornquill","ii":"hat_pot","iid":"iid6","m_upgradeIndices":{}},"amount":1},)"
    R"({},{}]},"backpacks":{"CampChest":{"m_slots":[)"
    R"({"item":{"$type":"rpg.gameitem.Item, thornquill","ii":"item_torch"},"amount":1},)"
    R"({"item":{"$type":"rpg.gameitem.Item, thornquill","ii":"item_potion_heal"},"amount":2},)"
    R"({"item":{"$type":"rpg.gameitem.Item, thornquill","ii":"item_skin"},"amount":1},{},{}]}},)"
    R"("m_quickPanel":{"m_slots":[null,"item_bomb",null,null]},)"
    R"("equippedWeapon":{"ii":"weapon_axe","iid":"iid3","m_upgradeIndices":{"weaponUpgrade":2}},)"
    R"("equippedHat":{"ii":"hat_cap","iid":"iid4","m_upgradeIndices":{}},)"
    R"("equippedShield":{"ii":"shield_lid","iid":"iid5","m_upgradeIndices":{}},)"
    R"("defaultWeapon":{"ii":"weapon_stick","iid":"iid2","m_upgradeIndices":{}},)"
    R"("healthPoints":1,"damagePoints":2,"armorPoints":3,"blockPoints":4,"unusedPoints":5,)"
    R"("skills":{"RoundAttack":{"skillLevel":1},"Aura":{},"PowerUpArmor":{}},"quickSkills":[2,0,0],)"
    R"("customisation":{"hair":1,"mask":3,"body":2}})";

TEST_F(HeroRecordTest, SavedFormNeverChanges) {
  EXPECT_EQ(vald::ToJSON(*hero), kNewHero);

  // Of the 400 experience, level 2 takes 100 and level 3 takes 250, which leaves 50. These levels
  // bring 5 points and the next line adds 10; the loop spends 1 + 2 + 3 + 4 = 10, so 5 stay
  // unused.
  hero->AddExperience(400);
  hero->AddHeroPoints(10);
  for (int type = 0; type < 4; ++type)
    for (int i = 0; i <= type; ++i) hero->UsePoint(Hero::PointType(type));
  hero->UpgradeSkill(RoundAttack);
  // The first weapon goes straight into the hand as the default weapon and takes no slot. The axe,
  // cap, lid and pot therefore lie in slots 0 to 3, which is what the indices of the next line
  // rely on. The iids follow the order of this list, from iid2 to iid6.
  for (auto* id : {"weapon_stick", "weapon_axe", "hat_cap", "shield_lid", "hat_pot"}) Give(id);
  ASSERT_TRUE(hero->EquipWeapon(0) && hero->EquipHat(1) && hero->EquipShield(2));
  hero->weapon()->SetUpgradeIndex("weaponUpgrade", 2);
  Give("item_bomb", 3);
  hero->SetQuickPanelItem(1, "item_bomb");
  // The new index alone is not enough: UpdateAfterUpgrade has to follow before the six slots of
  // the expected text can be relied on.
  hero->SetUpgradeIndex("Backpack", 1);
  hero->UpdateAfterUpgrade();
  hero->SetCustomisation({.hair = 1, .mask = 3, .body = 2});
  // Comes after the experience and the health point, since both raise the health of a living hero.
  hero->SetHealth(12.5f);
  hero->UseSkill(RoundAttack);  // neither of these is stored
  hero->UsePotion(Make("item_potion_attack"));
  EXPECT_EQ(vald::ToJSON(*hero), kSeasonedHero);
}

TEST_F(HeroRecordTest, HeroIsRestoredCompletely) {
  hero = vald::FromJSON<Hero>(kSeasonedHero);
  ASSERT_TRUE(hero);
  // Before the game has registered it, and without skills to register it with, it keeps what it has learned.
  hero->InitHero(nullptr);
  // The stack of bombs goes from 3 to 2 and back to 3, so the record must come out unchanged.
  EXPECT_TRUE(hero->TakeFromBackpack(kMain, "item_bomb", 1) && hero->PutToBackpack(kMain, Make("item_bomb"), 1));
  EXPECT_FALSE(hero->GetSkill(RoundAttack) || hero->GetSkill(None) || hero->UseSkill(RoundAttack));
  EXPECT_EQ(vald::ToJSON(*hero), kSeasonedHero);
  // The stretch without skills' data logs one error in total. The same count at the end of the
  // test shows that nothing after this line adds another.
  EXPECT_EQ(log.errors().size(), 1u);

  hero->InitHero(skills);
  EXPECT_EQ(vald::ToJSON(*hero), kSeasonedHero);
  // Armour 7 is 3 points, 2 from the cap and 2 from the level; block 9 is 4 points, 4 from the lid
  // and 1 from the level. Maximum health 75 is 70 for level 3 and 5 for one health point.
  EXPECT_EQ(std::tuple(hero->level(), hero->maxHealth(), hero->fullDamage(), hero->fullArmor(), hero->fullBlock()),
            std::tuple(3, 75, 26, 7, 9));
  EXPECT_EQ(hero->backpackGameItem()->upgradeIndex(), 1);
  // Neither call may alter the record compared below: a cooldown is not stored, and using a bomb
  // only asks for it to be taken to the hand, so the stack stays at 3.
  EXPECT_TRUE(hero->UseSkill(RoundAttack) && hero->UseQuickPanelItem(1));

  // As it crosses the network: with every class named.
  auto sent = vald::FromJSON<rt::Value>(vald::ToJSON(*hero, rt::TypeTags::Every)).Shared<GameItem>();
  // The value is read as the base class, so only the class name in the text can have made it a
  // hero.
  ASSERT_TRUE(sent && sent->asHero());
  EXPECT_EQ(vald::ToJSON(*sent), kSeasonedHero);
  EXPECT_EQ(log.errors().size(), 1u);
}

// A member that is absent, null or an empty container must give the same hero as a full record.
// Each text begins with a comma because it is appended after the health.
TEST_F(HeroRecordTest, MissingMembersGetDefaultValues) {
  for (auto* rest : {"", R"(,"m_upgradeIndices":null,"newSkillUpgrades":null,"m_backpack":null,"backpacks":null)",
                     R"(,"m_backpack":{},"backpacks":{"CampChest":null},"m_quickPanel":{"m_slots":[]})",
                     R"(,"skills":{"RoundAttack":null},"quickSkills":[],"customisation":{},"equippedHat":null)"}) {
    // Doubled braces stand for single ones in the format string. With an empty text the result is
    // {"ii":"hero_ann","iid":"iid1","health":50}.
    hero = vald::FromJSON<Hero>(fmt::format(R"({{"ii":"hero_ann","iid":"iid1","health":50{}}})", rest));
    ASSERT_TRUE(hero) << rest;
    hero->InitHero(skills);
    EXPECT_EQ(vald::ToJSON(*hero), kNewHero) << rest;
  }
  EXPECT_EQ(log.errors(), Lines());
}

// Each pair holds a damaged record and a sound one that must lead to the same hero. Of two copies
// of one item, the equipped one wins over the backpack and the main backpack wins over the chest.
// In the quick panel the later of two equal entries stays and what exceeds four slots is cut, so
// a, b, a, c, d becomes null, b, a, c. Skill levels are limited to the range the data knows: 9
// becomes 2 and -1 becomes 0.
TEST_F(HeroRecordTest, InvalidValuesAreRepairedWithOneLogLine) {
  auto slot = [](std::string kind, std::string item, int amount) {
    return fmt::format(R"({{"item":{{"$type":"rpg.gameitem.{}",{}}},"amount":{}}})", kind, item, amount);
  };
  auto bag = [](std::string slots) { return R"("m_backpack":{"m_slots":[)" + slots + "]}"; };
  // Begins with a comma, unlike the backpack above, because it follows another member.
  auto chest = [](std::string slots) { return R"(,"backpacks":{"CampChest":{"m_slots":[)" + slots + "]}}"; };
  // The cap has a fixed iid, so two of them in one record are the same item twice and not two caps
  // of one kind. Wood has none and may form stacks.
  std::string wood = R"("ii":"item_wood")", cap = R"("ii":"hat_cap","iid":"cap")", oneCap = slot("Hat", cap, 1);

  // What is read, and the sound record that it comes to
  const std::pair<std::string, std::string> cases[] = {
      {R"("m_upgradeIndices":{"CampChest":-1})", R"("m_upgradeIndices":{"CampChest":0})"},
      {R"("healthPoints":-20)", R"("healthPoints":0)"},
      {R"("levelExperience":-1)", R"("levelExperience":0)"},
      {bag(slot("Item", wood, -4) + R"(,null,{"amount":3},)" + slot("Item", wood, 0)), bag("{},{},{},{}")},
      {bag(slot("Item", R"("ii":"item_gone")", 2) + "," + oneCap), bag("{}," + oneCap)},
      {bag(slot("Weapon", cap, 1)), bag("{}")},
      {bag(slot("Hat", cap, 3)), bag(oneCap)},
      {bag(oneCap + "," + oneCap), bag(oneCap + ",{}")},
      {bag(oneCap) + chest(oneCap), bag(oneCap) + chest("{}")},
      {bag(oneCap) + R"(,"equippedHat":{)" + cap + "}", bag("{}") + R"(,"equippedHat":{)" + cap + "}"},
      {R"("equippedHat":{"ii":"hat_cap"})", R"("equippedHat":{"ii":"hat_cap","iid":"iid2"})"},
      {R"("equippedWeapon":{)" + cap + "}", R"("equippedWeapon":null)"},
      {R"("defaultWeapon":{"ii":"weapon_gone","iid":"w"})", R"("defaultWeapon":null)"},
      {R"("m_quickPanel":{"m_slots":["a"]})", R"("m_quickPanel":{"m_slots":["a",null,null,null]})"},
      {R"("m_quickPanel":{"m_slots":["a","b","a","c","d"]})", R"("m_quickPanel":{"m_slots":[null,"b","a","c"]})"},
      {R"("quickSkills":[3])", R"("quickSkills":[3,0,0])"},
      {R"("quickSkills":[0,3,0,2])", R"("quickSkills":[0,3,0])"},
      {R"("quickSkills":[77,3,0],"newSkillUpgrades":[77,2])", R"("quickSkills":[0,3,0],"newSkillUpgrades":[2])"},
      {R"("skills":{"RoundAttack":{"skillLevel":9}})", R"("skills":{"RoundAttack":{"skillLevel":2}})"},
      {R"("skills":{"Aura":{"skillLevel":-1}})", R"("skills":{"Aura":{}})"},
      {R"("quickSkills":[4,0,0])", R"("quickSkills":[0,0,0])"},
      {R"("skills":{"Teleport":{},"Aura":{"skillLevel":1}})", R"("skills":{"Aura":{"skillLevel":1}})"},
      {R"("skills":{"Ghosts":{}})", R"("skills":{})"},
  };
  // A skill that the data names but gives no level cannot be learned, so an empty entry for it is
  // dropped from the record.
  skills->skills[Ghosts] = {};  // without a level
  for (auto& [odd, sound] : cases) {
    SCOPED_TRACE(odd);
    Restore(sound);
    // The sound text lists only a few members, so the comparison uses the full record written from
    // it.
    std::string expected = vald::ToJSON(*hero);
    // This holds in the second round only if Restore starts with an empty log, as the damaged
    // record before it has left a line.
    EXPECT_EQ(log.errors(), Lines());
    Restore(odd);
    EXPECT_EQ(vald::ToJSON(*hero), expected);
    // One line per hero, even where several values are wrong, as with the unknown skill 77 in two
    // lists.
    EXPECT_EQ(log.errors().size(), 1u) << testing::PrintToString(log.errors());
  }
  // A mistake in a table or in the skills' data costs nothing.
  for (std::string learned : {R"("heroLevel":40)", R"("Freeze":{"skillLevel":1})", R"("Ghosts":{"skillLevel":1})"}) {
    // Text that contains "skill" belongs among the skills, the hero's level among the upgrade
    // indices.
    Restore((learned.find("skill") == learned.npos ? R"("m_upgradeIndices":{)" : R"("skills":{)") + learned + "}");
    EXPECT_NE(vald::ToJSON(*hero).find(learned), std::string::npos) << learned;
    EXPECT_FALSE(hero->GetSkill(Freeze) || hero->GetSkill(Ghosts));
    // The record keeps level index 40, but the hero acts with an index of 2 at most, the last of
    // its three levels.
    EXPECT_LE(hero->upgradeIndex(), 2);
  }
}

// Without a valid hero ID there is nothing to repair. A plain item named as the hat's class also
// rejects the whole hero, whereas a cap in the weapon's place, read above, costs only that weapon.
TEST_F(HeroRecordTest, InvalidHeroReadsAsNullWithOneLogLine) {
  for (auto* text : {R"({"ii":"hero_gone","iid":"a"})", R"({"ii":"hat_cap","iid":"a"})", "{}",
                     R"({"ii":"hero_ann","iid":"a","equippedHat":{"$type":"rpg.gameitem.Item","ii":"item_wood"}})"}) {
    log.Clear();
    EXPECT_FALSE(vald::FromJSON<Hero>(text)) << text;
    EXPECT_EQ(log.errors().size(), 1u) << text;
  }
}

TEST_F(HeroRecordTest, HugeNumbersAreClamped) {
  Restore(R"("health":1e30,"healthPoints":2147483647,"unusedPoints":2147483647,"levelExperience":2147483647)");
  // 1e30 does not fit an int, and converting it without a limit would be undefined behaviour.
  EXPECT_EQ(hero->uiHealth(), INT_MAX);
  // One more point of experience starts the rise to level 3 from a full counter. The points gained
  // with the levels would overflow too, so unusedPoints stays at INT_MAX until one is spent.
  hero->AddExperience(1);
  EXPECT_TRUE(hero->UsePoint(Hero::PointType::Health));
  EXPECT_EQ(std::tuple(hero->maxHealth(), hero->healthPoints(), hero->unusedPoints(), hero->level()),
            std::tuple(INT_MAX, INT_MAX, INT_MAX - 1, 3));
}

// The same iid in both members means one weapon. Were it read as two objects, the upgrade would
// reach only the equipped one, and unequipping would put a second axe into the backpack. Damage 12
// shows that the default weapon has the upgrade.
TEST_F(HeroRecordTest, EquippedDefaultWeaponIsNotDuplicatedAfterLoad) {
  Restore(R"("equippedWeapon":{"ii":"weapon_axe","iid":"w"},"defaultWeapon":{"ii":"weapon_axe","iid":"w"})");
  ASSERT_TRUE(hero->weapon()->SetUpgradeIndex("weaponUpgrade", 1));
  EXPECT_TRUE(hero->UnequipWeapon());
  EXPECT_EQ(Carried(), "- - - -");
  EXPECT_EQ(hero->weapon()->damage(), 12);
  EXPECT_EQ(log.errors(), Lines());
}

}  // namespace
}  // namespace hero_test
