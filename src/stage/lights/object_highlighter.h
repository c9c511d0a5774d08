#pragma once

#include <span>
#include <vector>

#include "foundation/game_time.h"
#include "runtime/core/math.h"
#include "runtime/core/object.h"

namespace rt {
class Renderer;
}

namespace rpg {

// Adds a colour to some renderers: for a moment (a hit), or until further notice (frozen). Black adds nothing.
class ObjectHighlighter {
 public:
  using Renderers = std::span<rt::Renderer* const>;

  void AddHighglight(Renderers renderers);
  void RemoveHighglight(Renderers renderers);  // the renderers keep the colour that they have
  void Clear();                                // gives all of them the default colour, and removes them

  void SetColor(rt::Color color);
  void Highlight(rt::Color color, float duration);  // seconds of game time; then the default colour
  void SetDefaultColor(rt::Color color);            // shows once no highlight runs
  bool complete() const { return m_timer.fired(); }
  void Update();  // call it in every frame

 private:
  std::vector<rt::Ref<rt::Renderer>> m_renderers;
  rt::Color m_defaultColor{0, 0, 0, 1};
  vald::WaitTimer m_timer;
};

}  // namespace rpg
