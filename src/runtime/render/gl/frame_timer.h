#pragma once

#include <array>
#include <optional>

#include "runtime/render/scene_quality.h"

namespace rt::gl {

// Measures how long the graphics card draws each frame. It never waits for the card, so a frame's time is known some
// frames later. The window's context must be current for each call, and deletes the queries when it ends.
class FrameTimer {
 public:
  FrameTimer();
  void Begin(const SceneQuality::Level& level);
  void End();
  struct Time {
    float milliseconds;
    SceneQuality::Level level;  // as given to Begin
  };
  // Of the earliest frame that hasn't been returned yet; empty: the card is still drawing. Some drivers return nonsense
  // for their first frame.
  std::optional<Time> Next();

 private:
  struct Frame {
    unsigned query = 0;
    SceneQuality::Level level;
  };
  std::array<Frame, 4> m_frames;  // used in turn
  std::size_t m_begun = 0, m_returned = 0;
  bool m_isSupported = false, m_isTiming = false;
};

}  // namespace rt::gl
