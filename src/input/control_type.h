#pragma once

#include "runtime/core/type.h"

namespace rpg {

// Every control that the game, the options and the hints talk about. Its name is also that of its action in
// "Core/InputMapInputManager".
// clang-format off
enum class ControlType {
  None = 0,
  MoveLeft = 1, MoveRight, MoveUp, MoveDown,
  Action = 10, Block,
  Skill1 = 21, Skill2, Skill3,
  QuickPanel1 = 31, QuickPanel2, QuickPanel3, QuickPanel4,
  DialogAnswer1 = 51, DialogAnswer2, DialogAnswer3,
  Pause = 100, Inventory, Character, Map, Dig, Info, Journal, SocialMenu, SocialMenu2, Quests,
  MoveToChestBackpack = 200, SellAll,
  PutDown = 300,  // only for hints: puts down what the hero carries
  Submit = 1000, Cancel, ScrollUp, ScrollDown, ScrollLeft, ScrollRight, TabLeft, TabRight, Up, Down, Left, Right,
  UIAction1 = 1012, Vertical, Horizontal, UINavigation, VerticalScroll, HorizontalScroll, Scroll, UIAction2,
  Modifier = 10000,
};
// clang-format on
RT_ENUM(ControlType, None, MoveLeft, MoveRight, MoveUp, MoveDown, Action, Block, Skill1, Skill2, Skill3, QuickPanel1,
        QuickPanel2, QuickPanel3, QuickPanel4, DialogAnswer1, DialogAnswer2, DialogAnswer3, Pause, Inventory, Character,
        Map, Dig, Info, Journal, SocialMenu, SocialMenu2, Quests, MoveToChestBackpack, SellAll, PutDown, Submit, Cancel,
        ScrollUp, ScrollDown, ScrollLeft, ScrollRight, TabLeft, TabRight, Up, Down, Left, Right, UIAction1, Vertical,
        Horizontal, UINavigation, VerticalScroll, HorizontalScroll, Scroll, UIAction2, Modifier)

enum class InputType { None, Keyboard, Mouse, Joystick };
RT_ENUM(InputType, None, Keyboard, Mouse, Joystick)

enum class InputActionsMode {
  Default,         // the single player
  ControllerOnly,  // a couch player with one gamepad
  NoController,    // the couch player with keyboard and mouse
};
RT_ENUM(InputActionsMode, Default, ControllerOnly, NoController)

}  // namespace rpg
