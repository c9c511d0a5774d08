#pragma once

#include <span>

#include "runtime/scene/component.h"

namespace rpg {

namespace gameobject {
class GameItemObject;
}

// What somebody has written by the wayside, as one reads it: in the margin of the screen, where it hides nothing. On
// the screen that an AutoBanner shows. There is one at a time, the last that a hero has come to.
class MarginNote : public rt::Component {
  RT_CLASS(MarginNote, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Card;
  std::vector<rt::Ref<rt::SceneObject>> _Keys;  // two rows of the same: friends may read it with unlike devices

  static MarginNote* shown();
  static void MakeWay();  // to what is more urgent: only who stands right before it still reads it
  void ShowKeysOf(std::span<const rt::Ref<gameobject::GameItemObject>> readers);

  void OnCreate() override;
  void OnEnable() override;

 private:
  std::vector<rt::Ref<gameobject::GameItemObject>> m_readers;
};

}  // namespace rpg
