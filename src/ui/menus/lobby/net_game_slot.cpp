#include "ui/menus/lobby/net_game_slot.h"

#include "data/localization.h"
#include "runtime/scene/scene_object.h"
#include "runtime/ui/controls/button.h"
#include "runtime/ui/text.h"

RT_DESCRIBE(rpg::ui::NetGameSlot) {
  RT_EDITOR(_Name, _OwnerName, _Difficulty, _HeroLevels, _Players, _Ping, _GameVersion, _Region, _PasswordLocked,
            _Button, _UnavailableColor);
  RT_CALL(UI_OnButton);
}

namespace rpg::ui {

static std::string_view TextIDOf(game::GameDifficulty difficulty) {
  using enum game::GameDifficulty;
  return difficulty == Easy   ? "difficulty_easy_old"
         : difficulty == Hard ? "difficulty_hard_old"
                              : "difficulty_normal_old";
}

static std::string RangeOf(const std::vector<int>& levels) {
  if (levels.empty()) return "-";
  auto [lowest, highest] = std::ranges::minmax(levels);
  return fmt::format("{0}-{1}", lowest, highest);
}

void NetGameSlot::Init(std::shared_ptr<NetServer::IGame> game, std::function<void()> onClick) {
  m_onSlotClick = std::move(onClick);
  m_defaultColor = _GameVersion->color();
  Show(std::move(game));
}

void NetGameSlot::Show(std::shared_ptr<NetServer::IGame> game) {
  m_game = std::move(game);
  ShowNames(*m_game);
  m_game->onVerifiedNameChanged.Add(this, [this](const NetServer::IGame& changed) { ShowNames(changed); });
  _GameVersion->SetText(m_game->gameVersion ? m_game->gameVersion->shownVersion() : "-");
  _PasswordLocked->SetActive(m_game->needPassword());
  UpdateSlot();
}

void NetGameSlot::ShowNames(const NetServer::IGame& game) {
  _Name->SetText(game.verifiedGameName);
  _OwnerName->SetText(game.verifiedOwnerName);
}

void NetGameSlot::UpdateSlot() {
  const NetServer::IGame& game = *m_game;
  _Players->SetText(fmt::format("{0}/{1}", game.playerCount(), game.maxPlayerCount()));
  _Players->SetColor(game.full() ? _UnavailableColor : m_defaultColor);
  _Ping->SetText(game.ping() < 1 ? "-" : std::to_string(game.ping()));
  _Region->SetText(std::string(game.region()));
  _Difficulty->SetText(Localization::GetUIText(TextIDOf(game.difficulty)));
  _HeroLevels->SetText(RangeOf(game.heroLevels));
  _Button->SetInteractable(game.canJoin());
  _GameVersion->SetColor(game.netCompatible() ? m_defaultColor : _UnavailableColor);
}

void NetGameSlot::UI_OnButton() {
  if (auto action = m_onSlotClick) action();
}

}  // namespace rpg::ui
