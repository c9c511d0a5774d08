#include "ui/hud/items/flying_icons.h"

#include <numbers>

#include "data/game_item.h"
#include "engine/object_helper.h"
#include "engine/sound/sound.h"
#include "foundation/random.h"
#include "runtime/audio/audio_clip.h"
#include "runtime/ui/image.h"
#include "stage/object_creator.h"

RT_DESCRIBE(rpg::ui::ResourceAnimParams) {
  RT_EDITOR(_Amp, _TimeScale, _Time, _Delay, _TimePhase, _TimePhaseScale, _ResourceSpinTime, _Sound);
}

namespace rpg::ui {

using vald::engine::ObjectHelper;

int FlyingIcons::IconCountForPickUp(int amount) {
  return amount < 4 ? amount : int(std::ceil(float(std::log(amount) / std::log(1.25))));
}

int FlyingIcons::IconCountForTrade(int amount) {
  return amount < 4 ? amount : int(std::floor(float(std::log(amount - 3) / std::log(double(1.7f))))) + 4;
}

void FlyingIcons::Launch(const gameitem::GameItem& item, int amount, int count, rt::Vec3 from, rt::Vec3 to,
                         rt::Transform& parent) {
  rt::Sprite* icon = item.LoadIcon();
  if (!icon) return;
  from = parent.ToLocal(from);
  to = parent.ToLocal(to);
  from.z = to.z = 0;
  rt::Vec3 direction = (to - from).Normalized();
  auto& random = vald::math::Random::Default;

  float due = 0;
  for (int i = 0, left = amount; i < count; ++i) {
    auto* image = ObjectCreator::CreateHUDSpriteResource<rt::Image>();
    if (!image) return;
    image->_Sprite = icon;
    image->object().SetActive(false);
    image->transform().SetParent(&parent, false);

    due = std::max(due + float(amount) / float(count), i == 0 ? 1.0f : 0.0f);
    int share = i == count - 1 ? left : std::clamp(int(due), 0, left);
    due -= float(share);
    left -= share;
    m_anims.push_back({.obj = &image->transform(),
                       .fromPos = from,
                       .to = to,
                       .ampDir = {-direction.y, direction.x, 0},
                       .t = -m_params._Delay * float(count - 1 - i),
                       .phase = random.nextAngleRadians(),
                       .timePhase = random.nextAngleRadians(),
                       .amp = random.nextFloat() * m_params._Amp,
                       .resourceID = item.itemID(),
                       .resourceAmount = share});
  }
}

void FlyingIcons::Update(float dt, const Landed& landed) {
  for (ResourceAnim& anim : m_anims) Move(anim, dt);
  auto arrived = std::erase_if(m_anims, [&](const ResourceAnim& anim) {
    if (anim.t < m_params._Time) return false;
    ObjectHelper::Destroy(anim.obj);
    if (landed) landed(anim.resourceID, anim.resourceAmount);
    return true;
  });
  if (arrived > 0) Sound::Play2DSound(m_params._Sound.get());
}

void FlyingIcons::Move(ResourceAnim& anim, float dt) const {
  anim.timePhase += dt * m_params._TimePhaseScale;
  anim.t += dt * (m_params._TimePhase + std::abs(std::sin(anim.timePhase)) * (1 - m_params._TimePhase));
  if (anim.t < 0 || anim.t >= m_params._Time) return;
  float u = anim.t / m_params._Time;
  float wobble =
      anim.amp * std::sin(std::numbers::pi_v<float> * u) * std::sin((anim.t + anim.phase) * m_params._TimeScale);
  anim.obj->object().SetActive(true);
  anim.obj->SetLocalPosition(anim.fromPos + (anim.to - anim.fromPos) * u + anim.ampDir * wobble);
}

void FlyingIcons::Clear() {
  for (const ResourceAnim& anim : m_anims) ObjectHelper::Destroy(anim.obj);
  m_anims.clear();
}

}  // namespace rpg::ui
