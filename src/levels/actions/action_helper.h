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

// What buttons, triggers and clips of content can do without code of their own. All of it happens at this component's
// object; what lacks its argument, or a component that it needs there, does nothing.
class ActionHelper : public rt::Component {
  RT_CLASS(ActionHelper, rt::Component)
 public:
  using Text = std::string_view;

  // --- the scene
  void CreateEffect(const rt::Ref<rt::SceneObject>& effect);  // a template with an AutoEffect or an AutoEffectRPG
  void CreateEffectLocal(const rt::Ref<rt::SceneObject>& effect);
  void Destroy(const rt::Value& argument);  // none: its own object; a number: after that delay; an object: that one
  void Play3DSound(const rt::Ref<rt::AudioClip>& clip);
  void PlayMusic(const rt::Ref<rt::AudioClip>& clip);
  void OverrideLightsPoint(const rt::Ref<rt::Transform>& point);
  void Path_MoveToPoint(const rt::Ref<rt::Transform>& t);
  void GetUpHero();

  // --- the game
  void CreateGameItem(Text itemID);
  void DeleteFromLocation(const rt::Ref<gameobject::GameItemObject>& gio);  // the master only
  void SetSMState(Text state);                                              // the same
  void SendQuestEvent(Text eventName);
  void SendGameEvent_Damage(float damage);  // kills it, whatever the number
  void SetClientEventParam(Text param) { m_param = param; }
  void SendClientEvent(Text eventName);  // uses that parameter up
  void LoadTutorial();
  void LoadTavern();

  // --- the screen
  void SetAlphaForChildren(float alpha);
  void BuildNavigation_Vertical(const rt::Ref<rt::SceneObject>& go);
  void SelectControl(const rt::Ref<rt::Control>& s);
  void OpenAchievements();

  // --- outside the game. Its own pages have a call each, made from the table in action_helper.cpp.
  void OpenURL(Text url);
  void OpenUrl(Text url);  // escapes it first
  void OpenThornquillRateUsPage();
  void MailUs();

 private:
  template <std::size_t kPage>
  void OpenPage();

  std::string m_param;
};

}  // namespace rpg
