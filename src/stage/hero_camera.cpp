#include "stage/hero_camera.h"

#include "engine/platform.h"
#include "game/events/fights.h"
#include "game/events/game_events.h"
#include "game/events/story.h"
#include "input/vibration.h"
#include "runtime/anim/clip_player.h"
#include "runtime/render/post_effects.h"
#include "shell/settings.h"
#include "stage/object_creator.h"

RT_DESCRIBE(rpg::HeroCameraDistanceParams) {
  RT_EDITOR(_MinDistance, _MinDistanceMobile, _MaxDistance);
}

RT_DESCRIBE(rpg::HeroCamera) {
  RT_EDITOR(_Camera, _DistanceParams, _HeroBounds, _ZoomParam, _ZoomDamping, _Angle, _DialogShift, _CameraDamping,
            _TargetDamping, _LightsPointZShift, _Animator, _BombAnim, _FinalDungeonUpAnim, _PostprocesVolume);
}

namespace rpg {

using rt::Vec3;
using vald::engine::Platform;

void HeroCamera::OnCreate() {
  OverrideDistance(nullptr);
  m_viewDirection = rt::Quat::AxisAngle(-rt::kRight, _Angle) * rt::kUp;
  m_currentDistance = m_minDistance;
  camera()._SortAxis = rt::kForward;
  if (_Animator) {
    _Animator->AddClip(_BombAnim.get(), rt::EnumName(Effect::bomb));
    _Animator->AddClip(_FinalDungeonUpAnim.get(), rt::EnumName(Effect::finalDungeonUp));
  }
  CalcualteBounds();
  game::GameEvents::Subscribe<&HeroCamera::OnExploded, &HeroCamera::OnDecorationEvent>(this);
  UpdateEffects();
  SetMode(Mode::Default);
}

// --- settings

void HeroCamera::OverrideDistance(const HeroCameraDistanceParams* p) {
  if (p || _DistanceParams) UpdateParams(p ? *p : *_DistanceParams);
}

void HeroCamera::UpdateParams(const HeroCameraDistanceParams& p) {
  bool phone = Platform::android() || (Platform::ios() && !Platform::iPad());
  m_minDistance = phone ? p.minDistanceMobile() : p.minDistance();
  m_maxDistance = p.maxDistance();
}

void HeroCamera::CalcualteBounds() {
  m_xBound = {_HeroBounds, 1 - _HeroBounds};
  m_yBound = {_HeroBounds * 0.5f, 1 - _HeroBounds * 1.25f};
}

void HeroCamera::SetMode(Mode mode) {
  if (mode != Mode::Cutscene) m_targetOffset = {0, 0, mode == Mode::Dialog ? _DialogShift : 0};
  camera().SetEnabled(mode != Mode::Cutscene);
}

void HeroCamera::UpdateEffects() {
  if (!_PostprocesVolume) return;
  const App::IGraphics& graphics = App::settings().graphics;
  if (_PostprocesVolume->_Grading) _PostprocesVolume->_Grading->enabled = graphics.colorGrading;
  if (_PostprocesVolume->_Bloom) _PostprocesVolume->_Bloom->enabled = graphics.bloom();
  _PostprocesVolume->SetEnabled(graphics.colorGrading || graphics.bloom());
}

// --- following

Vec3 HeroCamera::position() const {
  return transform().position();
}

void HeroCamera::Place(Vec3 position, Vec3 lookAt) {
  transform().SetPosition(position);
  transform().LookAt(lookAt);
}

void HeroCamera::Reset(Vec3 target) {
  m_targetPos = target;
  m_currentDistance = m_minDistance;
  // Places the camera first, since ManualUpdate starts from its pose.
  Place(target + m_viewDirection * m_currentDistance, target);
  ManualUpdate(std::span(&target, 1), 10000);
}

void HeroCamera::ManualUpdate(std::span<const Vec3> targets, float dt) {
  m_frustrumPlanes.reset();
  if (targets.empty()) return;

  // The camera looks at the middle between the outermost heroes. If it looked at the mean of all, a hero could go less
  // far from three friends than from one.
  float need = 0;
  rt::Bounds party{targets.front() + m_targetOffset}, seen{camera().WorldToViewport(party.center)};
  for (Vec3 target : targets) {
    target += m_targetOffset;
    Vec3 local = transform().ToLocal(target);
    float half = std::max(std::abs(local.y), std::abs(local.x) / camera().aspect());
    need = std::max(need, CalculateDistance(half * _ZoomParam));
    seen.Add(camera().WorldToViewport(target));
    party.Add(target);
  }
  Vec3 middle = camera().ViewportToWorld(seen.center);
  // Uses the first target if the middle has no place on the screen, because it is level with the lens.
  if (!std::isfinite(middle.LengthSquared())) middle = targets.front();
  middle.y = party.center.y;

  float wanted = need < m_minDistance ? m_minDistance : std::min(need, m_maxDistance);
  m_currentDistance = rt::Lerp(m_currentDistance, wanted, _ZoomDamping * dt);
  const Vec3 goal = middle + m_viewDirection * m_currentDistance, from = position(), lookedAt = m_targetPos;

  Place(goal, middle);
  const bool goalHoldsAll = IsShowingAll(targets);
  m_targetPos = Lerp(lookedAt, middle, _TargetDamping * dt);
  Place(Lerp(from, goal, _CameraDamping * dt), m_targetPos);
  if (!goalHoldsAll && !IsShowingAll(targets)) Place(from, m_targetPos = lookedAt);
}

bool HeroCamera::IsInsideMargin(Vec3 v) const {
  return m_xBound.x < v.x && v.x < m_xBound.y && m_yBound.x < v.y && v.y < m_yBound.y;
}

bool HeroCamera::IsShowingAll(std::span<const Vec3> targets) const {
  return std::ranges::all_of(targets,
                             [&](Vec3 p) { return IsInsideMargin(camera().WorldToViewport(p + m_targetOffset)); });
}

// --- what it sees

Vec3 HeroCamera::ClampHeroPosition(Vec3 pos) const {
  Vec3 v = camera().WorldToViewport(pos);
  if (IsInsideMargin(v)) return pos;
  Vec3 w = camera().ViewportToWorld(
      {std::min(std::max(v.x, m_xBound.x), m_xBound.y), std::min(std::max(v.y, m_yBound.x), m_yBound.y), v.z});
  return {w.x, pos.y, w.z};
}

float HeroCamera::CalculateDistance(float halfFrustumHeight) const {
  return halfFrustumHeight / std::tan(camera()._FieldOfView * 0.5f * rt::kToRadians);
}

const rt::Frustum& HeroCamera::GetFrustrumPlanes() {
  if (!m_frustrumPlanes) m_frustrumPlanes = camera().frustum();
  return *m_frustrumPlanes;
}

// --- effects

void HeroCamera::PlayEffect(Effect e) {
  if (_Animator) _Animator->CrossFade(rt::EnumName(e), 0.1f);
  Vibration::PlayVibrationForAllPlayers(rt::EnumName(e));
}

// Plays the effects that a location's script asks for: "camera_bomb", "camera_effect_rain".
void HeroCamera::OnDecorationEvent(const ev::M2A_DecorationEvent& e) {
  constexpr std::string_view kCamera = "camera_", kEffect = "effect_";
  std::string_view name = e.data();
  if (!name.starts_with(kCamera)) return;
  name.remove_prefix(kCamera.size());
  if (name.starts_with(kEffect)) {
    if (auto* effect = ObjectCreator::CreateEffect(name.substr(kEffect.size()), transform()))
      effect->transform().SetParent(&transform());
    return;
  }
  for (Effect effect : {Effect::bomb, Effect::finalDungeonUp})
    if (name == rt::EnumName(effect)) return PlayEffect(effect);
  throw std::invalid_argument(fmt::format("the camera has no effect {:?}", name));
}

}  // namespace rpg
