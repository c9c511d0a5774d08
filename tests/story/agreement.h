#pragma once

#include "kit/player.h"

namespace rpg::ui {
class TrackedTasks;
}

namespace story {

// Fails the test where list, arrow, map and what a walk does don't say the same.
class Agreement {
 public:
  void OnFrame(kit::Player& player);  // as its peer

 private:
  void Look(const kit::Player& player);
  void LookAtTheTasks(const rpg::ui::TrackedTasks& tasks, const kit::Player& player);

  int m_frames = 0, m_idleLooks = 0;
  std::string m_location;
  std::map<std::string, int> m_looks;  // at what is wrong, in turn
  struct Star {
    std::string loid;
    rt::Vec3 place;
  };
  std::map<std::string, std::optional<Star>> m_goals;  // by task: where its star was, if it has one
};

}  // namespace story
