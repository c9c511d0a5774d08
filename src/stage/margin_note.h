#pragma once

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
  std::vector<rt::Ref<rt::SceneObject>> _Keys;  // four rows with the same keys: couch players may use different devices

  static MarginNote* shown();
  // Hides the note for something more urgent, unless a reader stands right in front of it.
  static void HideUnlessRead();
  void SetReaders(const std::vector<rt::Ref<gameobject::GameItemObject>>& readers) { m_readers = readers; }

  void OnCreate() override;
  void OnEnable() override;
  void OnUpdate() override;

 private:
  std::vector<rt::Ref<gameobject::GameItemObject>> m_readers;
};

}  // namespace rpg
