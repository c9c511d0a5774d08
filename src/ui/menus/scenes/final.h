#pragma once

#include <optional>
#include <vector>

#include "runtime/scene/component.h"
#include "shell/saves/story_complete_data.h"
#include "stage/lights/simple_light_manager.h"

namespace rt {
class AudioClip;
class Button;
}  // namespace rt

namespace rpg::gameobject {
class HeroAvatar;
}

namespace rpg::ui {

// The root of an ending's scene: the heroes who got there, and the princess, or the ship that took her away.
class Final : public rt::Component {
  RT_CLASS(Final, rt::Component)
 public:
  std::vector<rt::Ref<gameobject::HeroAvatar>> _HeroAvatars;
  rt::Ref<rt::SceneObject> _Princess, _Ship;
  rt::Color _Ambient{1, 1, 1, 1};
  rt::Ref<rt::Transform> _LightingPoint;
  rt::Ref<rt::AudioClip> _Music;
  rt::Ref<rt::Button> _SkipButton, _SkipButtonXbox, _PromoButton;

  // The next ending shows these heroes instead of the running game's, and then clears this.
  static std::optional<App::StoryCompleteData>& overrideStoryData();

  void UI_LoadMainMenu();
  void OnStart() override;
  void OnUpdate() override;

 private:
  bool DressHeroes();  // true: the princess was saved

  SimpleLightManager m_lightManager;
  bool m_isReplay = false;  // replayed from the main menu
};

}  // namespace rpg::ui
