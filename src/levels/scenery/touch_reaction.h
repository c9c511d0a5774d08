#pragma once

#include "runtime/scene/component.h"

namespace rt {
class Renderer;
class RigidBody;
class SphereCollider;
}  // namespace rt

// Plants that bend. Only their shader ("Shaders/plant") moves them, so they can all share one material.
namespace rpg {

// Leans in the direction in which those inside its trigger face, and swings back when they have gone.
class TouchReaction : public rt::Component {
  RT_CLASS(TouchReaction, rt::Component)
 public:
  rt::Ref<rt::Renderer> _Renderer;
  rt::Ref<rt::SphereCollider> _Collider;
  float _OscillationDuration = 1;  // seconds
  float _OscillationFreq = 2;      // swings a second
  float _AmplitudeSpeed = 10, _AmplitudeScale = 0.1f;
  bool _EnableBending = false;
  float _BendingScale = 10;            // degrees for each body that touches it
  bool _DontForceGroundLevel = false;  // the plant is rooted at its own height, not at 0

  void OnCreate() override;
  void OnUpdate() override;
  void OnTriggerEnter(rt::Collider& other) override;
  void OnTriggerExit(rt::Collider& other) override;

 private:
  struct Touch {
    rt::Ref<rt::RigidBody> rb;
    rt::Ref<rt::Transform> transform;
    rt::Vec3 desiredForce, currentForce;
    float time = 0;  // seconds since the body left
    bool left = false;
  };

  Touch* TouchOf(const rt::Collider& collider);
  bool Advance(Touch& touch, float dt) const;  // false once the plant has stopped swinging
  rt::Quat CalulateRotation(rt::Vec3 force) const;

  float m_groundLevel = 0;
  bool m_resetted = true;
  std::vector<Touch> m_touches;
};

// Bends towards another object, which physics moves.
class TouchReaction2 : public rt::Component {
  RT_CLASS(TouchReaction2, rt::Component)
 public:
  rt::Ref<rt::Renderer> _Renderer;
  rt::Ref<rt::Transform> _FixedPoint;  // at the height of the plant's base
  rt::Ref<rt::Transform> _ReactionObject;
  float _MaxY = 1;  // metres above the base at which it moves as far as the object

  void OnCreate() override;
  void OnUpdate() override;

 private:
  float m_baseY = 0;
  rt::Vec3 m_reactionObjectInitialPos;
  bool m_initialized = false;
};

}  // namespace rpg
