#include <fmt/ranges.h>

#include "characters/creatures/creature_host.h"
#include "characters/hero/hero.h"
#include "engine/platform.h"
#include "game/events/fights.h"
#include "game/events/items.h"
#include "game/events/story.h"
#include "hud_test.h"
#include "kit/allocations.h"
#include "runtime/render/camera.h"
#include "runtime/ui/canvas.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/group.h"
#include "runtime/ui/image.h"
#include "runtime/ui/rect.h"
#include "services/social/social.h"
#include "shell/game_starts.h"
#include "shell/settings.h"
#include "stage/object_creator.h"
#include "stage/signs.h"
#include "ui/hud/players/outcry.h"
#include "ui/hud/players/player.h"
#include "ui/hud/tasks/fight_line.h"
#include "world/effects/net_object.h"

namespace hud_test {

using enum ControlType;
using Panels = HudTest;

TEST_F(Panels, ShowFullExperienceBarAtHighestLevel) {
  Player& player = Play(Yard());
  gameitem::Hero& hero = player.hero();
  while (const int needed = hero.GetNextLevelExperience()) hero.AddExperience(needed);
  hero.AddExperience(7);
  player.Tap(Character);
  EXPECT_EQ(player.Read("_ExperienceProgress/Label"), "7");
  EXPECT_EQ(kit::UiDriver::Find("_ExperienceProgress")->Get<rt::Slider>()->_Filled->_Amount, 1);
}

TEST_F(Panels, ShowHeroStats) {
  Player& player = Play(Yard());
  gameitem::Hero& hero = player.hero();
  HUD::Player& panel = *hud().GetPlayer(player.heroID());
  hero.SetHealth(float(hero.maxHealth()) / 2);
  hero.AddExperience(hero.GetNextLevelExperience() / 2);
  hero.AddPowerUp(game::PowerUpType::Speed, "area", 1);
  Frames(2);
  EXPECT_EQ(player.Read("_HealthBar"), std::to_string(hero.uiHealth()));
  EXPECT_NEAR(panel._HealthBar->_Filled->_Amount, 0.5f, 0.02f);
  EXPECT_NEAR(panel._XPBar->_Amount, 0.5f, 0.02f);
  EXPECT_TRUE(player.Sees("_SpeedBuff") && !player.Sees("_AttackBuff") && !player.Sees("_NewLevelObject"));

  hero.AddExperience(hero.GetNextLevelExperience());
  hero.betterItem = true;
  hero.ClearPowerUps();
  Frames(2);
  EXPECT_TRUE(player.Read("Portrait/Level") == "2" && player.Sees("_NewLevelObject") && !player.Sees("_SpeedBuff"));
  ExpectToFit("one");
  LeaveAndReturn();
  EXPECT_TRUE(player.Sees("_NewLevelObject") && player.Sees("_BetterItemObject")) << "it hasn't been looked at yet";
  player.Tap(Inventory);
  EXPECT_FALSE(player.Sees("_NewLevelObject") || player.Sees("_BetterItemObject"));

  hero.SetHealth(-5);
  Frames();
  EXPECT_TRUE(player.Read("Player/_HealthBar") == "0" && top().empty());
}

// What a boss calls out is read first, and then gives the ground back to the fight.
TEST_F(Panels, BossShoutFadesWithinThreeSeconds) {
  std::string rows = "\"rows\": [\"#######\"", row = ", \"#,,,,,#\"";
  for (int i = 0; i < 9; ++i) rows += i == 3 ? ", \"#,,@,,#\"" : i == 5 ? ", \"#,,k,,#\"" : row;
  Play(Place(rows + R"(, "#######"], "legend": {"k": {"id": "spikes", "item": "enemy_trap_manual"}})"));
  auto* cry = gameobject::NetObject::Create<rt::SceneObject>("Effects/Creatures/outcry", {}, {});
  const auto alpha = [card = cry->Get<ui::Outcry>()->_Card] { return card->Get<rt::Group>()->_Alpha; };
  Wait(1.5f);
  EXPECT_EQ(alpha(), 1);
  Wait(1.5f);
  EXPECT_EQ(alpha(), 0);
}

// Whoever fights a boss from the south has him at the upper edge of the picture.
TEST_F(Panels, BossNameAndBarFadeWhileTheyCoverBoss) {
  std::string rows = "\"rows\": [\"#########\"";
  for (int i = 0; i < 12; ++i) rows += i == 4 ? ", \"#,,,P,,,#\"" : i == 9 ? ", \"#,,,@,,,#\"" : ", \"#,,,,,,,#\"";
  Player& player = Play(Place(rows + R"(, "#########"], "legend": {"P": {"id": "press", "item": "enemy_press"}})"));
  player.fightsOnTheWay = false;
  const auto* press = gameobject::GameItemObject::GetByLOID<gameobject::CreatureHost>("press");
  auto isFaint = [](const rt::SceneObject& panel) { return panel.Get<rt::Group>()->_Alpha < 0.5f; };
  const rt::SceneObject& banner = *rt::World::current().All<ui::FightLine>().front()->_Banner;
  const rt::SceneObject& bar = press->healthBar()->_Slider->object();
  TQEvents::SendA2A_Hit(player.heroID(), {.target = "press", .damageType = game::DamageType::Hit, .damage = 100});
  Until("the boss's name", [&] { return banner.activeSelf(); });
  bool behindName = false, behindBar = false;
  player.Steer({0, 0.3f});
  Until("the Press", [&] {
    behindName |= isFaint(banner);
    behindBar |= isFaint(bar);
    return Distance(player.position(), player.PlaceOf("press")) < 2;
  });
  player.Steer({});
  EXPECT_TRUE(behindName && behindBar);
  player.WalkTo(player.PlaceOf("press") + rt::Vec3{-3, 0, 0});
  Wait(0.5f);
  EXPECT_FALSE(isFaint(banner) || isFaint(bar));
}

TEST_F(Panels, DigHintShowsOnlyBesideBuriedTreasure) {
  Player& player = Play(Yard());
  player.WalkTo(player.PlaceOf("treasure"));
  Frames(3);
  EXPECT_TRUE(player.Sees("_DigObject"));
  player.Run({-1, 0}, 1.5f);
  EXPECT_FALSE(player.Sees("_DigObject"));
  player.WalkTo(player.PlaceOf("treasure"));
  player.Tap(Dig);
  Until(
      "the hint to disappear", [&] { return !player.Sees("_DigObject"); }, 5);
}

TEST_F(Panels, EachCouchPlayerHasPanelInOwnCorner) {
  auto players = PlayOnCouch(Yard(), 4);
  players[2]->hero().SetHealth(7);
  Kill(*players[3]);
  Wait(5);
  EXPECT_EQ(UiDriver::Read("Couch3/_HealthBar"), "7");
  EXPECT_TRUE(players[0]->Sees("Couch4/_DeadObject") && !players[0]->Sees("Couch3/_DeadObject") && top().empty());
  EXPECT_TRUE(UiDriver::Read("Couch1/Item2/Key") == "2" && !players[0]->Sees("Couch1/Item2/Key/Icon"));
  for (const char* key : {"Couch2/Item1/Key/Icon", "Couch3/Skill3/Key/Icon", "Couch4/Item4/Key/Icon"})
    EXPECT_TRUE(players[0]->Sees(key)) << "a gamepad's button: " << key;
  ExpectToFit("four");
#ifdef __SANITIZE_ADDRESS__
  HUD& running = hud();
  kit::allocations() = 0;
  running.ManualUpdate(kFrame);
  EXPECT_EQ(kit::allocations(), 0);
#endif
}

TEST_F(Panels, NoticesAppearOneAfterAnother) {
  Player& player = Play(Yard());
  auto say = [](const char* text) { ClientEvents::SendEvent("notification", text); };
  Lines shown;
  auto watch = [&](float seconds) {
    auto banner = [&] { return player.Sees("Banner") ? player.Read("Banner") : ""; };
    for (std::string was = banner(); seconds > 0; seconds -= kFrame) {
      Frames();
      const std::string text = banner();
      if (std::exchange(was, text) != text && !text.empty()) shown.push_back(text);
    }
  };
  say("One");
  watch(1);
  for (const char* text : {"One", "", "Two", "Two"}) say(text);
  watch(2);
  EXPECT_EQ(shown, Lines{"One"});
  watch(10);
  TQEvents::SendS2S_BackpackFull(player.heroID());
  watch(1);
  EXPECT_EQ(shown, (Lines{"One", "Two", "Two", "Your backpack is full. Tace may have a larger one."}));
  watch(5);
  shown.clear();
  game().PutToBackpack(player.heroID(), gameitem::GameItemManager::CreateGameItem("item_apple"), 1);
  for (const char* text : {"Three", "Four"}) say(text);
  watch(0.5f);
  player.hero().SetHealth(float(player.hero().maxHealth()));
  player.Tap(QuickPanel1);
  EXPECT_EQ(player.Read("Banner"), "You aren't hurt.") << "an answer doesn't wait";
  watch(12);
  EXPECT_EQ(shown, (Lines{"Three", "Three", "Four"})) << "nobody has read the first one";

  App::social()->CompleteAchievement("questSmithHammer");
  Wait(0.5f);
  EXPECT_EQ(player.Read("AchievementUnlocked"), "Achievement unlocked Filed Under H");
  ExpectToFit("notices");
  Wait(5);
  EXPECT_FALSE(player.Sees("AchievementUnlocked"));
}

TEST_F(Panels, CompletedTaskIsShownBeforeNextOne) {
  Player& player = Play(Yard(R"(
errand:
  quest
    task "Ask": var asked = true

answer:
  talk npc_smith
    npc: Over there.
  set asked = true
  quest
    task "Go": var gone = true
)"));
  Wait(5);
  player.Talk("npc_smith");
  for (const char* text : {"Ask", "Go"}) {
    Until(
        "the banner", [&] { return player.Sees("Banner"); }, 2);
    EXPECT_EQ(player.Read("Banner"), text);
    Until(
        "it to disappear", [&] { return !player.Sees("Banner"); }, 5);
  }
}

TEST_F(Panels, AnnouncedTaskIsTickedOffOnSameBanner) {
  Player& player = Play(Yard(R"(
errand:
  wait var begun = true
  quest
    task "Ask": var asked = true
)"));
  auto set = [](const char* variable) { game::TQEvents::SendM2M_SetQuestVariable({variable, "true"}); };
  Wait(5);
  set("begun");
  Wait(1);
  EXPECT_TRUE(player.Read("Banner") == "Ask" && player.Sees("Banner/_DefaultIcon"));
  set("asked");
  Wait(0.1f);
  EXPECT_TRUE(player.Read("Banner") == "Ask" && player.Sees("Banner/_TaskIcon"));
  ClientEvents::SendEvent("answer", "Saved.");
  Wait(1);
  EXPECT_EQ(player.Read("Banner"), "Saved.");
  Wait(4);
  EXPECT_FALSE(player.Sees("Banner")) << "asks for what is done: " << player.Read("Banner");
}

TEST_F(Panels, PhoneControlsWorkAndHideForGamepad) {
  Prepare([] { vald::engine::Platform::Choose("android"); });
  Player& player = Play(Yard("chat:\n  mutter npc_smith: Fine weather.\n"));
  ExpectToFit("touch");
  player.Use("npc_smith");
  ExpectToFit("talk");
  player.Listen();

  kit::TouchScreen screen;
  rt::Vec2 stick = UiDriver::Find("_Joystick")->Get<rt::Rect>()->screenArea().middle();
  rt::Vec3 before = player.position();
  screen.Press(0, stick);
  Frames();
  screen.Move(0, stick + rt::Vec2{-70, 0});
  Wait(0.5f);
  screen.Release(0, stick);
  EXPECT_LT(player.position().x, before.x - 0.5f);

  kit::Gamepad pad;
  Wait(2.5f);
  EXPECT_TRUE(player.Sees("_Joystick"));
  Wait(1);
  EXPECT_TRUE(!player.Sees("_Joystick") && player.Sees("_DefaultGameHUD/QuickPanel"));
  screen.Press(0, {640, 400});
  Frames(2);
  EXPECT_TRUE(player.Sees("_Joystick") && !player.Sees("_DefaultGameHUD/QuickPanel"));
  screen.Release(0, {640, 400});

  rt::World::current().Pause(true);
  EXPECT_EQ(top(), "_PauseWindow");
}

TEST_F(Panels, QuestsWindowPromisesNoTasksAfterBothEndings) {
  Player& player = Play(Yard());
  for (bool both : {false, true}) {
    if (both) game().gameVariables()->OpenLevel("coming_soon");
    hud().UI_OpenQuestsWindow();
    EXPECT_EQ(player.Read("_NoTasks").find("Elsewhere") == std::string::npos, both);
    ExpectToFit("quests");
    player.Tap(Cancel);
    Wait(0.3f);
  }
}

TEST_F(Panels, QuestsWindowInArenaPromisesNoTasksElsewhere) {
  Player& player = Play(Yard({}, "level_survival_trial"));
  hud().UI_OpenQuestsWindow();
  EXPECT_EQ(player.Read("_NoTasks").find("Elsewhere"), std::string::npos);
}

TEST_F(Panels, LosingWindowFocusPausesGame) {
  Player& player = Play(Yard("chat:\n  say npc_smith: Fine weather.\n"));
  rt::World::current().Pause(true);
  EXPECT_EQ(top(), "_PauseWindow");
  rt::World::current().Pause(false);
  EXPECT_EQ(top(), "_PauseWindow");

  player.Tap(Cancel);
  TQEvents::SendM2A_PlayCutscene("node", "nothing");
  Wait(0.5f);
  EXPECT_EQ(top(), "");
  rt::World::current().Pause(true);
  EXPECT_EQ(top(), "_PauseWindow") << "a cutscene plays on";
}

TEST_F(Panels, ClickingTalkPromptStartsDialogue) {
  Player& player = Play(Yard("chat:\n  say npc_smith: Fine weather.\n"));
  player.Approach("npc_smith");
  machine().Picture("prompt");
  ASSERT_TRUE(machine().ui().Press("TalkSign/Button"));
  Until(
      "the dialogue", [&] { return player.Sees("_NPCDialog"); }, 3);

  auto& bar = *ObjectCreator::CreateHealthBar<ui::ProgressBar>();
  for (auto [progress, shown] : {std::pair{-0.5f, 0.0f}, {1.7f, 1}, {0.25f, 0.25f}, {NAN, 0}}) {
    bar.SetProgress(progress);
    EXPECT_EQ(bar._Slider->value(), shown);
  }
}

TEST_F(Panels, NoteShowsSignatureBesideLongKeyNames) {
  Player& player = Play(Place(R"("rows": ["####", "#@n#", "####"], "legend": {"n":
      {"template": "Objects/lesson", "text": "lesson_push", "key": "Action", "key2": "Block"}})"));
  App::SetLanguage("de-DE");
  Wait(0.5f);
  auto areaOf = [](const char* path) { return UiDriver::Find(path)->Get<rt::Rect>()->screenArea(); };
  EXPECT_LT(areaOf("Keys/Key2").max.x, areaOf("Card/Signed").min.x) << player.Read("Card/Keys");
}

TEST_F(Panels, BossHealthBarStaysFixedOnScreenDuringFight) {
  Player& player = Play(Place(R"("rows": ["#########", "#.......#", "#.@.b...#", "#n......#", "#########"],
                                 "legend": {"b": {"id": "boss", "item": "enemy_toll_keeper"},
                                            "n": {"template": "Objects/lesson", "text": "lesson_keg", "reach": 9}})"));
  Wait(0.3f);
  EXPECT_TRUE(player.Sees("Card"));
  Wait(6);  // he is calm at first
  EXPECT_FALSE(player.Sees("Card")) << "nobody reads a note in such company";
  player.Run({-1, -1}, 0.4f);
  EXPECT_TRUE(player.Sees("Card")) << "but who walks up to it";
  player.Run({1, 1}, 0.4f);
  auto shown = rt::World::current().All<ui::ProgressBar>();
  std::erase_if(shown, [](ui::ProgressBar* bar) { return !bar->isRunning(); });
  TQEvents::SendA2A_Hit(player.heroID(), {.target = "boss", .damageType = game::DamageType::Hit, .damage = 100});
  Wait(0.5f);
  auto bars = rt::World::current().All<ui::ProgressBar>();
  auto hurt = std::ranges::find_if(bars, [](ui::ProgressBar* bar) { return bar->_Slider->value() < 1; });
  ASSERT_NE(hurt, bars.end());
  EXPECT_TRUE(std::ranges::count(shown, *hurt)) << "it comes with the fight, not with the first wound";
  rt::Rect& bar = (*hurt)->_Slider->rect();
  const rt::Camera& camera = *bar.canvas()->_Camera;
  const rt::Vec2 before = bar.ToScreen({0, -bar.size().y / 2});
  for (rt::Vec2 way : {rt::Vec2{0, 1}, {1, 0}, {0, -1}}) {
    player.Run(way, 0.5f);
    Wait(0.5f);
    const rt::Vec2 now = bar.ToScreen({0, -bar.size().y / 2});
    EXPECT_LT((now - before).Length(), 3);
    EXPECT_GT(now.y, camera.WorldToScreen(player.position() + rt::kUp * 1.7f).y);
  }
  machine().Picture("boss");
  TQEvents::SendA2A_Die(player.heroID(), game::DamageType::Hit);
  Wait(0.5f);
  EXPECT_FALSE((*hurt)->isRunning()) << "it goes with the fight, too";
}

TEST_F(Panels, PromptShowsProgressAndNeededItem) {
  Player& player = Play(Yard());
  Give(player, "item_torch", 1);
  player.Approach("torch");
  EXPECT_FALSE(player.Sees("_OnActionObject") || player.Sees("_ItemIcon"));
  Wait(0.3f);  // a step would break the work off
  player.Tap(Action);
  Until(
      "the progress of the work", [&] { return player.Sees("_OnActionObject"); }, 2);
  Wait(0.2f);
  machine().Picture("timer");
  ASSERT_TRUE(player.Sees("_ItemIcon")) << machine().LastEvents(8);
  EXPECT_TRUE(UiDriver::Find("_ItemIcon")->Get<rt::Image>()->_Sprite);
  float done = UiDriver::Find("_OnActionObject/Filling")->Get<rt::Image>()->_Amount;
  EXPECT_TRUE(done > 0 && done < 1) << done;
  Wait(1);
  EXPECT_FALSE(player.Sees("_OnActionObject") || player.Sees("_ItemIcon"));
}

TEST_F(Panels, StayHiddenUntilFirstWeaponIsFound) {
  Place(R"("rows": ["######", "#@..s#", "######"], "legend": {"s": {"id": "shovel", "lies": "weapon_shovel"}})", {},
        game::Game::tutorialLocationID);
  Player& player = Launch();
  App::StartSingle(0);
  App::LoadTutorial();
  UntilShown();
  player.Tap(Map);
  EXPECT_TRUE(!player.Sees("_HealthBar") && top().empty());
  gameobject::GameItemObject::GetByLOID<gameobject::Hero>(player.heroID())->GetUp();
  player.PickUp("shovel");
  Wait(1);
  player.Tap(Map);
  EXPECT_TRUE(player.Sees("_HealthBar") && top() == "_Map");
}

TEST_F(Panels, ClickOnEmptyQuickSlotMovesHero) {
  std::vector<std::string> rows(9, "\"#,,,,,,,,,,,,,,#\"");
  Player& player =
      Play(Place(fmt::format(R"("rows": ["################", {}, "#,,,,,,,@,,,,,,#", {}, "################"])",
                             fmt::join(rows, ", "), fmt::join(rows, ", "))),
           kit::Hands::Mouse);
  Wait(1);
  const rt::Vec3 start = player.position();
  machine().mouse().Click(machine().ui().Find("QuickItem3")->Get<rt::Rect>()->ToScreen({}));
  Wait(1);
  EXPECT_GT(Distance(player.position(), start), 1);
}

}  // namespace hud_test
