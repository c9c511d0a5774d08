#include "engine/sound/sound.h"
#include "input/game_input.h"
#include "menu_test.h"
#include "runtime/render/graphics.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/controls/toggle.h"
#include "runtime/ui/rect.h"
#include "ui/menus/options_window.h"

namespace {

using kit::Hands;
using kit::Player;
using rpg::ControlType;
using rpg::game::GameDifficulty;

// With one kind of device alone.
class MenuTour : public MenuTest, public testing::WithParamInterface<Hands> {
 protected:
  static bool mouse() { return GetParam() == Hands::Mouse; }

  static void StepRight(Player& player, const std::string& selector) {
    if (mouse()) return player.Press(selector + "/Right");
    player.Select(selector);
    player.Tap(ControlType::Right);
  }

  static void Lower(Player& player, const std::string& slider) {
    if (mouse()) return player.Press(slider);
    player.Select(slider);
    player.Tap(ControlType::Left);
  }

  static void Leave(Player& player, const std::string& window) {
    if (mouse()) player.Press(window + "/Close");
    else player.Tap(ControlType::Cancel);
  }

  // All that the options can change here, as numbers.
  static std::vector<float> Options() {
    const App::Settings& all = App::settings();
    const rt::Display& display = rt::Graphics::display();
    std::vector<float> values{rpg::Sound::musicVolume(),          rpg::Sound::soundVolume(),
                              rpg::GameInput::GetLowerDeadZone(), float(display.maxFrameRate),
                              float(all.graphics.width),          float(all.graphics.antiAliasingMode)};
    for (float& value : values) value = std::round(value * 100);
    for (bool on : {all.graphics.effects, all.graphics.colorGrading, display.lowQuality, all.graphics.fullscreen,
                    all.graphics.vsynk})
      values.push_back(on);
    return values;
  }

  // The toggles on the options' page for the game, which is open.
  static std::map<std::string, bool> GameToggles() {
    std::map<std::string, bool> toggles;
    const auto& options = *rt::World::current().All<rpg::ui::OptionsWindow>().at(0);
    for (const rt::Toggle* toggle : options._ToggleGame->_Page->GetAllInChildren<rt::Toggle>())
      if (toggle->object().activeInHierarchy()) toggles[toggle->object().name()] = toggle->on();
    return toggles;
  }
  static void LeaveIntro(Player& player) {
    if (!mouse()) return player.Press("_SkipButton");
    player.Wait(0.6f);  // an earlier click would be ignored: nobody has read anything yet
    player.machine().mouse().Click(kit::UiDriver::Find("_StartText")->Get<rt::Rect>()->screenArea().middle());
  }
};

TEST_P(MenuTour, PlayerCanCreateHeroChangeOptionsAndDeleteSave) {
  Player& player = Launch(GetParam());
  player.Press("_Single/New");
  StepRight(player, "_SelectDifficulty");
  player.Press("Next");
  for (const char* choice : {"_Hair", "_Hair", "_Body"}) StepRight(player, choice);
  player.Press("Done");
  UntilShown();
  player.machine().Picture("intro");
  LeaveIntro(player);
  player.Until(
      "the Ditch to load", [&] { return player.isPlaying(); }, 60);
  EXPECT_EQ(App::game()->difficulty(), GameDifficulty::Hard);
  EXPECT_EQ(player.hero().customisation, (rpg::gameitem::Hero::Customisation{.hair = 2, .body = 1}));

  player.Wait(4);
  player.PickUp("shovel");
  for (const char* crate : {"crate_north", "crate_south"}) player.Attack(crate);
  player.GoThrough("exit");
  player.Travel("level_camp");
  player.Wait(1);
  player.Listen();
  if (mouse()) player.Press("OpenPause");
  else player.Tap(ControlType::Pause);
  App::InitGraphicsSettings({{1280, 800}, {1600, 900}});
  App::SetResolution(0);
  App::settings().graphics.antiAliasingMode = App::AntiAlliazingMode::Off;
  App::settings().graphics.lowQuality = false;
  App::ApplyGraphicsSettings();
  player.Press("OpenOptions");
  const auto before = Options();
  for (const char* slider : {"_MusicVolume", "_SoundVolume"}) Lower(player, slider);
  player.Press("_ToggleGraphics");
  for (const char* selector : {"_Antialiasing", "_Resolution"}) StepRight(player, selector);
  for (const char* button : {"_ApplyGraphicsChangesObject", "Yes"}) player.Press(button);
  for (const char* toggle : {"_Bloom", "_ColorGrading", "_LightWay", "_Fullscreen", "_VSync", "_60FPS", "_ToggleGame"})
    player.Press(toggle);
  auto gameToggles = GameToggles();
  for (auto& [toggle, on] : gameToggles) {
    player.Press(toggle);
    on = !on;
  }
  EXPECT_EQ(GameToggles(), gameToggles);
  player.Press("_ToggleControls");
  Lower(player, "_ControllerDeadZone");
  const auto changed = Options();
  for (std::size_t i = 0; i < changed.size(); ++i) EXPECT_NE(changed[i], before[i]) << i;
  EXPECT_EQ(rt::Graphics::display().fullScreen, App::settings().graphics.fullscreen);
  Leave(player, "Options");
  player.Press("_PauseWindow/Exit");
  player.Until("the main menu", App::isInMainMenu);
  UntilShown();
  player.Press("_ButtonExit");
  EXPECT_TRUE(rt::World::current().isQuitting());

  Restart(player.machine());
  EXPECT_EQ(Options(), changed);
  player.Press("_Single/Slot0");
  player.Until(
      "the saved game to load", [&] { return player.isPlaying(); }, 60);
  EXPECT_EQ(player.hero().customisation.hair, 2);
  EXPECT_TRUE(player.hero().weapon());
  EXPECT_EQ(player.locationID(), "level_camp");

  Restart(player.machine());
  for (auto [button, window] : {std::pair{"OpenAchievements", "Achievements"}, {"About", "_Valdrin"}}) {
    player.Press(button);
    EXPECT_TRUE(menu().topWindow());
    Leave(player, window);
  }
  for (const char* button : {"_ButtonCouch", "_ButtonSingle", "Delete", "_DeleteGameSaveWindow/Slot0", "Yes"})
    player.Press(button);
  EXPECT_FALSE(App::HasSave(0) || menu().topWindow());
  EXPECT_EQ(NamesBelow(*menu()._Single._GameSlots), Names{"New"});

  for (const char* button : {"OpenOptions", "_ToggleGame"}) player.Press(button);
  EXPECT_EQ(GameToggles(), gameToggles) << "as they were left";
  for (const char* button : {"_ToggleLanguage", "Deutsch"}) player.Press(button);
  Restart(player.machine());
  EXPECT_EQ(player.Read("_Single/New"), "Neues Spiel");
}

INSTANTIATE_TEST_SUITE_P(, MenuTour, testing::Values(Hands::Mouse, Hands::Keyboard, Hands::Gamepad), kit::NameOfHands);

TEST_F(MenuTest, FourPlayersCanJoinCouchGameAfterSomeCancel) {
  Player& first = Launch();
  AddSlot(1, 0);
  ShowMenu();
  std::vector<Player*> all{&first};
  for (int i = 1; i < 4; ++i) all.push_back(&AddPlayer(machine(), Hands::Gamepad, i));
  for (const char* button : {"_ButtonCouch", "_Couch/New", "Next"}) first.Press(button);

  for (Player* player : all) {
    auto join = [&] {
      Frames(4);
      player->Tap(ControlType::Submit);
      Frames(2);
      ASSERT_TRUE(player->Sees("_SelectHeroWindow/New"));
      machine().Picture("hero_choice");
    };
    join();
    if (player == all[0] || player == all[2]) {
      player->Tap(ControlType::Cancel);
      join();
    }
    EXPECT_EQ(player->Sees("_SelectHeroWindow/Slot1"), player == &first);
    player->Press(player == &first ? "_SelectHeroWindow/Slot1" : "_SelectHeroWindow/New");
    if (player != &first) player->Press("Done");
  }
  Frames(4);
  for (Player* player : all) {
    EXPECT_FALSE(first.Sees("_CountDownObject"));
    for (int taps = 0; taps < 2; ++taps) player->Tap(ControlType::Submit);  // people tap twice
  }
  first.Tap(ControlType::Cancel);
  Wait(2.5f);
  machine().Picture("couch");
  EXPECT_TRUE(first.Sees("_CountDownObject") && App::isInMainMenu());
  Wait(1);
  ASSERT_TRUE(App::isCouch());
  EXPECT_EQ(App::game()->heroCount(), 4);
  EXPECT_EQ(App::game()->firstHero()->customisation.hair, 1);
  EXPECT_TRUE(rpg::GameInput::GetPlayerInput(0)->hasKeyboard() && rpg::GameInput::GetPlayerInput(3)->hasJoystick());
}

TEST_F(MenuTest, UnpluggedGamepadFreesItsPlaceInCouchLobby) {
  Player& keys = Launch();
  std::vector<Player*> pads;
  for (int i = 0; i < 5; ++i) pads.push_back(&AddPlayer(machine(), Hands::Gamepad, i));
  for (const char* button : {"_ButtonCouch", "_Couch/New", "Next"}) keys.Press(button);
  auto comes = [&](Player* player) {
    Frames(4);
    player->Tap(ControlType::Submit);
    Frames(2);
    return player->Sees("_SelectHeroWindow/New");
  };
  auto sitsDown = [&](Player* player) {
    if (!comes(player)) return false;
    for (const char* button : {"_SelectHeroWindow/New", "Done"}) player->Press(button);
    Frames(4);
    return true;
  };

  for (Player* pad : pads) {
    ASSERT_TRUE(comes(pad)) << "those before it have backed out";
    pad->Tap(ControlType::Cancel);
  }
  ASSERT_TRUE(sitsDown(pads[0]));
  pads[0]->gamepad().Unplug();
  Frames(3);
  EXPECT_FALSE(keys.Sees("_SelectedObject"));
  ASSERT_TRUE(sitsDown(pads[1]));
  pads[0]->gamepad().Plug();
  ASSERT_TRUE(sitsDown(pads[0])) << "it isn't a second pad of the one who took its place";

  for (Player* pad : {pads[0], pads[1]}) pad->Tap(ControlType::Submit);
  Wait(3.5f);
  ASSERT_TRUE(App::isCouch());
  EXPECT_EQ(App::game()->heroCount(), 2);
}

TEST_F(MenuTest, FreeCouchPlaceNamesDevicesThatCanJoin) {
  Player& keys = Launch();
  Player& pad = AddPlayer(machine(), Hands::Gamepad, 0);
  auto isOfferedTheKeyboard = [&] { return keys.Read("_StartCouchWindow").find("Press Enter") != std::string::npos; };
  auto press = [&](Player& player, ControlType control) {
    Wait(0.6f);  // it isn't a double press
    player.Tap(control);
    Wait(0.3f);
  };
  auto sitDown = [&](Player& player) {
    press(player, ControlType::Submit);
    for (const char* button : {"_SelectHeroWindow/New", "Done"}) player.Press(button);
    Frames(4);
  };
  for (const char* button : {"_ButtonCouch", "_Couch/New", "Next"}) keys.Press(button);
  Frames(4);
  EXPECT_TRUE(isOfferedTheKeyboard());
  press(keys, ControlType::Submit);
  press(keys, ControlType::Cancel);
  EXPECT_TRUE(isOfferedTheKeyboard()) << "its player has backed out";
  sitDown(keys);
  EXPECT_FALSE(isOfferedTheKeyboard());

  for (const char* who : {"its player", "a friend who wants to join"}) {
    press(keys, ControlType::Submit);
    EXPECT_TRUE(keys.Sees("_ReadyObject")) << who;
  }
  press(keys, ControlType::TabRight);
  for (const char* button : {"_SelectHeroWindow/New", "Done"}) keys.Press(button);
  Frames(4);
  EXPECT_FALSE(keys.Sees("_ReadyObject")) << "he has changed his hero";

  sitDown(pad);
  for (bool isReady : {true, false}) {
    press(keys, ControlType::Submit);
    EXPECT_EQ(keys.Sees("_ReadyObject"), isReady);
  }
  pad.gamepad().Unplug();
  Frames(3);
  EXPECT_FALSE(isOfferedTheKeyboard());
}

TEST_F(MenuTest, CouchPlayerCanChangeGamepadInLobby) {
  Player& mouse = Launch(Hands::Mouse);
  Player& first = AddPlayer(machine(), Hands::Gamepad, 0);
  Player& second = AddPlayer(machine(), Hands::Gamepad, 1);
  for (const char* button : {"_ButtonCouch", "_Couch/New", "Next"}) mouse.Press(button);
  auto tap = [&](const kit::Gamepad& pad) {
    Wait(0.6f);  // it isn't a double press
    pad.Tap(SDL_CONTROLLER_BUTTON_A);
    Wait(0.3f);
  };
  tap(first.gamepad());
  first.gamepad().Unplug();
  kit::Gamepad cable({.name = "The same on a cable"});
  for (float pull : {1.0f, 0.0f}) {
    cable.Pull(SDL_CONTROLLER_AXIS_TRIGGERLEFT, pull);
    Frames(2);
  }
  tap(cable);
  mouse.Press("Done");
  tap(second.gamepad());
  for (const char* button : {"_SelectHeroWindow/New", "Done"}) mouse.Press(button);
  for (const kit::Gamepad* pad : {&cable, &second.gamepad()}) tap(*pad);
  EXPECT_TRUE(mouse.Sees("_CountDownObject"));
  cable.Unplug();
  kit::Gamepad another({.name = "Another"});
  tap(another);
  Wait(3);
  ASSERT_TRUE(App::isCouch());
  EXPECT_TRUE(rpg::GameInput::GetPlayerInput(0)->hasJoystick());
}

}  // namespace
