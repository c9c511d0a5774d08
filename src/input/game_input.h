#pragma once

#include <span>

#include "input/input_actions.h"

namespace rt {
class Controller;
class InputPlayer;
class Sprite;
struct Binding;
struct ControllerMap;
enum class PromptDelay;  // runtime/input/prompt_guard.h
enum class ControllerType;
}  // namespace rt

namespace rpg {

// The input service. It has six sets of actions on top of the mapping layer (runtime/input/), and decides which player
// uses which set:
//
//   alone:  slot 0 is the single player's set, with keyboard, mouse and every gamepad
//   couch:  each slot is a couch set with one gamepad, or the one with keyboard and mouse
class GameInput {
 public:
  class ActionSet;         // input/action_set.h
  class IMController;      // input/im_controller.h
  class State;             // input/input_state.h
  struct BindingOverride;  // input/input_state.h

  class IDataProvider {
   public:
    virtual ~IDataProvider() = default;
    virtual std::vector<std::uint8_t> GetVibrationData(std::string_view vibrationID) = 0;
  };

  static void Init(std::shared_ptr<IDataProvider> dataProvider = nullptr);  // a second call does nothing
  static void Update();                                                     // once a frame

  // --- players
  static constexpr int kMaxPlayerInputs = 4;
  // Without inputs, the game is played alone. Otherwise it is couch play with these in the slots, even if all are null.
  static void ResetInput(const std::vector<IInputActions*>& couchInputs = {});
  static IInputActions* GetPlayerInput(int playerIndex);  // null for an empty slot and outside 0 to 3
  static std::span<IInputActions* const> assignedPlayerInputs();
  static IInputActions* singlePlayerInput();  // also works in couch play: players join the lobby with it
  static std::span<IInputActions* const> counchPlayerInputs();
  static IInputActions* counchPlayerKNMInput();
  static const std::vector<std::unique_ptr<ActionSet>>& inputActions();  // all six sets
  // Call it when a prompt comes up. It debounces the buttons: presses meant for what was there before don't answer it.
  static void IgnoreEarlyPresses(rt::PromptDelay answer);
  static void IgnorePresses();  // no control in a window receives what is pressed in this frame
  // For keys that answer a prompt directly, without a selection: false while the player can't have seen the prompt yet.
  static bool AcceptsKeys(const IInputActions& player);
  static void ClearInputState();  // a direction that is held now moves the selection only after it was released

  // --- which player controls the windows; the mouse pointer always does
  static void SetInputTo(IInputActions* inputActions);  // null: nobody
  static void SetInputToFirstAssigned() { SetInputTo(GetPlayerInput(0)); }
  // Sets the one listener that hears which player controls the windows from now on (UI::SetInput).
  static void SetWindowInputListener(std::function<void(IInputActions*)> listener);

  // --- gamepads
  static bool isGamepadPresent();
  // A gamepad that no player has, and on which a button has just been pressed; else null.
  static std::shared_ptr<IController> GetNotAssignedJoysticReadyToAssign();
  // The icon of the button that triggers a control, in the style of the gamepad's model; null if there is none.
  static rt::Sprite* GetControllerIcon(ControlType controlType, const std::shared_ptr<IController>& controller);
  static rt::Sprite* GetControllerIcon(int id, const std::shared_ptr<IController>& controller,
                                       const std::string& mapName);

  // --- the sticks' dead zone: stored in percent, shown and set as a share of a stick's full range
  static constexpr int DEFAULT_LOW_DEAD_ZONE = 20;
  static constexpr float MIN_DEAD_ZONE = 0.05f, MAX_DEAD_ZONE = 0.95f, ANDROID_DEAD_ZONE = 0.2f;
  static constexpr float DEAD_ZONE_TO_INT = 100;
  static float GetLowerDeadZone();
  static void SetLowerDeadZone(float value);
  static void ResetLowerDeadZoneToDefault();
  static float DeadZone_ToDevice(int percent) { return float(percent) / DEAD_ZONE_TO_INT; }
  static int DeadZone_FromDevice(float value);

  // --- rebinding
  struct IMCategories {
    static constexpr std::string_view Default = "Default", SharedMenu = "SharedMenu", UI = "UI";
  };
  static bool IsAssignableForInputType(ControlType controlType, InputType inputType);
  // Binds the control, for all players, to the next key, button or stick that this player uses. Escape cancels. False
  // if it can't listen now.
  static bool ListenForBinding(IInputActions* inputActions, ControlType controlType, InputType inputType);
  static bool IsListeningForBindings();  // also true for two frames after it has ended

  // --- what the settings keep
  static std::shared_ptr<State> GetState();  // null until there is something to keep
  static void Reinit(std::shared_ptr<State> state);
  static void ResetToDefaults();

  // --- names of controls in the mapping layer
  static std::string GetActionName(ControlType controlType) { return rt::EnumName(controlType); }
  static ControlType GetControlType(std::string_view actionName);  // None for an unknown name
  // empty: the control can only be rebound where it is bound already
  static std::string_view IM_GetCategory(ControlType controlType);
  static std::string_view IM_GetControllerMapName(std::string_view controllerGuid, bool& isTemplate);

 private:
  struct Data;  // input/game_input_data.h
  static Data& data();

  // game_input.cpp
  static ActionSet* CreateActionSet(std::string_view playerName, InputActionsMode mode);
  static void CreateInputModule();
  static int IM_GetActionID(std::string_view name);

  // game_input_controllers.cpp
  static void IM_OnControllerConnected(rt::Controller& controller);
  static void IM_OnControllerPreDisconnected(rt::Controller& controller);
  static void ReplaceLostGamepads();
  static void NoteGamepadsInUse();
  static void IM_AddControllerToPlayer(rt::Controller* controller, rt::InputPlayer& player);
  static void IM_RemoveControllerFromPlayer(rt::Controller& controller, rt::InputPlayer& player);
  static void IM_LogController(const rt::Controller& controller, std::string_view prefix);
  static void UpdateDeadZone();

  // game_input_bindings.cpp
  struct Element {
    const rt::ControllerMap* map = nullptr;
    const rt::Binding* binding = nullptr;
  };
  static Element IM_GetElement(ControlType controlType, const rt::Controller* controller,
                               const rt::InputPlayer& player);
  static rt::ControllerType IM_GetControllerType(InputType inputType);
  static InputType IM_GetControllerInputType(rt::ControllerType controllerType);
  static void ListenToMapper();
  static void IM_OnEndListening();
  static void CheckedSave(const ActionSet* playerInput);
  static void IM_LoadMaps(rt::InputPlayer& player);
  static void IM_LoadMaps(rt::InputPlayer& player, const rt::Controller& controller);
  static void IM_ReloadMaps();
};

}  // namespace rpg
