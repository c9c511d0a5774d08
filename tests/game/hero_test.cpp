/*
 * Checks a hero's levels, points, health, item use and power-ups. Calls change the hero directly
 * or only send events that ask for a change, and the tests tell these apart by comparing the
 * hero's state and the text of Sent, which returns just what is new since its last call. Timed
 * effects run on the clock that Wait moves. The expected numbers come from the fixture's small
 * tables.
 */
#include <climits>

#include "data/plain_items.h"
#include "game/events/fights.h"
#include "game/events/heroes.h"
#include "game/events/items.h"
#include "game/events/things.h"
#include "hero_kit.h"

namespace hero_test {
namespace {

using rpg::game::DamageType;
using rpg::game::PowerUpType;
using Point = Hero::PointType;

// Levels, points and health

TEST_F(HeroTest, OneExperienceGainCanRaiseSeveralLevels) {
  auto state = [&] {
    return std::tuple(hero->level(), hero->levelExperience(), hero->GetNextLevelExperience(), hero->unusedPoints(),
                      hero->health(), hero->newLevel);
  };
  EXPECT_EQ(state(), std::tuple(1, 0, 100, 0, 50, false));
  hero->SetHealth(7);
  // Zero and negative gains are ignored and send no event. 99 stops one short of level 2.
  for (int experience : {0, -5, 99}) hero->AddExperience(experience);
  EXPECT_EQ(state(), std::tuple(1, 99, 100, 0, 7, false));
  hero->AddExperience(301);
  // 99 + 301 = 400 pays 100 for level 2 and 250 for level 3, leaving 50. Level 3 is the last, so
  // the experience for the next one reads 0. Rising also fills the health from 7 to the new
  // maximum of 70.
  EXPECT_EQ(state(), std::tuple(3, 50, 0, 5, 70, true));
  EXPECT_EQ(Sent(), (Lines{"S2S_ExperienceAdded 99", "S2S_ExperienceAdded 301"}));

  hero->DropNewLevelFlag();
  // 50 + INT_MAX would overflow, so the sum stays at INT_MAX. No level is gained and the dropped
  // flag stays down.
  hero->AddExperience(INT_MAX);
  EXPECT_EQ(state(), std::tuple(3, INT_MAX, 0, 5, 70, false));
  // Levels are numbered 1 to 3; other numbers give nothing.
  EXPECT_FALSE(hero->GetHeroLevel(0) || hero->GetHeroLevel(4) || hero->GetHeroLevel(INT_MIN) || hero->price());
}

TEST_F(HeroTest, PointsAndEquipmentAddToLevelStats) {
  EXPECT_FALSE(hero->UsePoint(Point::Damage));
  hero->AddHeroPoints(10);
  // A negative gift is ignored. Were it subtracted, 7 points would remain and the ten uses below
  // would not all succeed.
  hero->AddHeroPoints(-3);
  hero->SetHealth(30);
  // A type outside the enumeration is refused without costing a point.
  EXPECT_FALSE(hero->UsePoint(Point(4)));
  for (auto [type, count] : {std::pair(Point::Health, 1), {Point::Damage, 2}, {Point::Armor, 3}, {Point::Block, 4}})
    for (int i = 0; i < count; ++i) EXPECT_TRUE(hero->UsePoint(type));
  EXPECT_FALSE(hero->UsePoint(Point::Health));
  EXPECT_EQ(hero->UsePoint(7), 7);
  EXPECT_EQ(Sent(), Lines());
  // One health point adds 5 to the maximum and to the current health: 50 becomes 55 and 30 becomes
  // 35.
  EXPECT_EQ(std::pair(hero->health(), hero->maxHealth()), std::pair(35.0f, 55));
  EXPECT_EQ(std::tuple(hero->fullDamage(), hero->fullArmor(), hero->fullBlock()), std::tuple(4, 4, 5));

  // The stick goes into the empty hand, so the cap lies in slot 0 and the lid in slot 1.
  for (auto* id : {"weapon_stick", "hat_cap", "shield_lid"}) Give(id);
  ASSERT_TRUE(hero->EquipHat(0) && hero->EquipShield(1));
  EXPECT_EQ(std::tuple(hero->damage(), hero->armor(), hero->block()), std::tuple(4, 4, 5));
  // The full values add the equipment to the level and the points: 4 + 3 damage from the stick, 4
  // + 2 armour from the cap and 5 + 4 block from the lid.
  EXPECT_EQ(std::tuple(hero->fullDamage(), hero->fullArmor(), hero->fullBlock()), std::tuple(7, 6, 9));
}

TEST_F(HeroTest, HealingIsCappedAndNeverRevivesHero) {
  hero->ChangeHealth(-37.8f, DamageType::Hit);
  // 50 - 37.8 leaves 12.2, shown rounded up to 13, so a living hero is never shown with 0.
  EXPECT_EQ(hero->uiHealth(), 13);
  EXPECT_TRUE(hero->Heal(100, "well"));
  EXPECT_EQ(hero->health(), 50);

  hero->ChangeHealth(-53.5f, DamageType::Fall);
  // For a dead hero Heal still returns true and sends its event, but the health stays at 50 - 53.5
  // = -3.5. The level and the point below raise the maximum to 60 + 5 = 65 and do not revive the
  // hero either.
  EXPECT_TRUE(hero->Heal(10, ""));
  hero->AddExperience(100);
  EXPECT_TRUE(hero->UsePoint(Point::Health));
  EXPECT_EQ(std::tuple(hero->health(), hero->uiHealth(), hero->alive()), std::tuple(-3.5f, 0, false));
  EXPECT_EQ(std::pair(hero->level(), hero->maxHealth()), std::pair(2, 65));
  // The event carries the healing that was offered, 100, and not the part that fitted under the
  // maximum.
  EXPECT_EQ(Sent(), (Lines{"S2S_Healed value=100 healer=well", "S2S_Healed value=10", "S2S_ExperienceAdded 100"}));
}

// Using items

TEST_F(HeroTest, EachItemTypeSendsExpectedEventsWhenUsed) {
  // For one item, the events of using it from the backpack and then of drinking it as a potion.
  // Using most potions only asks for confirmation through an event; drinking takes one and applies
  // it. An item may allow one way and refuse the other.
  struct Case {
    const char* itemID;
    Lines used, drunk;  // what goes out; nothing means refused
  };
  auto taken = [](std::string id) { return "S2S_TakenFromBackpack type=CampChest entityID=" + id + " amount=1"; };
  auto healed = [&](std::string id, std::string value) {
    return Lines{taken(id), "A2A_Heal value=" + value + " healer=" + id, "S2S_ItemUsed " + id};
  };
  auto inHand = [](std::string id) {
    return Lines{"A2M_TakeToHandFromBackpack type=CampChest entityID=" + id, "S2S_ItemUsed " + id};
  };
  Lines asked{"S2S_UsePotion slot=4 backpack=CampChest"};
  const Case cases[] = {
      {"item_apple", healed("item_apple", "11"), healed("item_apple", "11")},
      {"item_potion_heal", asked, healed("item_potion_heal", "45")},
      {"item_potion_attack", asked, {taken("item_potion_attack")}},
      {"item_potion_defence", asked, {taken("item_potion_defence")}},
      {"item_potion_speed", asked, {taken("item_potion_speed")}},
      {"item_potion_heroic", asked, {taken("item_potion_heroic")}},
      {"item_potion_healing", asked, {}},
      {"item_bomb", inHand("item_bomb"), {}},
      {"item_snare", inHand("item_snare"), {}},
      {"item_wood", {}, {}},
      {"hat_cap", {}, {}},
  };
  // Set on the class and not on one item, it holds for the whole table, whose healing values
  // already include it.
  rpg::gameitem::Item::SetHealMultiplier(1.5f);
  for (const Case& c : cases) {
    SCOPED_TRACE(c.itemID);
    Restore(R"("health":1.0)");
    // Two pieces in slot 4 of the chest, so that the second call still finds one whatever the
    // first has done.
    ASSERT_TRUE(hero->PutToBackpack(kChest, Make(c.itemID), 2, 4));
    events.clear();
    EXPECT_EQ(hero->UseBackpackItem(kChest, 4), !c.used.empty());
    EXPECT_EQ(Sent(), c.used);
    EXPECT_EQ(hero->UseBackpackPotion(kChest, 4), !c.drunk.empty());
    EXPECT_EQ(Sent(), c.drunk);
    // Here None asks whether there is a power-up of any type. Drinking such a potion sends the
    // single event of taking it, while healing sends three, so the number of events tells the two
    // apart.
    EXPECT_EQ(hero->HasPowerUp(PowerUpType::None), c.drunk.size() == 1);
    EXPECT_EQ(hero->health(), 1);  // until the event comes back
  }
}

TEST_F(HeroTest, DeadHeroCannotUseItems) {
  Give("item_apple");
  // An empty slot, a slot past the end, a negative one and a backpack that does not exist are
  // refused for a living hero too.
  for (auto [type, slot] : {std::pair(kMain, 1), {kMain, 4}, {kMain, -1}, {Hero::BackpackType::None, 0}})
    EXPECT_FALSE(hero->UseBackpackItem(type, slot) || hero->UseBackpackPotion(type, slot));
  EXPECT_FALSE(hero->Heal(Make("item_potion_attack")) || hero->Heal(Make("hat_cap")) || hero->Heal(nullptr));
  hero->SetHealth(0);
  EXPECT_FALSE(hero->UseBackpackItem(kMain, 0) || hero->UseBackpackPotion(kMain, 0));
  EXPECT_EQ(Sent(), Lines());
  EXPECT_EQ(Carried(), "apple - - -");
}

// Power-ups

TEST_F(HeroTest, PotionReplacesOnlyActivePotionOfSameKind) {
  // A bonus from an area, with a value and no duration, is added to the potion's: 5 + 0.2 = 5.2.
  hero->AddPowerUp(PowerUpType::Armor, "circle", 5);
  hero->UsePotion(Make("item_potion_defence"));
  hero->UsePotion(Make("item_potion_attack"));
  hero->UsePotion(nullptr);
  hero->UsePotion(Make("hat_cap"));
  // Potions last 180 seconds. The defence potion drunk at 100 replaces the first, so its 0.2 does
  // not double and now ends at 280. The attack potion still works at 179 and ends at 180.
  Wait(100);
  hero->UsePotion(Make("item_potion_defence"));
  hero->RemovePowerUp(PowerUpType::Damage, "");  // an area without a name is no potion
  Wait(79);
  EXPECT_FLOAT_EQ(hero->GetArmorPowerUpValue(), 5.2f);
  EXPECT_FLOAT_EQ(hero->GetDamagePowerUpValue(), 0.2f);
  Wait(1);
  EXPECT_FALSE(hero->HasPowerUp(PowerUpType::Damage));
  EXPECT_EQ(hero->GetDamagePowerUpValue(), 0);
  EXPECT_FLOAT_EQ(hero->GetArmorPowerUpValue(), 5.2f);
  Wait(100);
  EXPECT_EQ(hero->GetArmorPowerUpValue(), 5);
  EXPECT_EQ(Sent(), Lines());
}

TEST_F(HeroTest, HeroicPotionRaisesSpeedDamageAndArmour) {
  // The three single potions together do not count as the heroic one, although they raise the same
  // values.
  for (auto* id : {"item_potion_attack", "item_potion_defence", "item_potion_speed"}) hero->UsePotion(Make(id));
  EXPECT_FALSE(hero->HasPowerUp(PowerUpType::Heroic));
  EXPECT_FLOAT_EQ(hero->GetSpeedPowerUpValue(), 1.5f);
  // Needed so that the values below come from the heroic potion alone.
  hero->ClearPowerUps();

  hero->UsePotion(Make("item_potion_heroic"));
  EXPECT_TRUE(hero->HasPowerUp(PowerUpType::Heroic) && hero->HasPowerUp(PowerUpType::Speed));
  EXPECT_EQ(hero->GetSpeedPowerUpValue(), 2);
  EXPECT_FLOAT_EQ(hero->GetDamagePowerUpValue(), 0.3f);
  EXPECT_FLOAT_EQ(hero->GetArmorPowerUpValue(), 0.3f);
  EXPECT_EQ(hero->GetHealPowerUpValue(), 0);
  hero->UsePotion(Make("item_potion_healing"));
  EXPECT_FLOAT_EQ(hero->GetHealPowerUpValue(), 1);
}

TEST_F(HeroTest, LeavingAreaRemovesOnlyBonusOfThatArea) {
  hero->AddPowerUp(PowerUpType::Damage, "here", 1);
  hero->AddPowerUp(PowerUpType::Damage, "there", 2);
  hero->AddPowerUp(PowerUpType::Armor, "here", 4);
  hero->AddPowerUp(PowerUpType::Damage, "here", 8);
  // Bonuses of one type add up, even two from the same area: 1 + 2 + 8 = 11. Leaving "here"
  // removes both the 1 and the 8 but not the armour from that area.
  EXPECT_EQ(hero->GetDamagePowerUpValue(), 11);
  hero->RemovePowerUp(PowerUpType::Damage, "here");
  EXPECT_EQ(std::pair(hero->GetDamagePowerUpValue(), hero->GetArmorPowerUpValue()), std::pair(2.0f, 4.0f));
}

}  // namespace
}  // namespace hero_test
