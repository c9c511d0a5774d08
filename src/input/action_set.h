#pragma once

#include "input/game_input.h"

namespace rt {
struct ButtonState;
}

namespace rpg {

// The actions of one player, read from an rt::InputPlayer of the mapping layer.
class GameInput::ActionSet : public IInputActions {
 public:
  // An action is named by its id, its name or its control.
  struct ActionRef {
    ActionRef(int actionID) : id(actionID) {}
    ActionRef(const char* name) : id(IM_GetActionID(name)) {}
    ActionRef(ControlType controlType) : id(IM_GetActionID(GetActionName(controlType))) {}
    int id;
  };

  class InputAction : public IInputAction {
   public:
    InputAction(const rt::InputPlayer& player, ActionRef action, const IInputActionModifier* modifier = nullptr);
    int actionID() const override { return m_actionID; }
    bool pressed() const override;
    bool down() const override;
    bool up() const override;
    bool repeated() const override;
    std::vector<std::shared_ptr<IController>> GetInputControllers() const override;

   protected:
    bool m_negative = false;

   private:
    rt::ButtonState state() const;
    const rt::InputPlayer* m_player;
    int m_actionID;
    const IInputActionModifier* m_modifier;
  };

  // An axis pushed below zero, as a button.
  class InputAction_Negative final : public InputAction {
   public:
    InputAction_Negative(const rt::InputPlayer& player, ActionRef action) : InputAction(player, action) {
      m_negative = true;
    }
  };

  class OneAxisInputAction final : public IOneAxisInputAction {
   public:
    OneAxisInputAction(const rt::InputPlayer& player, ActionRef action);
    int actionID() const override { return m_positive.actionID(); }
    bool pressed() const override { return m_positive.pressed() || m_negative.pressed(); }
    bool down() const override { return m_positive.down() || m_negative.down(); }
    bool up() const override { return m_positive.up() || m_negative.up(); }
    bool repeated() const override { return m_positive.repeated() || m_negative.repeated(); }
    std::vector<std::shared_ptr<IController>> GetInputControllers() const override;
    float rawValue() const override;
    const IInputAction& upInput() const override { return m_positive; }
    const IInputAction& downInput() const override { return m_negative; }

   private:
    const rt::InputPlayer* m_player;
    InputAction m_positive;
    InputAction_Negative m_negative;
  };

  class TwoAxisInputAction final : public ITwoAxisInputAction {
   public:
    TwoAxisInputAction(const rt::InputPlayer& player, ActionRef x, ActionRef y);
    int actionID() const override;
    bool pressed() const override { return m_x.pressed() || m_y.pressed(); }
    bool down() const override { return m_x.down() || m_y.down(); }
    bool up() const override { return m_x.up() || m_y.up(); }
    bool repeated() const override { return m_x.repeated() || m_y.repeated(); }
    std::vector<std::shared_ptr<IController>> GetInputControllers() const override;
    const IOneAxisInputAction& xAxis() const override { return m_x; }
    const IOneAxisInputAction& yAxis() const override { return m_y; }

   private:
    OneAxisInputAction m_x, m_y;
  };

  ActionSet(rt::InputPlayer& mappedPlayer, InputActionsMode mode);
  rt::InputPlayer& player;

  // --- actions
  const ITwoAxisInputAction& move() const override { return m_move; }
  const ITwoAxisInputAction& view() const override { return m_view; }
  const ITwoAxisInputAction& uiNavigation() const override { return m_uiNavigation; }
  const IOneAxisInputAction& verticalScroll() const override { return m_verticalScroll; }
  const IOneAxisInputAction& horizontalScroll() const override { return m_horizontalScroll; }
  const IInputAction* GetInputAction(ControlType controlType) const override;

  // --- devices
  double idleSeconds() const override;
  InputActionsMode mode() const override { return m_mode; }
  int systemID() const override;
  bool hasKeyboard() const override;
  bool hasMouse() const override;
  bool hasJoystick() const override;
  InputType lastUsed() const override;
  int lastUsedGamepad() const override;
  void AddJoystic(const std::shared_ptr<IController>& controller) override;
  void RemoveJoystic(const std::shared_ptr<IController>& controller);
  void RemoveAllJoystics();
  bool HasController(const std::shared_ptr<IController>& controller) const override;
  std::shared_ptr<IController> GetFirstJoystic() const override;
  std::string GetBindingName(ControlType controlType, InputType inputType) const override;
  // Switches all rules with this tag. An enabled rule gives a category of actions another key layout.
  void EnableRule(std::string_view ruleSetTag, bool enable);

  // Does nothing: the game has no vibration patterns.
  void PlayVibration(std::string_view) override {}
  void StopVibration() override {}

 private:
  bool IsAssigned(const IMController& controller) const;

  InputActionsMode m_mode;
  TwoAxisInputAction m_move, m_view, m_uiNavigation;
  OneAxisInputAction m_verticalScroll, m_horizontalScroll;
  std::unordered_map<ControlType, InputAction> m_actionsMap;
  std::vector<std::shared_ptr<IMController>> m_assignedJoysticks;  // also gamepads that are unplugged now
};

}  // namespace rpg
