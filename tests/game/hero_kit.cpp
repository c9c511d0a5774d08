/*
 * Sets up the hero that the hero tests share and turns his state and events into short text they
 * can compare. The constructor fills small data tables, starts the game data from them and only
 * then makes the hero, since making him depends on the data. Contents() writes out a backpack, and
 * Sent() passes the collected events through Describe() and empties the list.
 */
#include "hero_kit.h"

#include "data/plain_items.h"
#include "foundation/game_time.h"
#include "foundation/record_json.h"
#include "kit/game_data.h"

namespace hero_test {

namespace {

// Rows that repeat an id are its successive upgrade levels, so their order matters, and for
// backpacks it is the only thing that tells levels apart. Rows may stop early when the remaining
// columns are empty. Tests rely on these numbers, for example the 4 slots of the first Backpack
// row.
void SetTables() {
  kit::SetTable("heroes", R"(id, upgrade, experience, points, health, damage, armor
hero_ann, 1,   0, 9, 50, 2, 1
hero_ann, 2, 100, 2, 60, 3, 1
hero_ann, 3, 250, 3, 70, 4, 2)");
  kit::SetTable("backpacks", R"(id, slot_count, sc
Backpack,  4
Backpack,  6, 10
Backpack, 20, 30
CampChest, 5
CampChest, 7, 10
CampChest, 9, 20)");
  kit::SetTable("weapons", R"(id, upgrade, hero_level, damage, sc, wood
weapon_stick, 1, 1,  3
weapon_axe,   1, 3,  8, 100
weapon_axe,   2, 3, 12,  50, 3
weapon_axe,   3, 3, 20,  40, 1
weapon_axe,   4, 3, 30, 900)");
  kit::SetTable("hats", "id, upgrade, armor, sc\nhat_cap, 1, 2, 10\nhat_cap, 2, 6, 20\nhat_pot, 1, 5, 40");
  kit::SetTable("shields", "id, upgrade, block\nshield_lid, 1, 4\nshield_door, 1, 9");
  kit::SetTable("items", R"(id, type, value, sc, wood, stone
item_sc
item_skin,,,1
item_wood,,,5
item_stone,,,10,2
item_torch,,,20,3,4
item_crystal_blue
item_Zinc
item_ore2
item_ore_9
item_apple,          heal,      7
item_toadstool,      heal,     -5
item_potion_heal,    heal,     30
item_potion_healing, healing, 100
item_potion_attack,  attack,   20
item_potion_defence, defence,  20
item_potion_speed,   speed,   150
item_potion_heroic,  heroic,   30
item_bomb,           explode
item_snare,          trap
item_quest_ring)");
}

constexpr std::string_view kSkills = R"({"skills": {
  "Aura": {"levels": [{"hero_level": 1, "upgradeCost": {"item_crystal_blue": 5, "item_sc": 1}}]},
  "RoundAttack": {"levels": [
    {"hero_level": 1, "value": 10, "value2": 2, "duration": 2, "cooldown": 8, "pushBack": 1, "upgradeCost": {"item_skin": 3}},
    {"hero_level": 2, "value": 15, "cooldown": 6}]},
  "PowerUpArmor": {"levels": [{"hero_level": 3}]}}})";

std::string Field(const rt::Type& type, const void* value) {
  switch (type.kind) {
    case rt::Kind::Text: return *static_cast<const std::string*>(value);
    case rt::Kind::Enum: return std::string(type.EnumeratorName(rt::ReadEnum(type, value)));
    case rt::Kind::Float: return fmt::format("{}", *static_cast<const float*>(value));
    // The cast to a reference throws if the object isn't a GameItem. Empty pointers don't get
    // here, as Describe() skips fields at their default.
    case rt::Kind::Shared: return dynamic_cast<GameItem&>(*type.pointer->get(value)).instanceID();
    default: return vald::ToJSON({type, value}, rt::TypeTags::Auto);
  }
}

// Fields that are 0 or none are left out.
std::string Describe(const rpg::game::IEvent& e) {
  std::string text = rt::EnumName(e.eventType());
  // Event data comes in several forms. A record becomes name=value pairs, an enum value its name,
  // and a number or text is added as it is. Without data the type's name stands alone, as in
  // S2S_ItemEquipped after a hat comes off.
  if (auto* record = rpg::game::PackedRecord::FindIn(e.data())) {
    for (const rt::Member& member : record->recordType().members)
      if (!rt::IsDefault(member, record->fields()))
        text += fmt::format(" {}={}", member.name,
                            Field(*member.type, static_cast<const char*>(record->fields()) + member.offset));
  } else if (auto* enumerator = e.data().GetIf<rt::EnumValue>()) {
    text += fmt::format(" {}", enumerator->type->EnumeratorName(enumerator->number));
  } else if (e.data()) {
    text += " " + (e.data().GetIf<int>() ? std::to_string(e.asInt()) : e.asString());
  }
  return text;
}

}  // namespace

std::string Contents(const Backpack& backpack) {
  std::string text;
  for (const Backpack::Slot& slot : backpack.slots()) {
    std::string id = slot.item() ? slot.item()->itemID() : "-";
    text += (text.empty() ? "" : " ") + (id.starts_with("item_") ? id.substr(5) : id);
    // The amount is shown when it isn't the usual one, 1 for an item and 0 for an empty slot. Five
    // wood give "wood*5", and an empty slot that wrongly kept an amount of 2 would show as "-*2".
    if (slot.amount() != (slot.item() ? 1 : 0)) text += fmt::format("*{}", slot.amount());
  }
  return text;
}

HeroTest::HeroTest() {
  SetTables();
  kit::StartGameData();
  rpg::gameitem::Item::SetHealMultiplier(1);
  skills = vald::FromJSON<Hero::SkillsData>(kSkills);
  hero = std::dynamic_pointer_cast<Hero>(Make("hero_ann"));
  // Fatal assertions can't be used in a constructor, so a broken setup is reported by throwing,
  // with the logged errors as the message.
  if (!hero || !log.errors().empty()) throw std::runtime_error(testing::PrintToString(log.errors()));
  hero->InitHero(skills);
}

std::shared_ptr<GameItem> HeroTest::Give(std::string_view itemID, int amount, int slotIndex) {
  std::shared_ptr<GameItem> gi = Make(itemID);
  EXPECT_TRUE(hero->PutToBackpack(kMain, gi, amount, slotIndex)) << itemID;
  // Drops all events collected so far, not just the one from this put, so a test has to call
  // Sent() first if it cares about earlier ones.
  events.clear();
  return gi;
}

Lines HeroTest::Sent() {
  Lines lines;
  for (const rpg::game::IEvent& e : events) {
    EXPECT_EQ(e.receiver(), hero->instanceID());
    lines.push_back(Describe(e));
  }
  events.clear();
  return lines;
}

// Advances in quarter seconds, so Wait(2) makes 8 updates and timed effects can run on the way
// instead of in one jump. 0.25 is exact in binary, so the steps add up without rounding.
void HeroTest::Wait(int seconds) {
  for (int i = 0; i < 4 * seconds; ++i) {
    rt::Clock::current().Advance(0.25f);
    vald::GameTime::Update(false);
  }
}

// Replaces the hero with one loaded from JSON. The members are spliced in after a comma, so they
// must be at least one "name":value pair without outer braces. The log is cleared first so that
// the exception reports errors of this load alone. Pointers a test took from the former hero don't
// belong to the new one.
void HeroTest::Restore(std::string_view members) {
  log.Clear();
  hero = vald::FromJSON<Hero>(fmt::format(R"({{"ii":"hero_ann","iid":"ann",{}}})", members));
  if (!hero) throw std::runtime_error(testing::PrintToString(log.errors()));
  hero->InitHero(skills);
}

}  // namespace hero_test
