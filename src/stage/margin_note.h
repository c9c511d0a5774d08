#pragma once

#include <span>

#include "runtime/scene/component.h"

namespace rpg {

namespace gameobject {
class GameItemObject;
}

// A note found by the wayside, which an AutoBanner shows in the screen's margin while a hero is near. Only the latest
// note shows.
class MarginNote : public rt::Component {
  RT_CLASS(MarginNote, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Card;
  std::vector<rt::Ref<rt::SceneObject>> _Keys;  // rows with the same keys: couch players may use different devices

  static MarginNote* shown();
  // Hides the note for something more urgent, unless a reader stands right in front of it.
  static void HideUnlessRead();
  void ShowKeysOf(std::span<const rt::Ref<gameobject::GameItemObject>> readers);

  void OnCreate() override;
  void OnEnable() override;

 private:
  std::vector<rt::Ref<gameobject::GameItemObject>> m_readers;
};

}  // namespace rpg
