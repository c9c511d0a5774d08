#include "app/app.h"
#include "characters/hero/parts/hero_parts.h"
#include "engine/platform.h"
#include "engine/platform_store.h"
#include "game/events/heroes.h"
#include "game/location/location.h"
#include "game/location/targets.h"
#include "hud_test.h"
#include "kit/full_disk.h"
#include "net/net_server.h"
#include "runtime/ui/controls/control.h"
#include "runtime/ui/rect.h"
#include "shell/saves/save_lock.h"
#include "shell/saves/saves.h"
#include "shell/settings.h"

namespace hud_test {

using enum ControlType;

class Leaving : public HudTest {
 protected:
  void Die(Player& player) {
    Kill(player);
    Until(
        "the death window", [] { return !top().empty(); }, 10);
    for (int blows = 0; blows < 4; ++blows) player.Tap(Submit), Wait(0.6f);  // still meant for the fight
    EXPECT_NE(top(), "") << "nobody has read it yet";
    Wait(0.9f);
  }
  // With blows that were meant for a fight.
  void FightOn(Player& player) {
    for (int blow = 0; blow < 8; ++blow) player.Tap(Submit), Wait(0.2f);
  }
  // In a corridor from west to east, whose exit is an E. The guest faces west.
  Player& PlayGuestWithRaisedShield(const std::string& corridor) {
    const std::string wall(corridor.size(), '#');
    Player& guest = *PlayOnline(Place(fmt::format(R"("rows": ["{0}", "{1}", "{0}"],
                                                     "legend": {{"E": {{"id": "exit", "item": "inter_exit"}}}})",
                                                  wall, corridor)),
                                2)[1];
    guest.Do([&] { Give(guest, "shield_01", 1); });
    guest.Run({-1, 0}, 0.3f);
    guest.Hold(Block);
    Wait(0.5f);
    return guest;
  }
  static Lines choices() {
    Lines usable;
    for (rt::Control* control : hud().topWindow()->object().GetAllInChildren<rt::Control>(false))
      if (control->canBeUsed()) usable.push_back(control->name());
    return usable;
  }
};

class LeavingByDevice : public Leaving, public testing::WithParamInterface<Hands> {};

TEST_P(LeavingByDevice, ExitShowsLootAndCompletesLocation) {
  Player& player = Play(Yard("found:\n  secret\n\nhidden:\n  wait used chest\n  secret\n"), GetParam());
  App::SetLanguage("de-DE");
  LeaveAndReturn();
  for (const char* item : {"item_apple", "item_wood", "item_stone", "item_skin", "item_cloth", "item_shell"})
    Give(player, item, 4);
  player.Use("exit");
  EXPECT_TRUE(App::onUI() == OnUIType::OnExit && paused());
  EXPECT_EQ(player.Read("_Slots"), "4 4 4 4 4 4");
  EXPECT_TRUE(player.Sees("secret") && player.Sees("secret_found") && !player.Sees("_AllScecretsFound"));
  ExpectToFit("exit");
  EXPECT_EQ(rt::Focus::selected(), UiDriver::Find("_ButtonExit"));
  player.Press("_ButtonClose");
  Wait(2);
  EXPECT_TRUE(top().empty() && !game().gameVariables()->IsLevelCompleted(kPlace));

  player.WalkTo("treasure");
  player.GoThrough("exit");
  EXPECT_TRUE(player.locationID() == "level_elsewhere" && !paused());
  EXPECT_TRUE(game().gameVariables()->IsLevelCompleted(kPlace) && player.Has("item_wood") == 4);
}

TEST_P(LeavingByDevice, DeadHeroCanTryAgain) {
  Player& player = Play(Yard(), GetParam());
  Wait(6);  // or there would be nothing to lose
  Die(player);
  for (ControlType key : {Cancel, Pause, Map}) player.Tap(key);
  EXPECT_TRUE(top() == "_DeathWindow" && paused());
  EXPECT_EQ(choices(), Lines{"_RestartButton"}) << "the camp has not been found yet";
  ExpectToFit("death");
  EXPECT_FALSE(hud().MayClose()) << "closing the window is asked over it";
  for (const char* answer : {"_LeaveWindow/No", "_PauseWindow/Continue"}) Frames(3), player.Press(answer);
  Frames(3);
  EXPECT_EQ(top(), "_DeathWindow");
  player.Press("_RestartButton");
  UntilShown();
  EXPECT_TRUE(player.isPlaying() && player.hero().alive() && top().empty() && !paused());
}
INSTANTIATE_TEST_SUITE_P(, LeavingByDevice, testing::Values(Hands::Mouse, Hands::Gamepad), kit::NameOfHands);

TEST_F(Leaving, ExitQuestionAppearsOnlyWhenHeroWalksOutward) {
  Player& player = Play(Place(R"("rows": ["#########", "@..E....#", "#########"],
                                 "legend": {"E": {"id": "exit", "item": "inter_exit"}})"));
  auto asksWhileGoing = [&](float x, float seconds) {
    player.Steer({x, 0});
    for (int i = 0; i < int(seconds / kFrame) && top().empty(); ++i) Frames();
    player.Steer({});
    Frames(3);
    return top() == "_ExitWindow";
  };
  auto stay = [&] {
    player.Press("_ButtonClose");
    Wait(0.2f);
  };
  ASSERT_TRUE(asksWhileGoing(1, 3));
  for (int i = 0; i < 4; ++i) {
    const float asked = player.position().x;
    Wait(1.5f);  // it is being read
    stay();
    ASSERT_TRUE(asksWhileGoing(1, 1)) << i;
    EXPECT_LT(player.position().x, asked + 1);
  }
  Wait(1.5f);
  stay();
  EXPECT_GT(player.position().x, player.PlaceOf("exit").x + 1) << "he stands behind it";
  EXPECT_FALSE(asksWhileGoing(-1, 2)) << "on the way in";
  EXPECT_LT(player.position().x, player.PlaceOf("exit").x - 1.5f);
  EXPECT_TRUE(asksWhileGoing(1, 2));
}

TEST_F(Leaving, HeroWhoStaysIsNotAskedAgainWhileFoesAttack) {
  Player& player = Play(Place(R"("rows": ["#########", "ww@.E...#", "#########"],
                                 "legend": {"E": {"id": "exit", "item": "inter_exit"}, "w": {"item": "enemy_wolf"}})"));
  Give(player, "weapon_shovel", 1);
  player.Steer({1, 0});
  Until(
      "the window's question", [&] { return top() == "_ExitWindow"; }, 5);
  Wait(1.5f);
  player.Tap(Cancel);  // without letting go of the direction
  const float health = player.hero().health();
  for (int i = 0; i < 30; ++i) {
    Wait(0.1f);
    ASSERT_EQ(top(), "") << i;
  }
  EXPECT_LT(player.hero().health(), health) << "a wolf has bitten him";
}

// Alone, or as a guest whose host has fallen. The number is the seconds between "Stay" and the player's next click.
class LeavingAmongWolves : public Leaving, public testing::WithParamInterface<std::tuple<int, float>> {};

TEST_P(LeavingAmongWolves, HeroPushedBackIntoExitIsNotAskedAgain) {
  const auto [players, pause] = GetParam();
  const std::string place = Place(R"("rows": ["#########", "ww@.E...#", "#.......#", "#########"],
      "legend": {"E": {"id": "exit", "item": "inter_exit"}, "w": {"item": "enemy_wolf"}})");
  std::vector<Player*> party{players == 1 ? &Play(place, Hands::Mouse) : nullptr};
  if (players > 1) party = PlayOnline(place, players, Hands::Mouse), Kill(*party[0]);
  Player& player = *party.back();
  auto isAsked = [&] { return player.Do([] { return top() == "_ExitWindow"; }); };
  player.Do([&] { Give(player, "weapon_shovel", 1); });
  player.Steer({1, 0});
  Until("the window's question", isAsked, 5);
  player.Steer({});
  Wait(1.5f);
  player.Tap(Cancel);
  Wait(pause);
  player.Click(player.position() - rt::Vec3{2, 0, 0});  // back to the wolves, whose bites push him out
  for (int i = 0; i < 30; ++i) {
    Wait(0.1f);
    ASSERT_FALSE(isAsked()) << i;
  }
}
INSTANTIATE_TEST_SUITE_P(, LeavingAmongWolves, testing::Combine(testing::Values(1, 2), testing::Values(0.1f, 0.24f)));

TEST_F(Leaving, GuestWhoBacksOutBehindShieldIsAsked) {
  Player& guest = PlayGuestWithRaisedShield("#..@..E..#");
  guest.Steer({1, 0});
  guest.Until(
      "the window's question", [] { return top() == "_ExitWindow"; }, 6);
}

TEST_F(Leaving, GuestPushedOutBehindShieldIsNotAsked) {
  Player& guest = PlayGuestWithRaisedShield("#..@E..#");
  guest.Steer({-1, 0});
  for (int blow = 0; guest.position().x < guest.PlaceOf("exit").x; ++blow) {
    ASSERT_LT(blow, 10) << "the blows don't push him out";
    guest.Do([&] {
      auto* hero = gameobject::GameItemObject::GetByLOID<gameobject::Hero>(guest.heroID());
      hero->parts().body.AddImpulse(3, 12, rt::kRight);
    });
    for (int i = 0; i < 15; ++i) {
      Frames();
      ASSERT_FALSE(guest.Do([] { return top() == "_ExitWindow"; })) << blow;
    }
  }
}

TEST_F(Leaving, HeroWhoStaysIgnoresDirectionHeldSinceQuestion) {
  Player& player = Play(Place(R"("rows": ["#########", "@..E....#", "#########"],
                                 "legend": {"E": {"id": "exit", "item": "inter_exit"}})"));
  player.Steer({1, 0});
  Until(
      "the window's question", [&] { return top() == "_ExitWindow"; }, 3);
  const float asked = player.position().x;
  Wait(1.5f);
  player.Tap(Cancel);  // without letting go of the direction
  Wait(1);
  EXPECT_EQ(top(), "");
  EXPECT_NEAR(player.position().x, asked, 0.3f);
  player.Steer({-1, 0});
  Wait(0.5f);
  EXPECT_LT(player.position().x, asked - 1);
  player.Steer({});

  // the same with the mouse button held
  auto clickBeside = [&](float x) { player.Click(player.position() + rt::Vec3{x, 0, 0}); };
  Wait(1), clickBeside(3);
  Until(
      "the question again", [&] { return top() == "_ExitWindow"; }, 3);
  Wait(1.5f);
  player.Press("_ButtonClose");
  Frames(3);
  const float before = player.position().x;
  clickBeside(-2);
  Wait(1);
  EXPECT_LT(player.position().x, before - 1) << "his first click counts";
}

TEST_F(Leaving, RapidKeyPressesDoNotConfirmExit) {
  Player& player = Play(Yard());
  player.WalkTo("exit", 3);
  for (bool hammers : {true, false}) {
    const rt::Vec3 way = player.PlaceOf("exit") - player.position();
    player.Steer({way.x, way.z});
    Until(
        "the window's question",
        [&, frame = 0]() mutable {
          if (hammers && ++frame % 6 == 0) player.Tap(Submit);
          return top() == "_ExitWindow";
        },
        4);
    player.Steer({});
    if (hammers) FightOn(player);
    ASSERT_EQ(top(), "_ExitWindow");
    if (!hammers) break;
    Wait(1);
    player.Press("_ButtonClose");
    player.Run({-way.x, -way.z}, 1.5f);
    Wait(1);
  }
  Wait(0.3f);
  player.Tap(Submit);
  UntilShown();
  EXPECT_NE(player.locationID(), kPlace) << "one press is an answer";
}

// He has come in by it, and has been far away since.
TEST_F(Leaving, LeavingThroughEntranceAsksForConfirmation) {
  Player& player = Play(Place(R"("rows": ["#########", "@E......#", "#########"],
                                 "legend": {"E": {"id": "exit", "item": "inter_exit"}})"));
  const float door = player.PlaceOf("exit").x;
  auto asksWhileGoing = [&](float x, float until) {
    bool asked = false;
    player.Steer({x, 0});
    for (int i = 0; i < 600 && (until - player.position().x) * x > 0; ++i) {
      Frames();
      if (top().empty()) continue;
      asked = true;
      Wait(1.5f);
      player.Press("_ButtonClose");
      Wait(0.2f);
      player.Steer({x, 0});
    }
    player.Steer({});
    return asked;
  };
  asksWhileGoing(1, door + 6);
  ASSERT_GT(player.position().x, door + 5);
  Wait(2);
  if (!top().empty()) player.Press("_ButtonClose");
  Wait(2);
  ASSERT_EQ(top(), "");
  EXPECT_TRUE(asksWhileGoing(-1, door));
}

TEST_F(Leaving, DismissedExitQuestionStaysClosedForOneSecond) {
  Player& player = Play(Yard());
  auto step = [&](float later) {
    Wait(later);
    TQEvents::SendS2S_ExitLocation(player.heroID(), {"level_map"});
    Frames(3);
    std::string opened = top();
    hud().CloseCurrentWindow();
    Frames(3);
    return opened;
  };
  EXPECT_EQ(step(2), "_ExitWindow");
  EXPECT_EQ(step(1), "");
  EXPECT_EQ(step(0.5f), "_ExitWindow");
  Wait(2);
  player.Tap(Map);
  EXPECT_EQ(step(0), "_Map");
  EXPECT_EQ(top(), "");

  TQEvents::SendS2S_ExitLocation(player.heroID(), {"level_map"});
  Frames(3);
  EXPECT_TRUE(player.Read("_NextLocationText") == "Out onto the open road?" && player.Sees("_NoLoot"));
  EXPECT_FALSE(player.Sees("_Secrets"));
  ExpectToFit("empty");
}

TEST_F(Leaving, ExperiencedPlayerIsAskedOnceToRateGame) {
  Prepare([] { vald::engine::Platform::Choose("android"); });  // without its store's service
  Player& player = Play(Yard(), Hands::Gamepad);
  while (player.hero().level() < 3) player.hero().AddExperience(player.hero().GetNextLevelExperience());
  auto pauseOffersIt = [&] {
    player.Tap(Pause);
    bool offered = player.Sees("_ButtonReviewiOS") || player.Sees("_ButtonReview");
    player.Tap(Cancel);
    return offered;
  };
  EXPECT_FALSE(pauseOffersIt());
  player.Use("exit");
  EXPECT_FALSE(player.Sees("_RateUsWindow/Veil"));
  player.Tap(Cancel);

  vald::utils::PlatformStore::SetRequestReviewURL("https://store.example");
  LeaveAndReturn();
  EXPECT_TRUE(pauseOffersIt());
  player.Use("exit");
  Frames(3);
  ASSERT_TRUE(player.Sees("_RateUsWindow/Veil"));
  EXPECT_NE(rt::Focus::selected()->path().find("_RateUsWindow"), std::string::npos);
  ExpectToFit("rate");
  player.Tap(Cancel);
  EXPECT_TRUE(top() == "_ExitWindow" && !player.Sees("_RateUsWindow/Veil"));
  player.Press("_ButtonClose");
  player.WalkTo("stall");
  player.Use("exit");
  EXPECT_FALSE(player.Sees("_RateUsWindow/Veil"));
}

TEST_F(Leaving, HeroKilledOnRoadRespawnsInLatestHub) {
  std::string road = Yard({}, "level_road_encounter_trial");
  Lines hubs;
  for (auto hub : {game::Game::campLocationID, game::Game::tavernLocationID, game::Game::swampLocationID})
    hubs.push_back(Place(R"("rows": ["####", "#@r#", "####"], "legend": {"r": {"id": "resurrect_pos"}})", {}, hub));
  Player& player = Play(road, Hands::Gamepad);
  Lines buttons{"_GoCampButton", "_GoTavernButton", "_GoSwampButton"};
  for (std::size_t i = 0; i < hubs.size(); ++i) {
    game().gameVariables()->OpenLevel(hubs[i]);
    for (const std::string& place : {hubs[i], road}) {
      App::LoadLevel(place);
      UntilShown();
    }
    Die(player);
    EXPECT_EQ(choices(), Lines{buttons[i]});
    for (const char* why : {"only travelled again", "your chest"})
      EXPECT_NE(player.Read("_DeathWindow/Text").find(why), std::string::npos)
          << "and why, and what becomes of the drops";
    player.Tap(Submit);
    UntilShown();
    EXPECT_TRUE(player.locationID() == hubs[i] && player.hero().alive());
  }
}

TEST_F(Leaving, HeroRespawnsAtBurningBrazierAfterWalkingUpToIt) {
  Player& player = Play(Yard());
  const rt::Vec3 entrance = player.position();
  Give(player, "item_torch", 1);
  player.Use("torch");
  Wait(1);
  LeaveAndReturn();
  auto fallAndTryAgain = [&] {
    player.WalkTo("exit", 3);
    Die(player);
    player.Press("_RestartButton");
    UntilShown();
  };
  ASSERT_LT(Distance(player.position(), entrance), 1) << "coming in at the entrance stays";
  player.WalkTo("torch", 3.5f);
  Wait(0.5f);
  fallAndTryAgain();
  EXPECT_LT(Distance(player.position(), player.PlaceOf("torch")), 2);
  fallAndTryAgain();
  EXPECT_LT(Distance(player.position(), player.PlaceOf("torch")), 2);
}

// Logged out, or shut down.
TEST_F(Leaving, ProgressIsSavedWhenGameIsTerminated) {
  Player& player = Play(Yard("chat:\n  talk npc_smith\n    npc: Fine weather.\n    npc: For geese.\n"));
  auto endAndContinue = [&] {
    App::SaveAndQuit();
    Restart(machine());
    player.Press("_Single/Slot0");
    UntilShown();
  };
  player.WalkTo("stall", 2);
  Give(player, "item_wood", 3);
  const rt::Vec3 place = player.position();
  endAndContinue();
  EXPECT_TRUE(player.Has("item_wood") == 3 && Distance(player.position(), place) < 1);

  player.Use("npc_smith");
  Give(player, "item_wood", 2);
  endAndContinue();
  EXPECT_EQ(player.Has("item_wood"), 5);
  player.Use("npc_smith");
  EXPECT_TRUE(player.Sees("_NPCDialog")) << "the talk begins again";
  for (int page = 0; page < 2; ++page) player.Press("_ButtonNext"), Frames(4);

  player.WalkTo("exit", 3);
  Give(player, "item_stone", 1);
  Die(player);
  endAndContinue();
  EXPECT_TRUE(player.hero().alive() && Distance(player.position(), player.PlaceOf("exit")) > 5) << "as by trying again";
}

TEST_F(Leaving, BossFightResumesAfterQuitButRestartsAfterDeath) {
  constexpr const char* kPotion = "item_potion_heal";
  Player& player = Play(Place(R"("rows": ["############", "#,,,,#,,,,,#", "#,@,,#,,,b,#", "############"],
                                 "legend": {"b": {"id": "boss", "item": "enemy_press"}})"));
  auto bossHealth = [] {
    const auto* boss = game().location()->GetBehavior<location::ITarget>("boss");
    return boss->health() / boss->maxHealth();
  };
  Give(player, kPotion, 3);
  player.hero().SetQuickPanelItem(0, kPotion);
  for (bool falls : {false, true}) {
    const int before = player.Has(kPotion);
    player.hero().SetHealth(20);
    player.hero().UseQuickPanelItem(0);
    player.Until("a drunk potion", [&] { return player.Has(kPotion) < before; });
    game().location()->GetBehavior<location::ITarget>("boss")->OnDamage(300, game::DamageType::Hit);
    Wait(1);
    ASSERT_LT(bossHealth(), 1);
    if (falls) Kill(player);
    App::SaveAndQuit();
    Restart(machine());
    player.Press("_Single/Slot0");
    UntilShown();
    EXPECT_EQ(player.Has(kPotion), falls ? 3 : 2);
    EXPECT_EQ(bossHealth() == 1, falls);
  }
}

TEST_F(Leaving, DeathWindowAppearsOnceOtherWindowIsClosed) {
  Player& player = Play(Yard());
  for (auto [button, key] : {std::pair{"OpenPause", Cancel}, {"OpenPause", Pause}, {"OpenBackpack", Inventory}}) {
    Kill(player);
    Wait(1);
    ASSERT_TRUE(machine().ui().Press(button));
    Frames(3);
    player.Tap(key);
    Until(
        "the window's question", [] { return top() == "_DeathWindow"; }, 10);
    Wait(3);  // time to read the message
    player.Press("_RestartButton");
    UntilShown();
  }
}

TEST_F(Leaving, CouchGameIsLostOnlyWhenAllHeroesDie) {
  auto players = PlayOnCouch(Yard(), 2);
  Kill(*players[0]);
  Wait(6);
  players[0]->Tap(Map);
  EXPECT_EQ(top(), "");
  Die(*players[1]);
  players[1]->Press("_RestartButton");
  UntilShown();
  EXPECT_TRUE(players[0]->hero().alive() && players[1]->hero().alive());
}

TEST_F(Leaving, QuitQuestionAppearsOverOtherWindows) {
  Player& player = Play(Yard());
  Wait(6);  // or there would be nothing to lose
  player.Tap(Pause);
  for (auto [button, inside] : {std::pair{"OpenOptions", "_ToggleAudio"}, {"Social/Report", "_Subject"}}) {
    player.Press(button);
    ASSERT_TRUE(player.Sees(inside));
    EXPECT_FALSE(hud().MayClose() || hud().MayClose());
    Frames(3);
    EXPECT_TRUE(player.Sees("_LeaveWindow/No") && !player.Sees(inside));
    player.Tap(Cancel);
    Frames(3);
    EXPECT_EQ(top(), "_PauseWindow");
  }
  EXPECT_TRUE(player.Sees("_Subject")) << "what has been written isn't lost";
}

TEST_F(Leaving, CouchPlayerIsAskedBeforeEndingGameForAll) {
  auto players = PlayOnCouch(Yard(), 2);
  Wait(6);  // or there would be nothing to lose
  Player& friendOfTheHost = *players[1];
  friendOfTheHost.Tap(Pause);
  for (const char* answer : {"No", "Yes"}) {
    friendOfTheHost.Press("_PauseWindow/Exit");
    Frames(3);
    players[0]->Tap(Submit);  // it isn't theirs to answer
    Frames(3);
    ASSERT_TRUE(friendOfTheHost.Sees("_LeaveWindow/Yes"));
    friendOfTheHost.Press(fmt::format("_LeaveWindow/{}", answer));
    Frames(3);
  }
  UntilShown();
  EXPECT_TRUE(App::isInMainMenu());
}

TEST_F(Leaving, ArenaRetryKeepsHeroButResetsItems) {
  Player& player = Play(Yard({}, "level_survival_trial"));
  std::string heroID = player.heroID();
  ClientEvents::SendEvent("show_survival_wave_window", 3);
  Frames(2);
  EXPECT_TRUE(player.Read("_SurvivalWaveWindow") == "Wave 3" && !paused());
  hud()._SurvivalProgress.Update(1);
  ExpectToFit("wave");
  ClientEvents::SendEvent("hide_survival_wave_window");
  ClientEvents::SendEvent("notification", "A cage has opened.");
  ClientEvents::SendEvent("show_survival_wave_complete_window", 3);
  Wait(0.5f);
  const rt::Area survived = UiDriver::Find("_SurvivalWaveCompleteWindow/Plank")->Get<rt::Rect>()->screenArea();
  const rt::Area cage = UiDriver::Find("_Notification/Banner")->Get<rt::Rect>()->screenArea();
  EXPECT_TRUE(survived.Intersection(cage).empty() && !survived.empty() && !cage.empty()) << "both can be read";
  ExpectToFit("survived");
  ClientEvents::SendEvent("hide_survival_wave_complete_window");
  Give(player, "item_apple", 2);
  game().GetHeroData(heroID)->score = 120;
  player.hero().customisation.hair = 3;
  Die(player);
  EXPECT_TRUE(player.Read("_ScoreText") == "120" && player.Read("_Score") == "120" && !player.Sees("_TextWaveNumber"));
  ExpectToFit("score");
  player.Press("Restart");
  UntilShown();
  EXPECT_TRUE(player.heroID() == heroID && player.hero().alive() && player.hero().weapon());
  EXPECT_TRUE(player.Has("item_apple") == 0 && player.hero().customisation.hair == 3);

  player.Tap(Submit);
  ClientEvents::SendEvent("show_survival_win_window", true);
  FightOn(player);
  EXPECT_EQ(top(), "_SurvivalWinWindow");
  ExpectToFit("victory");
  player.Tap(Cancel);
  UntilShown();
  EXPECT_TRUE(App::isInMainMenu());
}

TEST_F(Leaving, LostConnectionPausesGameAndLeadsToMenu) {
  Player& player = Play(Yard());
  player.Tap(Submit);
  App::ReinitServer();
  FightOn(player);
  player.Tap(Map);
  EXPECT_TRUE(paused() && top().empty() && player.Sees("_DisconnectedWindow/Ok"));
  ExpectToFit("lost");
  player.Press("_DisconnectedWindow/Ok");
  UntilShown();
  EXPECT_TRUE(App::isInMainMenu() && !paused());
}

TEST_F(Leaving, PlayerIsAskedBeforeQuittingWhenDiskIsFull) {
  Player& player = Play(Yard({}, game::Game::villageLocationID));
  EXPECT_TRUE(App::MayClose());
  Give(player, "item_apple", 5);
  {
    kit::FullDisk disk;
    EXPECT_FALSE(App::MayClose());
    ExpectToFit("unsaved");
    player.Press("_LeaveWindow/No");
    player.Press("_PauseWindow/Exit");
    Frames(3);
    EXPECT_FALSE(App::MayClose()) << "behind the loading screen";
    UntilShown();
    Frames(3);
    ASSERT_TRUE(App::isInMainMenu());
    player.Press("_LeaveWindow/No");
    EXPECT_FALSE(App::MayClose());
    Frames(3);
    player.Press("_LeaveWindow/No");
  }
  TakeErrors();
  EXPECT_TRUE(App::MayClose()) << "there is room again";
  Restart(machine());
  EXPECT_EQ(App::LoadHeroFromSave(0)->backpack().GetAmount("item_apple"), 5);
}

TEST_F(Leaving, LostConnectionTellsWhetherHeroIsSaved) {
  for (bool full : {false, true}) {
    Player& player = Play(Yard());
    std::optional<kit::FullDisk> disk;
    if (full) disk.emplace();
    App::ReinitServer();
    Frames(3);
    const std::string news = player.Read("_DisconnectedWindow");
    EXPECT_NE(news.find(full ? "could not be saved" : "is saved"), std::string::npos) << news;
    ExpectToFit("lost");
    disk.reset();
    TakeErrors();
    player.Press("_DisconnectedWindow/Ok");
    UntilShown();
  }
  Player& player = Play(Yard({}, game::Game::villageLocationID));
  GameHelpers::SetGFCitadelDisableSaves([] { return true; });
  ClientEvents::SendEvent("show_gfcitadel_death_window");
  Frames(3);
  App::ReinitServer();
  Frames(3);
  EXPECT_NE(player.Read("_DisconnectedWindow").find("is saved"), std::string::npos) << "as he was before the siege";
}

TEST_F(Leaving, LostSiegeReloadsSavedGame) {
  auto players = PlayOnCouch(Yard({}, game::Game::villageLocationID), 2);
  Give(*players[1], "item_apple", 2);
  App::SaveGame();
  GameHelpers::SetGFCitadelDisableSaves([] { return true; });
  Give(*players[1], "item_apple", 5);
  players[0]->Tap(Submit);
  ClientEvents::SendEvent("show_gfcitadel_death_window");
  FightOn(*players[0]);
  players[0]->Tap(Cancel);
  ExpectToFit("siege");
  players[0]->Press("_DeathWindowGFCitadel/_RestartButton");
  UntilShown();
  EXPECT_TRUE(game().localHeroCount() == 2 && players[1]->Has("item_apple") == 2);
  players[1]->Tap(Map);
  EXPECT_EQ(top(), "_Map") << "each has the same gamepad as before";
}

}  // namespace hud_test
