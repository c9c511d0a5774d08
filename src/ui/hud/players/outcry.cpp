#include "ui/hud/players/outcry.h"

#include "runtime/scene/scene_object.h"
#include "ui/hud/players/fading.h"

RT_DESCRIBE(rpg::ui::Outcry) {
  type.editor("_Card", &Outcry::_Card).editor("_ReadFor", &Outcry::_ReadFor);
}

namespace rpg::ui {

void Outcry::MakeWay(std::span<const rt::Vec2> fighters, float dt) {
  m_shownFor += dt;
  if (_Card && m_shownFor > _ReadFor) FadeOver(*_Card, fighters, dt);
}

}  // namespace rpg::ui
