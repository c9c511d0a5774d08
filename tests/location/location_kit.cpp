/*
 * Builds the small world the location tests run in: fixed item tables, a location read from short
 * JSON, and the means to save, reload and advance it. The constructor sets the tables, starts the
 * game data, puts a recorder in front of the event bus and loads an empty location. Load keeps the
 * record as text in m_record, from which Saved and Reload read a fresh original each time.
 */
#include "location_kit.h"

#include "data/plain_items.h"
#include "foundation/game_time.h"
#include "game/events/game_events.h"
#include "kit/game_data.h"

namespace location_test {

using rpg::game::GameEvents;

namespace {

void SetTables() {
  kit::SetTable("heroes", "id, upgrade, experience, points, health, damage, armor\nhero_ann, 1, 0, 0, 50, 2, 0");
  kit::SetTable("weapons", "id, upgrade, hero_level, damage\nweapon_axe, 1, 1, 8");
  kit::SetTable("shields", "id, upgrade, block\nshield_door, 1, 9");
  kit::SetTable("enemies", R"(id, health, protection_health, drop
enemy_rat,        20,    , drop_rat
enemy_skeleton,   20,  10, drop_bones
enemy_zombie,     20
enemy_boss,     1000, 200)");
  kit::SetTable("pets", "id, health, protection_health\npet_skeleton, 30");
  kit::SetTable("hp", "id, health, drop\nhp_tree, 30, drop_tree\nhp_stone, 50\nhp_coal, 50\nhp_barrel, 10");

  std::string rows = R"(id, type, duration, cooldown, value, health
inter_slow,              ,          2
inter_heal,          heal,           ,  , 50
inter_healing_point, healing_point,  ,  ,  5
inter_dry_well,      healing_point
inter_switch,        switch,         ,  ,  3
inter_bomb,          bomb,           , 3,   ,   5
inter_explosion,     explosion,      ,  ,   ,  10
inter_cage,          cage,           ,  ,   ,  60
inter_train,         train,          ,  ,  2, 100
inter_wreck,         train,          ,  ,   , 100)";
  for (const char* kind : {"onetime", "npc", "torch", "transportable", "movable", "shop", "statemachine", "gate",
                           "door", "trigger", "exit", "treasure", "storage", "locationDoor", "tomb", "platform"})
    rows += fmt::format("\ninter_{0}, {0}", kind);
  kit::SetTable("interactables", rows);
}

}  // namespace

std::string Json(std::string text) {
  std::string json;
  // {<Drop>,'da':2} becomes {"$type":"rpg.location.Drop, thornquill","da":2}. Values can't contain
  // these three signs, but finished JSON without them passes unchanged, so saved text can be
  // loaded again.
  for (char c : text) {
    if (c == '<') json += R"("$type":"rpg.location.)";
    else if (c == '>') json += R"(, thornquill")";
    else json += c == '\'' ? '"' : c;
  }
  return json;
}

LocationTest::LocationTest() {
  SetTables();
  kit::StartGameData();
  rpg::gameitem::Enemy::SetHealthMultilier(1);
  rpg::gameitem::Pet::SetHealthMultiplier(1);
  TQEvents::sendEvent.Bind([this](std::string_view receiver, auto eventType, rt::Value&& data) {
    rpg::game::IEvent e(receiver, eventType, std::move(data));
    // The text must be taken before the event is moved into the bus.
    m_sent.push_back(e.ToString());
    GameEvents::SendEvent(std::move(e));
  });
  Load("");
  log.Clear();
}

void LocationTest::Load(std::string objects, std::string state) {
  m_record = Json("{'objects':{" + objects + "}}");
  location = Record();
  // Throws because a failed ASSERT would only leave this function, and the test would go on with a
  // null location.
  if (!location) throw std::runtime_error(testing::PrintToString(log.errors()));
  location->Init("level_test", vald::FromJSON<LocationState>(Json(state)).get());
}

std::string LocationTest::Saved(std::span<const std::string> excludedHeroes) const {
  return vald::ToJSON(*location->GetState(Record().get(), excludedHeroes));
}

void LocationTest::Reload() {
  // References that Add gave before this belong to the former location.
  auto state = vald::FromJSON<LocationState>(Saved());
  location = Record();
  location->Init("level_test", state.get());
}

Lines LocationTest::Sent() {
  // Handlers may send further events, so one pass isn't enough.
  do GameEvents::SendAllEvents();
  while (!GameEvents::idle());
  return std::exchange(m_sent, {});
}

void LocationTest::Wait(float seconds) {
  // Wait(0.6) makes steps of 0.25, 0.25 and about 0.1; zero or less makes none.
  for (; seconds > 0; seconds -= 0.25f) {  // a longer frame counts for less
    rt::Clock::current().Advance(std::min(seconds, 0.25f));
    vald::GameTime::Update(false);
  }
}

}  // namespace location_test
