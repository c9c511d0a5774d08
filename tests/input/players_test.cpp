#include "engine/platform.h"
#include "input/action_set.h"
#include "input/input_state.h"
#include "input/input_test.h"
#include "input/vibration.h"
#include "runtime/input/input_mapping.h"
#include "runtime/scene/world.h"

namespace rpg {

using Players = InputTest;

static std::vector<IInputActions*> Slots() {
  return {GameInput::assignedPlayerInputs().begin(), GameInput::assignedPlayerInputs().end()};
}

// For each slot, whether its player strikes: "x..x".
static std::string Striking() {
  std::string result;
  for (IInputActions* input : Slots()) result += input && input->action().pressed() ? 'x' : '.';
  return result;
}

TEST_F(Players, SlotsHoldEitherSinglePlayerOrCouchPlayers) {
  IInputActions *one = &couch(1), *keys = GameInput::counchPlayerKNMInput();
  struct Case {
    std::vector<IInputActions*> given, slots;
  };
  for (auto& [given, slots] : {Case{{keys, one}, {keys, one, nullptr, nullptr}},
                               {{nullptr, nullptr, nullptr, nullptr}, {nullptr, nullptr, nullptr, nullptr}},
                               {{one, nullptr, one, keys, keys, keys}, {one, nullptr, one, keys}},
                               {{}, {&single(), nullptr, nullptr, nullptr}}}) {
    GameInput::ResetInput(given);
    EXPECT_EQ(Slots(), slots);
    EXPECT_EQ(GameInput::GetPlayerInput(1), slots[1]);
    EXPECT_EQ(GameInput::inputActions()[0]->player.playing, given.empty());
    EXPECT_EQ(GameInput::inputActions()[5]->player.playing, !given.empty());
  }
  EXPECT_EQ(GameInput::GetPlayerInput(-1), nullptr);
  EXPECT_EQ(GameInput::GetPlayerInput(4), nullptr);
  GameInput::Init();
  EXPECT_EQ(GameInput::inputActions().size(), 6u);
}

TEST_F(Players, CouchPlayersReadOnlyTheirOwnDevices) {
  kit::Gamepad pads[3];
  GameInput::ResetInput({nullptr});
  for (std::size_t i = 0; i < 3; ++i) couch(i).AddJoystic(Identify(pads[i]));
  keyboard.Tap(SDL_SCANCODE_RETURN);
  Frames();
  auto keys = single().submit().GetInputControllers().at(0);
  EXPECT_EQ(keys->inputType(), InputType::Keyboard);
  EXPECT_TRUE(GameInput::counchPlayerKNMInput()->HasController(keys));
  EXPECT_FALSE(couch(0).HasController(keys));
  GameInput::ResetInput({&couch(0), GameInput::counchPlayerKNMInput(), &couch(1), &couch(2)});

  pads[1].Press(SDL_CONTROLLER_BUTTON_A);
  Frames();
  EXPECT_EQ(Striking(), "..x.");
  keyboard.Press(SDL_SCANCODE_SPACE);
  pads[2].Press(SDL_CONTROLLER_BUTTON_A);
  Frames();
  EXPECT_EQ(Striking(), ".xxx");

  const std::string device = couch(1).GetFirstJoystic()->deviceID();
  pads[1].Unplug();
  Frames();
  EXPECT_EQ(Striking(), ".x.x");
  EXPECT_FALSE(couch(1).hasJoystick());
  EXPECT_EQ(couch(1).GetFirstJoystic()->deviceID(), device);
  kit::Gamepad stranger({.name = "Another Pad"});
  EXPECT_FALSE(couch(1).hasJoystick());

  pads[1].Plug();
  Frames();
  EXPECT_EQ(Striking(), ".x.x");  // not still held from before
  pads[1].Press(SDL_CONTROLLER_BUTTON_A);
  Frames();
  ASSERT_EQ(Striking(), ".xxx");
  EXPECT_EQ(couch(1).action().GetInputControllers().at(0)->deviceID(), device);

  GameInput::ResetInput();
  EXPECT_FALSE(couch(1).hasJoystick() || couch(1).GetFirstJoystic());
  EXPECT_TRUE(single().hasJoystick());
}

TEST_F(Players, GamepadReconnectedInLobbyReturnsToItsPlayer) {
  kit::Gamepad pad;
  GameInput::ResetInput({nullptr});
  couch(0).AddJoystic(Identify(pad));
  pad.Unplug();
  EXPECT_FALSE(GameInput::isGamepadPresent());
  EXPECT_TRUE(log.Has("\nController disconnected:\ntype=Joystick\ntag=\nname=Test Pad\n"));
  pad.Plug();
  EXPECT_TRUE(couch(0).hasJoystick());
}

TEST_F(Players, UnassignedGamepadCanJoinAfterButtonPress) {
  kit::Gamepad pad, reader({.name = "uinput-fpc"});
  auto controller = Identify(pad);
  pad.Tap(SDL_CONTROLLER_BUTTON_B);
  reader.Tap(SDL_CONTROLLER_BUTTON_A);
  Frames();
  EXPECT_FALSE(single().submit().pressed());
  EXPECT_EQ(GameInput::GetNotAssignedJoysticReadyToAssign()->name(), "uinput-fpc");
  Frames();
  EXPECT_EQ(GameInput::GetNotAssignedJoysticReadyToAssign(), nullptr);

  GameInput::inputActions()[0]->RemoveJoystic(controller);
  EXPECT_TRUE(log.Has("removed from player 'SinglePlayer'"));
  pad.Tap(SDL_CONTROLLER_BUTTON_B);
  Frames();
  EXPECT_FALSE(single().cancel().pressed());
  EXPECT_EQ(GameInput::GetNotAssignedJoysticReadyToAssign()->deviceID(), controller->deviceID());
}

TEST_F(Players, UnknownGamepadGetsCommonLayout) {
  kit::Gamepad pad({.name = "No Name", .type = SDL_JOYSTICK_TYPE_UNKNOWN});
  pad.Press(SDL_GameControllerButton(9));
  pad.LeftStick({1, 0});
  Frames();
  EXPECT_TRUE(single().pause().down());
  EXPECT_EQ(single().move().axes(), (rt::Vec2{1, 0}));
}

TEST_F(Players, WheelsThrottlesAndFlightSticksAreIgnored) {
  for (SDL_JoystickType type : {SDL_JOYSTICK_TYPE_WHEEL, SDL_JOYSTICK_TYPE_THROTTLE, SDL_JOYSTICK_TYPE_FLIGHT_STICK}) {
    kit::Gamepad device({.name = "Pedals", .type = type});
    device.LeftStick({0, -1});
    Frames();
    EXPECT_EQ(single().move().axes(), rt::Vec2());
    EXPECT_FALSE(GameInput::isGamepadPresent());
  }
}

TEST_F(Players, EachPeerReadsOnlyItsOwnDevices) {
  kit::Gamepad ours;
  rt::Peer other;
  rt::Peer::Scope inOther(other);
  kit::Gamepad theirs;  // there before the service starts
  GameInput::Init();
  EXPECT_TRUE(log.Has("\nController detected:\ntype=Joystick"));

  keyboard.Press(SDL_SCANCODE_Q);
  ours.Press(SDL_CONTROLLER_BUTTON_Y);
  theirs.Press(SDL_CONTROLLER_BUTTON_B);
  auto skills = [] {
    Frames();
    return std::array{single().skill1().down(), single().skill2().down(), single().skill3().down()};
  };
  EXPECT_EQ(skills(), (std::array{false, false, true}));
  rt::Peer::Scope inOurs(peer);
  EXPECT_EQ(skills(), (std::array{true, true, false}));
}

TEST_F(Players, VibrationReachesOnlyIntendedPlayers) {
  struct Shaken : GameInput::ActionSet {
    using ActionSet::ActionSet;
    std::string felt;
    void PlayVibration(std::string_view id) override { felt += std::string(id) + " "; }
    void StopVibration() override { felt += "stop "; }
  };
  rt::InputPlayer& player = rt::InputMapping::current().players()[1];
  Shaken first(player, InputActionsMode::ControllerOnly), third(player, InputActionsMode::ControllerOnly);
  GameInput::ResetInput({&first, nullptr, &third});
  Vibration::SetLocalHeroIndex([](const std::string& hero) { return std::stoi(hero); });

  for (const char* hero : {"-1", "1", "2"}) Vibration::PlayVibration(Vibrations::PushBack, hero);
  Vibration::PlayVibrationForAllPlayers("bomb");
  Vibration::StopVibration("0");
  EXPECT_EQ(first.felt, "bomb stop ");
  EXPECT_EQ(third.felt, "PushBack bomb ");
}

// --- the dead zone

static bool Walks(const kit::Gamepad& pad, float way) {
  pad.LeftStick({way, 0});
  rt::World::current().Frame(0.02f);
  return GameInput::singlePlayerInput()->move().axes().x > 0;
}

TEST_F(Players, DeadZoneIsStoredInWholePercent) {
  for (auto [value, percent] : {std::pair(0.01f, 5), {1.0f, 95}, {0.125f, 12}, {0.375f, 38}, {NAN, 5}}) {
    GameInput::SetLowerDeadZone(value);
    EXPECT_EQ(GameInput::GetState()->lowerDeadZone, percent);
    EXPECT_EQ(GameInput::GetLowerDeadZone(), float(percent) / 100);
  }
}

TEST_F(Players, DeadZoneAppliesToAllGamepadsAndSurvivesRestart) {
  kit::Gamepad early;
  GameInput::SetLowerDeadZone(0.5f);
  kit::Gamepad late;
  EXPECT_FALSE(Walks(early, 0.45f) || Walks(late, 0.45f));
  EXPECT_TRUE(Walks(late, 0.6f));
  late.Unplug();

  GameInput::Reinit(GameInput::GetState());
  EXPECT_FALSE(Walks(early, 0.44f));
  GameInput::SetLowerDeadZone(0.2f);
  EXPECT_TRUE(Walks(early, 0.35f));
  GameInput::Reinit(GameInput::GetState());
  EXPECT_TRUE(Walks(early, 0.34f));
}

TEST_F(Players, PhoneAppliesDeadZoneWhenGamepadReconnects) {
  ASSERT_TRUE(vald::engine::Platform::Choose("android"));
  kit::Gamepad pad;
  GameInput::SetLowerDeadZone(0.35f);
  EXPECT_EQ(GameInput::GetLowerDeadZone(), 0.2f);
  EXPECT_TRUE(Walks(pad, 0.35f));
  pad.Unplug();
  pad.Plug();
  EXPECT_FALSE(Walks(pad, 0.35f));
}

}  // namespace rpg
