#include "ui/hud/results/level_complete_window.h"

#include "data/localization.h"
#include "engine/platform.h"
#include "engine/platform_store.h"
#include "engine/showing.h"
#include "foundation/collections.h"
#include "game/game.h"
#include "input/input_actions.h"
#include "net/coop.h"
#include "runtime/render/texture.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/location_texts.h"
#include "shell/settings.h"
#include "stage/object_creator.h"
#include "ui/framework/game_helpers.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"
#include "ui/hud/hero_stats.h"
#include "ui/hud/items/shown_item.h"
#include "ui/menus/hero_customisation_textures.h"
#include "ui/menus/info/rate_us_windows.h"

RT_DESCRIBE_NESTED(rpg::ui::LevelCompleteWindow, Player) {
  RT_EDITOR(_PlayerObject, _ExitSign, _Icon, _CoopIndicator, _Name);
}

RT_DESCRIBE(rpg::ui::LevelCompleteWindow) {
  RT_EDITOR(_LocationName, _NextLocationText, _LocationImage, _ButtonExit, _ButtonClose, _LootPanel, _NoLoot, _Slots,
            _SecretsPanel, _Secrets, _AllScecretsFound, _Players, _RateUsWindow);
}

namespace rpg::ui {

void LevelCompleteWindow::Init(const Loot& loot, std::string_view nextLevel,
                               std::vector<rt::Ref<rt::Sprite>> coopIndicators) {
  m_coopIndicators = std::move(coopIndicators);
  const std::string& locationID = App::game()->currentLocationID();
  _LocationName->SetText(Localization::GetSubstitution(locationID));
  rt::Texture* own = GameHelpers::LoadLocationTexture(locationID);
  _LocationImage->_Texture = own ? own : ObjectCreator::CreateLocationImage(GameHelpers::GetLocationImage(locationID));
  _NextLocationText->SetText(
      nextLevel == game::Game::mapLocationID
          ? Localization::GetUIText(App::game()->currentLocationRandom() ? "exit_dungeon" : "exit")
          : FormatText(Localization::GetUIText("enter_location"), Localization::GetSubstitution(nextLevel)));
  ShowLoot(loot);
  ShowSecrets(_Secrets, _AllScecretsFound, _SecretsPanel.get());
  UpdatePlayers();
}

void LevelCompleteWindow::ShowLoot(const Loot& loot) {
  Show(_LootPanel, !App::isCouch());
  Show(_NoLoot, loot.empty());
  for (rt::Transform* child : _Slots->children())
    if (&child->object() != _NoLoot) rt::Destroy(&child->object());
  for (auto& [item, amount] : loot) ShowItem(item, amount, *_Slots);
}

void LevelCompleteWindow::UpdatePlayers() {
  auto row = _Players.begin();
  for (int coopID = 0; App::coop() && coopID < GlobalParams::MAX_PLAYERS; ++coopID)
    for (auto& hero : App::game()->heroes()) {
      auto* player = App::coop()->GetPlayer(hero->instanceID());
      if (!player || player->coopID != coopID || row == _Players.end()) continue;
      Show(row->_PlayerObject, true);
      Show(row->_ExitSign, player->agreedToExit);
      row->_Name->SetText(player->name);
      row->_Icon->_Sprite = HeroCustomisationTextures::GetFullSprite(hero->instanceID());
      row->_CoopIndicator->_Sprite = vald::utils::Array::GetElement(m_coopIndicators, coopID);
      ++row;
    }
  for (; row != _Players.end(); ++row) Show(row->_PlayerObject, false);
}

void LevelCompleteWindow::OnOpenWindow() {
  UI::Select(_ButtonExit);
}

// Asks for a rating, once in an account's life. That window opens last, so that it gets the selection.
void LevelCompleteWindow::AfterOpenWindow() {
  constexpr int kMinRatingLevel = 3;
  if (!_RateUsWindow || !vald::utils::PlatformStore::available() || !App::isSingle() ||
      App::gameData().rateUsPromptCount != 0 || App::game()->firstHero()->level() < kMinRatingLevel)
    return;
  App::gameData().OnRateUsPrompt();
  _RateUsWindow->UI_SetPlace("game_location_exit");
  _RateUsWindow->OpenWindow();
}

bool LevelCompleteWindow::OnCancel() {
  if (!_RateUsWindow || !_RateUsWindow->open()) return false;
  _RateUsWindow->CloseWindow();
  return true;
}

void LevelCompleteWindow::OnCloseWindow() {
  if (_RateUsWindow) _RateUsWindow->CloseWindow();
  if (App::coop()) App::coop()->AgreeToExit(false);
}

void LevelCompleteWindow::ManualUpdate(float dt) {
  Window::ManualUpdate(dt);
  UpdatePlayers();
  if (vald::engine::Platform::console() && UI::input() && UI::input()->submit().down()) _ButtonExit->Click();
}

}  // namespace rpg::ui
