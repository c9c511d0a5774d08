#pragma once

#include "runtime/render/camera.h"

namespace rpg::ev {
struct M2A_DecorationEvent;
struct M2A_Exploded;
}  // namespace rpg::ev

namespace rt {
class AnimationClip;
class ClipPlayer;
class PostEffects;
}  // namespace rt

namespace rpg {

// The camera's distance from the heroes. The component belongs on the camera; or on a trigger (layer
// TriggerHeroDetection), which overrides the distance while a hero is inside.
class HeroCameraDistanceParams : public rt::Component {
  RT_CLASS(HeroCameraDistanceParams, rt::Component)
 public:
  float _MinDistance = 10, _MinDistanceMobile = 10, _MaxDistance = 20;

  float minDistance() const { return _MinDistance; }
  float minDistanceMobile() const { return _MinDistanceMobile; }
  float maxDistance() const { return _MaxDistance; }
};

// Looks down on the local heroes from the south, and moves back until all of them are inside a margin of the frame. It
// also runs without a window, since the margin limits where couch heroes may walk.
class HeroCamera : public rt::Component {
  RT_CLASS(HeroCamera, rt::Component)
 public:
  enum class Mode { Default, Dialog, Cutscene };
  enum class Effect { bomb = 1, finalDungeonUp = 100 };  // also the names of their clips and vibrations
  RT_NESTED_ENUM(Effect, bomb, finalDungeonUp)

  rt::Ref<rt::Camera> _Camera;
  rt::Ref<HeroCameraDistanceParams> _DistanceParams;
  float _HeroBounds = 0.1f;                                        // the margin, as a share of the frame
  float _ZoomParam = 1;                                            // a factor on the room around the heroes
  float _Angle = 20;                                               // degrees from the vertical
  float _ZoomDamping = 1, _CameraDamping = 1, _TargetDamping = 1;  // the share of the remaining distance, per second
  float _DialogShift = 1, _LightsPointZShift = 0;
  rt::Ref<rt::ClipPlayer> _Animator;
  rt::Ref<rt::AnimationClip> _BombAnim, _FinalDungeonUpAnim;
  rt::Ref<rt::PostEffects> _PostprocesVolume;

  rt::Camera& camera() const { return *_Camera; }
  rt::Vec3 position() const;
  rt::Vec3 lightsPoint() const { return m_targetPos + rt::kForward * _LightsPointZShift; }

  void ManualUpdate(std::span<const rt::Vec3> targets, float dt);  // without targets, the camera doesn't move
  void Reset(rt::Vec3 target);                                     // moves the camera there at once
  void SetMode(Mode mode);
  void OverrideDistance(const HeroCameraDistanceParams* p);  // null: back to the camera's own distance
  void UpdateEffects();                                      // reads the effects from the graphics settings
  void PlayEffect(Effect e);

  rt::Vec3 ClampHeroPosition(rt::Vec3 pos) const;  // moves the position into the margin, at the same height
  float CalculateDistance(float halfFrustumHeight) const;
  const rt::Frustum& GetFrustrumPlanes();
  bool IsVisible(const rt::Bounds& bounds) { return Intersects(GetFrustrumPlanes(), bounds); }

  void OnCreate() override;

 private:
  void UpdateParams(const HeroCameraDistanceParams& p);
  void CalcualteBounds();
  bool IsInsideMargin(rt::Vec3 viewport) const;
  bool IsShowingAll(std::span<const rt::Vec3> targets) const;
  void Place(rt::Vec3 position, rt::Vec3 lookAt);
  void OnExploded(const ev::M2A_Exploded&) { PlayEffect(Effect::bomb); }
  void OnDecorationEvent(const ev::M2A_DecorationEvent& e);

  float m_minDistance = 10, m_maxDistance = 20, m_currentDistance = 10;
  rt::Vec2 m_xBound, m_yBound;  // lower and upper bound
  rt::Vec3 m_viewDirection;     // from the place that the camera looks at to the camera
  rt::Vec3 m_targetOffset, m_targetPos;
  std::optional<rt::Frustum> m_frustrumPlanes;  // cached until the next update
};

}  // namespace rpg
