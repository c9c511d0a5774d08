/*
 * Writes a save slot in the form of an older version, opens it and compares what the save patches
 * leave behind. Small helpers build the JSON texts with an apostrophe for each double quote, and
 * Upgrade converts and stores them in slot 0 before opening the slot. The large table takes the
 * patches one situation at a time; the later tests cover equipped items, a journal rebuilt from
 * quest states, and a patch that fails.
 */
#include <filesystem>

#include "archive_kit.h"
#include "data/game_item_manager.h"
#include "game/hero/hero.h"
#include "game/hero/new_heroes.h"
#include "game/journal.h"
#include "shell/saves/patches/save_patcher.h"
#include "shell/services/serializer.h"

namespace {

using namespace rpg;
using Entries = rt::OrderedMap<std::string, std::string>;  // below the slot; ' stands for "

// Replaces each apostrophe, so no test value may contain one of its own.
std::string Quoted(std::string text) {
  std::ranges::replace(text, '\'', '"');
  return text;
}

// Text of the "game" entry around one or more stores. Several stores are joined by the caller with
// commas, and an empty string gives a game without any.
std::string Progress(std::string stores) {
  return "{'gameVariables':{'m_variables':{'v':{" + stores + "}}}}";
}

// One named set of variables with its type name. Patches that create a store must write this same
// form, since the results are compared as text.
std::string Store(std::string name, std::string values) {
  return "'" + name + "':{'$type':'rpg.game.Variables, thornquill','v':{" + values + "}}";
}

std::string Flags(std::string values) {
  return Progress(Store("sys_globalQuestVariables", values));
}

// The state of a quest with one subquest. The text in more lands beside nodeStates, after its
// closing braces, and so has to begin with a comma, as ",'currentNodes':[]" does.
std::string Subquest(std::string nodeID, std::string state, std::string more = {}) {
  return "{'nodeStates':{'" + nodeID +
         "':{'$type':'rpg.questsystem.SubquestNode+SubquestNodeState, thornquill','questState':" + state + "}}" + more +
         "}";
}

std::string StateOf(std::string location) {
  return "locations/level_" + location + ".locationstate";
}

std::string QuestsOf(std::string location) {
  return "locations/level_" + location + ".queststate";
}

struct PatchesTest : ArchiveTest {
  // Slot 0, as that version wrote it. Its hero wears nothing, unless the entries have another.
  void Upgrade(std::string version, const Entries& entries) {
    // Clears the slot, or entries of the preceding case would take part in this one.
    App::dataProvider().DeleteFolder("saves/0");
    // Stored before the entries, so that a "hero" among them replaces it.
    Put("saves/0/hero", R"({"weaponSlotIndex":-1,"hatSlotIndex":-1,"shieldSlotIndex":-1})");
    Put("saves/0/info", Quoted("{'gameVersion':{'fullVersion':'" + version + "'},'heroLevel':7,'defaultHero':true}"));
    for (auto& [name, text] : entries) Put("saves/0/" + name, Quoted(text));
    // Opening the slot is what runs the patches.
    App::CreateSaveProvider(0);
  }
  static std::string version() { return App::GetSaveInfo(0)->gameVersion->fullVersion(); }
};

TEST_F(PatchesTest, EachSavePatchRepairsOldSaveOnlyOnce) {
  const std::string open = "'sys_open':true", skull = Store("level_bald_skull", open);
  const std::string dungeon = Store("level_random_dungeon04", open), gate = Store("level_c2_big_gate", open);
  // The subquest stands at some other node, which is what makes the patch switch off
  // graveyard_column2. With 'nid#aae123:605' as the current node, the camp stays as it was.
  const std::string camp = StateOf("camp"), awayFromColumn = Subquest("q", "{'currentNodes':['x']}");
  const std::string column = "'graveyard_column2':{'ia':false}", place = "{'position':{'x':1.5}}";
  const std::string warrior = "{'playedRobbery':[7,'level_c2_road_encounter_first_warrior']}";
  const std::string tavern = StateOf("c2_interior_tavern"), last = QuestsOf("c3_final_interior_dungeon");
  const std::string boss = QuestsOf("bandit_boss"), bossQuest = "EySfVwyVi0mEsHxZKho1";
  const std::string bossNode = "'nodeStates':{'YpjayMEajUGgxubWgPdl':{'passed':true}}";
  // Leaves two objects open, 'save' and 'currentLocationState'. The cases close them with "}}" and
  // add the brace of the game itself.
  const std::string oldPlace = "'currentLocationState':{'entered':true,'save':{'hasHeroPos':true,'heroTrans':" + place;
  // One old save and what it must become. Besides repairs, the table holds saves that look similar
  // but must be left alone, because they are too old, already past that point or lack the needed
  // state.
  struct Case {
    // The version before and after opening. It does not simply jump to the newest: 1.0.9 stays
    // 1.0.9 if its content gives no patch any work. It may also rise with the listed entries
    // unchanged, as from 0.9.9 to 0.9.14, where the hammer is not given.
    std::string from, to;
    // Entries missing from changed must keep their exact text. An empty text there means that
    // nothing is left to read, as for c2_random_dungeon01. Order counts as well: a missing store
    // is added after the existing ones, as the gate after the skull, while an existing one is
    // filled in at its place.
    Entries before, changed;
  } cases[] = {
      {"0.9.9",
       "0.9.11",
       {{camp, "{'objects':{'graveyard_column2':{'ia':true}}}"}, {QuestsOf("camp"), awayFromColumn}},
       {{camp, "{'objects':{" + column + "}}"}}},
      {"0.9.9",
       "0.9.11",
       {{camp, "{'objects':{},'customData':{}}"}, {QuestsOf("camp"), awayFromColumn}},
       {{camp, "{'objects':{" + column + "},'customData':{}}"}}},
      {"0.9.9", "0.9.9", {{camp, "{'objects':{'graveyard_column2':{'t':{}}}}"}, {QuestsOf("camp"), awayFromColumn}}},
      {"0.9.9", "0.9.9", {{camp, "{}"}, {QuestsOf("camp"), Subquest("q", "{'currentNodes':['nid#aae123:605']}")}}},
      {"0.9.10",
       "0.9.14",
       {{"game", "{'questItems':['a']}"},
        {StateOf("smith_dungeon"), "{'deletedObjects':['soldier_red_enemy']}"},
        {QuestsOf("smith"), "{'nodeStates':{'questNode33':{}}}"}},
       {{"game", "{'questItems':['item_quest_smithhammer','a']}"}}},
      {"0.9.9",
       "0.9.14",  // too old for the hammer
       {{"game", "{'questItems':[]}"},
        {StateOf("smith_dungeon"), "{'deletedObjects':['soldier_red_enemy']}"},
        {QuestsOf("smith"), "{'nodeStates':{'questNode33':{}}}"}}},
      {"0.9.12",
       "0.9.18",
       {{"game", "{" + oldPlace + "}}}"}},
       {{"game", "{" + oldPlace + "}},'currentLocationEntered':true,'currentLocationSavePos':" + place + "}"}}},
      {"0.9.31", "0.9.80", {{"game", Progress(skull)}}, {{"game", Progress(skull + "," + gate)}}},
      {"0.9.31",
       "0.9.80",
       {{"game", Progress(Store("level_c2_big_gate", "") + "," + skull)}},
       {{"game", Progress(gate + "," + skull)}}},
      {"0.9.80",
       "0.9.83",
       {{"game", Progress("'level_c2_big_gate':{'v':{'sys_open':false}}," + dungeon)}},
       {{"game", Progress(gate + "," + dungeon)}}},
      {"0.9.83",
       "0.9.84",
       {{"game", Flags("'butcher_speaked':'false'")},
        {QuestsOf("c2_butcher"), "{'currentNodes':['6_GiGDqQdEmmGg9XA76h','xFVsaXubCE6pDP8I_Y3d']}"}},
       {{"game", Flags("'butcher_speaked':'true','butcher_take_pie':'true'")}}},
      {"0.9.84",
       "0.9.85",
       {{boss, Subquest(bossQuest, "{" + bossNode + ",'currentNodes':['12f0E4fqV06FuveRreG2']}")}},
       {{boss, Subquest(bossQuest, "{" + bossNode + ",'currentNodes':['12f0E4fqV06FuveRreG2','WKdSq6iK2k6wHtt1Rwj3']}",
                        ",'currentNodes':[]")}}},
      {"0.9.85", "0.9.86", {{StateOf("c2_random_dungeon01"), "{}"}}, {{StateOf("c2_random_dungeon01"), ""}}},
      {"0.9.86",
       "0.9.90",
       {{"world_map", warrior}, {"game", Progress(Store("level_c3_swamp_lord", "'a':1"))}},
       {{"game", Progress(Store("level_c3_swamp_lord", "'a':1," + open))}}},
      {"0.9.90",
       "0.9.95",
       {{tavern, "{'objects':{'npc_dealer':{'ia':true}}}"},
        {"game", Flags("'tavern_thief_quest1':'no'")},
        {QuestsOf("c2_interior_tavern"), Subquest("q",
                                                  "{'nodeStates':{'MBuzYX7KzEypM0tnaBal':{'passed':true}},"
                                                  "'currentNodes':['t1IkmzMOlEOd8S1DLwCc']}")}},
       {{tavern, "{'objects':{'npc_dealer':{},'npc_dealer_shop':{'ia':true}}}"},
        {"game", Flags("'tavern_thief_quest1':'true'")}}},
      {"0.9.95",
       "1.0.8",
       {{QuestsOf("c3_bandits_camp"), "{'currentNodes':['VMs8mubJrUKd9_cCf6S8','b']}"},
        {QuestsOf("camp"), Subquest("nid#aae306:542", "{'currentNodes':['nid#aae0d5:475']}")}},
       {{QuestsOf("c3_bandits_camp"), "{'currentNodes':['b','iLn52ZXEmkaVMOeLfY73']}"},
        {QuestsOf("camp"), Subquest("nid#aae306:542", "{'currentNodes':['nid#aae0d5:473']}")}}},
      {"1.0.10",
       "1.0.11",
       {{last, "{'currentNodes':['tPlUJOT3AUq_WNTIH4le','YhV0iU3QAUeWKbuO7FSs']}"}},
       {{last, "{'currentNodes':['YhV0iU3QAUeWKbuO7FSs','t_LITlvCKkSfUl31TX11']}"}}},
      {"1.0.9", "1.0.9", {{last, "{'currentNodes':['tPlUJOT3AUq_WNTIH4le']}"}}},
      {"1.0.11",
       "1.0.15",
       {{"world_map", "{'playedRobbery':[]}"},
        {StateOf("c2_tavern_out"), "{}"},
        {"game", Progress("'level_c3_swamp_lord':null")}},
       {{"game", Progress(Store("level_c3_swamp_lord", open))}}},
      {"1.0.15", "1.0.15", {{"world_map", warrior}, {"game", Progress("")}}},
  };
  // The archive on disk. Its presence shows whether opening the slot has written anything.
  const std::string file = folder.path() + "/thornquill_save";
  for (const Case& c : cases) {
    SCOPED_TRACE(c.from + " to " + c.to);
    Upgrade(c.from, c.before);
    // remove() returns true if the file was there, so this checks that the archive was written
    // exactly when the version changed. Storing entries with Put does not write it by itself.
    EXPECT_EQ(std::filesystem::remove(file), c.from != c.to);
    App::CreateSaveProvider(0);
    // The second opening finds nothing left to patch, so the removed file must not come back.
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(version(), c.to);
    // Patching rewrites the version inside "info" and must keep the fields next to it.
    EXPECT_EQ(App::GetSaveInfo(0)->heroLevel, 7);
    // Walks the entries of before, so an entry that is expected to change has to be listed there
    // too.
    for (auto& [name, text] : c.before)
      EXPECT_EQ(Text("saves/0/" + name), Quoted(c.changed.contains(name) ? *c.changed.Get(name) : text));
  }
  EXPECT_FALSE(log.Has("save patch"));
  // Without a version there is nothing to patch.
  EXPECT_FALSE(patch::SavePatcher::IsPatchNeeded(std::nullopt));
}

TEST_F(PatchesTest, UpgradingSaveRemovesEquippedItemsFromBackpack) {
  auto hero = GameHelpers::CreateHero(true, true);
  for (const char* item : {"hat_hood", "weapon_sword"})
    hero->PutToBackpack(gameitem::Hero::BackpackType::Backpack, gameitem::GameItemManager::CreateGameItem(item), 1);
  // substr(1) cuts the opening brace of the serialized hero, so that the slot numbers can be put
  // in front of its fields. The sword went in second and is slot 1. The hood is in slot 0 and must
  // be worn although no hatSlotIndex is given, and a null index must not stop the upgrade.
  Upgrade("0.9.18", {{"hero", "{'weaponSlotIndex':1,'shieldSlotIndex':null," + Serializer::Serialize(hero).substr(1)}});
  hero = App::LoadHeroFromSave(0);
  EXPECT_EQ(version(), "0.9.31");
  ASSERT_TRUE(hero->hat() && hero->equippedWeapon());
  EXPECT_EQ(hero->weapon()->itemID(), "weapon_sword");
  // Worn items are moved, not copied, so each slot of the backpack is empty afterwards.
  EXPECT_EQ(hero->backpack().GetEmptySlotCount(), hero->backpack().slotCount());
}

TEST_F(PatchesTest, JournalIsRebuiltFromOldQuests) {
  // Nodes are numbered by line from the talk as t.1: "Why?" is t.4, "How?" is t.6, the tasks are
  // t.8 and t.9, and the last line is t.10.
  AddFile("Locations/level_smith.script", R"(t:
  talk npc_smith
    npc: Hello.
    ask: Well?
      answer: Why?
        npc: Because.
      answer: How?
  quest npc_smith
    task "Done": used anvil
    task "Open": used forge
  say npc_smith: Not yet heard.
)");
  rt::Json graph = rt::Resources::ReadJson("Locations/level_smith.quest.json");
  std::string passed;
  for (auto& node : *graph.Get("m_nodes")->GetIf<rt::Json::Array>()) {
    const std::string& id = *node.Get("nodeID")->GetIf<std::string>();
    // Marks everything as passed but the answer not chosen, the open task and the line not yet
    // heard.
    if (id != "t.6" && id != "t.9" && id != "t.10") passed += (passed.empty() ? "'" : ",'") + id + "':{'passed':true}";
  }
  Upgrade("0.9.12", {{"game", "{'currentLocationState':{'entered':true}}"},
                     {QuestsOf("smith"), "{'nodeStates':{" + passed + "}}"}});

  rt::Json game;
  ASSERT_TRUE(rt::Json::Parse(Text("saves/0/game"), game) && game.Get("journal"));
  EXPECT_TRUE(game.Get("currentLocationEntered"));
  auto journal = Serializer::Deserialize<game::Journal>(game.Get("journal")->Write());
  auto smith = journal->GetLocation("level_smith")->GetNPC("npc_smith");
  ASSERT_TRUE(smith && smith->conversationCount() == 1);
  std::string said;
  // Takes the last character of each speech's id, and "h" marks the hero's lines. "2 3 4h 5 " is
  // thus the path through "Why?", without the other answer.
  for (auto& [hero, speech] : smith->conversations[0]->speeches) said += speech.back() + std::string(hero ? "h " : " ");
  EXPECT_EQ(said, "2 3 4h 5 ");
  ASSERT_EQ(smith->tasks.size(), 2u);
  // A passed task is closed, and one that was reached but not passed is still active.
  EXPECT_EQ(smith->GetTask("t.8")->taskState, game::Journal::Task::TaskState::Closed);
  EXPECT_EQ(smith->GetTask("t.9")->taskState, game::Journal::Task::TaskState::Active);
}

TEST_F(PatchesTest, FailedPatchDoesNotStopOthers) {
  AddFile("Locations/level_goblins.quest.json", "{}");  // no start
  // The goblins' graph makes one patch fail and log it. The dungeon entry gives a later patch
  // work, so reaching 0.9.86 proves that the run went on.
  Upgrade("0.9.12", {{"game", "{}"}, {QuestsOf("goblins"), "{}"}, {StateOf("c2_random_dungeon01"), "{}"}});
  EXPECT_TRUE(log.Has("save patch"));
  EXPECT_EQ(version(), "0.9.86");
}

}  // namespace
