#include "ui/hud/players/outcry.h"

#include "runtime/scene/scene_object.h"
#include "runtime/ui/group.h"
#include "ui/hud/players/fading.h"

RT_DESCRIBE(rpg::ui::Outcry) {
  RT_EDITOR(_Card, _ReadFor);
}

namespace rpg::ui {

void Outcry::FadeOverFighters(std::span<const rt::Vec2> fighters, float dt) {
  m_shownFor += dt;
  const auto* group = _Card ? _Card->Get<rt::Group>() : nullptr;
  if (!group || m_shownFor < _ReadFor) return;
  if (group->_Alpha < 1) FadeTo(0, *_Card, dt);  // fades out for good, even if the fighters move away
  else FadeOver(*_Card, fighters, dt);
}

}  // namespace rpg::ui
