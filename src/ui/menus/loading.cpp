#include "ui/menus/loading.h"

#include <fmt/ranges.h>

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/showing.h"
#include "game/game.h"
#include "input/game_input.h"
#include "runtime/render/texture.h"
#include "runtime/scene/scene_object.h"
#include "runtime/scene/world.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/location_texts.h"
#include "stage/object_creator.h"
#include "stage/secret_icons.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/text_format.h"

RT_DESCRIBE(rpg::ui::Loading) {
  RT_EDITOR(_Secrets, _AllScecretsFound, _SecretsPanel, _GamepadMapParent, _Picture, _Title);
}

namespace rpg::ui {

void Loading::OnCreate() {
  rt::World::current().KeepAlive(object());
  if (_GamepadMapParent && vald::engine::Platform::console() && GameInput::isGamepadPresent())
    if (rt::SceneObject* map = ObjectCreator::CreateGamepadMap())
      map->transform().SetParent(_GamepadMapParent.get(), false);
  Localization::LocalizeUI(&object());
  Show(_Secrets, ShowSecrets());
}

void Loading::ShowPlace(std::string_view locationID) {
  rt::Texture* own = GameHelpers::LoadLocationTexture(locationID);
  if (own && _Picture) _Picture->_Texture = own;
}

void Loading::ShowWaitingFor(const std::vector<std::string>& names, std::string_view leaveKey) {
  const std::string all = fmt::format("{}", fmt::join(names, ", "));
  std::string text = FormatText(Localization::GetUIText("party_waits_for"), all);
  if (!leaveKey.empty())
    text += " " + FormatText(Localization::GetUIText("loading_leave"), Localization::GetControlName(leaveKey));
  if (_Title) _Title->SetText(text);
}

bool Loading::ShowSecrets() {
  if (!_SecretsPanel || !App::game()) return false;
  const std::string& id = App::game()->currentLocationID();
  const auto [count, found] = GameHelpers::GetSecrets(id);
  Show(_AllScecretsFound, count > 0 && found >= count);
  if (count <= 0 || !(App::game()->gameVariables()->HasLevelFoundSecrets(id) || game::Game::IsRoadLevel(id)))
    return false;
  GameHelpers::CreateSecretIcons(count, found, _SecretsPanel.get());
  return true;
}

}  // namespace rpg::ui
