#pragma once

#include "runtime/scene/component.h"

namespace rpg {

namespace gameobject {
class GameItemObject;
}

// A note found by the wayside, which an AutoBanner activates while a hero who is played at this screen is near. The
// screen's margin has room for one card: of several active notes, it shows the latest.
class MarginNote : public rt::Component {
  RT_CLASS(MarginNote, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Card;
  std::vector<rt::Ref<rt::SceneObject>> _Keys;  // four rows with the same keys: couch players may use different devices

  static MarginNote* shown();  // the note that has the margin, even while its card is hidden
  // Hides the note of a reader who is near `fight`, unless he stands right in front of the note.
  static void HideUnlessRead(rt::Vec3 fight);
  void SetReaders(const std::vector<rt::Ref<gameobject::GameItemObject>>& readers) { m_readers = readers; }

  void OnCreate() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnUpdate() override;

 private:
  std::vector<rt::Ref<gameobject::GameItemObject>> m_readers;
};

}  // namespace rpg
