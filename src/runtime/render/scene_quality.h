#pragma once

#include <optional>
#include <vector>

namespace rt {

struct Display;

// Dynamic quality of the scene: as many rows, and edges as smooth, as leave time for 60 frames a second, whether a
// graphics card or the processor renders. It changes in steps that are hard to notice. The interface keeps its full
// resolution.
class SceneQuality {
 public:
  struct Level {
    int rows = 0;             // the scene's height in pixels
    int samples = 0;          // antialiasing (MSAA)
    bool lowQuality = false;  // see Display
    bool operator==(const Level&) const = default;
  };

  void SetDisplay(const Display& display, bool isSoftwareRendered);
  const Level& level() const { return m_levels[m_current]; }
  // Call it for each frame that was timed, with the level that it was drawn in.
  void AddFrameTime(float milliseconds, const Level& drawn);

 private:
  float MaxMillisecondsOf(std::size_t level) const;
  bool HasTimeForFinerLevel(float milliseconds) const;

  std::vector<Level> m_levels{{}};  // from the finest to the fastest
  std::size_t m_current = 0;
  std::vector<float> m_times;             // milliseconds of the last frames, which are judged together
  int m_fastRounds = 0;                   // how many times in a row there was time for a finer level
  std::optional<std::size_t> m_tooEarly;  // the level that was last chosen without enough time for it
  int m_roundsToRetry = 3;                // how many fast rounds it needs to be chosen again; doubles each time
  bool m_justRaised = false;
};

}  // namespace rt
