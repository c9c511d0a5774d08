#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// Effects/Creatures/outcry: the words that a boss shouts. They stay readable while he stands still; then they fade when
// they cover the fight.
class Outcry : public rt::Component {
  RT_CLASS(Outcry, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Card;
  float _ReadFor = 2.2f;  // seconds

  // `fighters`: pixels that the text must not cover.
  void FadeOverFighters(std::span<const rt::Vec2> fighters, float dt);

 private:
  float m_shownFor = 0;
};

}  // namespace rpg::ui
