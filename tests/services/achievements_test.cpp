/*
 * Runs the social service without a games service and checks how game events turn into achievement
 * progress. A test sends events, SendAllEvents() delivers them, and the outcome is read from an
 * achievement's currentValue or from `unlocked`, which the callback fills. Restart() creates the
 * service, so it comes before any use of `social`; it also carries the state of the previous one
 * over, unless `social` was set to null first. Define() comes before Restart(), whose new service
 * picks up the added assets.
 */
#include <ranges>

#include "data/game_item_manager.h"
#include "data/localization.h"
#include "foundation/record_json.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "game/events/things.h"
#include "runtime/render/texture.h"
#include "services/social/social.h"
#include "services_kit.h"

namespace services_test {
namespace {

using rpg::game::DamageType;
using rpg::game::GameEvents;
namespace TQEvents = rpg::game::TQEvents;
using Type = rpg::Achievement::Type;

// The shipped achievements, and no games service.
class AchievementsTest : public kit::PeerTest {
 protected:
  AchievementsTest() { StartGame(); }

  // The old state passes through JSON text with type tags, so only what survives serialisation
  // reaches the new service. The callback belongs to one Social and has to be added again each
  // time. `unlocked` is not cleared here.
  void Restart() {
    rt::Value state =
        social ? vald::FromJSON<rt::Value>(vald::ToJSON(social->GetState(), rt::TypeTags::Every)) : rt::Value();
    social = std::make_shared<rpg::Social>();
    social->Init({}, state, nullptr);
    social->InitEvents();
    social->onAchievementUnlocked.Add(social.get(), [this](const std::string& id) { unlocked.push_back(id); });
  }
  static void Define(std::string id, std::string type, std::string parameter) {
    // The goal of 100 lies far above the few events a test sends, so nothing is completed and
    // currentValue shows each step. Doubled braces are how fmt writes literal ones.
    AddFile("Social/Achievements/" + id + ".asset.json",
            fmt::format(R"({{"class": "rpg.Achievement", "_AchievementID": "{0}", "_AchievementIDGoogle": "{0}",
                            "_AchievementValue": 100, "_Type": "{1}", "_StringParameter": "{2}"}})",
                        id, type, parameter));
  }

  std::shared_ptr<rpg::Social> social;
  Lines unlocked;
};

TEST_F(AchievementsTest, EachIsEarnedOnceAndSurvivesRestart) {
  auto dies = [](const char* loid, DamageType cause) { return [=] { TQEvents::SendS2S_Dead(loid, cause); }; };
  std::map<std::string, std::function<void()>> deeds = {
      {"killWolves", dies("wolf", DamageType::Hit)},
      {"killExplosion", dies("barrel", DamageType::Explosion)},
      {"heroDeaths", dies("ann", DamageType::Hit)},
      {"heroDeathPoison", dies("ann", DamageType::Poison)},
      {"heroDeathFall", dies("ann", DamageType::Fall)},
      {"heroDeathDrown", dies("ann", DamageType::Drown)},
      {"lightTorches", [] { TQEvents::SendM2A_Interacted("torch", "bob"); }},
      {"findSecrets", TQEvents::SendM2A_OnSecretFound},
      {"openGloamfen", [] { TQEvents::SendM2A_OpenLocation("", "level_gloamfen_01"); }},
      {"completeDungeons", [] { TQEvents::SendM2A_LocationCompleted("level_random_dungeon"); }},
  };
  for (const char* id :
       {"questSmithHammer", "questSavePrincessFinal", "digTreasure", "survivalGraveyard", "buyInnBill"})
    deeds[id] = [=] { TQEvents::SendM2A_CompleteAchievement(id); };
  // The loop below walks through the deeds only, so this is what fails when an achievement is
  // shipped without a deed.
  ASSERT_EQ(rpg::Social::LoadAchievements().size(), deeds.size());

  for (auto& [id, deed] : deeds) {
    // Dropping the service makes Restart() begin with an empty state, so progress from the
    // previous deed cannot leak in.
    social = nullptr;
    Restart();
    // Delivers the deeds in one batch. exchange() empties `unlocked`, so each call returns only
    // what it caused itself.
    auto play = [&](int times) {
      while (times-- > 0) deed();
      GameEvents::SendAllEvents();
      return std::exchange(unlocked, {});
    };
    // Stops one short of the goal: with a value of 10, nine deeds unlock nothing. After the
    // restart, the first of two deeds completes it and the second must not report it again.
    EXPECT_EQ(play(int(social->social().GetAchivement(id)->value) - 1), Lines{}) << id;
    Restart();
    EXPECT_EQ(play(2), Lines{id});
    Restart();
    EXPECT_TRUE(social->IsAchievementComplete(id));
    EXPECT_EQ(play(1), Lines{}) << id;
  }
  EXPECT_EQ(log.errors(), Lines{});
}

TEST_F(AchievementsTest, EventAdvancesAchievementsWithMatchingParameters) {
  // Entries keep the blank after a comma, so "spaced" misses the skeleton that "either" counts. An
  // empty parameter matches no kill for Kill, but does match the wolf for KillExplosion. HeroDeath
  // ignores its parameter. A location must match as a whole: "dungeon" does not count
  // level_gloamfen_04_dungeon1.
  const std::array<std::string, 3> definitions[] = {{"either", "Kill", "enemy_wolf,enemy_skeleton"},
                                                    {"spaced", "Kill", "enemy_wolf, enemy_skeleton"},
                                                    {"anyKill", "Kill", ""},
                                                    {"blownWolf", "KillExplosion", "enemy_wolf"},
                                                    {"blown", "KillExplosion", ""},
                                                    {"death", "HeroDeath", "whatever"},
                                                    {"poisoned", "HeroDeathPoison", ""},
                                                    {"chest", "Interact", "inter_chest"},
                                                    {"done", "CompleteLocation", "level_random_dungeon,dungeon"}};
  for (auto& [id, type, parameter] : definitions) Define(id, type, parameter);

  // Pairs an event with the achievements it should advance, listed in the order of the
  // definitions. PoisonOnlyHero counts as a death but not as Poison. A death counts for ann and
  // not for bob; using the chest counts for bob and not for cat.
  const std::pair<std::function<void()>, Lines> cases[] = {
      {[] { TQEvents::SendS2S_Dead("bones", DamageType::Hit); }, {"either"}},
      {[] { TQEvents::SendS2S_Dead("wolf", DamageType::Explosion); }, {"either", "spaced", "blownWolf", "blown"}},
      {[] { TQEvents::SendS2S_Dead("nobody", DamageType::Explosion); }, {}},
      {[] { TQEvents::SendS2S_Dead("ann", DamageType::PoisonOnlyHero); }, {"death"}},
      {[] { TQEvents::SendS2S_Dead("bob", DamageType::Poison); }, {}},
      {[] { TQEvents::SendM2A_Interacted("chest", "bob"); }, {"chest"}},
      {[] { TQEvents::SendM2A_Interacted("chest", "cat"); }, {}},
      {[] { TQEvents::SendM2A_LocationCompleted("level_random_dungeon"); }, {"done"}},
      {[] { TQEvents::SendM2A_LocationCompleted("level_gloamfen_04_dungeon1"); }, {}},
  };
  for (auto& [happen, expected] : cases) {
    social = nullptr;
    Restart();
    happen();
    GameEvents::SendAllEvents();
    Lines steps;
    // Repeats each ID as often as it advanced: a currentValue of 2 writes it twice, so counting an
    // event double fails just as a wrong match does.
    for (auto& [id, type, parameter] : definitions)
      steps.insert(steps.end(), std::size_t(social->social().GetAchivement(id)->currentValue), id);
    EXPECT_EQ(steps, expected);
  }
}

TEST_F(AchievementsTest, LightingAnyBrazierAdvancesAchievement) {
  Restart();
  // Two different items each add one step to the same achievement, hence 2.
  for (const char* brazier : {"torch", "hearth"}) TQEvents::SendM2A_Interacted(brazier, "bob");
  GameEvents::SendAllEvents();
  EXPECT_EQ(social->social().GetAchivement("lightTorches")->currentValue, 2);
}

TEST_F(AchievementsTest, UnknownAchievementTypeIsSkipped) {
  Define("picnic", "Picnic", "");
  Restart();
  EXPECT_TRUE(log.Has("Picnic"));
  EXPECT_FALSE(social->social().GetAchivement("picnic"));
  // The bad asset is left out alone and the others still load. This call unlocks at once, without
  // SendAllEvents().
  social->CompleteAchievement("questSmithHammer");
  EXPECT_EQ(unlocked, Lines{"questSmithHammer"});
}

TEST_F(AchievementsTest, LeaderboardsKeepBestScore) {
  Restart();
  // The later 400 and 0 must not replace 500, and -5 leaves the other board at 0. Reading after
  // Restart() shows that scores are part of the saved state.
  for (int score : {300, 500, 400, 0}) social->SendSurvivalScores("Graveyard", score);
  social->SendSurvivalScores("Halloween", -5);
  Restart();
  EXPECT_EQ(social->GetLeaderboard("Graveyard")->value, 500);
  EXPECT_EQ(social->GetLeaderboard("Halloween")->value, 0);
  EXPECT_FALSE(social->GetLeaderboard("Picnic"));
}

TEST_F(AchievementsTest, EveryAchievementHasIconsTextsAndValidItems) {
  Restart();
  // Each enumerator needs at least one shipped achievement, so a new Type without an asset fails
  // here.
  for (auto& [name, number] : rt::TypeOf<Type>().enumerators)
    EXPECT_FALSE(social->GetAchievements(Type(number)).empty()) << name;
  for (const rpg::Achievement* achievement : rpg::Social::LoadAchievements()) {
    const std::string& id = achievement->gameID;
    for (const char* ending : {"_on", "_off"}) {
      auto* icon = rt::Resources::Load<rt::Sprite>("Icons/Achievements/" + id + ending);
      EXPECT_TRUE(icon && icon->texture) << id << ending;
    }
    for (const char* ending : {"", "_desc"}) EXPECT_NE(rpg::Localization::GetUIText(id + ending), "") << id << ending;
    if (achievement->achievementType == Type::Kill || achievement->achievementType == Type::Interact) {
      // For these two types the parameter is a comma-separated list of item IDs. The pieces are
      // not trimmed, so a blank after a comma is checked as part of the ID.
      for (auto item : std::views::split(achievement->stringParameter, ','))
        EXPECT_TRUE(rpg::gameitem::GameItemManager::IsValidItemID(std::string(item.begin(), item.end()))) << id;
    }
  }
}

}  // namespace
}  // namespace services_test
