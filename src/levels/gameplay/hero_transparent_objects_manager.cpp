#include "levels/gameplay/hero_transparent_objects_manager.h"

#include "data/global_params.h"
#include "engine/space/layers.h"
#include "foundation/game_time.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/physics.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/scene_object.h"

namespace rpg {

using vald::GameTime;

void HeroTransparentObjectsManager::Update(std::span<const Segment> segments) {
  for (const Segment& segment : segments) {
    auto sight = rt::Shape::Capsule(segment.p1, segment.p2, GlobalParams::game().dungeonWallHeroCastRadius);
    for (rt::Collider* collider : rt::Physics::Overlap(sight, m_colliders, Layers::ToMask(Layers::mapRender())))
      Touch(*collider);
  }
  std::erase_if(m_objects, [](Obj& obj) { return !obj.Advance(); });
}

void HeroTransparentObjectsManager::Touch(const rt::Collider& collider) {
  auto* renderer = collider.Get<rt::Renderer>();
  for (std::size_t i = 0; renderer && i < renderer->materialCount(); ++i) {
    const rt::Material* shown = renderer->sharedMaterial(i);
    if (!shown || !shown->HasKeyword("VALD_HEROTRANSPARENT_ON")) continue;
    Obj& obj = GetObj(*renderer->material(i));
    obj.heroBehindTime = GameTime::gameTime();
    if (obj.state != Obj::State::FadeOut) continue;
    obj.state = Obj::State::FadeIn;  // starts from the alpha that it has now
    obj.fadeTime = GlobalParams::game().dungeonWallFadeDuration - obj.fadeTime;
  }
}

auto HeroTransparentObjectsManager::GetObj(rt::Material& material) -> Obj& {
  auto found = std::ranges::find(m_objects, &material, [](const Obj& obj) { return obj.mat.get(); });
  return found == m_objects.end() ? m_objects.emplace_back(Obj{&material}) : *found;
}

void HeroTransparentObjectsManager::Obj::SetAlpha(float alpha) const {
  static const rt::ShaderProperty kAlpha("_HeroTransparentAlpha");
  mat->Set(kAlpha, alpha);
}

bool HeroTransparentObjectsManager::Obj::Advance() {
  const GlobalParams::Game& tuning = GlobalParams::game();
  if (!mat) return false;
  if (state == State::Transparent) {
    if (GameTime::gameTime() - heroBehindTime > tuning.dungeonWallFadeDelay) state = State::FadeOut, fadeTime = 0;
    return true;
  }
  fadeTime += GameTime::gameDeltaTime();
  const bool over = fadeTime >= tuning.dungeonWallFadeDuration;
  const float progress = over ? 1 : fadeTime / tuning.dungeonWallFadeDuration;
  if (state == State::FadeOut) {
    SetAlpha(rt::Lerp(tuning.dungeonWallMinAlpha, 1, progress));
    return !over;
  }
  SetAlpha(rt::Lerp(1, tuning.dungeonWallMinAlpha, progress));
  if (over) state = State::Transparent;
  return true;
}

}  // namespace rpg
