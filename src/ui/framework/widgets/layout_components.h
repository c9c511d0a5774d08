#pragma once

#include "runtime/scene/actions.h"
#include "runtime/scene/component.h"

namespace rt {
class Text;
}

namespace vald::ui {
class LocalTouchProvider;
}

namespace rpg {
class Gameplay;
}

namespace rpg::ui {

// Localises everything below its object when it is created.
class AutoLocalization : public rt::Component {
  RT_CLASS(AutoLocalization, rt::Component)
 public:
  void OnCreate() override;
};

// Runs its actions when the video player on the same object is ready.
class VideoPlayerEvents : public rt::Component {
  RT_CLASS(VideoPlayerEvents, rt::Component)
 public:
  rt::Actions _OnPreparedCompleted;

  void OnCreate() override;
};

// UI/GameTouchProvider: below all screens, it receives the touches and clicks that are meant for the world.
class GameTouchProvider : public rt::Component {
  RT_CLASS(GameTouchProvider, rt::Component)
 public:
  rt::Ref<vald::ui::LocalTouchProvider> _LocalTouchProvider;

  vald::ui::LocalTouchProvider* localTouchProvider() const { return _LocalTouchProvider.get(); }
};

class DebugTooltip : public rt::Component {
  RT_CLASS(DebugTooltip, rt::Component)
 public:
  rt::Ref<rt::Text> _Text;

  void SetText(std::string text);
};

// A placeholder in the HUD's layout: the HUD destroys it at the start.
class DebugWindow : public rt::Component {
  RT_CLASS(DebugWindow, rt::Component)
 public:
  void SetGame(Gameplay*) {}
};

}  // namespace rpg::ui
