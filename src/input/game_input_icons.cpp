// Icons of gamepad buttons.
#include "engine/resource_helper.h"
#include "input/controller_params.h"
#include "input/game_input_data.h"
#include "input/im_controller.h"
#include "runtime/input/controller_map.h"

namespace rpg {

std::string_view GameInput::IM_GetControllerMapName(std::string_view controllerGuid, bool& isTemplate) {
  static constexpr std::pair<std::string_view, std::string_view> kFamilies[] = {
      {"7bf3154b-9db8-4d52-950f-cd0eed8a5819", "SwitchFull"},
      {"1fbdd13b-0795-4173-8a95-a2a75de9d204", "SwitchFull"},
      {"521b808c-0248-4526-bc10-f1d16ee76bf1", "SwitchFull"},
      {"3eb01142-da0e-4a86-8ae8-a15c2b1f2a04", "SwitchJoyConL"},
      {"605dc720-1b38-473d-a459-67d5857aa6ea", "SwitchJoyConR"},
      {"3d919cfa-468e-49f4-bce9-f6c43f2e7e62", "iOS"},
      {"04c23ab3-2b99-4404-a5c4-f0df7e62938f", "Standardized"},
      {"19002688-7406-4f4a-8340-8d25335406c8", "Xbox"},
      {"d74a350e-fe8b-4e9e-bbcd-efff16d34115", "Xbox"},
      {"c3ad3cad-c7cf-4ca8-8c2e-e3df8d9960bb", "PS3"},
      {"71dfe6c8-9e81-428f-a58e-c7e664b7fbed", "PS3"},
      {"cd9718bf-a87a-44bc-8716-60a0def28a9f", "PS4"}};
  auto* family = std::ranges::find_if(kFamilies, [&](auto& known) { return known.first == controllerGuid; });
  isTemplate = family == std::end(kFamilies);
  return isTemplate ? "GamepadTemplate" : family->second;
}

rt::Sprite* GameInput::GetControllerIcon(ControlType controlType, const std::shared_ptr<IController>& controller) {
  auto& sets = data().actionSets;
  auto set = std::ranges::find_if(sets, [&](auto& candidate) { return candidate->HasController(controller); });
  if (set == sets.end()) return nullptr;
  bool isTemplate;
  const std::string mapName(IM_GetControllerMapName(controller->controllerID(), isTemplate));
  if (controlType == ControlType::UINavigation)
    return GetControllerIcon(ControllerParams::kNavigationID, controller, mapName);
  if (controlType == ControlType::Scroll) return GetControllerIcon(ControllerParams::kScrollID, controller, mapName);

  // all controllers of a set are of this class
  const rt::Controller& device = static_cast<IMController&>(*controller).controller;
  const rt::Binding* binding = IM_GetElement(controlType, &device, (*set)->player).binding;
  if (!binding || (isTemplate && device.templateCount() == 0)) return nullptr;
  return GetControllerIcon(binding->source.element, controller, mapName);
}

rt::Sprite* GameInput::GetControllerIcon(int id, const std::shared_ptr<IController>& controller,
                                         const std::string& mapName) {
  if (!controller || mapName.empty()) return nullptr;
  rt::Ref<ControllerParams>& params = data().controllerParams[mapName];
  if (!params) params = vald::engine::ResourceHelper::Load<ControllerParams>("ControllerMaps/" + mapName);
  return params ? params->GetIcon(id) : nullptr;
}

}  // namespace rpg
