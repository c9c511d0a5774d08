#include <numeric>
#include <set>

#include "data/game_item_manager.h"
#include "game/events/heroes.h"
#include "game/events/story.h"
#include "game/events/tq_event_names.h"
#include "hud_test.h"
#include "input/game_input.h"
#include "kit/referee.h"
#include "runtime/render/gl/drawer.h"
#include "runtime/render/graphics.h"
#include "runtime/render/texture.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/rect.h"
#include "stage/shop_params.h"
#include "ui/framework/ui.h"
#include "ui/hud/dialog/social_menus.h"
#include "ui/hud/sheets/hero_tabs_window.h"
#include "ui/hud/sheets/ui_skills.h"
#include "ui/hud/shop/shop_goods.h"

namespace hud_test {

using enum ControlType;
using Windows = HudTest;

TEST_F(Windows, EachOpensByKeyAndButtonAndPausesGame) {
  Player& player = Play(Yard());
  struct Case {
    ControlType key;
    std::string button, window;
    OnUIType onUI;
  };
  for (const Case& c : {Case{Inventory, "OpenBackpack", "_Inventory", OnUIType::OnUI},
                        {Character, "OpenSkills", "_Skills", OnUIType::OnUI},
                        {Quests, "OpenQuests", "_Quests", OnUIType::OnUI},
                        {Journal, "OpenJournal", "_JournalWindow", OnUIType::OnUI},
                        {Map, "OpenMap", "_Map", OnUIType::OnMap},
                        {Pause, "OpenPause", "_PauseWindow", OnUIType::OnPause}}) {
    SCOPED_TRACE(c.window);
    player.Tap(c.key);
    EXPECT_TRUE(top() == c.window && paused() && App::onUI() == c.onUI);
    player.Tap(c.key);
    EXPECT_TRUE(top().empty() && !paused());

    ASSERT_TRUE(machine().ui().Press(c.button));
    EXPECT_EQ(top(), c.window);
    player.Hold(Cancel);  // the key of the pause too
    Frames();
    EXPECT_TRUE(top().empty() && !paused());
    player.Release(Cancel);
    Frames();
    EXPECT_TRUE(App::lockHeroControl()) << "the key that closed it would reach the hero";
    Frames();
    EXPECT_TRUE(top().empty() && !App::lockHeroControl());
  }
}

TEST_F(Windows, DissolveWhenTheyOpenAndClose) {
  Player& player = Play(Yard("chat:\n  say npc_smith: Fine weather.\n"));
  machine().SetScreen(160, 90);
  rt::Display display = rt::Graphics::display();
  display.offscreen = display.lowQuality = true;
  ASSERT_TRUE(rt::Graphics::Open(display));
  auto frame = [] {
    rt::Texture shown(160, 90);
    rt::Graphics::drawer()->Read(nullptr, 0, 0, shown);
    return std::vector<std::uint8_t>(shown.pixels().begin(), shown.pixels().end());
  };
  auto difference = [](const auto& one, const auto& other) {
    return std::transform_reduce(one.begin(), one.end(), other.begin(), 0.0, std::plus(),
                                 [](int a, int b) { return std::abs(a - b); });
  };
  auto expectDissolve = [&](std::string_view what, ControlType key) {
    Wait(0.5f);
    const auto before = frame();
    auto last = before;
    double largestStep = 0;
    player.Hold(key);
    for (int i = 0; i < 45; ++i) {
      if (i == 3) player.Release(key);
      Frames(1);
      largestStep = std::max(largestStep, difference(last, frame()));
      last = frame();
    }
    EXPECT_LT(largestStep / difference(before, last), 0.4) << what;
  };
  expectDissolve("the backpack comes", Inventory);
  expectDissolve("the skills replace it", Character);
  expectDissolve("they go", Cancel);
  player.WalkTo("npc_smith", 1.2f);
  expectDissolve("a dialogue begins", Action);
  ASSERT_TRUE(player.Sees("_NPCDialog"));
  expectDissolve("it ends", Submit);
  ASSERT_FALSE(player.Sees("_NPCDialog"));

  App::LoadMainMenu();
  Frames(2);
  UntilShown();
  ui::UI::Select(&UiDriver::Find("OpenOptions")->Get<rt::Button>()->object());
  expectDissolve("the options replace the menu's buttons", Submit);
  ASSERT_TRUE(player.Sees("Options/Close"));
  expectDissolve("the buttons come back", Cancel);
  ui::UI::Select(&UiDriver::Find("_ButtonCouch")->Get<rt::Button>()->object());
  expectDissolve("the games on a couch replace those of one player", Submit);
}

TEST_F(Windows, InventoryReplacesSkillsButNotPauseMenu) {
  Player& player = Play(Yard());
  player.Tap(Character);
  bool played = false;
  hud()._Skills->onClose.Add(&hud(), [&](ui::Window&) { played = !paused(); });
  player.Tap(Inventory);
  EXPECT_TRUE(top() == "_Inventory" && !hud()._Skills->open() && hud()._HeroTabsWindow->open() && !played);
  player.Tap(Map);
  EXPECT_EQ(top(), "_Inventory");
  player.Tap(Inventory);
  EXPECT_FALSE(hud()._HeroTabsWindow->open());

  player.Tap(Inventory);
  hud().OpenWindow(hud()._DeathWindow, player.heroID());
  player.Tap(Inventory);
  EXPECT_TRUE(top() == "_DeathWindow" && !hud()._HeroTabsWindow->open());
  hud().CloseCurrentWindow();

  player.Tap(Pause);
  player.Tap(Inventory);
  EXPECT_EQ(top(), "_PauseWindow");
  hud().UI_OpenSkillsWindow();
  player.Tap(Inventory);
  EXPECT_TRUE(top() == "_PauseWindow" && paused());
}

TEST_F(Windows, CouchWindowBelongsToPlayerWhoOpenedIt) {
  auto players = PlayOnCouch(Yard(), 3);
  players[1]->Tap(Inventory);
  for (ControlType key : {Inventory, Cancel, Pause, Map})
    for (int other : {0, 2}) players[other]->Tap(key);
  EXPECT_EQ(top(), "_Inventory");
  players[1]->Tap(Cancel);
  EXPECT_TRUE(top().empty() && !paused());
}

TEST_F(Windows, StickWithLargeDeadZoneDoesNotCloseWindowOfPlayerWhoHasBeenAway) {
  Player& player = Play(Yard(), Hands::Gamepad);
  GameInput::SetLowerDeadZone(0.75f);
  player.Tap(Inventory);
  Wait(61);
  player.gamepad().LeftStick({0.7f, 0.7f});  // the whole way, but each axis is within its dead zone
  Wait(0.5f);
  EXPECT_EQ(top(), "_Inventory");
}

TEST_F(Windows, ShopOpensOnlyForHeroWhoUsesIt) {
  Player& player = Play(Yard());
  auto ask = [&](std::string shopName, std::string heroID) {
    auto params = std::make_shared<ui::ShopParams>();
    params->shopName = shopName;
    params->heroID = heroID;
    ClientEvents::SendEvent("open_shop", params);
    Frames(2);
  };
  ask("pedlar", player.heroID());
  ask("smith", "stranger");
  EXPECT_EQ(top(), "");
  ask("smith", player.heroID());
  EXPECT_EQ(App::onUI(), OnUIType::OnShop);
  ClientEvents::SendEvent("open_storage", player.heroID());
  Frames();
  player.Tap(Cancel);
  EXPECT_EQ(top(), "") << "a chest that was asked for under a window is forgotten";

  int closed = 0;
  ClientEvents::Subscribe("test", {"storage_closed"});
  ClientEvents::SendEvent("open_storage", player.heroID());
  Frames(2);
  EXPECT_EQ(App::onUI(), OnUIType::OnChest);
  player.Tap(Cancel);
  ClientEvents::PopEvents("test", "storage_closed", [&](auto&) { ++closed; });
  EXPECT_EQ(closed, 1);
}

TEST_F(Windows, FullChestFitsEveryScreen) {
  Player& player = Play(Yard());
  for (int club = 0; club < 100; ++club)
    player.hero().PutToCampChest(gameitem::GameItemManager::CreateGameItem("weapon_club"), 1);
  Wait(3);  // until they have stopped flying to the portrait
  ClientEvents::SendEvent("open_storage", player.heroID());
  Frames(2);
  ExpectToFit("chest");
}

using Traders = kit::PeerTest;

TEST_F(Traders, OfferOnlyGoodsUnlockedByStory) {
  rt::Resources::AddFile("GlobalParams.object.json", R"({"rpg.GlobalParams": {"_Shop": {
    "_WorkerItems": ["item_defense_wall", "item_wood", "item_stone"], "_DealerItems": ["item_defense_wall"],
    "_BoilerItems": ["item_potion_heal", "item_potion_poison", "item_potion_speed"]}}})");
  GlobalParams::Init();
  game::GameVariables progress;
  EXPECT_EQ(ui::ShopGoods("worker", progress), (Lines{"item_stone", "item_wood"}));
  EXPECT_EQ(ui::ShopGoods("dealer", progress), Lines{"item_defense_wall"});
  EXPECT_EQ(ui::ShopGoods("boiler", progress), Lines{"item_potion_heal"});
  progress.SetGlobalQuestVariable("gf_pumpkin_saved", "true");
  progress.OpenLevel("level_c2_tavern_out");
  EXPECT_EQ(ui::ShopGoods("worker", progress)->size(), 3u);
  EXPECT_EQ(ui::ShopGoods("boiler", progress), (Lines{"item_potion_heal", "item_potion_poison"}));
}

TEST_F(Windows, CutsceneClosesOpenWindows) {
  Player& player = Play(Place(R"("rows": ["#####", "#.n.#", "#.@.#", "#...#", "#####"],
      "legend": {"n": {"id": "note", "template": "Objects/lesson", "text": "lesson_keg", "key": "Action"}})"),
                        Hands::Mouse);
  Give(player, "item_wood", 3);
  player.Tap(Inventory);
  Wait(0.6f);
  EXPECT_TRUE(player.Sees("Card/Words"));
  auto middleOf = [](const char* slot) { return UiDriver::Find(slot)->Get<rt::Rect>()->screenArea().middle(); };
  machine().mouse().Move(middleOf("_Inventory/Slot0"));
  machine().mouse().Press();
  Frames(2);
  machine().mouse().Move(middleOf("_Inventory/Slot7"));
  Frames(2);
  TQEvents::SendM2A_PlayCutscene("node", "nothing");  // online, another player may start it at any time
  Wait(0.5f);
  machine().mouse().Release();
  Frames(2);
  EXPECT_TRUE(top().empty() && paused() && !player.Sees("OpenMap") && !player.Sees("Card/Words"));
  EXPECT_EQ(player.Has("item_wood"), 3);
  player.Tap(Map);
  player.Tap(Map);
  EXPECT_TRUE(top().empty() && paused());
}

TEST_F(Windows, GamepadStickSelectsGestureInRingMenu) {
  Player& player = Play(Yard(), Hands::Gamepad);
  hud().UI_OpenSocialMenu(2);
  for (auto [push, entry] : {std::pair{rt::Vec2{0, 1}, "Smile"},
                             {{1, 0}, "Love"},
                             {{0, -1}, "Sad"},
                             {{-1, 0}, "Potion"},
                             {{-0.45f, 0.85f}, "Coins"},
                             {{0.25f, 0}, "Coins"}}) {
    player.gamepad().LeftStick(push);
    Frames(3);
    ASSERT_TRUE(rt::Focus::selected());
    EXPECT_EQ(rt::Focus::selected()->name(), entry) << push.x << ", " << push.y;
  }
  ExpectToFit("ring");
  player.Tap(Submit);
  EXPECT_TRUE(top().empty() && !paused());
  EXPECT_EQ(machine().Heard(TQEventType::A2A_Social, player.heroID()), 1);
}

TEST_F(Windows, GestureIsPlayedOutWhileStickThatChoseItIsHeld) {
  Player& player = Play(Yard(), Hands::Gamepad);
  const rt::Vec3 before = player.position();
  player.Tap(SocialMenu);
  Wait(0.5f);
  ASSERT_NE(top(), "");
  player.gamepad().LeftStick({1, 0});
  Wait(0.5f);
  player.Tap(Submit);
  Wait(0.8f);
  EXPECT_LT(Distance(player.position(), before), 0.1f);
  Wait(2);
  EXPECT_GT(Distance(player.position(), before), 1) << "whoever holds it for longer wants to run";
}

class RandomPresses : public HudTest, public testing::WithParamInterface<int> {};

// RANDOM_SECONDS=600 for a long run.
TEST_P(RandomPresses, NeverLeaveGamePausedWithoutWindow) {
  std::string yard = Yard("chat:\n  mutter npc_smith: Fine weather.\n");
  std::vector<Player*> players;
  auto begin = [&] {
    players = GetParam() == 1 ? std::vector{&Play(yard)} : PlayOnCouch(yard, GetParam());
    std::vector<ControlType> buttons{Action, Action, Action, Pause, Cancel, Submit, Inventory, Map};
    for (Player* player : players) player->PressAtRandom(++seed, buttons);
    buttons.insert(buttons.end(),
                   {Character, Journal, Quests, SocialMenu, SocialMenu2, DialogAnswer1, TabLeft, TabRight});
    players[0]->PressAtRandom(++seed, buttons);  // who has the keyboard
  };
  // Of each friend in turn, for a second.
  auto letGamepadsSleep = [&](int frame) {
    constexpr int kSecond = int(1 / kFrame);
    if (players.size() < 2 || frame % kSecond != 0) return;
    for (std::size_t i = 1; i < players.size(); ++i)
      frame / kSecond % 8 == int(i) * 2 ? players[i]->gamepad().Unplug() : players[i]->gamepad().Plug();
  };
  auto hasHands = [](const IInputActions* player) {
    return player && (player->hasKeyboard() || player->hasJoystick());
  };
  begin();
  kit::Referee referee;
  afterFrame = [&] { referee.Look(players); };
  const char* seconds = std::getenv("RANDOM_SECONDS");
  std::set<std::string> seen;
  for (int frame = 0; frame < (seconds ? std::atoi(seconds) : 20) / kFrame; ++frame) {
    letGamepadsSleep(frame);
    Frames();
    if (App::state() != App::State::Game || game().currentLocationID() != yard) {
      for (Player* player : players) player->Rest();
      Restart(machine());
      begin();
    }
    seen.insert(top());
    bool held = !top().empty() || hud().state() == HUD::State::Dialog;
    ASSERT_EQ(paused(), held) << "in frame " << frame << "\n" << UiDriver::Dump();
    const IInputActions *asked = ui::UI::owner(), *answers = ui::UI::input();
    ASSERT_TRUE(!held || (hasHands(answers) && (answers == asked || !hasHands(asked))))
        << "in frame " << frame << " nobody can answer " << top();
  }
  EXPECT_GE(seen.size(), 5u);
}
INSTANTIATE_TEST_SUITE_P(, RandomPresses, testing::Values(1, 4),
                         [](const auto& row) { return fmt::format("{}Players", row.param); });

}  // namespace hud_test
