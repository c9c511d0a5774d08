#pragma once

#include "stage/gameplay_object.h"

namespace rpg {

// A light that reaches everywhere; a level has one at most. It shines while it is enabled in a running level.
class SimpleLight : public GameplayObject {
  RT_CLASS(SimpleLight, GameplayObject)
 public:
  rt::Color _Color{1, 1, 1, 1};
  float _Intensity = 1;

  rt::Color color() const { return _Color; }
  float intensity() const { return _Intensity; }
  void SetIntensity(float intensity) { _Intensity = intensity; }
  bool on() const { return isRunning() && _Intensity != 0; }

  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnSetGameplay() override { AddLight(); }
  void AddLight();
  void RemoveLight();
};

// A torch, a fire, a spell.
class SimpleLightRanged : public SimpleLight {
  RT_CLASS(SimpleLightRanged, SimpleLight)
 public:
  float _Range = 10;
};

}  // namespace rpg
