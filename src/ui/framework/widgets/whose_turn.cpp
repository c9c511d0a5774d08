#include "ui/framework/widgets/whose_turn.h"

#include "data/localization.h"
#include "engine/showing.h"
#include "input/game_input.h"
#include "runtime/ui/image.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "shell/on_ui_type.h"
#include "ui/framework/text_format.h"
#include "ui/framework/ui.h"

RT_DESCRIBE(rpg::ui::WhoseTurn) {
  RT_EDITOR(_Sign, _Background, _Label, _TextID, _OfOwner, _Colors);
}

namespace rpg::ui {

void WhoseTurn::OnUpdate() {
  const auto players = GameInput::assignedPlayerInputs();
  const bool isInDialog = App::onUI() == OnUIType::OnDialog;  // in a dialogue it only matters who answers
  IInputActions* input = _OfOwner && !isInDialog ? UI::owner() : UI::input();
  const auto found = std::ranges::find(players, input);
  const bool known = App::isCouch() && input && found != players.end();
  const int player = known ? int(found - players.begin()) : -1;
  Show(_Sign, known);
  if (std::exchange(m_shownPlayer, player) == player || !known) return;
  _Label->SetText(FormatText(Localization::GetUIText(_TextID), player + 1));
  if (std::size_t(player) < _Colors.size()) _Background->_Color = _Colors[std::size_t(player)];
}

}  // namespace rpg::ui
