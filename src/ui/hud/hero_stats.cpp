#include "ui/hud/hero_stats.h"

#include "engine/showing.h"
#include "game/game.h"
#include "runtime/ui/controls/slider.h"
#include "runtime/ui/text.h"
#include "shell/app.h"
#include "stage/secret_icons.h"
#include "ui/framework/game_helpers.h"

namespace rpg::ui {

void ShowStat(rt::Text& label, float figure, float powerUp, rt::Color plain, rt::Color raised) {
  int extra = std::max(int(powerUp), 0);
  label.SetText(std::to_string(int(figure) + extra));
  label.SetColor(extra > 0 ? raised : plain);
}

std::string BlockText(const gameitem::Hero& hero) {
  return fmt::format("{:.7g}", hero.fullBlock());
}

void ShowExperience(const gameitem::Hero& hero, rt::Text& level, rt::Slider& bar, rt::Text& barText) {
  const int needed = hero.GetNextLevelExperience(), gained = hero.levelExperience();
  const bool isHighestLevel = needed == 0;
  level.SetText(std::to_string(hero.level()));
  bar.SetRange(0, isHighestLevel ? 1 : float(needed));
  bar.SetValue(isHighestLevel ? 1 : float(gained));
  barText.SetText(isHighestLevel ? std::to_string(gained) : fmt::format("{}/{}", gained, needed));
}

void ShowSecrets(const rt::Ref<rt::SceneObject>& group, const rt::Ref<rt::SceneObject>& allFound,
                 rt::Transform* icons) {
  auto [count, found] = GameHelpers::GetSecrets(App::game()->currentLocationID());
  Show(allFound, count > 0 && found >= count);
  Show(group, count != 0);
  if (count != 0) GameHelpers::CreateSecretIcons(count, found, icons);
}

}  // namespace rpg::ui
