#include "quests/script/script.h"
#include "game/events/story.h"

#include <set>

#include "data/localization.h"
#include "foundation/record_json.h"
#include "game/location/location.h"
#include "quest_kit.h"
#include "runtime/scene/resources.h"

namespace quests {
namespace {

using ScriptTest = GraphTest;
using rt::Resources;

constexpr std::string_view kEverything = R"(
# Every word there is.
a:
  close odo
  achieve brave
  show door
  give item_quest_key
  take item_quest_key
  use lever
  scene final1
  open level_woods
  cutscene dawn
  music war
  point
  signal up
  set forge = lit
  state cage = open
  xp xp_talk
  sleep 0.5
  run cellar
  if all(dead wolf, picked key, any(used lever, uses lever, not state cage = open))
    say odo: Hm.
  wait all(all(has item_wood, wears hat_hood, var forge = lit), any(mode Coop, arrived, leaving), after 1)
  mutter odo: Hm.
  quest odo unmarked unlisted
    task "One": all(inside plate hero, holds plate hp_crate, matches plate "box")
    task "Two": event victory
    task "Three": use lever
subquest cellar:
  b:
    secret
    talk pim
      ask: One?
        answer as x: X.
        answer if has item_wood: Y.
          gift item_sc
        answer: 3
          again
        answer: 4
        answer: 5
        answer: 6
        leave: 7
      if has item_wood
        pay item_wood
        xp xp_talk
      npc: Hm.
      ask: Two?
        same x
        answer: Z.
)";

TEST_F(ScriptTest, ScriptCanExpressEveryQuestNodeType) {
  std::set<std::string> unwritten;
  for (const rt::Type* type : rt::allTypes())
    if (type->Is(Node::StaticType()) && type->make) unwritten.insert(type->name);
  EXPECT_EQ(unwritten.size(), 60u);

  Play(kEverything);
  std::set<std::string> ids;
  graph->ForeachNode([&](Node& node) {
    unwritten.erase(node.type().name);
    EXPECT_TRUE(ids.insert(node.nodeID).second) << node.nodeID;
    for (Node* next : node.outNodes()) EXPECT_TRUE(!next || std::ranges::count(next->inNodes(), &node)) << node.nodeID;
    for (Node* from : node.inNodes()) EXPECT_TRUE(!from || std::ranges::count(from->outNodes(), &node)) << node.nodeID;
  });
  EXPECT_EQ(unwritten, std::set<std::string>());
}

TEST_F(ScriptTest, QuestThreadsMarkedLaterDoNotStartAutomatically) {
  EXPECT_EQ(Play("a:\r\n  signal a\r\n  start c\r\n  signal a2\r\nlater c:\r\n  signal c\r\nb:\r\n  signal b\r\n"),
            (Texts{"M2A_DecorationEvent - a", "M2A_DecorationEvent - c", "M2A_DecorationEvent - a2",
                   "M2A_DecorationEvent - b"}));
}

TEST_F(ScriptTest, MistakeIsReportedWithLineAndExpectation) {
  std::pair<const char*, const char*> cases[] = {
      {"a:\n  opne level", "2: expected one of show hide "},
      {"a:\n  open", "2: expected its levelID, found the end of the line"},
      {"a:\n  open a b", "2: expected the end of the line, found \"b\""},
      {"a:\n  set a b", "2: expected \"=\", found \"b\""},
      {"a:\n  sleep soon", "2: expected a number, found \"soon\""},
      {"a:\n  wait mode Alone", "2: expected one of None Single Coop Couch, found \"Alone\""},
      {"a:\n  wait any(arrived, arrived, arrived, arrived)", "2: expected \")\", found \",\""},
      {"a:\n  wait matches t \"[\"", "2: expected a regular expression"},
      {"a:\n  wait var a = \"b", "2: expected a closing quotation mark"},
      {"a:\n  if not after 2\n    secret", "2: expected \"after\" to stand in a \"wait\""},
      {"secret", "1: expected \":\", found the end of the line"},
      {"  a:", "1: expected the line to begin under"},
      {"a:\n\tsecret", "2: expected blanks"},
      {"a:\n    secret\n  secret", "3: expected the line to begin under"},
      {"a:\n  secret\n    secret", "3: expected this line not to be indented"},
      {"a:\n  if arrived", "2: expected indented lines"},
      {"a:\n  else\n    secret", "2: expected an \"if\" before"},
      {"a:\n  secret\na:\n  secret", "3: expected a new name, found \"a\" again"},
      {"a:\n  secret as x\n  secret as x", "3: expected a new name"},
      {"a:\n  goto b", "2: expected a thread \"b\""},
      {"a:\n  goto a\n  secret", "3: expected no further line"},
      {"later a:\n  secret", "1: expected a line that starts this thread"},
      {"a:\n  run b", "2: expected \"subquest b:\" further down"},
      {"a:\n  run b\nsubquest b:\n  c:\n    run b", "5: expected one \"run b\" alone"},
      {"subquest ../b:\n  c:\n    secret", "1: expected a name of letters"},
      {"a:\n  npc: Hello.", "2: expected one of show hide "},
      {"a:\n  talk odo\n    wait arrived", "3: expected one of show hide "},
      {"a:\n  talk odo\n    npc:", "3: expected a text"},
      {"a:\n  talk odo\n    again", "3: expected \"again\" to stand under an answer"},
      {"a:\n  talk odo\n    ask: Q\n      answer: A\n        again", "3: expected a \"leave\""},
      {"a:\n  talk odo\n    ask: Q\n      answer: A\n      same x", "5: expected the id of an earlier answer"},
      {"a:\n  quest\n    task 1: arrived\n    task 2: arrived\n    task 3: arrived\n    task 4: arrived",
       "6: expected at most three tasks"},
      {"a:\n  if arived\n    secret\n  else\n    secret", "2: expected one of all any "},

      // What would go wrong only in the game
      {"a:\n  talk odo\n    ask: Q\n      answer if arrived: A", "3: expected something to choose"},
      {"a:\n  talk odo\n    ask: Q\n      answer: 1\n      answer: 2\n      answer: 3\n      leave: 4",
       "3: expected at most three lines"},
      {"a:\n  talk odo\n    npc: Hm.\n    set paid = yes\n  sleep 0.1\n  if not var paid = yes\n    secret",
       "6: expected a line that waits between line 4 and this one"},
      {"a:\n  talk odo\n    ask: Q\n      answer if has item_sc: A\n      answer: B\n        pay item_sc\n        "
       "again\n"
       "      leave: C",
       "4: expected a line that waits between line 6"},
      {"a:\n  give item_quest_key\n  run b\nsubquest b:\n  c:\n    if has item_quest_key\n      secret",
       "6: expected a line that waits between line 2"},
      {"a:\n  talk odo\n    pay item_quest_key", "3: expected \"take\""},
      {"a:\n  take item_wood", "2: expected a quest item"},
      {"a:\n  run b\n  mutter odo: Hm.\nsubquest b:\n  c:\n    talk odo\n      npc: News.",
       "3: expected all lines of odo, who mutters, in one quest"},
      {"a:\n  talk odo\n    npc: A.\nb:\n  talk odo\n    npc: B.",
       "2: expected odo to begin with one thing to say, found line 5"},
      {"a:\n  start c\n  say odo: A.\nb:\n  secret\n  xp x\n  mutter odo: B.\nlater c:\n  talk pim\n    npc: C.",
       "3: expected odo to begin with one thing to say, found line 7"},
  };
  for (auto [text, told] : cases) {
    std::vector<ScriptMistake> mistakes = Script::Translate("t", text).mistakes;
    ASSERT_EQ(mistakes.size(), 1u) << text;
    std::string line = fmt::format("{}: {}", mistakes[0].line, mistakes[0].what());
    EXPECT_TRUE(line.starts_with(told)) << line << "\n" << text;
  }
}

TEST_F(ScriptTest, ScriptMayTestVariableItSetAfterAnyWait) {
  for (const char* between : {"sleep 0.5", "wait var x = 1", "say odo: Hm.", "if var y = 1\n    secret\n  sleep 1"}) {
    EXPECT_EQ(Script::Translate("t", fmt::format("a:\n  set x = 1\n  {}\n  if var x = 1\n    secret", between))
                  .mistakes.size(),
              0u)
        << between;
  }
}

// As a writer leaves it between two keystrokes.
TEST_F(ScriptTest, DamagedScriptIsRejectedOrPlaysWithoutErrors) {
  int refused = 0, cuts = 0;
  for (std::size_t at = 0; at < kEverything.size(); at += 7, ++cuts) {
    std::string text = std::string(kEverything).erase(at, 1 + at % 23);
    if (!Script::Translate("t", text).mistakes.empty()) ++refused;
    else Play(text);
  }
  EXPECT_GT(refused, cuts / 2);
  EXPECT_LT(refused, cuts);
  EXPECT_EQ(log.lines(), Texts());
}

template <class T>
std::shared_ptr<T> Derived(std::string_view path) {
  auto* asset = Resources::Load<rt::TextAsset>(path);
  return asset ? vald::FromJSON<T>(asset->text()) : nullptr;
}

TEST_F(ScriptTest, ProducesQuestsSecretsAndTranslatedTexts) {
  Resources::AddFile("Locations/t.script", R"(
a:
  secret
  say odo: Look: "H", as in hammer.
  run cellar
subquest cellar:
  b:
    secret
    say odo as rats: Rats.
    say odo: Changed.
    say odo: Moved.
    say odo: Twice.
    say odo: Twice.)");
  Resources::AddFile("Locations/t.texts.csv",
                     "text_id, en, de\nrats, Rats., Ratten.\na.2, , Schau.\nb.3, Old., Alt.\nb.1, , Nichts.\n"
                     "b.9, Moved., Verschoben.\nb.8, Twice., Zweimal.");

  EXPECT_TRUE(Derived<QuestSystem>("Locations/t.quest")->GetNode("a.2"));
  EXPECT_TRUE(Derived<QuestSystem>("Locations/t.cellar.quest")->GetNode("rats"));
  EXPECT_EQ(Derived<rpg::location::LocationInfo>("Locations/t.info")->secretCount, 2);
  EXPECT_EQ(log.errors().size(), 3u);
  EXPECT_TRUE(log.Has("Locations/t.texts.csv: row b.3: expected the script's text, \"Changed.\""));
  EXPECT_TRUE(log.Has("Locations/t.texts.csv: row b.8: expected the id of a line"));
  EXPECT_TRUE(log.Has("Locations/t.texts.csv: row b.1: expected the id of a line"));

  using rpg::Localization;
  EXPECT_EQ(*Derived<Localization::Texts>("Locations/t.text.en")->data.Get("t.a.2"), "Look: \"H\", as in hammer.");
  Localization::Init("de-DE", {}, nullptr);
  Localization::LoadLocationTexts(
      [](const std::string& language) { return Derived<Localization::Texts>("Locations/t.text." + language); });
  EXPECT_EQ(Localization::GetLocationText("t.rats"), "Ratten.");
  EXPECT_EQ(Localization::GetLocationText("t.b.3"), "Changed.");
  EXPECT_EQ(Localization::GetLocationText("t.b.4"), "Verschoben.");
}

TEST_F(ScriptTest, FaultyScriptReportsAllMistakesAndLoadsNoQuest) {
  Resources::AddFile("Locations/t.script", "a:\n  goto b\nc:\n  secret\n  open");
  EXPECT_FALSE(Derived<QuestSystem>("Locations/t.quest"));
  ASSERT_EQ(log.errors().size(), 2u);
  EXPECT_NE(log.errors()[0].find("Locations/t.script:2: expected"), std::string::npos);
  EXPECT_NE(log.errors()[1].find("Locations/t.script:5: expected"), std::string::npos);
}

}  // namespace
}  // namespace quests
