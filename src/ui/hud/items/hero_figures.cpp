#include "ui/hud/items/hero_figures.h"

#include "runtime/ui/text.h"

namespace rpg::ui {

void ShowFigure(rt::Text& label, float figure, float powerUp, rt::Color plain, rt::Color raised) {
  int extra = std::max(int(powerUp), 0);
  label.SetText(std::to_string(int(figure) + extra));
  label.SetColor(extra > 0 ? raised : plain);
}

}  // namespace rpg::ui
