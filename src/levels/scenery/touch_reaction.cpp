#include "levels/scenery/touch_reaction.h"

#include "foundation/game_time.h"
#include "foundation/log.h"
#include "runtime/physics/collider.h"
#include "runtime/physics/rigid_body.h"
#include "runtime/render/renderer.h"
#include "runtime/scene/world.h"

RT_DESCRIBE(rpg::TouchReaction) {
  RT_EDITOR(_Renderer, _Collider, _OscillationDuration, _OscillationFreq, _AmplitudeSpeed, _AmplitudeScale,
            _EnableBending, _BendingScale, _DontForceGroundLevel);
}

RT_DESCRIBE(rpg::TouchReaction2) {
  RT_EDITOR(_Renderer, _FixedPoint, _ReactionObject, _MaxY);
}

namespace rpg {

using rt::Vec3;
using vald::LOG;

namespace {

const rt::ShaderProperty kForce("_TouchReactionForce"), kRotation("_TouchReactionRotation");
const rt::ShaderProperty kVector("_TouchReactionVector"), kBending("_TouchReactionBending");

bool HasKeyword(const rt::Ref<rt::Renderer>& renderer, std::string_view keyword) {
  return renderer && std::ranges::any_of(renderer->_Materials, [&](const rt::Ref<rt::Material>& material) {
           return material && material->HasKeyword(keyword);
         });
}

}  // namespace

void TouchReaction::OnCreate() {
  if (!HasKeyword(_Renderer, "VALD_TOUCHREACTION_ON")) {
    LOG::Warning(
        "'VALD_TOUCHREACTION' is not set to any material. TouchReaction script and the collider will be destroyed. "
        "object=" +
        name());
    rt::Destroy(this);
    rt::Destroy(_Collider.get());
    return;
  }
  Vec3 root = transform().position();
  if (!_DontForceGroundLevel) root.y = 0;
  m_groundLevel = transform().ToLocal(root).y;
}

TouchReaction::Touch* TouchReaction::TouchOf(const rt::Collider& collider) {
  auto found = std::ranges::find(m_touches, collider.body(), [](const Touch& touch) { return touch.rb.get(); });
  return found == m_touches.end() ? nullptr : &*found;
}

void TouchReaction::OnTriggerEnter(rt::Collider& other) {
  if (!other.body()) return;
  if (Touch* touch = TouchOf(other)) touch->left = false;
  else m_touches.push_back({other.body(), &other.transform()});
}

void TouchReaction::OnTriggerExit(rt::Collider& other) {
  Touch* touch = other.body() ? TouchOf(other) : nullptr;
  if (!touch) return;
  touch->time = 0;
  touch->desiredForce = touch->currentForce;
  touch->left = true;
}

bool TouchReaction::Advance(Touch& touch, float dt) const {
  if (!touch.transform) return false;
  if (!touch.left) {
    touch.desiredForce = transform().rotation().Inverse() * touch.transform->forward();
    Vec3 missing = touch.desiredForce - touch.currentForce;
    touch.currentForce += missing.Normalized() * std::min(missing.Length(), dt * _AmplitudeSpeed);
    return true;
  }
  touch.time += dt;
  if (touch.time >= _OscillationDuration) return false;
  float swing = std::cos(_OscillationFreq * 2 * rt::kPi * touch.time) * (1 - touch.time / _OscillationDuration);
  touch.currentForce = touch.desiredForce * swing;
  return true;
}

rt::Quat TouchReaction::CalulateRotation(Vec3 force) const {
  return rt::Quat::Euler(rt::Quat::Euler(0, 90, 0) * (force * _BendingScale));
}

void TouchReaction::OnUpdate() {
  if (m_touches.empty()) {
    if (!std::exchange(m_resetted, true) && _Renderer) _Renderer->values.ClearValues();
    return;
  }
  Vec3 sum;
  rt::Quat rotation;
  for (std::size_t i = 0; i < m_touches.size();) {
    if (!Advance(m_touches[i], vald::GameTime::gameDeltaTime())) {
      std::swap(m_touches[i], m_touches.back());
      m_touches.pop_back();
      continue;
    }
    sum += m_touches[i].currentForce;
    if (_EnableBending) rotation = rotation * CalulateRotation(m_touches[i].currentForce);
    ++i;
  }
  if (!_Renderer) return;
  sum *= _AmplitudeScale;
  _Renderer->values.Set(kForce, rt::Vec4{sum.x, sum.y, sum.z, m_groundLevel});
  if (_EnableBending) _Renderer->values.Set(kRotation, rt::Matrix4::Compose({}, rotation, rt::kOne));
  m_resetted = false;
}

void TouchReaction2::OnCreate() {
  if (!_Renderer || !_FixedPoint || !_ReactionObject) {
    LOG::Warning("Parameters were not set. TouchReaction script will be destroyed. object=" + name());
    return rt::Destroy(this);
  }
  if (!HasKeyword(_Renderer, "VALD_TOUCHREACTION2_ON")) {
    LOG::Warning("'VALD_TOUCHREACTION2' is not set to any material. TouchReaction script be destroyed. object=" +
                 name());
    return rt::Destroy(this);
  }
  m_baseY = transform().ToLocal(_FixedPoint->position()).y;
  m_reactionObjectInitialPos = _ReactionObject->position();
  m_initialized = true;
}

void TouchReaction2::OnUpdate() {
  if (!m_initialized || !_Renderer || !_ReactionObject) return;
  Vec3 d = transform().DirectionToLocal(_ReactionObject->position() - m_reactionObjectInitialPos);
  _Renderer->values.Set(kVector, rt::Vec4{d.x, d.y, d.z, m_baseY});
  _Renderer->values.Set(kBending, rt::Vec4{_MaxY > 0 ? 1 / _MaxY : 0, d.y, d.z, m_baseY});
}

}  // namespace rpg
