#include "ui/framework/widgets/tip.h"

#include "data/localization.h"
#include "game/game.h"
#include "runtime/core/peer.h"
#include "runtime/ui/text.h"
#include "shell/app.h"

RT_DESCRIBE(rpg::ui::Tip) {
  RT_EDITOR(_Text);
}

namespace rpg::ui {

namespace {

struct TipState {
  int tipCount = 0;
  bool initialized = false;
};
rt::PerPeer<TipState> s_tips;

const std::string& TipText(int number) {
  return Localization::GetUIText(fmt::format("tip_{}", number));
}

}  // namespace

void Tip::Init() {
  constexpr int kMaxTips = 99;
  if (std::exchange(s_tips->initialized, true)) return;
  while (s_tips->tipCount < kMaxTips && !TipText(s_tips->tipCount + 1).empty()) ++s_tips->tipCount;
}

void Tip::OnStart() {
  game::Game* game = App::game();
  if (!game) return;
  Init();
  const int last = game->lastTipNumber, next = last >= 0 && last < s_tips->tipCount ? last + 1 : 1;
  if (TipText(next).empty()) return;
  if (_Text) _Text->SetText(TipText(next));
  game->lastTipNumber = next;
}

}  // namespace rpg::ui
