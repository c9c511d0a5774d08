#pragma once

#include "runtime/scene/component.h"

namespace rpg::ui {

// Effects/Creatures/outcry: what a boss calls out. It is read while he stands still; after that the fight goes before
// it.
class Outcry : public rt::Component {
  RT_CLASS(Outcry, rt::Component)
 public:
  rt::Ref<rt::SceneObject> _Card;
  float _ReadFor = 2.2f;  // seconds

  void MakeWay(std::span<const rt::Vec2> fighters, float dt);  // these pixels

 private:
  float m_shownFor = 0;
};

}  // namespace rpg::ui
