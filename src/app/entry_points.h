#pragma once

#include "runtime/scene/component.h"

// The two components through which the runtime enters the application.
namespace rpg {

// Starts the application. It belongs in the first scene.
class Startup : public rt::Component {
  RT_CLASS(Startup, rt::Component)
 public:
  void OnCreate() override;
};

// The frame object, "Core/Main": there is one, it outlives every scene, and its update comes before all others.
class Main : public rt::Component {
  RT_CLASS(Main, rt::Component)
 public:
  void OnCreate() override;
  void OnUpdate() override;
  void OnLateUpdate() override;
  void OnApplicationPause(bool paused) override;
  void OnApplicationQuit() override;
};

}  // namespace rpg
