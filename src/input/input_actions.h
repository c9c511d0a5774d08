#pragma once

#include "input/control_type.h"
#include "runtime/input/guid.h"

// How the game reads a player's input: by named actions, never by devices. All values stay the same for a whole frame.
//
//   if (input.action().down()) Strike();
//   Walk(input.move().axes());

namespace rpg {

// A keyboard, a mouse or a gamepad.
class IController {
 public:
  virtual ~IController() = default;
  virtual InputType inputType() const = 0;
  virtual const std::string& name() const = 0;
  virtual int id() const = 0;                    // unique among the devices of its type
  virtual rt::Guid deviceGuid() const = 0;       // stays the same when the device is plugged in again
  virtual std::string controllerID() const = 0;  // the GUID of the device's model
  std::string deviceID() const { return deviceGuid().text(); }
};

class IInputAction {
 public:
  virtual ~IInputAction() = default;
  virtual int actionID() const = 0;  // -1: there is no such action, and it is never pressed
  virtual bool pressed() const = 0;
  virtual bool down() const = 0;      // pressed in this frame
  virtual bool up() const = 0;        // released in this frame
  virtual bool repeated() const = 0;  // true when the button is pressed, and again and again while it is held
  bool changed() const { return down() || up(); }
  // The controllers that press the button now.
  virtual std::vector<std::shared_ptr<IController>> GetInputControllers() const = 0;
};

// Used as a button, such an action is pressed in either direction.
class IOneAxisInputAction : public IInputAction {
 public:
  virtual float rawValue() const = 0;  // -1 to 1
  float value() const { return rawValue() * sensitivity; }
  virtual const IInputAction& upInput() const = 0;
  virtual const IInputAction& downInput() const = 0;
  const IInputAction& rightInput() const { return upInput(); }
  const IInputAction& leftInput() const { return downInput(); }

  float sensitivity = 1;
};

// Used as a button, such an action is pressed along either axis. It has no id and no controllers: asking for them
// throws.
class ITwoAxisInputAction : public IInputAction {
 public:
  virtual const IOneAxisInputAction& xAxis() const = 0;  // positive: right
  virtual const IOneAxisInputAction& yAxis() const = 0;  // positive: up
  rt::Vec2 axes() const { return {xAxis().rawValue(), yAxis().rawValue()}; }
};

// A modifier key: while it is in use, an action counts only if the modifier is pressed, too.
class IInputActionModifier {
 public:
  virtual ~IInputActionModifier() = default;
  virtual bool inUse() const = 0;
  virtual bool isOn() const = 0;
};

// The actions of one player.
class IInputActions : public rt::Object {
 public:
  // --- sticks
  virtual const ITwoAxisInputAction& move() const = 0;
  virtual const ITwoAxisInputAction& view() const = 0;
  virtual const ITwoAxisInputAction& uiNavigation() const = 0;
  const IOneAxisInputAction& vertical() const { return uiNavigation().yAxis(); }
  const IOneAxisInputAction& horizontal() const { return uiNavigation().xAxis(); }
  virtual const IOneAxisInputAction& verticalScroll() const = 0;
  virtual const IOneAxisInputAction& horizontalScroll() const = 0;

  // --- buttons
  const IInputAction& action() const { return *GetInputAction(ControlType::Action); }
  const IInputAction& block() const { return *GetInputAction(ControlType::Block); }
  const IInputAction& dig() const { return *GetInputAction(ControlType::Dig); }
  const IInputAction& skill1() const { return *GetInputAction(ControlType::Skill1); }
  const IInputAction& skill2() const { return *GetInputAction(ControlType::Skill2); }
  const IInputAction& skill3() const { return *GetInputAction(ControlType::Skill3); }
  const IInputAction& quickPanel1() const { return *GetInputAction(ControlType::QuickPanel1); }
  const IInputAction& quickPanel2() const { return *GetInputAction(ControlType::QuickPanel2); }
  const IInputAction& quickPanel3() const { return *GetInputAction(ControlType::QuickPanel3); }
  const IInputAction& quickPanel4() const { return *GetInputAction(ControlType::QuickPanel4); }
  const IInputAction& dialogAnswer1() const { return *GetInputAction(ControlType::DialogAnswer1); }
  const IInputAction& dialogAnswer2() const { return *GetInputAction(ControlType::DialogAnswer2); }
  const IInputAction& dialogAnswer3() const { return *GetInputAction(ControlType::DialogAnswer3); }
  const IInputAction& pause() const { return *GetInputAction(ControlType::Pause); }
  const IInputAction& inventory() const { return *GetInputAction(ControlType::Inventory); }
  const IInputAction& character() const { return *GetInputAction(ControlType::Character); }
  const IInputAction& journal() const { return *GetInputAction(ControlType::Journal); }
  const IInputAction& quests() const { return *GetInputAction(ControlType::Quests); }
  const IInputAction& map() const { return *GetInputAction(ControlType::Map); }
  const IInputAction& info() const { return *GetInputAction(ControlType::Info); }
  const IInputAction& socialMenu() const { return *GetInputAction(ControlType::SocialMenu); }
  const IInputAction& socialMenu2() const { return *GetInputAction(ControlType::SocialMenu2); }
  const IInputAction& moveToChestBackpack() const { return *GetInputAction(ControlType::MoveToChestBackpack); }
  const IInputAction& sellAll() const { return *GetInputAction(ControlType::SellAll); }
  const IInputAction& submit() const { return *GetInputAction(ControlType::Submit); }
  const IInputAction& cancel() const { return *GetInputAction(ControlType::Cancel); }
  const IInputAction& uiAction1() const { return *GetInputAction(ControlType::UIAction1); }
  const IInputAction& uiAction2() const { return *GetInputAction(ControlType::UIAction2); }
  const IInputAction& tabLeft() const { return *GetInputAction(ControlType::TabLeft); }
  const IInputAction& tabRight() const { return *GetInputAction(ControlType::TabRight); }
  // One of the buttons above, or uiNavigation; null for every other control.
  virtual const IInputAction* GetInputAction(ControlType controlType) const = 0;
  // always null: no control of the game uses a modifier
  const IInputActionModifier* modifier() const { return nullptr; }

  // --- devices
  static constexpr double kMaxIdleSeconds = 60;
  virtual double idleSeconds() const = 0;  // since the player has let go of his devices; infinite if he has none
  bool isAway() const { return idleSeconds() > kMaxIdleSeconds; }
  virtual InputActionsMode mode() const = 0;
  virtual int systemID() const = 0;  // the id of this player in the mapping layer
  virtual bool hasKeyboard() const = 0;
  virtual bool hasMouse() const = 0;
  virtual bool hasJoystick() const = 0;     // whether one is plugged in
  virtual InputType lastUsed() const = 0;   // the device whose buttons hints should name; None without any device
  virtual int lastUsedGamepad() const = 0;  // the id of the gamepad that was used last; -1 while none is plugged in
  // Doesn't take the gamepad from other players.
  virtual void AddJoystic(const std::shared_ptr<IController>& controller) = 0;
  virtual bool HasController(const std::shared_ptr<IController>& controller) const = 0;
  // The gamepad that was used last; if all are unplugged, the first that the player had.
  virtual std::shared_ptr<IController> GetFirstJoystic() const = 0;
  // The name of the key, button or stick that triggers the control, for Localization::GetControlName; empty if there is
  // none.
  virtual std::string GetBindingName(ControlType controlType, InputType inputType) const = 0;
  virtual void PlayVibration(std::string_view vibrationID) = 0;
  virtual void StopVibration() = 0;

  // The hero last moved by mouse, so hints name mouse buttons. A player who only attacks by mouse gets the names of
  // keys.
  bool walksByMouse = false;
};

}  // namespace rpg
