#pragma once

#include "stage/gameplay_object.h"

namespace rt {
class Rect;
class Text;
}  // namespace rt

namespace rpg {

// An effect that may have labels: its children on the layer UI are moved onto the world's canvas, and destroyed with
// the effect. Its lifetime starts once the level runs.
class AutoEffectRPG : public GameplayObject {
  RT_CLASS(AutoEffectRPG, GameplayObject)
 public:
  float _DestroyDelay = 0;  // seconds; 0: as long as its longest particles, clip or sound
  bool _IgnoreRotation = true;

  // Null without a template or a transform.
  static AutoEffectRPG* Create(const rt::Ref<AutoEffectRPG>& effect, rt::Vec3 position, rt::Quat rotation);
  static AutoEffectRPG* Create(const rt::Ref<AutoEffectRPG>& effect, const rt::Ref<rt::Transform>& transform);

  void OnDestroy() override;

 protected:
  void OnSetGameplay() override;

 private:
  static void UpdateDelay(float newDelay, float& delay) { delay = std::max(delay, newDelay); }
  float MeasureLifetime() const;
  void ProcessUI(rt::Transform& t);

  std::vector<rt::Ref<rt::SceneObject>> m_uiObjects;
};

// The number that rises from a hero who has gained experience.
class ExperienceEffect : public AutoEffectRPG {
  RT_CLASS(ExperienceEffect, AutoEffectRPG)
 public:
  rt::Ref<rt::Rect> _UI;
  rt::Ref<rt::Text> _ExperienceText;

  static ExperienceEffect* Create(int experience, const rt::Ref<ExperienceEffect>& effect,
                                  const rt::Ref<rt::Transform>& transform);

 private:
  void OnSetGameplay() override;

  int m_experience = 0;
};

}  // namespace rpg
