#pragma once

#include "runtime/scene/component.h"

namespace rt {
class AudioClip;
class Control;
}  // namespace rt

namespace rpg {

namespace gameobject {
class GameItemObject;
}

// Functions that the buttons, triggers and animation clips of content call. They work on this component's object.
// Without their argument, or without a component that they need there, they do nothing.
class ActionHelper : public rt::Component {
  RT_CLASS(ActionHelper, rt::Component)
 public:
  using Text = std::string_view;

  // --- the scene
  // `effect` is a template with an AutoEffect or an AutoEffectRPG
  void CreateEffect(const rt::Ref<rt::SceneObject>& effect);
  void CreateEffectLocal(const rt::Ref<rt::SceneObject>& effect);
  // Without an argument destroys the component's own object; with a number, after so many seconds; with an object, that
  // one.
  void Destroy(const rt::Value& argument);
  void Play3DSound(const rt::Ref<rt::AudioClip>& clip);
  void PlayMusic(const rt::Ref<rt::AudioClip>& clip);
  void OverrideLightsPoint(const rt::Ref<rt::Transform>& point);
  void Path_MoveToPoint(const rt::Ref<rt::Transform>& t);
  void GetUpHero();

  // --- the game
  void CreateGameItem(Text itemID);
  void DeleteFromLocation(const rt::Ref<gameobject::GameItemObject>& gio);  // only on the master
  void SetSMState(Text state);                                              // only on the master
  void SendQuestEvent(Text eventName);
  void SendGameEvent_Damage(float damage);  // kills the object, whatever `damage` is
  void SetClientEventParam(Text param) { m_param = param; }
  void SendClientEvent(Text eventName);  // with the parameter set above, which it clears
  void LoadTutorial();
  void LoadTavern();

  // --- the screen
  void SetAlphaForChildren(float alpha);
  void BuildNavigation_Vertical(const rt::Ref<rt::SceneObject>& go);
  void SelectControl(const rt::Ref<rt::Control>& s);
  void OpenAchievements();

  // --- outside the game. The game's web pages have a function each, made from the table in action_helper.cpp.
  void OpenURL(Text url);
  void OpenUrl(Text url);  // escapes the address first
  void OpenThornquillRateUsPage();
  void MailUs();

 private:
  template <std::size_t kPage>
  void OpenPage();

  std::string m_param;
};

}  // namespace rpg
