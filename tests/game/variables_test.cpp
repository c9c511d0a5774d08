#include "data/geometry.h"
#include "data/kinds.h"
#include "foundation/record_json.h"
#include "game/game_variables.h"
#include "kit/kit.h"

namespace {

using namespace rpg::game;
using VariablesTest = kit::PeerTest;

const std::string kInvalidName = "<0> rpg.game.Variables.IsValidVariableName:invalid name ";

// The text of a store that lies inside another.
std::string Nested(std::string entries) {
  return R"({"$type":"rpg.game.Variables, thornquill","v":{)" + entries + "}}";
}

TEST_F(VariablesTest, OldPositionWithClassTagCanStillBeRead) {
  auto store = vald::FromJSON<Variables>(R"({"v":{"at":{"$type":"rpg.game.Position, thornquill","x":1,"z":3},"n":2}})");
  ASSERT_TRUE(store);
  EXPECT_EQ(store->GetVariable<Position>("at"), Position(1, 0, 3));
  EXPECT_EQ(store->GetVariable_Int("n"), 2);
}

TEST_F(VariablesTest, EveryVariableTypeKeepsItsValueAfterLoad) {
  Variables store;
  store.SetVariable_String("count", "replaced in its place");
  store.SetVariable_Bool("flag", true);
  store.SetVariable_Int("count", 7);
  store.SetVariable_Float("half", 0.5f);
  store.SetVariable_Float("whole", 2);
  store.SetVariable_String("word", "true");
  store.SetVariable_String("nothing", "");
  store.SetVariable("damage", DamageType::Poison);
  store.SetVariable("place", std::make_shared<Transformation>(Position(1, 0, 0)));
  store.SetVariable_Variables("inner", std::make_shared<Variables>());
  store.GetVariable_Variables("inner")->SetVariable_Int("zero", 0);

  std::string text = vald::ToJSON(store);
  EXPECT_TRUE(text.starts_with(R"({"v":{"count":7,"flag":true,"half":0.5,"whole":2.0,"word":"true","nothing":null,)"
                               R"("damage":4,"place":{"$type":"rpg.game.Transformation, thornquill",)"))
      << text;
  EXPECT_TRUE(text.ends_with(R"("inner":)" + Nested(R"("zero":0)") + "}}")) << text;

  for (const Variables& read : {store, *vald::FromJSON<Variables>(text)}) {
    EXPECT_TRUE(read.GetVariable_Bool("flag"));
    EXPECT_EQ(read.GetVariable_Int("count"), 7);
    EXPECT_EQ(read.GetVariable_Float("half"), 0.5f);
    EXPECT_EQ(read.GetVariable_Float("whole"), 2);
    EXPECT_EQ(read.GetVariable_String("word"), "true");
    EXPECT_EQ(read.GetVariable<DamageType>("damage"), DamageType::Poison);
    EXPECT_EQ(read.GetVariable<std::shared_ptr<Transformation>>("place")->position.x, 1);
    EXPECT_EQ(read.GetVariable_Variables("inner")->GetVariable_Int("zero", 9), 0);
    EXPECT_TRUE(read.IsExist("nothing"));

    // Of another kind, or not there.
    EXPECT_FALSE(read.GetVariable_Bool("word"));
    EXPECT_FALSE(read.GetVariable_Bool("count"));
    EXPECT_EQ(read.GetVariable_Int("whole", 9), 9);
    EXPECT_EQ(read.GetVariable_Float("count", 9), 9);
    EXPECT_EQ(read.GetVariable_String("count"), "");
    EXPECT_EQ(read.GetVariable<std::string>("nothing", "else"), "else");
    EXPECT_FALSE(read.GetVariable_Variables("place"));
    EXPECT_EQ(read.GetVariable_Int("Count", 9), 9);
  }
  EXPECT_EQ(log.lines().size(), 0u);
}

TEST_F(VariablesTest, EnumReadsFromNumberOrName) {
  constexpr DamageType kDefault = DamageType::Fall;
  const std::pair<std::string, DamageType> cases[] = {
      {"8", DamageType::Fire},
      {"0", DamageType::Unknown},
      {"4294967297", DamageType::Hit},
      {R"("Drown")", DamageType::Drown},
      {R"("4")", DamageType::Poison},
      {"9", kDefault},
      {R"("drown")", kDefault},
      {R"("9")", kDefault},
      {"4.0", kDefault},
      {"true", kDefault},
      {"null", kDefault},
  };
  for (auto& [stored, expected] : cases)
    EXPECT_EQ(vald::FromJSON<Variables>(R"({"v":{"x":)" + stored + "}}")->GetVariable("x", kDefault), expected)
        << stored;
}

TEST_F(VariablesTest, DeletesVariablesAndRejectsEmptyNames) {
  Variables store;
  store.SetVariable_Int("", 1);
  EXPECT_TRUE(store.empty());
  EXPECT_EQ(store.GetVariable_Int("", 5), 5);
  store.DeleteVariable("");
  EXPECT_FALSE(store.IsExist(""));
  EXPECT_EQ(log.errors(), std::vector(3, kInvalidName));

  store.SetVariable_Int("a", 1);
  store.SetVariable_Int("b", 2);
  store.DeleteVariable("a");
  EXPECT_EQ(vald::ToJSON(store), R"({"v":{"b":2}})");
  store.Clear();
  EXPECT_EQ(vald::ToJSON(store), R"({"v":{}})");
}

TEST_F(VariablesTest, LevelAndQuestProgressIsSaved) {
  GameVariables progress;
  EXPECT_FALSE(progress.IsLevelOpen("level_asked"));
  progress.OpenLevel("level_camp");
  EXPECT_TRUE(progress.HasLevelFoundSecrets("level_camp"));
  progress.SetLevelFoundSecrets("level_camp", 3);
  progress.OpenLevel("level_camp");
  progress.CompleteLevel("level_cave");
  progress.SetGlobalQuestVariable("met", "true");
  progress.SetGlobalQuestVariable("loud", "True");
  progress.SetGlobalQuestVariable("blank", "");

  std::string text = vald::ToJSON(progress);
  EXPECT_EQ(text, R"({"m_variables":{"v":{"sys_globalQuestVariables":)" +
                      Nested(R"("met":"true","loud":"True","blank":null)") +                     //
                      R"(,"level_asked":)" + Nested("") +                                        //
                      R"(,"level_camp":)" + Nested(R"("sys_open":true,"sys_secretsFound":3)") +  //
                      R"(,"level_cave":)" + Nested(R"("sys_completed":true)") + "}}}");

  auto loaded = vald::FromJSON<GameVariables>(text);
  EXPECT_TRUE(loaded->IsLevelOpen("level_camp"));
  EXPECT_FALSE(loaded->IsLevelCompleted("level_camp"));
  EXPECT_EQ(loaded->GetLevelFoundSecrets("level_camp"), 3);
  EXPECT_FALSE(loaded->IsLevelOpen("level_cave"));
  EXPECT_TRUE(loaded->IsLevelCompleted("level_cave"));
  EXPECT_FALSE(loaded->HasLevelFoundSecrets("level_cave"));
  EXPECT_TRUE(loaded->GetGlobalQuestVariable_Bool("met"));
  EXPECT_FALSE(loaded->GetGlobalQuestVariable_Bool("loud"));
  EXPECT_EQ(loaded->GetGlobalQuestVariable("loud"), "True");
  EXPECT_EQ(loaded->GetGlobalQuestVariable("blank"), "");
  EXPECT_EQ(vald::ToJSON(*loaded), text);
}

TEST_F(VariablesTest, BrokenSavedVariablesAreReplacedByEmptyOnes) {
  for (const char* text :
       {"{}", R"({"m_variables":null})", R"({"m_variables":{"v":{"sys_globalQuestVariables":5}}})"}) {
    auto loaded = vald::FromJSON<GameVariables>(text);
    loaded->SetGlobalQuestVariable("met", "true");
    EXPECT_EQ(vald::ToJSON(*loaded),
              R"({"m_variables":{"v":{"sys_globalQuestVariables":)" + Nested(R"("met":"true")") + "}}}");
  }
}

TEST_F(VariablesTest, EmptyLevelIdChangesNothing) {
  GameVariables progress;
  progress.OpenLevel("");
  progress.CompleteLevel("");
  progress.SetLevelFoundSecrets("", 2);
  EXPECT_FALSE(progress.IsLevelOpen("") || progress.IsLevelCompleted("") || progress.HasLevelFoundSecrets(""));
  EXPECT_EQ(progress.GetLevelFoundSecrets(""), 0);
  EXPECT_EQ(log.lines().size(), 0u);

  progress.GetLevelVariables("")->SetVariable_Int("lost", 1);
  EXPECT_EQ(log.errors(), std::vector(2, kInvalidName));
  EXPECT_EQ(vald::ToJSON(progress), vald::ToJSON(GameVariables()));
}

}  // namespace
